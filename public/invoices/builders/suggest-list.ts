import { html, render } from "lit-html";

/** A list of suggestions under a field, above everything else on the page. */

export interface SuggestRow {
  label: string;
  detail?: string;
  pick(): void;
}

const MARGIN = 8;
const LIST_HEIGHT = 200;

let box: HTMLElement | undefined;

export function showSuggestions(field: HTMLElement, rows: readonly SuggestRow[], none = ""): void {
  hideSuggestions();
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
  document.addEventListener("scroll", outside, { capture: true, passive: true });
  document.addEventListener("pointerdown", outside);
  return made;
}

function place({ style, offsetWidth }: HTMLElement, field: DOMRect): void {
  style.width = `${Math.max(240, field.width)}px`;
  const left = Math.min(field.left, innerWidth - MARGIN - Math.max(240, offsetWidth));
  const below = field.bottom + 4;
  const top = below + LIST_HEIGHT > innerHeight ? Math.max(MARGIN, field.top - LIST_HEIGHT - 4) : below;
  style.left = `${Math.max(MARGIN, left)}px`;
  style.top = `${top}px`;
}
