/*
 * Lets the user pick one answer and marks the question as solved by it. `openSolve` sets the
 * question, the callback and an empty choice before it opens the sheet; the radio field then works
 * on `pick`, keyed by answer id, and `confirmSolve` passes that id on.
 */
import { html } from "lit-html";
import { answersOf, type QaAnswer, type QaQuestion, solveQuestion } from "../../core/community/questions.ts";
import { cancelButton, formSheet } from "../../ui/drawn-sheet.ts";
import { radioField } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { cut } from "./entry.ts";

/** Asks the asker which answer helped him. */

let question: QaQuestion;
let solved = () => {};
const pick = { answer: "" };

const sheet = formSheet("solveSheet", () => ({
  title: "حل شدن پرسش",
  body: html`<p class="muted">کدام پاسخ مشکل شما را حل کرد؟ به صاحب همان پاسخ امتیاز «مشکلگشا» داده میشود.</p>
    <div id="solvePickList">${radioField(pick, "answer", Object.fromEntries(answersOf(question).map((one) => [one.id, label(one)])))}</div>`,
  actions: html`<button class="btn-primary" type="button" @click=${confirmSolve}>تأیید حل شدن</button>${cancelButton()}`,
}));

/**
 * An answer without text, such as one that has only attachments, gets a placeholder so that its
 * choice is not blank.
 */
const label = ({ author, body }: QaAnswer) =>
  html`<b><bdi>${written(author || "کاربر")}</bdi></b><br><bdi>${written(cut(body, 140) || "بدون متن")}</bdi>`;

export function openSolve(asked: QaQuestion, done: () => void) {
  if (!answersOf(asked).length) return alert("هنوز پاسخی نیست");
  question = asked;
  solved = done;
  // `pick` outlives the sheet, so without this reset the id chosen for an earlier question could
  // be confirmed for this one.
  pick.answer = "";
  sheet.open();
}

function confirmSolve() {
  if (!pick.answer) return alert("یک پاسخ را انتخاب کنید");
  // When solving is refused, the sheet stays open and `solved` is not called.
  if (!solveQuestion(question.id, pick.answer)) return;
  sheet.close();
  solved();
}
