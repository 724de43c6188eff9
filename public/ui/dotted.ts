import { html, nothing } from "lit-html";
import { written } from "./written.ts";

/** A date or a phone number, which is read in one piece. */
const NUMBER = /^\+?[\d۰-۹][\d۰-۹ /-]*(\p{L}+ [\d۰-۹]+)?$/u;

/**
 * Stands between two facts of a line, and vanishes where the line breaks there. That takes a space, which the dot is
 * painted on: no other one may stand before it.
 */
export const dot = html`<span class="fact-dot"> <i hidden>·</i> </span>`;

/**
 * Facts in one line, "reza · 12 khordad · 500": each stands isolated, so that a Latin name or a direction mark in one of
 * them turns nothing else around. Missing ones are left out.
 */
export const dotted = (...facts: unknown[]) =>
  facts
    .filter(Boolean)
    .map(
      (fact, i) =>
        html`${i ? dot : ""}<bdi class=${NUMBER.test(String(fact)) ? "unbroken" : nothing}>${written(fact)}</bdi>`,
    );
