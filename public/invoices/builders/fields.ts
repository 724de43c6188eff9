import { rewriteTyped } from "../../common/dom.ts";
import { formatNumber, latinDigits } from "../../common/money.ts";

/** Groups a typed amount by three and keeps its fraction: a price may have one, unlike the shared money fields. */
export function groupTyped(text: string): string {
  const [whole = "", ...fraction] = latinDigits(text)
    .replace(/[^0-9.]/g, "")
    .split(".");
  return formatNumber(whole) + (fraction.length ? `.${fraction.join("")}` : "");
}

/** Rewrites an amount field as it is typed, the caret staying where it was; answers the new text. */
export function typedAmount(event: Event): string {
  const input = event.target as HTMLInputElement;
  rewriteTyped(input, groupTyped(input.value));
  return input.value;
}
