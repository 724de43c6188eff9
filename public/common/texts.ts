/**
 * Small settings and hand-offs between pages. They are stored as plain text, not as JSON, so they do not go through
 * `AppDB`.
 */

export function getText(key: string, fallback = ""): string {
  try {
    return localStorage.getItem(key) || fallback;
  } catch {
    return fallback;
  }
}

export function setText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export const STORE_FULL = "ذخیره نشد! فضای ذخیرهسازی پر شده.";

/** Reads a hand-off and removes it, so that it works once. */
export function takeText(key: string): string {
  const text = getText(key);
  try {
    localStorage.removeItem(key);
  } catch {
    // nothing to remove
  }
  return text;
}

/** Whether there may be a number in groups at all: most texts have none, and long lists ask for each of theirs. */
const GROUPS = /[\d۰-۹٠-٩][ \u00a0-]+[(\d۰-۹٠-٩]|[)+][ \u00a0-]*[\d۰-۹٠-٩]/;
const [DIGIT, ZERO, NINE, EIGHT] = ["[\\d۰-۹٠-٩]", "[0۰٠]", "[9۹٩]", "[8۸٨]"];
const GAP = "[ \\u00a0-]{1,3}";
const BLANK = "[ \\u00a0]";
const GROUP = `(?:\\(${DIGIT}+\\) ?)?${DIGIT}+`;
const MOBILE = `(?:${ZERO}|\\+${NINE}${EIGHT} ?)${NINE}(?:(?:${GAP})?${DIGIT}){9}(?!-?${DIGIT})`;
const CARD = `${DIGIT}{4}(?:${GAP}${DIGIT}{4}){3}(?!${DIGIT})`;
const AREA_CODE = `(?:\\+${DIGIT}{2}(?:${GAP})?\\(?|\\(?${ZERO})${DIGIT}{2,3}\\)?`;
const WITH_AREA_CODE = `${AREA_CODE}(?:(?:${GAP})?${DIGIT}){4,8}(?!${DIGIT})`;
/** A dash between blanks ends a number, and so does a mobile number that follows. */
const FURTHER_GROUP = `(?!${BLANK}-${BLANK}|${BLANK}+${MOBILE})${GAP}${GROUP}`;
/** A figure with its points, as a date or an amount, or digits in groups: "(021) 8877 6655", "6037 - 9911 - 2233 - 4455". */
const NUMBER = new RegExp(
  [
    `${DIGIT}+(?:[.,٬٫:/]${DIGIT}+)+`,
    MOBILE,
    `(?:${CARD}|${WITH_AREA_CODE}|(?:\\bIR ?|\\+)?${GROUP})(?:${FURTHER_GROUP})*`,
  ].join("|"),
  "gi",
);
const FEWEST_DIGITS = 8;

/** A phone, card or account number; not "10 - 12", nor two amounts side by side. */
function isInGroups(number: string): boolean {
  const groups = number.match(/[\d۰-۹٠-٩]+/g) ?? [];
  return (
    GROUPS.test(number) &&
    !/[.,٬٫:/]/.test(number) &&
    groups.join("").length >= FEWEST_DIGITS &&
    !groups.every((group) => /[0۰٠]{3}$/.test(group))
  );
}

/**
 * What a person wrote, its phone, card and account numbers set apart by `apart`. Their groups are read from left to
 * right: among Persian words they would change places.
 */
export function withNumbers<T>(text: string, apart: (number: string) => T): string | (string | T)[] {
  if (!GROUPS.test(text)) return text;
  const parts: (string | T)[] = [];
  let end = 0;
  for (const { 0: number, index } of text.matchAll(NUMBER)) {
    if (!isInGroups(number)) continue;
    parts.push(text.slice(end, index), apart(number));
    end = index + number.length;
  }
  return end ? [...parts, text.slice(end)] : text;
}

/** The same where only text can stand, as in a dialog or a page's heading. */
export const inOrder = (text: string): string =>
  [withNumbers(text, (number) => `\u2066${number}\u2069`)].flat().join("");

/** A record's text as part of a longer one: its direction turns nothing around it. On the screen `<bdi>` does this. */
export const isolated = (text: string | undefined): string => (text ? `\u2068${inOrder(text)}\u2069` : "");
