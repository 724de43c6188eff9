/*
 * Turns one record into a button and holds no state: a click only calls `pick`, so the tick moves
 * once the caller draws again with another `chosen`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { written } from "./written.ts";

export interface PickRow {
  /**
   * Only undefined leaves it out; null or "" still draws its span.
   */
  mark?: unknown;
  title: unknown;
  /**
   * Any falsy value, 0 included, draws no second line.
   */
  detail?: unknown;
  chosen?: boolean;
  /** The row that takes the choice away. */
  none?: boolean;
  pick(): void;
}

/** One of a list's records to choose from. */
export const pickRow = ({ mark, title, detail, chosen, none, pick }: PickRow): TemplateResult => html`
  <button type="button" class="pick-row ${chosen ? "chosen" : ""} ${none ? "none" : ""}" aria-pressed=${!!chosen} @click=${pick}>
    ${mark === undefined ? nothing : html`<span class="pick-mark">${mark}</span>`}
    <span class="pick-text"><b><bdi>${written(title)}</bdi></b>${detail ? html`<small>${written(detail)}</small>` : nothing}</span>
    ${chosen ? html`<span class="pick-tick">✓</span>` : nothing}
  </button>`;
