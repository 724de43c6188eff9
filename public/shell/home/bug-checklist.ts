/*
 * Draws the list of bug notes and its badge from the stored notes, first after a short delay and
 * then whenever the store reports a change under "bugReports". The controls of a row change notes
 * through BugReport and draw nothing themselves, so the list relies on that report to catch up.
 */
import { html, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { formatDate } from "../../common/jalali.ts";
import type { BugNote } from "../../core/bug-notes/bug-notes.ts";
import { AppDB } from "../../core/store/db.ts";
import { byId, isTicked } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { BugReport } from "../bug-report.ts";

/** The bug notes on the home screen, to be ticked off. */

const PREVIEW_LENGTH = 140;
/** The figures stand on the screen before the notes below them. */
const DRAWN_MS = 200;

export function startBugChecklist(): void {
  setTimeout(renderBugChecklist, DRAWN_MS);
  AppDB.onChange((key) => {
    if (key === "bugReports") renderBugChecklist();
  });
  byId("newReport").onclick = BugReport.openForm;
}

export function clearDoneReports(): void {
  if (!confirm("همه گزارشهای انجامشده حذف شوند؟")) return;
  // Writes back the notes still open as one new list, rather than removing the done ones singly.
  BugReport.save(BugReport.load().filter(({ done }) => !done));
}

function renderBugChecklist(): void {
  const notes = BugReport.load();
  const open = notes.filter(({ done }) => !done).length;
  // With three notes, all done, the badge reads "۰ باز"; with no notes at all it is a bare "۰".
  byId("bugOpenBadge").textContent = notes.length ? `${open || "۰"} باز` : "۰";
  render(
    notes.length ? notes.map(row) : html`<p class="nothing">گزارشی ثبت نشده.</p>`,
    byId("bugChecklistBox"),
  );
}

function row({ id, page, text, author, createdAt, done }: BugNote) {
  const preview = text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}…` : text;
  // A date that cannot be parsed is left out along with its dot, so the line shows no empty gap.
  const day = Number.isNaN(Date.parse(createdAt)) ? "" : html`${dot}${formatDate(createdAt)}`;
  const remove = () => {
    if (confirm("این گزارش حذف شود؟")) BugReport.remove(id);
  };
  // `live` compares with the box as it stands on screen, not with the value drawn last, so a
  // redraw puts a tick back to what is stored.
  return html`<div class="row ruled ${done ? "bug-done" : ""}" data-bug-id=${id}>
    <input type="checkbox" aria-label="انجام شد" .checked=${live(done)}
      @change=${(event: Event) => BugReport.setDone(id, isTicked(event))}>
    <button class="bug-note" type="button" @click=${() => BugReport.openDetail(id)}>
      <span><b>[${page}]</b> ${preview}</span><small>${author}${day}${dot}لمس برای متن کامل</small>
    </button>
    <button class="text-btn" type="button" @click=${remove}>حذف</button>
  </div>`;
}
