/** Objects keyed by texts that came from other devices: only what was stored in them counts as theirs. */

const UNSAFE = ["__proto__", "constructor", "prototype"];

export const isSafeKey = (key: string): boolean => !UNSAFE.includes(key);

/** The value stored under the key, never one that the object inherits. */
export function own<T>(record: Record<string, T> | null | undefined, key: string): T | undefined {
  return record && isSafeKey(key) ? Object.getOwnPropertyDescriptor(record, key)?.value : undefined;
}
