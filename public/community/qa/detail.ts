/*
 * Draws one question and its answers into the `detailView` element and reacts to the buttons on
 * them. What is kept between calls is the id and a callback, not the question: `drawQuestion`
 * looks the question up again each time, so a redraw shows what the store holds now.
 * `showQuestion` has to run first, since it sets that id. The sheets for editing, answering and
 * solving receive `drawQuestion` as their callback, and reactions and deleted answers lead back to
 * it as well.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import {
  ANSWER_REACTIONS,
  type AnswerReaction,
  answersOf,
  deleteAnswer,
  deleteQuestion,
  findQuestion,
  hasReacted,
  isChosen,
  isOwn,
  type QaAnswer,
  type QaQuestion,
  reactorsOf,
  toggleReaction,
} from "../../core/community/questions.ts";
import { byId } from "../../ui/dom.ts";
import { written } from "../../ui/written.ts";
import { openAns, startEditA } from "./answer-sheet.ts";
import { authorHtml, cut, mediaBlock, statusBadge } from "./entry.ts";
import { startEditQ } from "./question-sheet.ts";
import { openSolve } from "./solve-sheet.ts";

/** One question with its answers. */

let shown = "";
/**
 * Does nothing until `showQuestion` puts the caller's `gone` here; `deleteQ` is what calls it.
 */
let left = () => {};

/** `gone` is told when the question is deleted. False when there is no such question. */
export function showQuestion(id: string, gone: () => void): boolean {
  // Checked before anything is assigned, so an unknown id leaves the question on show and its
  // callback as they were.
  if (!findQuestion(id)) return false;
  shown = id;
  left = gone;
  drawQuestion();
  return true;
}

export function drawQuestion(): void {
  const question = findQuestion(shown);
  // `keyed` makes lit build new elements when the id differs, so nothing in the DOM carries over
  // from one question to the next; with the same id the elements are updated in place. When the
  // question is no longer found, nothing is rendered and the old markup stays.
  if (question) render(keyed(shown, view(question)), byId("detailView"));
}

const button = (label: string, act: () => void, look = "btn-neutral") =>
  html`<button class=${look} type="button" @click=${act}>${label}</button>`;

function view(question: QaQuestion): TemplateResult {
  const { id, title, body, tags = [], media, status } = question;
  const answers = answersOf(question);
  return html`
    <article class="card question ${status}">
      ${authorHtml(question, statusBadge(question))}
      <h2><bdi>${written(title || "بدون عنوان")}</bdi></h2>
      ${body ? html`<p class="text"><bdi>${written(body)}</bdi></p>` : nothing}
      ${tags.length ? html`<div class="tags">${tags.map((tag) => html`<span><bdi>#${tag}</bdi></span>`)}</div>` : nothing}
      ${mediaBlock(media)}
      ${isOwn(question) ? ownerButtons(question) : nothing}
    </article>
    <h2>پاسخها (${answers.length})</h2>
    ${answers.length ? answers.map((answer) => answerCard(question, answer)) : html`<p class="empty">هنوز پاسخی ثبت نشده.</p>`}
    ${status === "solved" ? nothing : button("＋ ثبت پاسخ", () => openAns(id, null, drawQuestion), "btn-primary wide")}`;
}

/**
 * Solving is offered only while the question is open and has an answer, because `openSolve` turns
 * away a question without answers.
 */
const ownerButtons = (question: QaQuestion) => html`<div class="buttons">
  ${button("ویرایش", () => startEditQ(question, drawQuestion))}
  ${button("حذف", () => deleteQ(question.id), "btn-danger")}
  ${
    question.status !== "solved" && answersOf(question).length
      ? button("✓ حل شدن این سؤال", () => openSolve(question, drawQuestion), "btn-primary")
      : nothing
  }</div>`;

function answerCard(question: QaQuestion, answer: QaAnswer): TemplateResult {
  const chosen = isChosen(question, answer);
  const { body, replyTo, media } = answer;
  return html`<article class="card question ${chosen ? "solved chosen-answer" : "answer"}">
    ${chosen ? html`<b>🏆 پاسخ منتخب — مشکلگشا</b>` : nothing}
    ${authorHtml(answer)}
    ${replyTo?.body ? html`<p class="quote">↩ <bdi>${written(replyTo.author)}</bdi><br><bdi>${written(cut(replyTo.body, 160))}</bdi></p>` : nothing}
    ${body ? html`<p class="text"><bdi>${written(body)}</bdi></p>` : nothing}
    ${mediaBlock(media)}
    <div class="answer-signs">${reactionHtml(question.id, answer)}
      <button class="chip" type="button" @click=${() => openAns(question.id, answer, drawQuestion)}>↩ نقلقول</button></div>
    ${
      isOwn(answer)
        ? html`<div class="buttons">
          ${button("ویرایش", () => startEditA(question.id, answer, drawQuestion))}
          ${button("حذف", () => deleteA(question.id, answer.id), "btn-danger")}</div>`
        : nothing
    }
  </article>`;
}

/**
 * A count of 0 is left out, so a sign without reactors shows its label alone, and one with three
 * shows the label followed by 3.
 */
function reactionHtml(question: string, answer: QaAnswer): TemplateResult[] {
  const signs = Object.entries(ANSWER_REACTIONS) as [AnswerReaction, string][];
  return signs.map(([sign, label]) => {
    const count = reactorsOf(answer, sign).length;
    const toggle = () => {
      toggleReaction(question, answer.id, sign);
      drawQuestion();
    };
    return html`<button class="chip ${hasReacted(answer, sign) ? "active" : ""}" type="button" @click=${toggle}
      >${label}${count ? ` ${count}` : ""}</button>`;
  });
}

function deleteA(question: string, answer: string): void {
  if (confirm("این پاسخ حذف شود؟") && deleteAnswer(question, answer)) drawQuestion();
}

/**
 * Calls `left` instead of redrawing: without a question `drawQuestion` would change nothing, so
 * the caller has to put something else on the screen.
 */
function deleteQ(id: string): void {
  if (confirm("این پرسش و تمام پاسخهایش حذف شود؟") && deleteQuestion(id)) left();
}
