import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { todayLocal } from "../common/jalali.ts";
import { formatNumber } from "../common/money.ts";
import type { Customer } from "../common/records.ts";
import { getText, takeText } from "../common/texts.ts";
import { findCustomer } from "../core/customers/customers.ts";
import { emptyDraft, type JobDraft, phoneOwnerInTheWay, storeNewJob } from "../core/jobs/new-job.ts";
import { OFFERED, type OfferedStatus, STATUSES } from "../core/jobs/record.ts";
import { radio } from "../ui/choice.ts";
import { dateField, fillDateSelects, readDateSelects } from "../ui/date-picker.ts";
import { typedIn } from "../ui/dom.ts";
import { drawnSheet } from "../ui/drawn-sheet.ts";
import { attachmentFields, attachmentsPending, dropRecording } from "./attachments.ts";
import { checklistEditor } from "./checklist.ts";
import { customerFields, noSuggestions, pickCustomer } from "./customer-fields.ts";
import { positionFields } from "./location.ts";
import { redraw } from "./screen-state.ts";

const START = ["jYear", "jMonth", "jDay"] as const;
const COLORS = ["#ffffff", "#dcfce7", "#fef9c3", "#fee2e2", "#dbeafe", "#f3e8ff"];

let draft = emptyDraft("job");
let suggestions = noSuggestions();

const sheet = drawnSheet(
  "jobFormSheet",
  () => ({
    title: draft.kind === "job" ? "کار جدید" : "نوبت جدید",
    body: fields(),
    actions: html`
      <button class="btn-primary" type="button" ?disabled=${attachmentsPending(draft)} @click=${saveJob}>ذخیره</button>
      <button class="btn-neutral" type="button" @click=${() => sheet.close()}>انصراف</button>`,
  }),
  true,
);

export const openNewJob = (customerId?: string) => openJobForm("job", customerId);
export const openNewAppointment = (customerId?: string) => openJobForm("appointment", customerId);

function openJobForm(kind: JobDraft["kind"], customerId?: string): void {
  draft = emptyDraft(kind, startDate());
  suggestions = noSuggestions();
  const customer = findCustomer(customerId);
  if (customer) pickCustomer(draft, suggestions, customer);
  sheet.open(dropRecording);
  fillDateSelects(START, draft.scheduledAt);
}

/** The day that the calendar handed over, once; a text of another form is left where it is. */
function startDate(): string {
  return /^\d{4}-\d{2}-\d{2}/.test(getText("jobPrefillDate"))
    ? takeText("jobPrefillDate").slice(0, 10)
    : todayLocal();
}

function fields(): TemplateResult {
  const { kind } = draft;
  const typed = (field: "title" | "address" | "description") => (event: Event) => {
    draft[field] = typedIn(event);
  };
  const title = kind === "job" ? "عنوان کار *" : "عنوان نوبت *";
  return html`
    <div class="field"><span class="field-label">مشتری</span>
      ${customerFields(draft, suggestions, sheet.draw, { onFocus: true })}</div>
    <div class="field"><input name="title" placeholder=${title} aria-label=${title} .value=${live(draft.title)}
      @input=${typed("title")}></div>
    <div class="field"><label class="field-label" for="jobAddress">آدرس / محل کار</label>
      <input id="jobAddress" placeholder="آدرس متنی (خیابان، پلاک، …)" .value=${live(draft.address)}
        @input=${typed("address")}>
      ${positionFields(draft, sheet.draw)}</div>
    <div class="field"><span class="field-label">شرح کار / چکلیست</span>
      ${checklistEditor(draft.checklist, sheet.draw)}</div>
    <div class="field"><textarea placeholder="توضیح اضافه (اختیاری)" aria-label="توضیح اضافه"
      .value=${live(draft.description)} @input=${typed("description")}></textarea></div>
    <div class="field"><span class="field-label">پیوست (عکس / فیلم / صدا)</span>
      ${attachmentFields(draft, sheet.draw)}</div>
    ${kind === "job" ? price() : nothing}
    <div class="field"><label class="field-label" for="jobStatus">وضعیت</label>${statusSelect()}</div>
    <div class="field"><span class="field-label">رنگ کارت (اختیاری — خالی = رنگ وضعیت)</span>${swatches()}</div>
    ${dateField("از تاریخ (شمسی)", START)}`;
}

function price(): TemplateResult {
  const { contractPrice } = draft;
  const amountTyped = (event: Event) => {
    draft.amount = typedIn(event);
  };
  const toggleContractPrice = () => {
    draft.contractPrice = !contractPrice;
    draft.amount = "";
    sheet.draw();
  };
  const placeholder = contractPrice ? "طبق قرارداد" : "مبلغ توافقی (تومان)";
  return html`<div class="field">
    <input class="money-input" name="amount" inputmode="numeric" placeholder=${placeholder} aria-label=${placeholder}
      ?disabled=${contractPrice} .value=${live(formatNumber(draft.amount))} @input=${amountTyped}>
    <label class="choice"><input type="checkbox" .checked=${live(contractPrice)} @change=${toggleContractPrice}>
      طبق قرارداد</label></div>`;
}

function statusSelect(): TemplateResult {
  const look = STATUSES[draft.status];
  const choose = (event: Event) => {
    draft.status = typedIn(event) as OfferedStatus;
    sheet.draw();
  };
  return html`<select id="jobStatus" class="status-select" ?disabled=${draft.kind === "appointment"}
    style="--tint:${look.color};--ink:${look.ink}" @change=${choose}>
    ${OFFERED.map(
      (status) =>
        html`<option value=${status} ?selected=${status === draft.status}>${STATUSES[status].choice}</option>`,
    )}</select>`;
}

function swatches(): TemplateResult {
  const pickColor = (color: string | null) => () => {
    draft.color = color;
    sheet.draw();
  };
  return html`<div class="swatches">${[null, ...COLORS].map(
    (color) => html`<button type="button" class=${color === draft.color ? "chosen" : ""}
      title=${color ?? "پیشفرض وضعیت"} style=${color ? `--tint:${color}` : ""}
      aria-pressed=${color === draft.color ? "true" : "false"} @click=${pickColor(color)}>${color ? "" : "∅"}</button>`,
  )}</div>`;
}

function saveJob(): void {
  if (!draft.title.trim()) {
    alert("عنوان کار را وارد کنید");
    return;
  }
  draft.scheduledAt = readDateSelects(START);
  const owner = phoneOwnerInTheWay(draft);
  if (owner) openPhoneConflict(owner);
  else store();
}

function store(phoneOwner?: "rename" | "new"): void {
  if (!storeNewJob(draft, phoneOwner)) return;
  sheet.close();
  redraw.list();
}

let conflict: { owner: Customer; choice: "rename" | "new" } | null = null;

const conflictSheet = drawnSheet("phoneConflictSheet", () => {
  if (!conflict) return null;
  const asked = conflict;
  const option = (choice: "rename" | "new", text: string) =>
    radio("phoneConflict", choice, asked.choice === choice, text, () => {
      asked.choice = choice;
    });
  return {
    title: "شماره تکراری",
    body: html`<p>این شماره برای <b>${asked.owner.name || "مشتری"}</b> ثبت شده است. کدام گزینه را میخواهید؟</p>
      ${option("rename", "نام مشتری را عوض کن (همین شماره، نام جدید)")}
      ${option("new", "مشتری جدید با این شماره ساخته شود")}`,
    actions: html`
      <button class="btn-primary" type="button" @click=${confirmPhoneConflict}>تأیید</button>
      <button class="btn-neutral" type="button" @click=${() => conflictSheet.close()}>انصراف</button>`,
  };
});

function openPhoneConflict(owner: Customer): void {
  conflict = { owner, choice: "rename" };
  conflictSheet.open();
}

function confirmPhoneConflict(): void {
  const choice = conflict?.choice;
  conflictSheet.close();
  store(choice);
}
