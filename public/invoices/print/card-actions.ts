import type { Invoice } from "../../common/records.ts";
import { AppTrash } from "../../core/trash/trash.ts";
import { mayTrash } from "../../sheets/job-amount.ts";

/** What the list's menu does to an invoice: a bundle of its own, which arrives once the list stands. */

export { openJobLink } from "./job-link.ts";
export { payOrCorrect } from "./pay.ts";

export function trashInvoice(invoice: Invoice, changed: () => void): void {
  if (!mayTrash(invoice)) return;
  AppTrash.softDeleteInvoice(invoice);
  changed();
}
