/*
 * Edits one part of a job at a time: customer and title, dates, status or address. Opening a sheet
 * copies the job's values into a module variable that the fields write to, so the variable must be
 * filled before `open` draws the body. Saving goes through `changeProfileJob`, whose callback
 * alters the job. A sheet closes once that reports success; otherwise it stays open with what was
 * typed.
 */
import { html, type TemplateResult } from "lit-html";
import { todayLocal } from "../common/jalali.ts";
import { hasWebPosition, webPosition } from "../common/position.ts";
import type { Job } from "../common/records.ts";
import type { Meant } from "../core/customers/meant.ts";
import { type CustomerFields, giveJobCustomer, whoIsMeantFor } from "../core/jobs/job-customer.ts";
import {
  customerOf,
  isAppointment,
  jobPosition,
  OFFERED,
  type OfferedStatus,
  STATUSES,
} from "../core/jobs/record.ts";
import { cancelButton, formSheet, listSheet } from "../ui/drawn-sheet.ts";
import { dateField, field, tickField } from "../ui/fields.ts";
import { customerFields, noSuggestions } from "./customer-fields.ts";
import { settleCustomer } from "./customer-question.ts";
import { positionText, savedIn, takePosition } from "./location.ts";
import { changeProfileJob, profileJob } from "./screen-state.ts";

/** The small sheets of the profile. Each writes the job at once. */

const buttons = (save: () => void): TemplateResult => html`
  <button class="btn-primary" type="button" @click=${save}>ذخیره</button>
  ${cancelButton()}`;

// customer and title

let customer: CustomerFields & { title: string };
let suggestions = noSuggestions();

const customerSheet = formSheet("jobCustomerSheet", () => ({
  title: "ویرایش مشتری و عنوان",
  body: html`
    ${field("عنوان کار", customer, "title")}
    <div class="field"><span class="field-label">مشتری</span>${customerFields(customer, suggestions)}</div>`,
  actions: buttons(saveJobEditCustomer),
}));

export function openJobEditCustomer(): void {
  const job = profileJob();
  if (!job) return;
  // The source is chosen once for both values. A known customer without a phone shows an empty
  // field, not the guest phone that the job may also hold.
  const known = customerOf(job);
  customer = {
    title: job.title ?? "",
    customerName: (known ? known.name : job.guestName) ?? "",
    customerPhone: (known ? known.phone : job.guestPhone) ?? "",
    pickedId: known?.id ?? null,
  };
  suggestions = noSuggestions();
  customerSheet.open();
}

function saveJobEditCustomer(): void {
  // Either a name or a phone is enough; blanks count as empty.
  if (!customer.customerName.trim() && !customer.customerPhone.trim()) {
    alert("نام یا تلفن را وارد کنید.");
    return;
  }
  const job = profileJob();
  // `storeCustomer` runs at once when the customer is clear, or after the user has answered the
  // question.
  if (job) settleCustomer(whoIsMeantFor(job, customer), customer.customerPhone, storeCustomer);
}

function storeCustomer(meant: Meant): void {
  const stored = changeProfileJob((job) => {
    // An emptied title keeps the old one, and a job that had none gets the general word.
    job.title = customer.title.trim() || job.title || "کار";
    giveJobCustomer(job, meant);
  });
  if (stored) customerSheet.close();
}

// dates

const dates = { which: "start" as "start" | "end", day: "", unknown: false };

const dateSheet = formSheet("jobDateSheet", () => ({
  title: dates.which === "end" ? "تاریخ پایان" : "تاریخ شروع",
  body: html`
    ${dates.which === "end" ? tickField("پایان نامعلوم", dates, "unknown") : ""}
    <div ?inert=${dates.unknown}>${dateField("", dates, "day", { ids: ["jedYear", "jedMonth", "jedDay"], years: [2, 2] })}</div>`,
  actions: buttons(saveJobEditDate),
}));

export function openJobEditDate(which: "start" | "end"): void {
  const job = profileJob();
  if (!job) return;
  const end = which === "end" ? job.scheduledEnd : null;
  // An end is unknown when it is marked so or when no date is there. The tick starts from that,
  // and the date box below is inert while it is set.
  const unknown = which === "end" && (!!job.endUnknown || !job.scheduledEnd);
  // The picker needs a day even if the end is unknown: it takes the planned end, else the start,
  // else today. A job that starts on the 3rd with no end opens with the tick set and the 3rd
  // ready.
  Object.assign(dates, { which, unknown, day: end || job.scheduledAt || todayLocal() });
  dateSheet.open();
}

function saveJobEditDate(): void {
  const { which, day, unknown } = dates;
  const stored = changeProfileJob((job) => {
    if (which === "start") {
      job.scheduledAt = day;
      // An appointment's end moves with its start to the same day. One without an end gets none,
      // and other jobs keep theirs.
      if (isAppointment(job) && job.scheduledEnd) job.scheduledEnd = day;
    } else Object.assign(job, { endUnknown: unknown, scheduledEnd: unknown ? null : day });
  });
  if (stored) dateSheet.close();
}

// status

const statusSheet = listSheet("jobStatusSheet", () => ({
  title: "وضعیت کار",
  body: OFFERED.map((status) => {
    const { choice, color, ink } = STATUSES[status];
    return html`<button class="wide status-choice" type="button" style="--tint:${color};--ink:${ink}"
      @click=${() => applyJobStatus(status)}>${choice}</button>`;
  }),
  actions: cancelButton(),
}));

export const openJobEditStatus = (): void => statusSheet.open();

/**
 * There is no save button here: the tap on a status stores it.
 */
function applyJobStatus(status: OfferedStatus): void {
  if (changeProfileJob((job) => setStatus(job, status))) statusSheet.close();
}

/** A job that is done has an end: today, when none was planned. One that was marked done too early ends anew. */
function setStatus(job: Job, status: OfferedStatus): void {
  // Worked out before `status` is overwritten, as it needs the old one. Done on the 3rd without a
  // planned end, a job gets the 3rd as both `completedAt` and end. Reopened and done again on the
  // 8th, the two still match, so the end moves to the 8th. With an end planned for the 5th they
  // differ, and the 5th stays.
  const wasReopened = job.status !== "done" && !!job.completedAt && job.scheduledEnd === job.completedAt;
  job.status = status;
  // Other statuses leave `completedAt` in place, which is what lets a reopened job be recognised
  // later.
  if (status !== "done") return;
  const today = todayLocal();
  job.completedAt = today;
  if (job.endUnknown || !job.scheduledEnd || wasReopened)
    Object.assign(job, { endUnknown: false, scheduledEnd: today });
}

// address

let place: { address: string; lat: number | null; lng: number | null };
let hint = "";

const addressSheet = formSheet("jobAddressSheet", () => ({
  title: "آدرس / محل کار",
  body: html`
    ${field("", place, "address", { placeholder: "آدرس متنی (خیابان، پلاک، …)" })}
    <button class="btn-neutral wide" type="button" @click=${jobProfileGetLocation}>📍 موقعیت فعلی</button>
    <p class="muted">${hint}</p>`,
  actions: buttons(saveJobEditAddress),
}));

export function openJobEditAddress(): void {
  const job = profileJob();
  if (!job) return;
  const position = jobPosition(job);
  // The nulls stand for no position; a known one overwrites them, and spreading null adds nothing.
  place = { address: job.address ?? "", lat: null, lng: null, ...position };
  hint = position ? `موقعیت: ${position.lat}, ${position.lng}` : "";
  addressSheet.open();
}

async function jobProfileGetLocation(): Promise<void> {
  if (!hasWebPosition()) return alert("موقعیتیاب در دسترس نیست.");
  // Remembers which opening of the sheet asked. Each opening makes a new `place`, so an answer
  // that comes late is written to the old object and leaves the hint of the new one alone.
  const asked = place;
  hint = "در حال دریافت موقعیت…";
  try {
    takePosition(asked, await webPosition(15_000));
    if (asked === place) hint = positionText(asked);
  } catch {
    if (asked === place) hint = "دریافت موقعیت ناموفق بود.";
  }
  addressSheet.draw();
}

function saveJobEditAddress(): void {
  const stored = changeProfileJob((job) => {
    job.address = place.address.trim();
    // When `jobPosition` gives null, `Object.assign` adds nothing, so saving just the text keeps
    // the position the job already had.
    Object.assign(job, jobPosition(place));
  });
  if (!stored) return;
  // Called after the store has succeeded, with the id of the job that was written.
  savedIn(profileJob()!.id, place);
  addressSheet.close();
}
