import { nothing, render } from "lit-html";
import { bindAllNumberInputs } from "./money-input.ts";
import { type SheetContent, sheetFrame } from "./panel.ts";
import { closeSheet, openSheet } from "./sheets.ts";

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
    render(drawn ? sheetFrame({ ...drawn, close, full }) : nothing, element);
    bindAllNumberInputs(element);
  };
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
