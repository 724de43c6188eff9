import { AppDB, type PutOptions } from "../../core/store/db.ts";

/** What was typed into stored invoices and not saved yet, by the invoice's id. */
export type EditDrafts = Record<string, { form: unknown; base: string }>;

/** The unsaved changes of a builder with the form F: each edited invoice has its own. */
export function editDrafts<F>(key: "invoiceEditDrafts" | "nostalgicEditDrafts") {
  const without = (id: string) => {
    const { [id]: draft, ...others } = AppDB.get(key) ?? {};
    return { draft, others };
  };
  return {
    /** Null without one; also when the invoice, as `base` tells it, was changed since: the draft would undo that. */
    of(id: string, base: object): F | null {
      const { draft } = without(id);
      return draft?.base === JSON.stringify(base) ? (draft.form as F) : null;
    },
    /** A form that stands as its edit started needs no draft. */
    keep(id: string, base: object, start: F, form: F, options: PutOptions): boolean {
      const { draft, others } = without(id);
      if (JSON.stringify(form) === JSON.stringify(start)) return !draft || AppDB.put(key, others, options);
      return AppDB.put(key, { ...others, [id]: { form, base: JSON.stringify(base) } }, options);
    },
    drop(id: string): void {
      const { draft, others } = without(id);
      if (draft) AppDB.put(key, others, { refused: "" });
    },
  };
}
