/** The order of two texts: of dates, of ids. */
export const compare = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

/** Newest first by a date text; records without one come last, equal ones keep their order. */
export function newestFirst<T>(records: readonly T[], date: (record: T) => string | null | undefined): T[] {
  const dated = records.map((record) => ({ record, day: date(record) || "" }));
  return dated.sort((a, b) => compare(b.day, a.day)).map(({ record }) => record);
}

let persian: Intl.Collator | undefined;

/** The order of two names in the Persian alphabet. The collator is made on first use: that holds up a cheap phone. */
export function comparePersian(a: string, b: string): number {
  persian ??= new Intl.Collator("fa");
  return persian.compare(a, b);
}
