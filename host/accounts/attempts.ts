import { faDigits } from "../../public/common/money.ts";
import { Refusal } from "../../server/fields.ts";
import { replaceFile } from "../../server/json-file.ts";
import { appendJsonLine, lineOf, readJsonLines } from "../../server/json-lines.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How often each thing may be tried for one phone. */
const LIMITS = [
  { within: 10 * MINUTE, most: 5 },
  { within: DAY, most: 20 },
];

/** What is counted, and what the user reads when it was too often. */
const TOO_OFTEN = {
  codes: "برای این شماره چند کد فرستاده شده است",
  answers: "چند بار کد اشتباه وارد شده است",
  passwords: "چند بار رمز اشتباه وارد شده است",
};

type What = keyof typeof TOO_OFTEN;
/** A time of 0 forgets the earlier ones. */
type Entry = [key: string, at: number];

/** Codes and guesses of the last day by phone number, in a log that outlives a restart. */
export function openAttempts(file: string) {
  const times = new Map<string, number[]>();
  let lines = 0;
  let mostLines = 1000;
  const take = ([key, at]: Entry) => {
    if (at) times.set(key, [...(times.get(key) ?? []), at]);
    else times.delete(key);
  };
  const note = (entry: Entry) => {
    appendJsonLine(file, entry);
    take(entry);
    if (++lines > mostLines) tidy();
  };
  /** Forgets what is older than a day, in memory and in the file. */
  const tidy = () => {
    const since = Date.now() - DAY;
    const recent = [...times].flatMap(([key, all]) =>
      all.filter((at) => at > since).map((at): Entry => [key, at]),
    );
    replaceFile(file, recent.map(lineOf).join(""));
    times.clear();
    for (const entry of recent) take(entry);
    lines = recent.length;
    mostLines = 2 * lines + 1000;
  };
  for (const entry of readJsonLines<Entry>(file)) {
    take(entry);
    lines++;
  }

  return {
    /** Counts one more, or refuses it. Counted before it is known to be wrong: many may be tried at once. */
    count(what: What, phone: string): void {
      const key = `${what} ${phone}`;
      const now = Date.now();
      const earlier = times.get(key) ?? [];
      const waits = LIMITS.map(({ within, most }) => (earlier.at(-most) ?? 0) + within - now);
      const wait = Math.max(...waits);
      if (wait > 0) throw new Refusal(`${TOO_OFTEN[what]}؛ ${spoken(wait)} دیگر دوباره امتحان کن`, 429);
      note([key, now]);
    },

    /** The right one was given. */
    forget(what: What, phone: string): void {
      const key = `${what} ${phone}`;
      if (times.has(key)) note([key, 0]);
    },
  };
}

const spoken = (ms: number): string =>
  ms > HOUR ? `${faDigits(Math.ceil(ms / HOUR))} ساعت` : `${faDigits(Math.ceil(ms / MINUTE))} دقیقه`;
