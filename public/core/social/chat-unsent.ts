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
  /** The relay has had all of it, and may have dropped it since. */
  arrived?: true;
  /** The social server is to have it as well, however it arrives: only there it is marked as seen. */
  toCopy?: boolean;
}

declare module "../store/stored-keys.ts" {
  interface UserLists {
    chatUnsent: Unsent;
  }
}

const KEY = "chatUnsent";

export const unsent = (): Unsent[] => AppDB.list(KEY);

export const findUnsent = (id: string): Unsent | undefined => unsent().find((one) => one.id === id);

/** Whether neither server is to get any more of it. */
const isDone = ({ kind, relayed, copied, arrived, toCopy }: Unsent): boolean =>
  kind === "new" && !!(copied ? relayed || arrived : arrived && !toCopy);

/** A server that never answers again leaves no more than these: they have arrived over the other. */
const MOST_ARRIVED = 100;

function store(entries: Unsent[]): boolean {
  const left = entries.filter((one) => !isDone(one));
  const arrived = left.filter(({ kind, copied, arrived }) => copied || (kind === "new" && arrived));
  const old = new Set(arrived.slice(0, -MOST_ARRIVED));
  return AppDB.put(
    KEY,
    left.filter((one) => !old.has(one)),
    { refused: "" },
  );
}

/** A message that still waits itself goes out as it then reads: only its withdrawal has to be known. */
export function noteUnsent(entry: Unsent): boolean {
  const known = findUnsent(entry.id);
  if (known?.kind === "new" && !known.copied && !known.arrived && entry.kind === "edit") return true;
  return store([...unsent().filter((one) => one !== known), { ...known, ...entry }]);
}

/** Notes what has come of an entry; one with nothing left to do goes. */
export function changeUnsent(id: string, part: Partial<Unsent>): void {
  if (findUnsent(id)) store(unsent().map((one) => (one.id === id ? { ...one, ...part } : one)));
}

export function forgetUnsent(id: string): void {
  if (findUnsent(id)) store(unsent().filter((one) => one.id !== id));
}
