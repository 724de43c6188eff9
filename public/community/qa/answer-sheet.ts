/*
 * Runs the sheet in which an answer is written or changed. openAns() and startEditA() each build a
 * Draft that the fields write into, and submitAns() passes it to the store and then calls the
 * caller's callback. An empty id in the Draft marks a new answer and decides title, quote and
 * which store function is used.
 */
import { html, nothing } from "lit-html";
import type { Gathered } from "../../common/records.ts";
import { addAnswer, editAnswer, type QaAnswer, type Quote } from "../../core/community/questions.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { field } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { attachmentsPending, closeMedia, mediaFields } from "./attachments.ts";

interface Draft extends Gathered {
  question: string;
  /** The answer that is being edited; empty for a new one. */
  id: string;
  body: string;
  quote: Quote | null;
}

let draft: Draft;
let stored = () => {};

const sheet = formSheet("ansSheet", () => ({
  title: draft.id ? "ویرایش پاسخ" : "ثبت پاسخ",
  body: html`
    ${draft.quote && (!draft.id || draft.quote.body) ? quoteHint(draft.quote) : nothing}
    ${field("پاسخ شما", draft, "body", { id: "ansBody", placeholder: "پاسخ را بنویسید...", lines: 5 })}
    ${mediaFields(draft, sheet.draw)}`,
  actions: html`${saveButton("تأیید", submitAns, attachmentsPending(draft))}${cancelButton()}`,
}));

const quoteHint = ({ author, body }: Quote) =>
  html`<p id="replyHint" class="quote">نقلقول از <b><bdi>${written(author)}</bdi></b>: <bdi>${written(body.slice(0, 100))}</bdi></p>`;

/** `quoted` is the answer that the new one speaks of. */
export function openAns(question: string, quoted: QaAnswer | null, done: () => void): void {
  const quote = quoted && { id: quoted.id, author: quoted.author ?? "", body: quoted.body ?? "" };
  open({ question, id: "", body: "", quote, media: [], pending: 0 }, done);
}

export function startEditA(question: string, answer: QaAnswer, done: () => void): void {
  const { id, body, replyTo = null, media = [] } = answer;
  // The media list is copied, so attachments added or removed in the sheet do not touch the stored
  // answer before it is submitted.
  open({ question, id, body, quote: replyTo, media: [...media], pending: 0 }, done);
}

function open(fresh: Draft, done: () => void): void {
  draft = fresh;
  stored = done;
  // Bound to this draft, so that closing releases the attachments of the form that was opened
  // here.
  sheet.open(() => closeMedia(fresh));
}

function submitAns() {
  const { question, id, media, quote } = draft;
  const text = { body: draft.body.trim(), media: [...media] };
  // Attachments alone are enough; a text of nothing but spaces counts as empty after trimming.
  if (!text.body && !media.length) return alert("متن پاسخ یا پیوست وارد کنید");
  // The quote is passed only for a new answer; editing hands over just text and media.
  const changed = id ? editAnswer(question, id, text) : addAnswer(question, text, quote);
  // A refused change leaves the sheet open with everything that was typed.
  if (!changed) return;
  sheet.close();
  stored();
}
