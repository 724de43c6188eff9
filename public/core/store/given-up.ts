import { fingerprint } from "../../common/fingerprint.ts";
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";

/**
 * A picture that a record held inline, and that this phone has given up for room or moved to its media store, is no
 * change of the record: beside what is left in its field stands which picture it was. An exchange compares records by
 * these stand-ins, and each phone keeps what it has.
 */

const GIVEN = "_given";
/** Say nothing that `GIVEN` does not. */
const FLAGS = ["_proofRemoved", "_mediaDropped", "_mediaMigrated", "fileGone"];
const STAND_IN = "given:";

const isBody = (value: unknown): value is string => typeof value === "string" && value.startsWith("data:");

/** Takes a body out of a record's field. */
export function giveUp(owner: Json, field: string, left: string | null, flag?: string): void {
  const given = isObject(owner[GIVEN]) ? owner[GIVEN] : {};
  owner[GIVEN] = { ...given, [field]: `${fingerprint(String(owner[field]))} ${left ?? ""}` };
  owner[field] = left;
  if (flag) owner[flag] = true;
}

/** Which body a field had; undefined when it has got another value since. */
function givenIn(owner: Json, field: string): string | undefined {
  const mark = isObject(owner[GIVEN]) ? own(owner[GIVEN], field) : undefined;
  if (typeof mark !== "string") return undefined;
  const space = mark.indexOf(" ");
  return (owner[field] ?? "") === mark.slice(space + 1) ? mark.slice(0, space) : undefined;
}

export const isGivenUp = (value: unknown): boolean =>
  isObject(value) && (GIVEN in value || Object.values(value).some(isGivenUp));

/** The value with a short stand-in for every body, there or given up; the same object when it has none. */
export function withStandIns<T>(value: T): T {
  if (!isObject(value)) return value;
  if (Array.isArray(value)) {
    const items = value.map(withStandIns);
    return items.some((item, i) => item !== value[i]) ? (items as T) : value;
  }
  const hasGiven = isObject(value[GIVEN]);
  let changed = hasGiven;
  const fields: [string, unknown][] = [];
  for (const [field, inner] of Object.entries(value)) {
    if (hasGiven && (field === GIVEN || FLAGS.includes(field))) continue;
    const print = isBody(inner) ? fingerprint(inner) : hasGiven ? givenIn(value, field) : undefined;
    const now = print ? STAND_IN + print : withStandIns(inner);
    changed ||= now !== inner;
    fields.push([field, now]);
  }
  return changed ? (Object.fromEntries(fields) as T) : value;
}

/** What a copy of a record has in the place of a body. */
interface Held {
  value: unknown;
  /** Of one that was given up. */
  owner?: Json;
}

function collect(value: unknown, held: Map<string, Held>): void {
  if (!isObject(value)) return;
  for (const [field, inner] of Object.entries(value)) {
    const given = givenIn(value, field);
    const print = isBody(inner) ? fingerprint(inner) : given;
    const name = `${field} ${STAND_IN}${print}`;
    if (!print) collect(inner, held);
    else if (!held.has(name)) held.set(name, { value: inner, ...(given && { owner: value }) });
  }
}

/** The value with what the first of the copies that knows a body has in its place. */
export function withBodies<T>(value: T, ...copies: unknown[]): T {
  const held = new Map<string, Held>();
  for (const copy of copies) collect(copy, held);
  return held.size ? (filled(value, held) as T) : value;
}

function filled(value: unknown, held: ReadonlyMap<string, Held>): unknown {
  if (!isObject(value)) return value;
  if (Array.isArray(value)) return value.map((item) => filled(item, held));
  const given: Json = {};
  const flags: Json = {};
  const fields = Object.entries(value).map(([field, inner]) => {
    const known = typeof inner === "string" ? held.get(`${field} ${inner}`) : undefined;
    if (known?.owner) {
      given[field] = (known.owner[GIVEN] as Json)[field];
      for (const flag of FLAGS) if (flag in known.owner) flags[flag] = known.owner[flag];
    }
    return [field, known ? known.value : filled(inner, held)] as const;
  });
  return {
    ...Object.fromEntries(fields),
    ...(Object.keys(given).length && { [GIVEN]: given }),
    ...flags,
  };
}
