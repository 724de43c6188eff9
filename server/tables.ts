import { text } from "../public/common/chat-content.ts";
import { isObject, type Json } from "../public/common/json.ts";
import { type Change, type Content, DataFile } from "./data-file.ts";
import { newestFairly } from "./shares.ts";

/** Rows by their key, in the order of their arrival, found under further texts as well. */
export class Table<T extends object> {
  /** Counts the changes, for what is worked out from the rows. */
  revision = 0;
  removals = 0;
  readonly #rows = new Map<string, T>();
  #list: T[] | null = [];
  #groups = new Map<string, Set<string>>();
  #groupsOf = new Map<string, readonly string[]>();

  /** Hears of each change before it is made, with the way back. */
  note: (change: Change, undo?: () => void) => void = () => {};

  constructor(
    /** Where the data file has it; with dots within an object. */
    readonly name: string,
    /** The texts under which `under` finds a row. */
    private readonly groups?: (row: T, key: string) => readonly string[],
    /** The key of a row that stands in a list. */
    readonly keyOf: (row: Json) => string = ({ id }) => text(id),
  ) {}

  get(key: string): T | undefined {
    return this.#rows.get(key);
  }

  /** All rows, oldest first. */
  get list(): readonly T[] {
    return (this.#list ??= [...this.#rows.values()]);
  }

  /** For the data file, which is written while others go on: not even a change that is taken back gets in. */
  copy = (): T[] => [...this.#rows.values()];

  get rows(): ReadonlyMap<string, T> {
    return this.#rows;
  }

  /** The keys of the rows that stand under a text. */
  keysUnder(group: string): readonly string[] {
    return [...(this.#groups.get(group) ?? [])];
  }

  under = (group: string): readonly T[] => this.keysUnder(group).map((key) => this.#rows.get(key)!);

  countUnder = (group: string): number => this.#groups.get(group)?.size ?? 0;

  /** Adds a row, or lays the fields over the row that is there; an object held as a Map is added to. */
  set(key: string, patch: Partial<T>): T {
    const known = this.#rows.get(key);
    const before = known && copyOf(known);
    this.note([this.name, key, patch], () => {
      if (!before) return void this.restore(key, null);
      for (const field in known) delete known[field];
      this.restore(key, before);
    });
    return this.restore(key, patch);
  }

  remove(keys: Iterable<string>): void {
    const gone = [...new Set(keys)].filter((key) => this.#rows.has(key));
    if (!gone.length) return;
    const before = [...this.#rows];
    const undo = () => {
      for (const key of [...this.#rows.keys()]) this.restore(key, null);
      for (const [key, row] of before) this.restore(key, row);
    };
    for (const key of gone) {
      this.note([this.name, key, null], key === gone[0] ? undo : undefined);
      this.restore(key, null);
    }
  }

  /** With more rows than `most`, only the newest `kept` stay, those of each account within its share first. */
  cap(this: Table<T & { from: string }>, most: number, kept: number): void {
    if (this.#rows.size <= most) return;
    const left = new Set(newestFairly([...this.#rows], kept, ([, { from }]) => from).map(([key]) => key));
    this.remove([...this.#rows.keys()].filter((key) => !left.has(key)));
  }

  /** As `cap`, for the rows under a text; some more stay until there are enough to be taken out together. */
  capUnder(group: string, kept: number): void {
    if (this.countUnder(group) > kept * 1.2) this.remove(this.keysUnder(group).slice(0, -kept));
  }

  /** A change that the data file holds already. */
  restore(key: string, patch: Partial<T>): T;
  restore(key: string, patch: Partial<T> | null): T | null;
  restore(key: string, patch: Partial<T> | null): T | null {
    this.revision++;
    const known = this.#rows.get(key);
    if (!patch) {
      this.removals++;
      this.#ungroup(key);
      this.#rows.delete(key);
      this.#list = null;
      return null;
    }
    const row = known ? overlay(known, patch) : (patch as T);
    if (!known) {
      this.#rows.set(key, row);
      this.#list?.push(row);
    }
    if (this.groups) this.#regroup(key, this.groups(row, key));
    return row;
  }

  #regroup(key: string, groups: readonly string[]): void {
    const before = this.#groupsOf.get(key);
    if (before && before.length === groups.length && before.every((group, i) => group === groups[i])) return;
    this.#ungroup(key);
    this.#groupsOf.set(key, groups);
    for (const group of groups) {
      const members = this.#groups.get(group);
      if (members) members.add(key);
      else this.#groups.set(group, new Set([key]));
    }
  }

  #ungroup(key: string): void {
    for (const group of this.#groupsOf.get(key) ?? []) {
      const members = this.#groups.get(group);
      members?.delete(key);
      if (!members?.size) this.#groups.delete(group);
    }
    this.#groupsOf.delete(key);
  }
}

function overlay<T extends object>(row: T, patch: Partial<T>): T {
  for (const field in patch) {
    const value = patch[field];
    const known = row[field];
    if (known instanceof Map && value instanceof Map) for (const [key, one] of value) known.set(key, one);
    else if (value !== undefined) row[field] = value;
  }
  return row;
}

const copyOf = <T extends object>(row: T): T =>
  Object.fromEntries(
    Object.entries(row).map(([field, value]) => [field, value instanceof Map ? new Map(value) : value]),
  ) as T;

/** Tables that are kept in a data file. */
export function openTables(
  path: string,
  tables: readonly Pick<Table<object>, "name" | "note" | "keyOf" | "get" | "restore">[],
  content: () => Content,
  /** What a stored row, or a part of one, becomes in memory; null when it is none. */
  soundRow: (table: string, row: Json) => object | null = (_, row) => row,
) {
  let changes: Change[] = [];
  let undos: (() => void)[] = [];
  for (const table of tables) {
    table.note = (change, undo) => {
      changes.push(change);
      if (undo) undos.push(undo);
    };
  }
  const file = new DataFile(path, content);
  const named = (name: string) => tables.find((one) => one.name === name);
  const needsRow = (name: string, key: string, patch: Json) =>
    !named(name)?.get(key) && named(name)?.keyOf(patch) !== key;
  file.load((name, key, row) => {
    const table = named(name);
    const sound = isObject(row) && !Array.isArray(row) ? soundRow(name, row) : null;
    if (!table || (row !== null && !sound)) return false;
    const id = key || (sound ? table.keyOf(sound as Json) : "");
    // two rows of one id in a list
    if (!key && sound && table.get(id)) return false;
    table.restore(id, sound);
    return true;
  }, needsRow);

  /** Does something to the tables and keeps it, or leaves them as they were and fails. */
  return function change<T>(act: () => T): T {
    try {
      const answer = act();
      file.add(changes);
      return answer;
    } catch (error) {
      for (const undo of undos.reverse()) undo();
      throw error;
    } finally {
      changes = [];
      undos = [];
    }
  };
}
