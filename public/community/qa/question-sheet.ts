/*
 * Runs one form sheet for both asking a question and editing one. `openAsk` and `startEditQ` each
 * build a fresh draft and pass it to `open`, which must set `draft` before the sheet is drawn,
 * since the form reads it. On submit the draft's id decides between `editQuestion` and
 * `askQuestion`, and the resulting question goes to the callback of whoever opened the sheet.
 */
import { html } from "lit-html";
import type { Gathered } from "../../common/records.ts";
import { askQuestion, editQuestion, parseTags, type QaQuestion } from "../../core/community/questions.ts";
import { byId } from "../../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { field } from "../../ui/fields.ts";
import { attachmentsPending, closeMedia, mediaFields } from "./attachments.ts";

/**
 * The draft is itself the `Gathered` that the attachment code works on. A running recording is
 * matched to it by identity, so the same object has to be passed along, not a copy.
 */
interface Draft extends Gathered {
  /** The question that is being edited; empty for a new one. */
  id: string;
  title: string;
  body: string;
  /**
   * The text as typed; `parseTags` turns it into a list only on submit.
   */
  tags: string;
}

const HINT = "حداقل یک هشتگ با # الزامی است (با فاصله جدا کنید). برای جستجوی بهتر موضوع را مشخص کنید.";

let draft: Draft;
let stored = (_question: QaQuestion) => {};

const sheet = formSheet("askSheet", () => ({
  title: draft.id ? "ویرایش پرسش" : "ثبت پرسش",
  body: html`
    ${field("تیتر پرسش", draft, "title", { id: "askTitle", placeholder: "سؤال خود را کوتاه بنویسید", maxLength: 120 })}
    ${field("توضیحات", draft, "body", { id: "askBody", placeholder: "جزئیات سؤال را بنویسید...", lines: 4 })}
    ${field(html`هشتگها <span class="required">*</span>`, draft, "tags", {
      id: "askTags",
      placeholder: "مثال: #نقاشی #دیوار #ابزار",
      maxLength: 200,
      hint: HINT,
    })}
    ${mediaFields(draft, sheet.draw)}`,
  actions: html`${saveButton("تأیید", submitAsk, attachmentsPending(draft))}${cancelButton()}`,
}));

export const openAsk = (done: (question: QaQuestion) => void): void =>
  open({ id: "", title: "", body: "", tags: "", media: [], pending: 0 }, done);

export const startEditQ = (question: QaQuestion, done: (question: QaQuestion) => void): void => {
  const { id, title, body, tags = [], media = [] } = question;
  // The form edits copies, so leaving it without saving does not alter the question's own media
  // list. Tags become text again: `["a", "b"]` is shown as "#a #b".
  open(
    { id, title, body, tags: tags.map((tag) => `#${tag}`).join(" "), media: [...media], pending: 0 },
    done,
  );
};

function open(fresh: Draft, done: (question: QaQuestion) => void): void {
  draft = fresh;
  stored = done;
  // Holds on to `fresh` rather than reading `draft` later, so the entry that is closed is the one
  // this sheet was opened for.
  sheet.open(() => closeMedia(fresh));
}

function submitAsk() {
  const { id, media } = draft;
  const tags = parseTags(draft.tags);
  const title = draft.title.trim();
  if (!title) return alert("تیتر پرسش را بنویسید");
  if (!tags.length) {
    alert("حداقل یک هشتگ با # اضافه کنید.\nمثال: #نقاشی #دیوار");
    return byId("askTags").focus();
  }
  const text = { title, body: draft.body.trim(), tags, media: [...media] };
  const question = id ? editQuestion(id, text) : askQuestion(text);
  // Without a resulting question the sheet stays open and the draft is kept, so the user can try
  // again.
  if (!question) return;
  sheet.close();
  stored(question);
}
