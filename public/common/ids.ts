/**
 * A new record id: prefix, creation time and a random number. Many are made within one millisecond (an import,
 * a copied folder), so callers that add to an array pass a test for ids already taken.
 */
export function newId(prefix: string, taken?: (id: string) => boolean, randomBelow = 1_000_000): string {
  for (let spread = randomBelow; ; spread *= 10) {
    for (let tries = 0; tries < 20; tries++) {
      const id = `${prefix}_${Date.now()}_${Math.floor(Math.random() * spread)}`;
      if (!taken?.(id)) return id;
    }
  }
}

/** The test for `newId`: true for ids that the list already holds. */
export function takenIn(records: readonly { id?: unknown }[]): (id: string) => boolean {
  const ids = new Set(records.map((record) => String(record.id)));
  return (id) => ids.has(id);
}

/** Ids compare as texts: older records hold some of them as numbers. */
export const idText = (id: unknown): string => (id == null ? "" : String(id));

export const sameId = (a: unknown, b: unknown): boolean => idText(a) === idText(b);

/** The customer of documents that have none. */
export const ANON = "anon";

/** Only a stored customer has an account; "anon" and nobody have none. */
export const isRealCustomer = (id: unknown): id is string => !["", ANON].includes(idText(id));
