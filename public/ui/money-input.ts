import { formatNumber, latinDigits, parseNumber, wholeDigits } from "../common/money.ts";
import { publish } from "../common/publish.ts";
import { rewriteTyped } from "./dom.ts";

/** Groups the digits of money fields by three while the user types. */

const MONEY_FIELDS = [
  "[inputmode=numeric]",
  "[data-number='1']",
  ".money-input",
  "[name*=price]",
  "[id*=price]",
  "[id*=Price]",
  "[id*=Amount]",
  "[id*=amount]",
  "[id$=pay]",
]
  .map((field) => `input${field}`)
  .join(", ");

const TEXT_WORDS =
  /note|desc|comment|message|title|name|address|text|search|توضیح|یادداشت|آدرس|نام|عنوان|جستجو/;
const PHONE_WORDS = /phone|mobile|otp|tel|شماره|موبایل/;

/** Fields for phones, codes and free text, which are never grouped. */
function isPhoneLike(input: HTMLInputElement): boolean {
  const words = `${input.id} ${input.name}`.toLowerCase().concat(" ", input.placeholder);
  return (
    input.dataset.noFormat === "1" ||
    input.dataset.phone === "1" ||
    ["tel", "email", "textarea"].includes(input.type) ||
    ["text", "search"].includes(input.inputMode) ||
    ["tel", "one-time-code"].includes(input.autocomplete) ||
    TEXT_WORDS.test(words) ||
    PHONE_WORDS.test(words) ||
    (input.maxLength >= 0 && input.maxLength <= 1 && input.hasAttribute("data-i"))
  );
}

export function bindNumberInput(input: HTMLInputElement | null | undefined): void {
  if (!input || input.dataset.numberBound || isPhoneLike(input)) return;
  if (!["text", "number"].includes(input.type)) return;
  input.dataset.numberBound = "1";
  // a field of the type number would lose an amount with commas
  input.type = "text";
  input.inputMode = "numeric";
  // from above, so that the form's own listeners read what the field then shows
  document.addEventListener("input", regroup, { capture: true });
  input.addEventListener("blur", () => {
    if (!isPhoneLike(input)) input.value = grouped(input.value);
  });
}

function regroup({ target }: Event): void {
  const input = target as HTMLInputElement;
  if (input.dataset?.numberBound) rewriteTyped(input, grouped(input.value));
}

/** A Persian keyboard types Persian digits. */
const grouped = (typed: string): string => formatNumber(wholeDigits(latinDigits(typed)));

/** Binds the money fields of a form that has just been drawn. */
export function bindAllNumberInputs(root: ParentNode = document): void {
  for (const input of root.querySelectorAll<HTMLInputElement>(MONEY_FIELDS)) bindNumberInput(input);
}

publish("formatNumber", formatNumber);
publish("parseNumber", parseNumber);

export function startMoneyInputs(): void {
  bindAllNumberInputs();
  // and what a screen draws just after its start
  setTimeout(bindAllNumberInputs, 500);
}
