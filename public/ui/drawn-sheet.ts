import { html, nothing, render, type TemplateResult } from "lit-html";
import { closeSheet, markTyped, mayClose, openSheet } from "./sheets.ts";
import { written } from "./written.ts";

/** The one way to draw a sheet: its content is a template over the caller's state. */

export interface SheetContent {
  title: string;
  titleId?: string;
  body: unknown;
  /** The buttons at the bottom. Without them the sheet has none. */
  actions?: unknown;
  /** A step back within the sheet, in place of the sign that closes it. */
  back?(): void;
  /** What the sheet is there for, beside its heading. */
  action?: { label: string; run(): void };
  /** Stays above the body while that scrolls. */
  head?: unknown;
}

export interface SheetLook {
  /** It covers the screen. */
  full?: boolean;
  /** Further classes of its overlay. */
  classes?: string;
}

export interface Sheet {
  /** Shows it with fresh controls, above whatever is open. `closed` runs once, whichever way it closes. */
  open(closed?: () => void): void;
  /**
   * Draws it again, if it is open. Whatever is typed, ticked or pressed in it draws it anyway: only a change from
   * outside, as of a picture that has arrived, needs this.
   */
  draw(): void;
  close(): void;
  isOpen(): boolean;
}

/** Null when the record that it shows is gone: the sheet closes then. */
type Content = () => SheetContent | null;

/** A sheet in which something is typed or chosen: its buttons and the back button close it, a tap beside it does not. */
export const formSheet = (id: string, content: Content, look?: SheetLook): Sheet =>
  drawnSheet(id, content, false, look);

/** A sheet that shows records or offers actions: a tap beside it closes it too. */
export const listSheet = (id: string, content: Content, look?: SheetLook): Sheet =>
  drawnSheet(id, content, true, look);

/** Stores what the form holds. It waits while `pending` things, as a picture, are still being prepared for it. */
export const saveButton = (label: string, save: () => void, pending = 0): TemplateResult =>
  html`<button class="btn-primary" type="button" ?disabled=${pending > 0} @click=${answered(save)}>${label}</button>`;

/** The button shows that it was pressed before the work begins, which may hold up a slow phone; a second tap does nothing. */
export const answered =
  (work: () => void) =>
  ({ currentTarget }: Event): void => {
    const button = currentTarget as HTMLElement;
    if (button.ariaBusy) return;
    button.ariaBusy = "true";
    const run = () => {
      if (!button.ariaBusy) return;
      button.ariaBusy = null;
      work();
    };
    requestAnimationFrame(() => setTimeout(run));
    // a page in the background paints nothing
    setTimeout(run, 100);
  };

const sheetOf = ({ currentTarget }: Event) =>
  (currentTarget as Element).closest<HTMLElement>(".sheet-overlay")!;

/** Closes the sheet that it stands in, and drops what was typed. */
export const cancelButton = (label = "انصراف"): TemplateResult =>
  html`<button class="btn-neutral" type="button" @click=${(event: Event) => closeSheet(sheetOf(event))}>${label}</button>`;

/** One answer to a question, with what it leads to below its name. */
export const choiceButton = (label: string, outcome: string, run: () => void): TemplateResult =>
  html`<button class="btn-neutral wide choice-button" type="button" @click=${run}><b>${label}</b><small>${outcome}</small></button>`;

/** Stands in a form for a photo, a file or a recording that was added to it: that counts as typed. */
export const addedMark = (added: unknown): TemplateResult | typeof nothing =>
  added ? html`<i data-added hidden></i>` : nothing;

const leaving =
  (leave: (sheet: HTMLElement) => void) =>
  (event: Event): void => {
    const sheet = sheetOf(event);
    if (mayClose(sheet)) leave(sheet);
  };

/** Closes the sheet that it stands in; unlike a cancel it asks before what was typed is dropped. */
export const closeButton = (): TemplateResult =>
  html`<button class="btn-neutral" type="button" @click=${leaving(closeSheet)}>بستن</button>`;

const openDraws = new Set<() => void>();

/** Draws every open sheet again: the records that they show have changed. */
export const drawSheets = (): void => {
  for (const draw of openDraws) draw();
};

function drawnSheet(
  id: string,
  content: Content,
  byTap: boolean,
  { full, classes = "" }: SheetLook = {},
): Sheet {
  let element: HTMLElement | null = null;
  const draw = () => {
    if (!element) return;
    const drawn = content();
    if (drawn) render(frame(drawn, full), element);
    else close();
  };
  const close = () => element && closeSheet(element);
  return {
    open(closed) {
      // another of its id is the same sheet, opened from elsewhere
      closeSheet(id);
      const overlay = document.createElement("div");
      overlay.id = id;
      overlay.className = `sheet-overlay ${classes}`;
      drawOnChange(overlay, draw);
      if (!byTap) overlay.addEventListener("input", markTyped);
      element = overlay;
      openDraws.add(draw);
      document.body.append(overlay);
      openSheet(
        overlay,
        () => {
          overlay.remove();
          element = null;
          openDraws.delete(draw);
          // bound as a handler, `open` is given the event
          if (typeof closed === "function") closed();
        },
        { byTap },
      );
      draw();
    },
    draw,
    close,
    isOpen: () => !!element,
  };
}

/** Has a form draw itself again by whatever is typed, ticked or pressed in it: a sheet does so, a form on a page may. */
export function drawOnChange(overlay: HTMLElement, draw: () => void): void {
  const on = (event: string, counts: (target: Element) => boolean) =>
    overlay.addEventListener(event, ({ target }) => counts(target as Element) && draw());
  on("change", () => true);
  on("focusin", (target) => target.matches("input, textarea"));
  // a tick or a choice has not changed the state yet: drawn now, it would jump back
  on("input", (target) => !target.matches("select, [type=checkbox], [type=radio], [type=time]"));
  on("click", (target) => !!target.closest("button"));
}

const frame = (
  { title, titleId, body, actions, back, action, head }: SheetContent,
  full?: boolean,
): TemplateResult => html`
  <div class="sheet ${full ? "full" : ""}" role="dialog" aria-label=${title}>
    <div class="sheet-top">
      ${back ? html`<button class="icon-btn back-btn" type="button" aria-label="برگشت" @click=${leaving(back)}>‹</button>` : nothing}
      <h2 id=${titleId ?? nothing}><bdi>${written(title)}</bdi></h2>
      ${action ? html`<button class="text-btn" type="button" @click=${action.run}>${action.label}</button>` : nothing}
      ${back ? nothing : html`<button class="icon-btn" type="button" aria-label="بستن" @click=${leaving(closeSheet)}>✕</button>`}
    </div>
    ${head ? html`<div class="sheet-head">${head}</div>` : nothing}
    <div class="sheet-body">${body}</div>
    ${actions ? html`<div class="sheet-actions">${actions}</div>` : nothing}
  </div>`;
