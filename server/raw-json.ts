import { isObject } from "../public/common/json.ts";

export const rawJson = (value: unknown): Buffer => Buffer.from(JSON.stringify(value));

/** The JSON text of a value in which a Buffer stands for text that is JSON already, and a Map for an object. */
export function toJson(value: unknown): Buffer {
  if (Buffer.isBuffer(value)) return value;
  if (!holdsRaw(value)) return rawJson(value);
  const isList = Array.isArray(value);
  const parts: Buffer[] = [];
  for (const [key, one] of isList || value instanceof Map ? value.entries() : Object.entries(value)) {
    if (one === undefined) continue;
    parts.push(
      Buffer.from((parts.length ? "," : "") + (isList ? "" : `${JSON.stringify(key)}:`)),
      toJson(one),
    );
  }
  return Buffer.concat([Buffer.from(isList ? "[" : "{"), ...parts, Buffer.from(isList ? "]" : "}")]);
}

const isRaw = (value: unknown): boolean => Buffer.isBuffer(value) || value instanceof Map;

/** No list within an object holds any. */
const holdsRaw = (value: unknown): value is object =>
  isRaw(value) ||
  (Array.isArray(value) ? value.some(holdsRaw) : isObject(value) && Object.values(value).some(isRaw));
