import { html, render, type TemplateResult } from "lit-html";
import { closeSheet, openSheet } from "./sheets.ts";

/**
 * A bottom sheet made on the spot, for modules that work on any page. Only one of an id exists at a time; it is
 * gone from the page once closed, whichever way.
 */
export function openPanel(id: string, heading: string, content: TemplateResult): HTMLElement {
  closePanel(id);
  const overlay = document.createElement("div");
  overlay.id = id;
  overlay.className = "sheet-overlay";
  overlay.dir = "rtl";
  render(
    html`<div class="sheet" role="dialog" aria-label=${heading}>
      <div class="sheet-top"><h2>${heading}</h2></div>
      <div class="sheet-body">${content}</div>
    </div>`,
    overlay,
  );
  document.body.append(overlay);
  openSheet(overlay, () => overlay.remove());
  return overlay;
}

export const closePanel = (id: string): void => closeSheet(id);

/**
 * Shows a bottom sheet that a form draws anew with every change: each call with the same id updates the open one. It
 * is gone from the page once closed.
 */
export function drawSheet(
  id: string,
  heading: string,
  body: unknown,
  actions?: unknown,
  dismissed?: () => void,
): HTMLElement {
  const open = document.getElementById(id);
  const overlay = open ?? document.createElement("div");
  const close = () => closeSheet(overlay);
  render(
    html`<div class="sheet" role="dialog" aria-label=${heading}>
      <div class="sheet-top">
        <h2>${heading}</h2>
        <button class="icon-btn" type="button" aria-label="بستن" @click=${close}>✕</button>
      </div>
      <div class="sheet-body">${body}</div>
      ${actions ? html`<div class="sheet-actions">${actions}</div>` : ""}
    </div>`,
    overlay,
  );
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
