import { html } from "lit-html";
import { drawSheet } from "../../ui/panel.ts";
import { closeSheet } from "../../ui/sheets.ts";

/** One of the profile's lists over the page, with nothing to do at its end but to close it. */
export const showPanel = (id: string, heading: string, body: unknown): HTMLElement =>
  drawSheet(
    id,
    heading,
    body,
    html`<button class="btn-neutral" type="button" @click=${() => closeSheet(id)}>بستن</button>`,
  );
