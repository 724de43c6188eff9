/*
 * Shows suggestions for a field in one shared box, which is created at first use, then refilled,
 * placed and hidden. Picking a row, scrolling or pressing outside hides it.
 */
import { html, render } from "lit-html";

/** A list of suggestions under a field, above everything else on the page. */

export interface SuggestRow {
  label: string;
  detail?: string;
  pick(): void;
}

const MARGIN = 8;
const GAP = 4;

let box: HTMLElement | undefined;

export function showSuggestions(field: HTMLElement, rows: readonly SuggestRow[], none = ""): void {
  hideSuggestions();
  // With no rows and no text for that case, the box just stays hidden.
  if (!rows.length && !none) return;
  box ??= suggestBox();
  const row = ({ label, detail, pick }: SuggestRow) => {
    const choose = () => {
      hideSuggestions();
      pick();
    };
    return html`<button type="button" @click=${choose}>${label}${detail ? html` <span class="muted">${detail}</span>` : ""}</button>`;
  };
  render(rows.length ? rows.map(row) : html`<p class="muted">${none}</p>`, box);
  box.hidden = false;
  // Comes after filling and unhiding, since a hidden box would measure zero.
  place(box, field.getBoundingClientRect());
}

export function hideSuggestions(): void {
  if (box) box.hidden = true;
}

function suggestBox(): HTMLElement {
  const made = document.createElement("div");
  made.className = "suggest";
  // the field keeps its focus, and the keyboard stays
  made.onmousedown = (event) => event.preventDefault();
  document.body.append(made);
  const outside = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest(".suggest, .suggests"))) hideSuggestions();
  };
  // Scroll events of inner elements do not bubble, so they are caught in the capture phase.
  document.addEventListener("scroll", outside, { capture: true, passive: true });
  document.addEventListener("pointerdown", outside);
  return made;
}

/** Below the field or above it, where there is more room: what is typed stays in sight. */
function place(list: HTMLElement, field: DOMRect): void {
  const [above, below] = [field.top - GAP - MARGIN, innerHeight - field.bottom - GAP - MARGIN];
  list.style.width = `${Math.max(240, field.width)}px`;
  list.style.maxHeight = `min(45vh, 280px, ${Math.max(above, below)}px)`;
  // Read after width and maximum height are set, because both change the measured size.
  const { offsetWidth, offsetHeight } = list;
  const left = Math.min(field.left, innerWidth - MARGIN - offsetWidth);
  // For a field from 500 to 540 in a window 700 high, 148 pixels remain below: a list of 200 goes
  // above, at 296, and one of 120 below, at 544.
  const top = offsetHeight > below ? field.top - GAP - offsetHeight : field.bottom + GAP;
  list.style.left = `${Math.max(MARGIN, left)}px`;
  list.style.top = `${top}px`;
}
