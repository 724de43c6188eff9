import { AppDB } from "../db.ts";

/** Own messages, and changes of them, that no server has taken yet. They go out as soon as one can be reached. */
export interface Unsent {
  /** The message's id. */
  id: string;
  thread: string;
  to: string;
  kind: "new" | "edit" | "delete";
}

declare module "../stored-keys.ts" {
  interface StoredLists {
    chatUnsent: Unsent;
  }
}

const KEY = "chatUnsent";
const MOST = 500;

export const unsent = (): Unsent[] => AppDB.list(KEY);

export const isUnsent = (id: string): boolean => unsent().some((one) => one.id === id);

/** A message that still waits itself goes out as it then reads: only its withdrawal has to be known. */
export function noteUnsent(entry: Unsent): void {
  const known = unsent().find(({ id }) => id === entry.id);
  if (known && entry.kind === "edit") return;
  AppDB.put(KEY, [...unsent().filter((one) => one !== known), entry].slice(-MOST), { refused: "" });
}

export function forgetUnsent(id: string): void {
  if (isUnsent(id))
    AppDB.put(
      KEY,
      unsent().filter((one) => one.id !== id),
      { refused: "" },
    );
}
