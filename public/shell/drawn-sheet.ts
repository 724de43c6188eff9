import { html, nothing, render, type TemplateResult } from "lit-html";
import { closeSheet, openSheet } from "../common/sheets.ts";
import { bindAllNumberInputs } from "../core/money-input.ts";

export interface SheetContent {
  title: unknown;
  body: unknown;
  /** The buttons at the bottom. Without them the sheet has none. */
  actions?: unknown;
}

export interface DrawnSheet {
  /** Shows the sheet above whatever is open, with fresh controls. */
  open(dismissed?: () => void): void;
  /** Draws it again while it is open. */
  draw(): void;
  close(): void;
  isOpen(): boolean;
}

/** A sheet whose content is a template over the screen's state. `full` makes it cover the screen. */
export function drawnSheet(id: string, content: () => SheetContent | null, full = false): DrawnSheet {
  let element: HTMLElement | undefined;
  const isOpen = () => !!element?.classList.contains("open");
  const close = () => element && closeSheet(element);
  const draw = () => {
    if (!element || !isOpen()) return;
    const drawn = content();
    render(drawn ? frame(drawn) : nothing, element);
    bindAllNumberInputs(element);
  };
  const frame = ({ title, body, actions }: SheetContent): TemplateResult => html`
    <section class="sheet ${full ? "full" : ""}" role="dialog">
      <header class="sheet-top">
        <h2>${title}</h2>
        <button class="icon-btn" type="button" aria-label="بستن" @click=${close}>✕</button>
      </header>
      <div class="sheet-body">${body}</div>
      ${actions ? html`<footer class="sheet-actions">${actions}</footer>` : nothing}
    </section>`;
  return {
    open(dismissed) {
      if (!element) {
        element = document.createElement("div");
        element.id = id;
        element.className = "sheet-overlay";
      }
      // last in the page, so above the sheets that are open already
      document.body.append(element);
      render(nothing, element);
      openSheet(element, dismissed);
      draw();
    },
    draw,
    close,
    isOpen,
  };
}
