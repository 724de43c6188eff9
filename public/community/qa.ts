/*
 * Switches one page between a searchable list of questions and the detail of a single one. The
 * search field itself holds the search term, and each drawing of the list reads it from there.
 * openDetail() and goList() swap the two views and carry the scroll position over. A new search
 * begins the list from the start, whereas a return or an outside change redraws it with draw().
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { publish } from "../common/publish.ts";
import { answersOf, type QaQuestion, questions } from "../core/community/questions.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { portionedList } from "../ui/portions.ts";
import { noRows } from "../ui/record-list.ts";
import { written } from "../ui/written.ts";
import { drawQuestion, showQuestion } from "./qa/detail.ts";
import { authorHtml, statusBadge } from "./qa/entry.ts";
import { openAsk } from "./qa/question-sheet.ts";

/** The board of questions and answers. */

const SEARCH_AFTER_MS = 120;

let list: ReturnType<typeof portionedList<QaQuestion>>;
const search = () => byId<HTMLInputElement>("qaSearch");

const renderList = (): void => list.fromStart(questions(search().value));

const none = (sign: string, text: string, more: string) =>
  html`<p class="empty">${sign}<br>${text}<br><small>${more}</small></p>`;

/**
 * Tells a search without a match apart from a board that has no questions at all.
 */
const empty = () =>
  questions().length
    ? none("🔍", `نتیجهای برای «${search().value.trim()}» پیدا نشد.`, "هشتگ یا کلمه دیگری امتحان کنید.")
    : none("💬", "هنوز پرسشی ثبت نشده.", "با دکمه پایین، اولین سؤال را بپرسید.");

function card(question: QaQuestion): TemplateResult {
  const { id, title, body, tags = [], media = [], status } = question;
  return html`<article class="card question ${status}" role="button" tabindex="0" @click=${() => openDetail(id)}>
    ${authorHtml(question, statusBadge(question))}
    <h2><bdi>${written(title || "بدون عنوان")}</bdi></h2>
    ${body?.trim() ? html`<p class="preview"><bdi>${written(body.trim())}</bdi></p>` : nothing}
    ${tags.length ? tagsHtml(tags) : nothing}
    <small>${answersOf(question).length} پاسخ${media.length ? html`${dot}📎 ${media.length}` : nothing}</small>
  </article>`;
}

/** A tapped tag is searched for. */
const tagsHtml = (tags: readonly string[]) =>
  html`<div class="tags">${tags.map((tag) => {
    const find = (event: Event) => {
      event.stopPropagation();
      search().value = `#${tag}`;
      renderList();
      search().focus();
    };
    return html`<button type="button" @click=${find}><bdi>#${tag}</bdi></button>`;
  })}</div>`;

let listPlace = 0;

function openDetail(id: string): void {
  // Nothing is switched when the question cannot be shown.
  if (!showQuestion(id, goList)) return;
  // Read before show() hides the list. If a detail is already open, scrollY belongs to that view
  // and the kept place must not be overwritten.
  if (!byId("listView").hidden) listPlace = scrollY;
  show(true);
  scrollTo(0, 0);
}

function goList(): void {
  show(false);
  // Drawn before scrolling, so the page is tall enough again to reach the old place.
  list.draw(questions(search().value));
  scrollTo(0, listPlace);
}

/**
 * The single place where the two views change over: list and ask button go together, as do detail
 * and back button.
 */
function show(detail: boolean): void {
  byId("listView").hidden = detail;
  byId("fabAsk").hidden = detail;
  byId("detailView").hidden = !detail;
  byId("btnBack").hidden = !detail;
  document.querySelector("#topBar h1")!.textContent = detail ? "جزئیات پرسش" : "پرسش و پاسخ";
}

startScreen(() => {
  list = portionedList(byId("listBody"), card, () => noRows("pelmaro_qa_v2", empty));
  // The kept term has to be in the field before the first renderList(), which reads it there.
  search().value = keepPlace("search", () => search().value) ?? "";
  renderList();
  let typing: ReturnType<typeof setTimeout> | undefined;
  search().oninput = () => {
    // Each keystroke starts the wait again: typing at 0, 50 and 100 ms leads to one search, at
    // about 220 ms.
    clearTimeout(typing);
    typing = setTimeout(renderList, SEARCH_AFTER_MS);
  };
  byId("btnBack").onclick = goList;
  byId("fabAsk").onclick = () => openAsk(({ id }) => openDetail(id));
  publish("render", () => {
    // Both views are redrawn, whichever is visible, so the hidden one is current when the user
    // returns to it.
    list.draw(questions(search().value));
    drawQuestion();
  });
});
