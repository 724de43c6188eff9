import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { todayLocal } from "../common/jalali.ts";
import { hasWebPosition, webPosition } from "../common/position.ts";
import type { Job } from "../common/records.ts";
import { type CustomerFields, giveJobCustomer } from "../core/jobs/job-customer.ts";
import { customerOf, jobPosition, OFFERED, type OfferedStatus, STATUSES } from "../core/jobs/record.ts";
import { dateSelects, fillDateSelects, readDateSelects } from "../ui/date-picker.ts";
import { typedIn } from "../ui/dom.ts";
import { drawnSheet } from "../ui/drawn-sheet.ts";
import { customerFields, noSuggestions } from "./customer-fields.ts";
import { positionText } from "./location.ts";
import { changeProfileJob, profileJob } from "./screen-state.ts";

/** The small sheets of the profile. Each writes the job at once. */

const buttons = (save: () => void, close: () => void): TemplateResult => html`
  <button class="btn-primary" type="button" @click=${save}>ذخیره</button>
  <button class="btn-neutral" type="button" @click=${close}>انصراف</button>`;

// customer and title

let customer: CustomerFields & { title: string };
let suggestions = noSuggestions();

const customerSheet = drawnSheet("jobCustomerSheet", () => ({
  title: "ویرایش مشتری و عنوان",
  body: html`
    <label class="field"><span class="field-label">عنوان کار</span>
      <input name="title" .value=${live(customer.title)} @input=${(event: Event) => (customer.title = typedIn(event))}></label>
    <div class="field"><span class="field-label">مشتری</span>
      ${customerFields(customer, suggestions, customerSheet.draw)}</div>`,
  actions: buttons(saveJobEditCustomer, customerSheet.close),
}));

export function openJobEditCustomer(): void {
  const job = profileJob();
  if (!job) return;
  const known = customerOf(job);
  customer = {
    title: job.title ?? "",
    customerName: (known ? known.name : job.guestName) ?? "",
    customerPhone: (known ? known.phone : job.guestPhone) ?? "",
    pickedId: null,
  };
  suggestions = noSuggestions();
  customerSheet.open();
}

function saveJobEditCustomer(): void {
  if (!customer.customerName.trim() && !customer.customerPhone.trim()) {
    alert("نام یا تلفن را وارد کنید.");
    return;
  }
  const stored = changeProfileJob((job) => {
    job.title = customer.title.trim() || job.title || "کار";
    giveJobCustomer(job, customer);
  });
  if (stored) customerSheet.close();
}

// dates

const DATE = ["jedYear", "jedMonth", "jedDay"] as const;
let which: "start" | "end" = "start";
let unknown = false;

const dateSheet = drawnSheet("jobDateSheet", () => ({
  title: which === "end" ? "تاریخ پایان" : "تاریخ شروع",
  body: html`
    ${
      which === "end"
        ? html`<label class="choice"><input type="checkbox" .checked=${live(unknown)} @change=${() => {
            unknown = !unknown;
            dateSheet.draw();
          }}> پایان نامعلوم</label>`
        : ""
    }
    <div ?inert=${unknown}>${dateSelects(DATE)}</div>`,
  actions: buttons(saveJobEditDate, dateSheet.close),
}));

export function openJobEditDate(mode: "start" | "end"): void {
  const job = profileJob();
  if (!job) return;
  which = mode;
  unknown = mode === "end" && (!!job.endUnknown || !job.scheduledEnd);
  dateSheet.open();
  const end = mode === "end" ? job.scheduledEnd : null;
  fillDateSelects(DATE, end || job.scheduledAt || todayLocal(), 2, 2);
}

function saveJobEditDate(): void {
  const date = readDateSelects(DATE);
  const stored = changeProfileJob((job) => {
    if (which === "start") job.scheduledAt = date;
    else Object.assign(job, { endUnknown: unknown, scheduledEnd: unknown ? null : date });
  });
  if (stored) dateSheet.close();
}

// status

const statusSheet = drawnSheet("jobStatusSheet", () => ({
  title: "وضعیت کار",
  body: OFFERED.map((status) => {
    const { choice, color, ink } = STATUSES[status];
    return html`<button class="wide status-choice" type="button" style="--tint:${color};--ink:${ink}"
      @click=${() => applyJobStatus(status)}>${choice}</button>`;
  }),
  actions: html`<button class="btn-neutral" type="button" @click=${() => statusSheet.close()}>انصراف</button>`,
}));

export const openJobEditStatus = (): void => statusSheet.open();

function applyJobStatus(status: OfferedStatus): void {
  if (changeProfileJob((job) => setStatus(job, status))) statusSheet.close();
}

/** A job that is done has an end: today, when none was planned. */
function setStatus(job: Job, status: OfferedStatus): void {
  job.status = status;
  if (status !== "done") return;
  const today = todayLocal();
  job.completedAt = today;
  if (job.endUnknown || !job.scheduledEnd) Object.assign(job, { endUnknown: false, scheduledEnd: today });
}

// address

let place: { address: string; lat: number | null; lng: number | null };
let hint = "";

const addressSheet = drawnSheet("jobAddressSheet", () => ({
  title: "آدرس / محل کار",
  body: html`
    <div class="field"><input name="address" placeholder="آدرس متنی (خیابان، پلاک، …)" aria-label="آدرس"
      .value=${live(place.address)} @input=${(event: Event) => (place.address = typedIn(event))}></div>
    <button class="btn-neutral wide" type="button" @click=${jobProfileGetLocation}>📍 موقعیت فعلی</button>
    <p class="muted">${hint}</p>`,
  actions: buttons(saveJobEditAddress, addressSheet.close),
}));

export function openJobEditAddress(): void {
  const job = profileJob();
  if (!job) return;
  const position = jobPosition(job);
  place = { address: job.address ?? "", lat: null, lng: null, ...position };
  hint = position ? `موقعیت: ${position.lat}, ${position.lng}` : "";
  addressSheet.open();
}

async function jobProfileGetLocation(): Promise<void> {
  if (!hasWebPosition()) return alert("موقعیتیاب در دسترس نیست.");
  const asked = place;
  hint = "در حال دریافت موقعیت…";
  addressSheet.draw();
  try {
    const { latitude, longitude } = await webPosition(15_000);
    Object.assign(asked, { lat: latitude, lng: longitude });
    if (asked === place) hint = positionText(asked);
  } catch {
    if (asked === place) hint = "دریافت موقعیت ناموفق بود.";
  }
  addressSheet.draw();
}

function saveJobEditAddress(): void {
  const stored = changeProfileJob((job) => {
    job.address = place.address.trim();
    Object.assign(job, jobPosition(place));
  });
  if (stored) addressSheet.close();
}
