import { AppDB } from "../store/db.ts";

/** Own messages, and changes of them, that have not arrived yet. They go out as soon as a server can be reached. */
export interface Unsent {
  /** The message's id. */
  id: string;
  thread: string;
  to: string;
  kind: "new" | "edit" | "delete";
  /** The relay takes no file of its size. */
  large?: true;
  /** The relay has it, but not its file. */
  relayed?: true;
  /** The social server has it; the relay has still to hear of it, for its later changes. */
  copied?: true;
  /** The message had arrived before it was changed; the relay may have dropped it since. */
  arrived?: true;
}

declare module "../store/stored-keys.ts" {
  interface UserLists {
    chatUnsent: Unsent;
  }
}

const KEY = "chatUnsent";

export const unsent = (): Unsent[] => AppDB.list(KEY);

export const findUnsent = (id: string): Unsent | undefined => unsent().find((one) => one.id === id);

/** A relay that never answers again leaves no more than these: they have arrived. */
const MOST_COPIED = 100;

function store(entries: Unsent[]): boolean {
  const copied = entries.filter((one) => one.copied);
  const old = new Set(copied.slice(0, -MOST_COPIED));
  return AppDB.put(
    KEY,
    entries.filter((one) => !old.has(one)),
    { refused: "" },
  );
}

/** A message that still waits itself goes out as it then reads: only its withdrawal has to be known. */
export function noteUnsent(entry: Unsent): boolean {
  const known = findUnsent(entry.id);
  if (known?.kind === "new" && !known.copied && entry.kind === "edit") return true;
  return store([...unsent().filter((one) => one !== known), { ...known, ...entry }]);
}

export const changeUnsent = (id: string, part: Partial<Unsent>): boolean =>
  store(unsent().map((one) => (one.id === id ? { ...one, ...part } : one)));

export function forgetUnsent(id: string): void {
  if (findUnsent(id)) store(unsent().filter((one) => one.id !== id));
}

/** One of the servers has taken a message: it is done with when that is `enough`, or the other has it as well. */
export function noteTaken(id: string, by: "relayed" | "copied", enough: boolean): void {
  const entry = findUnsent(id);
  if (!entry) return;
  if (enough || entry[by === "copied" ? "relayed" : "copied"]) forgetUnsent(id);
  else changeUnsent(id, { [by]: true });
}
