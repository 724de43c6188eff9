/*
 * Builds a sheet for reporting a person and gives back the function that opens it. Each opening
 * sets `target` and a new `report`, which the fields, the picture button and `send` then share. A
 * stored report goes on to the caller's `reported` callback.
 */
import { html } from "lit-html";
import { pictureAddress } from "../common/picture-address.ts";
import { reportUser, type UserReport } from "../core/social/reports.ts";
import { chooseFile, PICTURE_FILES } from "../media/choose-file.ts";
import { compressImageToLimit } from "../media/img-utils.ts";
import { refusePicture } from "../media/picture.ts";
import { addedMark, cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";

/** The form in which the user reports somebody, with a picture if he has one. */
export interface ReportWords {
  title: string;
  line?: string;
  placeholder: string;
  /** What an empty description is answered with. */
  empty: string;
  done: string;
}

export function reportForm(words: ReportWords, reported: (report: UserReport) => void = () => {}) {
  let target = { id: "", name: "" };
  let report = { text: "", proof: "" };
  const sheet = formSheet("reportSheet", () => ({
    title: words.title,
    body: html`
      ${words.line ? html`<p class="muted">${words.line}</p>` : ""}
      ${field("", report, "text", { placeholder: words.placeholder, lines: 4 })}
      <button class="btn-neutral wide" type="button" @click=${pickProof}>${report.proof ? "تغییر عکس مدرک" : "📎 افزودن عکس مدرک"}</button>
      ${report.proof ? html`<img class="proof-picture" src=${pictureAddress(report.proof)} alt="مدرک">` : ""}
      ${addedMark(report.proof)}`,
    actions: html`<button class="btn-primary" type="button" @click=${send}>ارسال</button>${cancelButton()}`,
  }));

  async function pickProof(): Promise<void> {
    // Choosing and compressing take time, and the sheet may be opened for somebody else meanwhile.
    // The picture then lands in the old report, not in the new one.
    const current = report;
    const file = await chooseFile({ accept: PICTURE_FILES });
    if (!file) return;
    const picture = await compressImageToLimit(file);
    if (!picture) return void refusePicture();
    current.proof = picture;
    sheet.draw();
  }

  // A text of spaces alone counts as empty. Then, or when the report is not stored, the sheet
  // stays open with everything in it.
  function send() {
    const text = report.text.trim();
    if (!text) return alert(words.empty);
    const stored = reportUser(target, text, report.proof || null);
    if (!stored) return;
    sheet.close();
    reported(stored);
    alert(words.done);
  }

  return (person: { id: string; name: string }): void => {
    target = person;
    // A new object, so neither text nor picture passes from one person to the next.
    report = { text: "", proof: "" };
    sheet.open();
  };
}
