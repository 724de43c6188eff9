/*
 * Draws two sheets over the stored bug notes, one to write a note and one to read, finish or
 * delete it. Their contents are functions over the module's own state, `draft` and `shown`, so
 * that state has to be set before a sheet is opened.
 */
import { html } from "lit-html";
import { type BugNote, loadNotes, removeNote, setNoteDone } from "../core/bug-notes/bug-notes.ts";
import { dot } from "../ui/dotted.ts";
import { closeButton, formSheet, listSheet, saveButton } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { addBugNote, pageLabel } from "./bug-page.ts";

/** The form of a bug note, and the sheet that shows one whole. */

const draft = { text: "" };

const form = formSheet("bugReportOverlay", () => ({
  title: "گزارش اشکال",
  body: html`
    <p class="muted">هر مشکلی دیدی اینجا بنویس. با خروجی لیست دستمزد برای مدیر ارسال میشود.</p>
    ${field("", draft, "text", {
      id: "bugReportText",
      placeholder: "توضیح مشکل... (مثلاً: دکمه ذخیره کار نمیکند)",
      lines: 5,
    })}
    <p class="muted">صفحه فعلی: <span id="bugReportPage">${pageLabel()}</span></p>`,
  actions: [saveButton("ارسال گزارش", submitForm), closeButton()],
}));

function openForm(): void {
  // The draft outlives the sheet; without this, text from an earlier, abandoned report would come
  // back.
  draft.text = "";
  form.open();
}

/**
 * Either refusal returns before the sheet closes, so the typed text stays for another try. Text of
 * spaces alone is refused, but accepted text is handed on untrimmed.
 */
function submitForm() {
  if (!draft.text.trim()) return alert("متن گزارش را بنویسید");
  if (!addBugNote(draft.text)) return alert("گزارش ذخیره نشد — حافظه دستگاه پر است.");
  form.close();
  alert("گزارش ثبت شد. با «خروجی لیست دستمزد» برای مدیر بفرست.");
}

let shown: BugNote;

const detail = listSheet("bugDetailOverlay", () => {
  // Closes the sheet once the action has run. Deleting does without it, because a declined
  // question must leave the sheet open.
  const act = (action: () => void) => () => {
    action();
    detail.close();
  };
  const remove = () => {
    if (!confirm("این گزارش حذف شود؟")) return;
    removeNote(shown.id);
    detail.close();
  };
  const { page, author, createdAt, text } = shown;
  return {
    title: "گزارش اشکال",
    body: html`<p id="bugDetailMeta" class="muted">${page}${dot}${author}${dot}${new Date(createdAt).toLocaleString("fa-IR")}</p>
      <p id="bugDetailText" class="long-text">${text}</p>`,
    actions: html`
      <button id="bugDetailDoneBtn" class="btn-primary" type="button" @click=${act(() => setNoteDone(shown.id, true))}>انجام شد</button>
      <button id="bugDetailDelBtn" class="btn-danger" type="button" @click=${remove}>حذف</button>
      ${closeButton()}`,
  };
});

function openDetail(id: unknown) {
  // Ids are compared as strings, so the number 7 finds the note "7".
  const note = loadNotes().find((one) => one.id === String(id));
  if (!note) return alert("گزارش پیدا نشد");
  shown = note;
  detail.open();
}

export const bugSheets = { openForm, closeForm: form.close, submitForm, openDetail };
