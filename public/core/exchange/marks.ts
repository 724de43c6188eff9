import { bitsOf, fingerprint } from "../../common/fingerprint.ts";
import { withStandIns } from "../store/given-up.ts";
import { apart, isRecord, isWhole, keyedRows, partsOf, withoutFlags } from "./parts.ts";
import type { Rows } from "./rows.ts";

/**
 * What is remembered of a row since it was last exchanged: a short mark of all that it says, and two characters for each
 * of its parts. The store has no room to keep the row itself twice.
 */

/** The marks of rows, by the marks of their ids. */
export type Marks = ReadonlyMap<string, string>;

/** What was last exchanged, by id: where this side's copy differs from it, this side has changed it. */
export interface Exchanged {
  get(id: string): string | undefined;
  size: number;
}

const ID = 7;
const CONTENT = 5;
const PART = 2;
/** A part's mark is written in letters that no other mark has, of which each holds 14 bits. */
const FIRST_LETTER = 0x4e00;
const LETTERS = 2 ** 14;
/** Stands before the marks of what a row's parts said earlier, of which the latest are kept. */
const EARLIER = "··";
const MOST_EARLIER = 12;

export const rowMark = (id: string): string => fingerprint(id, ID);

/** The same whether the phone still has the row's pictures or has given them up. */
export const contentMark = (row: unknown): string =>
  fingerprint(JSON.stringify(withStandIns(row)) ?? "", CONTENT);

/** Whether a row says what it said when it was marked. */
export const isMarked = (mark: string | undefined, row: unknown): boolean =>
  !!mark && mark.slice(0, CONTENT) === contentMark(row);

/** The mark of a row under a key; one that is known and still holds is not worked out anew. */
export function markOf(key: string, row: unknown, known = ""): string {
  const content = contentMark(row);
  if (isWhole(key) || !isRecord(row)) return content;
  if (known.length > CONTENT && known.startsWith(content)) return known;
  const parts = new Set(marksWithin({ kind: key, way: "" }, apart(key, withStandIns(row))));
  const earlier = partMarks(withEarlier(known)).filter((part) => !parts.has(part));
  const left = earlier.length ? [EARLIER, ...earlier.slice(0, MOST_EARLIER)] : [];
  return content + [...parts, ...left].join("");
}

const partMarks = (mark: string): string[] =>
  Array.from({ length: Math.ceil((mark.length - CONTENT) / PART) }, (_, i) =>
    mark.slice(CONTENT + i * PART, CONTENT + (i + 1) * PART),
  );

export const marksOf = (key: string, rows: Rows, known?: Exchanged): Marks =>
  new Map([...rows].map(([id, row]) => [rowMark(id), markOf(key, row, known?.get(id))]));

export const contentsOf = (rows: Rows): Marks =>
  new Map([...rows].map(([id, row]) => [rowMark(id), contentMark(row)]));

export const exchangedIn = (marks: Marks): Exchanged => ({
  get: (id) => marks.get(rowMark(id)),
  size: marks.size,
});

/** Nobody deletes a message's row: one that is missing was given up for room. */
export const isNeverDeleted = (key: string): boolean => key === "appChatMessages";

export const hasChanged = (rows: Rows, last: Exchanged, key = ""): boolean =>
  (rows.size !== last.size && !isNeverDeleted(key)) ||
  [...rows].some(([id, row]) => !isMarked(last.get(id), row));

/**
 * Whether a row that is gone elsewhere may go here too: nobody has changed it. What the accounts have worked out on it is
 * no change, as long as nothing was paid for it.
 */
export function isUntouched(key: string, row: unknown, mark: string | undefined): boolean {
  if (isMarked(mark, row)) return true;
  const rest = withoutFlags(key, row);
  const known = knownParts(mark);
  if (rest === row || !rest || !known) return false;
  const parts = new Set(marksWithin({ kind: key, way: "" }, apart(key, withStandIns(rest))));
  // what the accounts have worked out is one part; where more is missing somebody has taken something out
  return [...parts].every((part) => known.has(part)) && parts.size >= known.size - 1;
}

/** Marks are kept as one text: there are thousands of them. */
export const marksText = (marks: Marks): string => [...marks].map(([id, mark]) => id + mark).join("");

export function readMarks(text: string): Marks {
  const rows = text.matchAll(/([\x20-\x7e]{7})([\x20-\x7e]{5})([^\x20-\x7e]*)/g);
  return new Map([...rows].map(([, id, content, parts]) => [id!, content! + parts]));
}

/** Tells whether a part of a row says what it said when the row was marked. */
export type IsKnown = (at: Place, value: unknown) => boolean;

/** Where a part stands: the kind of its place, and the way there, which names the rows too. */
export interface Place {
  kind: string;
  way: string;
}

export const within = ({ kind, way }: Place, field: string): Place => ({
  kind: `${kind}/${field}`,
  way: `${way}/${field}`,
});
export const rowWithin = ({ kind, way }: Place, key: string): Place => ({ kind, way: `${way}:${key}` });

/** The mark with which a part also counts as known where it says what it said earlier. */
export const withEarlier = (mark = ""): string => mark.replace(EARLIER, "");

/** Null where nothing is known of the row's parts. */
export function partsIn(mark: string | undefined): IsKnown | null {
  const known = knownParts(mark);
  return known && ((at, value) => marksWithin(at, value).every((one) => known.has(one)));
}

const knownParts = (mark = ""): ReadonlySet<string> | null =>
  mark.length > CONTENT ? new Set(partMarks(mark.split(EARLIER, 1)[0]!)) : null;

/** The marks of a value: of each thing in it that can change by itself. */
function marksWithin(at: Place, value: unknown): string[] {
  const rows = keyedRows(value, at.kind);
  if (rows?.size) {
    const marks = [...rows].flatMap(([key, row]) => marksWithin(rowWithin(at, key), row));
    return rows.size > 1 ? [...marks, markOfPart(at, orderOf(rows))] : marks;
  }
  if (!isRecord(value) || isWhole(at.kind)) return [markOfPart(at, value)];
  return [...partsOf(value, at.kind)].flatMap(([name, part]) => marksWithin(within(at, name), part.value));
}

export const orderOf = (rows: ReadonlyMap<string, unknown>): string => `order ${[...rows.keys()].join()}`;

function markOfPart({ way }: Place, value: unknown): string {
  const bits = bitsOf(`${way}=${JSON.stringify(value)}`);
  const letter = (number: number) => String.fromCharCode(FIRST_LETTER + (number % LETTERS));
  return letter(bits) + letter(Math.floor(bits / LETTERS));
}
