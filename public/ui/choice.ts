import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";

/** One of several answers. Without `choose` the form that it stands in knows which is chosen. */
export const radio = (
  name: string,
  value: string,
  chosen: boolean,
  label: unknown,
  choose?: () => void,
): TemplateResult => html`
  <label class="choice">
    <input type="radio" name=${name} value=${value} .checked=${choose ? live(chosen) : chosen} @change=${choose ?? nothing}>
    <span>${label}</span>
  </label>`;
