import { html, nothing, render, type TemplateResult } from "lit-html";
import { closeSheet, openSheet } from "./sheets.ts";

export interface SheetContent {
  title: string;
  body: unknown;
  /** The buttons at the bottom. Without them the sheet has none. */
  actions?: unknown;
}

interface SheetFrame extends SheetContent {
  /** What the sign beside the heading does; without it there is none. */
  close?(): void;
  titleId?: string;
  /** The sheet covers the screen. */
  full?: boolean;
}

/** What stands in the overlay of every sheet. */
export const sheetFrame = ({
  title,
  titleId,
  body,
  actions,
  close,
  full,
}: SheetFrame): TemplateResult => html`
  <div class="sheet ${full ? "full" : ""}" role="dialog" aria-label=${title}>
    <div class="sheet-top">
      <h2 id=${titleId ?? nothing}>${title}</h2>
      ${close ? html`<button class="icon-btn" type="button" aria-label="بستن" @click=${close}>✕</button>` : nothing}
    </div>
    <div class="sheet-body">${body}</div>
    ${actions ? html`<div class="sheet-actions">${actions}</div>` : nothing}
  </div>`;

/**
 * A bottom sheet made on the spot, for modules that work on any page. Only one of an id exists at a time; it is
 * gone from the page once closed, whichever way.
 */
export function openPanel(id: string, title: string, body: TemplateResult): HTMLElement {
  closeSheet(id);
  return show(id, sheetFrame({ title, body }));
}

/** As `openPanel`, for a form that is drawn anew with every change: each call with the same id updates the open one. */
export function drawSheet(
  id: string,
  title: string,
  body: unknown,
  actions?: unknown,
  dismissed?: () => void,
): HTMLElement {
  return show(id, sheetFrame({ title, body, actions, close: () => closeSheet(id) }), dismissed);
}

function show(id: string, content: TemplateResult, dismissed?: () => void): HTMLElement {
  const open = document.getElementById(id);
  const overlay = open ?? document.createElement("div");
  render(content, overlay);
  if (open) return open;
  overlay.id = id;
  overlay.className = "sheet-overlay";
  document.body.append(overlay);
  openSheet(overlay, () => {
    overlay.remove();
    dismissed?.();
  });
  return overlay;
}
