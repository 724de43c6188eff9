import type { KeptContent } from "../../public/common/chat-content.ts";
import { NumberedRows } from "../numbered-rows.ts";
import { newestFairly, openShares } from "../shares.ts";
import { keyOf, openHistoryFile } from "./history-file.ts";

/** A message as it is kept, forwarded and replayed. */
export interface StoredMessage extends KeptContent {
  type: "msg";
  id: string;
  from: string;
  fromName: string;
  fromAvatar: string;
  to: string;
  msgType: string;
  at: unknown;
  deletedForAll?: true;
  /** Its text is no longer the first one. */
  edited?: true;
}

export interface Row {
  message: StoredMessage;
  /** Greater than those of the rows before it. */
  number: number;
}

/** The latest messages, in memory and in a file. Each change is in the file when its call returns, or the call throws. */
export interface History {
  /** All that this person has sent or is to get, oldest first. */
  of(person: string): Row[];
  /** The first wanted row of these from this number on. */
  next(person: string, number: number, isWanted: (row: Row) => boolean): Row | undefined;
  /** The number that the next message gets. */
  readonly end: number;
  /** The sender's message of this id. */
  find(key: Pick<StoredMessage, "from" | "id">): StoredMessage | undefined;
  /** Takes a message that it does not hold yet. */
  add(message: StoredMessage): void;
  /** How many characters of files the messages of this sender hold. */
  filesOf(sender: string): number;
  /** Puts other values into a stored message. */
  change(message: StoredMessage, values: Partial<StoredMessage>): void;
}

/** What a single message costs does not depend on how many there are. */
export function openHistory(path: string, limit: number): History {
  const file = openHistoryFile(path, (messages) => newestFairly(messages, limit, ({ from }) => from));
  const rows = new NumberedRows<Row>();
  let end = 0;
  const people = new Map<string, NumberedRows<Row>>();
  const shares = openShares<Row>(limit);
  const known = new Map<string, StoredMessage>();
  const files = new Map<string, number>();
  const countFile = ({ from, fileData }: StoredMessage, sign: 1 | -1) => {
    const left = (files.get(from) ?? 0) + sign * (fileData?.length ?? 0);
    if (left) files.set(from, left);
    else files.delete(from);
  };

  const take = (message: StoredMessage) => {
    const row = { message, number: end++ };
    rows.push(row);
    for (const person of bothOf(message)) {
      const own = people.get(person) ?? new NumberedRows();
      people.set(person, own);
      own.push(row);
    }
    shares.add(message.from, row);
    known.set(keyOf(message), message);
    countFile(message, 1);
  };
  const drop = (row: Row) => {
    const { message } = row;
    rows.remove(row);
    for (const person of bothOf(message)) {
      const own = people.get(person)!;
      own.remove(row);
      if (!own.length) people.delete(person);
    }
    shares.remove(message.from, row);
    known.delete(keyOf(message));
    countFile(message, -1);
  };
  for (const message of file.messages) take(message);

  return {
    of: (person) => people.get(person)?.all() ?? [],
    next: (person, number, isWanted) => people.get(person)?.next(number, isWanted),
    get end() {
      return end;
    },
    find: (key) => known.get(keyOf(key)),
    add(message) {
      const gone = rows.length < limit ? undefined : (shares.firstToGo(message.from) ?? rows.first);
      file.add(message, gone?.message);
      if (gone) drop(gone);
      take(message);
    },
    filesOf: (sender) => files.get(sender) ?? 0,
    change(message, values) {
      const given = Object.entries(values) as [keyof StoredMessage, unknown][];
      if (given.every(([name, value]) => message[name] === value)) return;
      file.change(message, values);
      countFile(message, -1);
      Object.assign(message, values);
      countFile(message, 1);
    },
  };
}

const bothOf = ({ from, to }: StoredMessage): Set<string> => new Set([from, to]);
