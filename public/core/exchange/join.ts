import type { Json } from "../../common/json.ts";
import { type IsKnown, orderOf, type Place, partsIn, rowWithin, within } from "./marks.ts";
import { apart, isMap, isRecord, isWhole, keyedRows, partsOf, whole } from "./parts.ts";

/** How two changed copies of one record become one, field by field. */

interface Join {
  /** Whether a part still says what both sides last had in common; never, where that is not known. */
  isKnown: IsKnown;
  /** Whose change holds where both have changed the same field. */
  mineWins: boolean;
}

/** Nothing that only one side has is lost, unless the other has taken it away. `mark` is the record's last common one. */
export function joinRecords(
  key: string,
  mine: unknown,
  theirs: unknown,
  mark: string | undefined,
  mineWins: boolean,
): unknown {
  const isKnown = partsIn(mark) ?? (() => false);
  const [own, others] = [apart(key, mine), apart(key, theirs)];
  const record = joined({ kind: key, way: "" }, own, others, { isKnown, mineWins });
  return record === others ? theirs : whole(key, record);
}

function joined(at: Place, mine: unknown, theirs: unknown, join: Join): unknown {
  if (isSame(mine, theirs)) return theirs;
  const own = keyedRows(mine ?? [], at.kind);
  const others = keyedRows(theirs ?? [], at.kind);
  if (own && others) return joinedLists(at, own, others, join);
  if (isRecord(mine) && isRecord(theirs) && !isWhole(at.kind)) return joinedFields(at, mine, theirs, join);
  // what one side lacks the other has added, or it was taken away
  if (mine === undefined) return join.isKnown(at, theirs) ? undefined : theirs;
  if (theirs === undefined) return join.isKnown(at, mine) ? undefined : mine;
  if (join.isKnown(at, theirs)) return mine;
  if (join.isKnown(at, mine)) return theirs;
  // a form stores its empty fields too: nobody has typed them
  if (isEmpty(mine)) return theirs;
  if (isEmpty(theirs)) return mine;
  return join.mineWins ? mine : theirs;
}

function joinedFields(at: Place, mine: Json, theirs: Json, join: Join): Json {
  const own = partsOf(mine, at.kind);
  const others = partsOf(theirs, at.kind);
  // in their order: a record that is theirs in the end is not sent back
  const record = new Map<string, unknown>();
  for (const name of new Set([...others.keys(), ...own.keys()])) {
    const [here, there] = [own.get(name), others.get(name)];
    const place = within(at, name);
    const none = isMap(place.kind) ? {} : undefined;
    const value = joined(place, here?.value ?? none, there?.value ?? none, join);
    if (value === undefined) continue;
    const isTheirs = value === there?.value;
    const [side, { fields }] = isTheirs ? [theirs, there!] : [mine, (here ?? there)!];
    if (fields.length === 1) record.set(name, value);
    else for (const field of fields) if (side[field] !== undefined) record.set(field, side[field]);
  }
  const phones = record.get("phones");
  if (Array.isArray(phones) && phones.length && record.has("phone")) record.set("phone", phones[0]);
  const result = Object.fromEntries(record);
  const isTheirs = Object.keys(theirs).every((field) => isSame(result[field], theirs[field]));
  return isTheirs && record.size === Object.keys(theirs).length ? theirs : result;
}

function joinedLists(
  at: Place,
  mine: ReadonlyMap<string, unknown>,
  theirs: ReadonlyMap<string, unknown>,
  join: Join,
): unknown[] {
  const { isKnown, mineWins } = join;
  const orderIsMine = isKnown(at, orderOf(theirs)) || (mineWins && !isKnown(at, orderOf(mine)));
  const keys = orderIsMine ? [...mine.keys(), ...theirs.keys()] : [...theirs.keys(), ...mine.keys()];
  return [...new Set(keys)].flatMap((key) => {
    const row = joined(rowWithin(at, key), mine.get(key), theirs.get(key), join);
    return row === undefined ? [] : [row];
  });
}

export const isEmpty = (value: unknown): boolean =>
  value === null ||
  value === undefined ||
  value === "" ||
  value === false ||
  (Array.isArray(value) && !value.length);

const isSame = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);
