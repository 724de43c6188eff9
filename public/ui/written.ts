import { html } from "lit-html";
import { withNumbers } from "../common/texts.ts";

/** What a person wrote, as it goes into its `<bdi>`: the numbers in it read from left to right. */
export const written = (text: unknown): unknown =>
  typeof text === "string" ? withNumbers(text, (number) => html`<bdi dir="ltr">${number}</bdi>`) : text;
