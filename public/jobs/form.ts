/*
 * Draws the sheet in which a new job or appointment is typed, and stores it. Both kinds share one
 * module-level draft and one set of suggestions, which each opening replaces before the sheet is
 * drawn. The fields are handed the draft itself, so saving reads everything from there. A save
 * goes from the title check to the question of who the customer is and then to storing, and the
 * sheet closes only once a job came back.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { todayLocal } from "../common/jalali.ts";
import { takeText } from "../common/texts.ts";
import { findCustomer } from "../core/customers/customers.ts";
import type { Meant } from "../core/customers/meant.ts";
import { emptyDraft, type JobDraft, storeNewJob, whoIsMeantIn } from "../core/jobs/new-job.ts";
import { OFFERED, type OfferedStatus, STATUSES } from "../core/jobs/record.ts";
import { typedIn } from "../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../ui/drawn-sheet.ts";
import { dateField, field, moneyField, tickField } from "../ui/fields.ts";
import { attachmentFields, attachmentsPending, dropRecording } from "./attachments.ts";
import { checklistEditor } from "./checklist.ts";
import { customerFields, noSuggestions, pickCustomer } from "./customer-fields.ts";
import { settleCustomer } from "./customer-question.ts";
import { positionFields, savedIn } from "./location.ts";
import { redraw } from "./screen-state.ts";

/**
 * Offered as card colours after a null choice, which leaves the colour to the status.
 */
const COLORS = ["#ffffff", "#dcfce7", "#fef9c3", "#fee2e2", "#dbeafe", "#f3e8ff"];

/**
 * Replaced as a whole, not emptied: a position still being fetched for an earlier form keeps
 * writing into that form's own object and cannot reach the new one.
 */
let draft = emptyDraft("job");
let suggestions = noSuggestions();

/**
 * Title, body and buttons come from a function, so each drawing reads the draft of that moment and
 * not the one that stood when the module loaded.
 */
const sheet = formSheet(
  "jobFormSheet",
  () => ({
    title: draft.kind === "job" ? "کار جدید" : "نوبت جدید",
    body: fields(),
    actions: html`
      ${saveButton("ذخیره", saveJob, attachmentsPending(draft))}
      ${cancelButton()}`,
  }),
  { full: true },
);

export const openNewJob = (customerId?: string, date?: string) => openJobForm("job", customerId, date);
export const openNewAppointment = (customerId?: string, date?: string) =>
  openJobForm("appointment", customerId, date);

/**
 * The draft has to be new before pickCustomer fills it, and filled before the sheet opens, so that
 * the first drawing shows the customer. When findCustomer finds nobody, the form opens with no
 * customer picked.
 */
function openJobForm(kind: JobDraft["kind"], customerId?: string, date = ""): void {
  draft = emptyDraft(kind, startDate(date));
  suggestions = noSuggestions();
  const customer = findCustomer(customerId);
  if (customer) pickCustomer(draft, suggestions, customer);
  sheet.open(dropRecording);
}

/** The day that the address names, or that the calendar handed over, once. */
function startDate(asked: string): string {
  // The asked day wins over the handed one. takeText still runs each time, because the array is
  // built before find looks at it.
  const day = [asked, takeText("jobPrefillDate")].find((text) => /^\d{4}-\d{2}-\d{2}/.test(text));
  // A time after the day is cut off: "2024-05-01T09:30" gives "2024-05-01". With no text that
  // begins like a date, the form starts at today.
  return day?.slice(0, 10) ?? todayLocal();
}

/**
 * Only a job gets the price fields. Parts whose look depends on more than a typed text receive
 * sheet.draw, so that they can have the whole sheet drawn again.
 */
function fields(): TemplateResult {
  const { kind } = draft;
  return html`
    <div class="field"><span class="field-label">مشتری</span>
      ${customerFields(draft, suggestions, { onFocus: true })}</div>
    ${field("", draft, "title", { placeholder: kind === "job" ? "عنوان کار *" : "عنوان نوبت *" })}
    <div class="field">
      ${field("آدرس / محل کار", draft, "address", { id: "jobAddress", placeholder: "آدرس متنی (خیابان، پلاک، …)" })}
      ${positionFields(draft, sheet.draw)}</div>
    <div class="field"><span class="field-label">شرح کار / چکلیست</span>
      ${checklistEditor(draft.checklist, sheet.draw)}</div>
    ${field("", draft, "description", { placeholder: "توضیح اضافه (اختیاری)", lines: 2 })}
    <div class="field"><span class="field-label">پیوست (عکس / فیلم / صدا)</span>
      ${attachmentFields(draft, sheet.draw)}</div>
    ${kind === "job" ? price() : nothing}
    <div class="field"><label class="field-label" for="jobStatus">وضعیت</label>${statusSelect()}</div>
    <div class="field"><span class="field-label">رنگ کارت (اختیاری — خالی = رنگ وضعیت)</span>${swatches()}</div>
    ${dateField("از تاریخ (شمسی)", draft, "scheduledAt", { ids: ["jYear", "jMonth", "jDay"] })}`;
}

function price(): TemplateResult {
  const { contractPrice } = draft;
  const placeholder = contractPrice ? "طبق قرارداد" : "مبلغ توافقی (تومان)";
  // Sets the amount to 0 without looking at the tick, so that a sum typed earlier, say 500000,
  // does not stay in the draft behind a disabled field.
  const empty = () => {
    draft.amount = 0;
  };
  return html`
    ${moneyField("", draft, "amount", { placeholder, disabled: contractPrice })}
    ${tickField("طبق قرارداد", draft, "contractPrice", { changed: empty })}`;
}

function statusSelect(): TemplateResult {
  const look = STATUSES[draft.status];
  const choose = (event: Event) => {
    // The cast holds because the options are made from OFFERED alone.
    draft.status = typedIn(event) as OfferedStatus;
  };
  return html`<select id="jobStatus" class="status-select" ?disabled=${draft.kind === "appointment"}
    style="--tint:${look.color};--ink:${look.ink}" @change=${choose}>
    ${OFFERED.map(
      (status) =>
        html`<option value=${status} ?selected=${status === draft.status}>${STATUSES[status].choice}</option>`,
    )}</select>`;
}

function swatches(): TemplateResult {
  // Returns a handler for each colour; null is a choice of its own and clears a colour picked
  // before.
  const pickColor = (color: string | null) => () => {
    draft.color = color;
  };
  return html`<div class="swatches">${[null, ...COLORS].map(
    (color) => html`<button type="button" class=${color === draft.color ? "chosen" : ""}
      title=${color ?? "پیشفرض وضعیت"} style=${color ? `--tint:${color}` : ""}
      aria-pressed=${color === draft.color ? "true" : "false"} @click=${pickColor(color)}>${color ? "" : "∅"}</button>`,
  )}</div>`;
}

function saveJob(): void {
  // A title of spaces alone counts as missing; the sheet stays open with the draft as it is.
  if (!draft.title.trim()) {
    alert("عنوان کار را وارد کنید");
    return;
  }
  // Storing is handed over as the last step, since it needs to know who is meant, and that is
  // settled in there.
  settleCustomer(whoIsMeantIn(draft), draft.customerPhone, store);
}

function store(meant: Meant): void {
  const job = storeNewJob(draft, meant);
  // Without a stored job the sheet stays open and nothing typed is lost.
  if (!job) return;
  // Ties this very draft object to the new job's id, so that a position arriving after the sheet
  // has closed still reaches the job.
  savedIn(job.id, draft);
  sheet.close();
  redraw.list();
}
