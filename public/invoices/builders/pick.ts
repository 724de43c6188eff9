import { html, nothing, type TemplateResult } from "lit-html";
import { typedIn } from "../../ui/dom.ts";
import { type SheetAction, sheetHead } from "./fields.ts";

/** What the full-screen pickers of the builder share: their frame and their rows. */

/** Rows drawn at first, and added each time. */
export const PORTION = 60;

export interface PickState {
  search: string;
  /** Rows drawn; further ones follow when the list is scrolled near its end. */
  shown: number;
}

export interface PickFrame {
  title: string;
  titleId?: string;
  back(): void;
  action: SheetAction;
  search: { id: string; placeholder: string };
  /** What the picker keeps of the search and of how far its list is drawn; `redraw` shows a change of it. */
  state: PickState;
  redraw(): void;
  /** Between the search field and the list. */
  above?: unknown;
  listId: string;
  list: unknown;
  /** How many rows the list has in all. */
  length: number;
  below?: unknown;
}

export function pickFrame(frame: PickFrame): TemplateResult {
  const { search, state } = frame;
  const typed = (event: Event) => {
    state.search = typedIn(event);
    state.shown = PORTION;
    frame.redraw();
  };
  const scrolled = ({ currentTarget }: Event) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget as HTMLElement;
    if (state.shown >= frame.length || scrollHeight - scrollTop - clientHeight > 1500) return;
    state.shown += PORTION;
    frame.redraw();
  };
  return html`
    <div class="sheet full" role="dialog" aria-label=${frame.title}>
      ${sheetHead(frame.title, frame.back, frame.action, frame.titleId)}
      <div class="pick-head">
        <input
          id=${search.id}
          type="search"
          placeholder=${search.placeholder}
          .value=${state.search}
          @input=${typed}
        >
        ${frame.above ?? nothing}
      </div>
      <div class="sheet-body" @scroll=${scrolled}>
        <div id=${frame.listId}>${frame.list}</div>
      </div>
      ${frame.below ? html`<div class="sheet-actions">${frame.below}</div>` : nothing}
    </div>`;
}

export interface PickRow {
  mark?: unknown;
  title: string;
  detail?: string;
  chosen?: boolean;
  /** The row that takes the choice away. */
  none?: boolean;
  pick(): void;
}

export const pickRow = ({ mark, title, detail, chosen, none, pick }: PickRow): TemplateResult => html`
  <button type="button" class="pick-row ${chosen ? "chosen" : ""} ${none ? "none" : ""}" aria-pressed=${!!chosen} @click=${pick}>
    ${mark === undefined ? nothing : html`<span class="pick-mark">${mark}</span>`}
    <span class="pick-text"><b>${title}</b>${detail ? html`<small>${detail}</small>` : nothing}</span>
    ${chosen ? html`<span class="pick-tick">✓</span>` : nothing}
  </button>`;
