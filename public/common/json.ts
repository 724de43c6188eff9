export type Json = Record<string, unknown>;

/** Lists included. */
export const isObject = (value: unknown): value is Json => typeof value === "object" && value !== null;

export function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** A copy as it would come back from the store. */
export const clone = <T>(value: T): T => JSON.parse(JSON.stringify(value));

/** The object that a text spells; an empty one for any other text. */
export function parsedObject(text: string | null): Json {
  try {
    const value: unknown = JSON.parse(text ?? "");
    return isObject(value) && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}
