/**
 * The value stored under the key, never one that the object inherits. Objects keyed by texts from other devices are
 * read so; they are written by spreading and `Object.fromEntries`, for which "__proto__" is a text like any other.
 */
export const own = <T>(record: Record<string, T> | null | undefined, key: string): T | undefined =>
  record ? Object.getOwnPropertyDescriptor(record, key)?.value : undefined;
