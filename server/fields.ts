import { text as asText } from "../public/common/chat-content.ts";
import { isObject, type Json } from "../public/common/json.ts";

/** The kinds of fields that a server takes from outside, and how a request is read by them. */

/** An expected failure. The phone shows its message, or knows it as a code. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 400,
  ) {
    super(message);
  }
}

export const MISFIT = "درخواست درست نیست";

/** Makes a value of any type sound, or throws a refusal; undefined stands for a field that was not sent. */
export type Kind<T> = (value: unknown) => T;
export type Fields = Readonly<Record<string, Kind<unknown>>>;
export type Taken<F extends Fields> = { -readonly [Name in keyof F]: ReturnType<F[Name]> };

/** What the fields hold, each from the first source that has it. Whatever else was sent is not looked at. */
export function take<F extends Fields>(fields: F, ...sources: unknown[]): Taken<F> {
  const values = Object.entries(fields).map(([name, kind]) => {
    const source = sources.find((one): one is Json => isObject(one) && Object.hasOwn(one, name));
    return [name, kind(source?.[name])];
  });
  return Object.fromEntries(values) as Taken<F>;
}

/** What somebody wrote: the rest of a longer one is cut off. */
export const text =
  (most: number): Kind<string> =>
  (value) =>
    asText(value).slice(0, most);

/** A text that is nothing without its end, as an id or a file: a longer one is refused. */
export const whole =
  (most: number, fault = MISFIT): Kind<string> =>
  (value) => {
    const given = asText(value);
    if (given.length > most) throw new Refusal(fault);
    return given;
  };

export const number: Kind<number> = (value) => (value ? Number(asText(value) || Number.NaN) : 0);

/** A number or a short text, handed on as it came. */
export const plain: Kind<unknown> = (value) =>
  isObject(value) || (typeof value === "string" && value.length > 100) ? undefined : value;

export const oneOf =
  <T extends string>(...values: readonly T[]): Kind<T | undefined> =>
  (value) =>
    values.find((one) => one === value);

/** Tells a field that was not sent from an empty one. */
export const optional =
  <T>(kind: Kind<T>): Kind<T | undefined> =>
  (value) =>
    value === undefined ? undefined : kind(value);

/** The first of a list; undefined for what is none. */
export const list =
  <T>(most: number, kind: Kind<T>): Kind<T[] | undefined> =>
  (value) =>
    Array.isArray(value) ? value.slice(0, most).map(kind) : undefined;

export const part =
  <F extends Fields>(fields: F): Kind<Taken<F>> =>
  (value) =>
    take(fields, value);

/** A phone's record, kept and handed out as it is; null for what is none. */
export const record: Kind<Json | null> = (value) => (isObject(value) && !Array.isArray(value) ? value : null);

/** Values by name, each as JSON text. Other names are passed over: a phone of another version may send them. */
export const valuesOf =
  (names: readonly string[]): Kind<Map<string, Buffer>> =>
  (value) => {
    const sent = record(value) ?? {};
    const known = names.filter((name) => Object.hasOwn(sent, name));
    return new Map(known.map((name) => [name, jsonOf(sent[name])]));
  };

function jsonOf(value: unknown): Buffer {
  try {
    return Buffer.from(JSON.stringify(value));
  } catch {
    // nested deeper than it can be written
    throw new Refusal(MISFIT);
  }
}
