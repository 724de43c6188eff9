/*
 * Renders the boxes of the classic invoice sheet and writes what the user enters straight into the
 * shared open form. After a change the handlers call changed, since the form is a plain object
 * that reports nothing by itself. The party and job buttons open pickers, whose choices pass
 * through takeParty and linkJob so that dependent fields follow. The seller's marks are the
 * exception: they come from the settings and are only shown.
 */
import { html, type TemplateResult } from "lit-html";
import { jalaliMonthDays } from "../../common/jalali.ts";
import { compare } from "../../common/order.ts";
import type { Job, PayStatus } from "../../common/records.ts";
import { changeCustomer, findCustomer } from "../../core/customers/customers.ts";
import type { ClassicForm } from "../../core/invoices/classic.ts";
import { loadSettings } from "../../core/invoices/settings.ts";
import { findJob } from "../../core/jobs/record.ts";
import { AppDB } from "../../core/store/db.ts";
import { mayUnlink } from "../../sheets/job-amount.ts";
import { typedIn } from "../../ui/dom.ts";
import { dotted } from "../../ui/dotted.ts";
import { field } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { sellerMarks } from "../print/facts.ts";
import { linkJob, takeParty } from "./classic-draft.ts";
import { changed, latin, open, selectAll } from "./classic-sheet.ts";
import { jobCustomer, openJobPicker } from "./job-picker.ts";
import { openPartyPicker } from "./party-picker.ts";

/** What stands around the table: party and job, seller and buyer, date and state, payment details and marks. */

export const links = (): TemplateResult => html`
  <div class="buttons">
    <button class="paper-box link" type="button" @click=${openParty}>
      <b>👤 طرف حساب / مشتری</b><small id="partySummary">${partySummary()}</small>
    </button>
    <button class="paper-box link" type="button" @click=${openJob}>
      <b>🔧 اتصال به کار</b><small id="jobSummary"><bdi>${written(jobSummary())}</bdi></small>
    </button>
  </div>`;

function partySummary(): unknown {
  const { alias, customerName } = open.form;
  // With both names known, the alias stands first and the customer's own name in brackets;
  // otherwise whichever exists is shown, or the prompt to choose.
  if (alias && customerName) return html`<bdi>${written(alias)}</bdi> (<bdi>${written(customerName)}</bdi>)`;
  return html`<bdi>${written(alias || customerName || "انتخاب مشتری + نام مستعار")}</bdi>`;
}

function jobSummary(): string {
  const { jobId } = open.form;
  // A job that is not found, or has no title, is shown by its id.
  return jobId ? findJob(jobId)?.title || jobId : "بدون کار مرتبط";
}

function openParty(): void {
  const { form } = open;
  openPartyPicker({
    party: { id: form.customerId, name: form.customerName, alias: form.alias },
    nobody: { title: "بدون طرف حساب / دستی", detail: "فقط نام روی فاکتور" },
    namesNobody: true,
    picked({ id, name, alias }) {
      const customer = findCustomer(id);
      // Must run before the id is written below, because it looks up the former customer by the
      // form's old id to tell which buyer details came from there.
      takeParty(form, customer, alias, name);
      // For an unknown customer takeParty empties the id, so the picked one is put back here. The
      // alias is remembered only on a customer that exists.
      if (!customer) form.customerId = id;
      else if (alias) changeCustomer(id, { lastAlias: alias });
      changed();
    },
    clear: {
      label: "حذف طرف حساب",
      run() {
        // Only the link and its names go; the entries in the buyer's box stay as they are.
        Object.assign(form, { customerId: "", customerName: "", alias: "" });
        changed();
      },
    },
  });
}

function openJob(): void {
  const { form, stored } = open;
  // Serves both the clear button and an empty pick. Nothing happens without a linked job, or when
  // mayUnlink declines for the stored invoice.
  const unlink = () => {
    if (!form.jobId || !mayUnlink(stored, form.jobId)) return;
    form.jobId = "";
    changed();
  };
  // Gives 1 for jobs of the invoice's customer and 0 for others, which puts the former on top and
  // sorts by newest within each group. Without a customer all get 0 and the date alone decides.
  const own = (job: Job) => Number(!!form.customerId && job.customerId === form.customerId);
  openJobPicker({
    jobId: form.jobId,
    jobs: [...AppDB.list("jobs")].sort(
      (a, b) => own(b) - own(a) || compare(b.createdAt ?? "", a.createdAt ?? ""),
    ),
    untitled: "کار",
    detail: (job) => dotted(jobCustomer(job) || job.guestName || "—", `${latin(job.amount ?? 0)} تومان`),
    none: () => "کاری یافت نشد",
    picked(jobId) {
      if (!jobId) return unlink();
      linkJob(form, jobId);
      changed();
    },
    clear: { label: "حذف اتصال کار", run: unlink },
  });
}

/**
 * Comes down to the six list fields of the form, so a key of another kind does not compile.
 */
type Lists = Extract<keyof ClassicForm, `${"seller" | "buyer"}${"Names" | "Phones" | "Addresses"}`>;

export const boxes = (): TemplateResult => html`
  <div class="paper-scroll">
    <div class="paper-boxes">
      ${party("فروشنده", ["sellerNames", "sellerPhones", "sellerAddresses"])}
      ${party("خریدار", ["buyerNames", "buyerPhones", "buyerAddresses"])}
      ${facts()}
    </div>
  </div>`;

const party = (heading: string, [names, phones, addresses]: [Lists, Lists, Lists]) => html`
  <section class="paper-box">
    <h3>${heading}</h3>
    ${entries("نام", names)} ${entries("تلفن", phones)} ${entries("آدرس", addresses)}
  </section>`;

/** Any number of entries, a row each. */
function entries(label: string, key: Lists): TemplateResult {
  // This is the form's own array, not a copy: the handlers below change it in place.
  const values = open.form[key];
  // An empty list gets one blank entry, as there would otherwise be no row to type into and no
  // button to add one.
  if (!values.length) values.push("");
  const put = (i: number) => (event: Event) => {
    values[i] = typedIn(event);
    changed();
  };
  const remove = (i: number) => () => {
    // The button for this appears only with two or more entries, so the last row cannot be
    // removed.
    values.splice(i, 1);
    changed();
  };
  const add = () => {
    values.push("");
    changed();
  };
  return html`<div id=${key}>
    ${values.map(
      (value, i) => html`<div class="row entry-row">
        <span>${i ? "" : label}</span>
        <input type=${label === "تلفن" ? "tel" : "text"} data-no-format="1" aria-label=${label} autocomplete="off" .value=${value} @input=${put(i)}>
        ${values.length > 1 ? html`<button type="button" title="حذف" aria-label="حذف" @click=${remove(i)}>−</button>` : ""}
        ${i === values.length - 1 ? html`<button type="button" title="افزودن" aria-label="افزودن" @click=${add}>+</button>` : ""}
      </div>`,
    )}
  </div>`;
}

/**
 * The order is that of the clicks on the badge: unpaid, partial, paid, and then unpaid again.
 */
const STATUS_CYCLE: [PayStatus, label: string, look: string][] = [
  ["unpaid", "تسویه نشده", "bad"],
  ["partial", "پرداخت جزئی", "warn"],
  ["paid", "تسویه شده", "good"],
];

function facts(): TemplateResult {
  const { form } = open;
  const at = STATUS_CYCLE.findIndex(([status]) => status === form.status);
  // A status that is not in the list gives -1 and is shown like the first entry. The next click
  // then sets (-1 + 1) % 3 = 0, unpaid; from paid it is (2 + 1) % 3 = 0 as well.
  const [, label, look] = STATUS_CYCLE[Math.max(0, at)]!;
  const cycleStatus = () => {
    form.status = STATUS_CYCLE[(at + 1) % STATUS_CYCLE.length]![0];
    changed();
  };
  return html`<section class="paper-box">
    <h3>وضعیت فاکتور</h3>
    <div class="row entry-row"><span>تاریخ</span>${date()}</div>
    <div class="row entry-row"><span>شماره</span>
      <input id="invNumber" inputmode="numeric" data-no-format="1" aria-label="شماره" .value=${form.number} @focusin=${selectAll}
        @input=${(event: Event) => {
          form.number = typedIn(event);
          changed();
        }}></div>
    <div class="row entry-row"><span>وضعیت</span>
      <button id="statusBtn" class="badge ${look}" type="button" @click=${cycleStatus}>${label}</button></div>
  </section>`;
}

function date(): TemplateResult {
  const { form } = open;
  const choose = (part: "jy" | "jm" | "jd") => (event: Event) => {
    // The typed value is text, while the options are compared with the form by strict equality, so
    // it has to become a number.
    form[part] = Number(typedIn(event));
    // Runs after any of the three parts has changed, since a new month or year can be shorter: day
    // 31 kept from month 6 becomes 30 when month 7 is chosen.
    form.jd = Math.min(form.jd, jalaliMonthDays(form.jy, form.jm));
    changed();
  };
  const select = (id: string, name: string, part: "jy" | "jm" | "jd", first: number, count: number) => html`
    <select id=${id} aria-label=${name} @change=${choose(part)}>
      ${Array.from({ length: count }, (_, i) => first + i).map(
        (value) =>
          html`<option value=${value} .selected=${value === form[part]}>${String(value).padStart(2, "0")}</option>`,
      )}
    </select>`;
  // an older invoice may bear a day that its month does not have
  const days = Math.max(form.jd, jalaliMonthDays(form.jy, form.jm));
  // The years reach from five before the chosen one to five after it, so 1403 offers 1398 to 1408,
  // and the range moves along with each choice.
  return html`${select("dDay", "روز", "jd", 1, days)}${select("dMonth", "ماه", "jm", 1, 12)}${select("dYear", "سال", "jy", form.jy - 5, 11)}`;
}

export const payment = (): TemplateResult => html`
  <section class="paper-box">
    <h3>اطلاعات پرداخت</h3>
    ${field("نام", open.form, "payName", { id: "payName", changed })}
    ${field("کارت", open.form, "payCard", { id: "payCard", changed, keyboard: "numeric" })}
    ${field("حساب", open.form, "payAccount", { id: "payAccount", changed })}
    ${field("شبا", open.form, "payIban", { id: "payIban", changed })}
  </section>`;

/** They are printed out of the settings; the invoice does not carry them. */
export function marks(): TemplateResult {
  // The settings are loaded anew on each call, so the pictures follow them even for an invoice
  // saved earlier.
  const pictures = sellerMarks(loadSettings()).map(
    ({ alt, source, height, turn }) =>
      html`<img alt=${alt} src=${source} style="max-width:120px;max-height:${height}px;transform:rotate(${turn}deg)">`,
  );
  return html`<section class="paper-box">
    <h3>مهر و امضای فروشنده</h3>
    <div id="marksBox" class="buttons">${pictures.length ? pictures : html`<span class="muted">خالی — از تنظیمات فاکتور فعال کنید</span>`}</div>
  </section>`;
}
