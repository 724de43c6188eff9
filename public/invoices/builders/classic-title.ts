/*
 * Draws the title field of the classic sheet and the list from which a default or saved title can
 * be picked. Typing and picking both write to `open.form.title` and report the change. Leaving the
 * field settles a blank title and may offer to save one that is in neither list.
 */
import { html, type TemplateResult } from "lit-html";
import { CLASSIC_TITLE } from "../../core/invoices/classic.ts";
import { typedIn } from "../../ui/dom.ts";
import { listSheet } from "../../ui/drawn-sheet.ts";
import { written } from "../../ui/written.ts";
import { changed, open, selectAll } from "./classic-sheet.ts";
import { removeTitle, savedTitles, saveTitle } from "./saved-texts.ts";

/**
 * These titles are not offered for saving and have no remove button in the list.
 */
const DEFAULT_TITLES = [
  CLASSIC_TITLE,
  "فاکتور خدمات",
  "پیشفاکتور",
  "فاکتور تعمیرات",
  "رسید دریافت",
  "صورتحساب",
];

/**
 * `titles` is defined further down, so it may be read only inside the click handler, once the
 * module has loaded.
 */
export const titleLine = (): TemplateResult => html`
  <div class="row paper-title">
    <input id="invTitle" aria-label="تیتر فاکتور" autocomplete="off" .value=${open.form.title} @focusin=${selectAll}
      @input=${typeTitle} @focusout=${leaveTitle}>
    <button id="titleDdBtn" class="icon-btn" type="button" aria-label="تیترها" @click=${() => titles.open()}>▾</button>
  </div>`;

function typeTitle(event: Event): void {
  open.form.title = typedIn(event).trim();
  changed();
}

function leaveTitle({ target }: Event): void {
  const { form } = open;
  // A blank title becomes the usual one, and the field is then set by hand to show what the form
  // holds.
  form.title ||= CLASSIC_TITLE;
  (target as HTMLInputElement).value = form.title;
  changed();
  if ([...DEFAULT_TITLES, ...savedTitles()].includes(form.title)) return;
  if (confirm(`این تیتر در لیست نبود.\nآیا به لیست تیترها اضافه شود؟\n\n«${form.title}»`))
    saveTitle(form.title);
}

const titles = listSheet("titlePickOverlay", () => {
  // A saved title that equals a default one is left out, so it is not listed twice.
  const own = savedTitles().filter((title) => !DEFAULT_TITLES.includes(title));
  const row = (title: string, mark: unknown) => html`
    <div class="row ruled title-row"><button type="button" class="pick-row" @click=${() => choose(title)}><bdi>${written(title)}</bdi></button>${mark}</div>`;
  return {
    title: "تیترهای پیشفرض",
    body: [
      DEFAULT_TITLES.map((title) => row(title, html`<small>پیشفرض</small>`)),
      own.map((title) =>
        row(
          title,
          html`<button class="text-btn" type="button" @click=${() => removeTitle(title)}>حذف</button>`,
        ),
      ),
    ],
  };
});

function choose(title: string): void {
  open.form.title = title;
  changed();
  titles.close();
}
