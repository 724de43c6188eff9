/*
 * Shows the invoices linked to a job and lets the user issue a new one, link an existing one or
 * cut a link. Linking runs from the picker through a question about the job's amount to
 * linkInvoice, after which profile and list are drawn again. The same two actions serve the
 * profile and the menu of the list; only the profile's buttons first store an amount that is still
 * being typed.
 */
import { html, type TemplateResult } from "lit-html";
import { invoiceWorth } from "../common/currency.ts";
import { isRealCustomer } from "../common/ids.ts";
import { formatDate } from "../common/jalali.ts";
import { faDigits } from "../common/money.ts";
import { newestFirst } from "../common/order.ts";
import type { Invoice, Job } from "../common/records.ts";
import { findInvoice } from "../core/invoices/invoice.ts";
import { amountToBill, linkInvoice } from "../core/jobs/job-money.ts";
import { customerOf, findJob, hasCustomer } from "../core/jobs/record.ts";
import { Accounting } from "../core/ledger/accounting.ts";
import { AppDB } from "../core/store/db.ts";
import { askJobAmount, jobAmountQuestion, unlinkQuestion } from "../sheets/job-amount.ts";
import { newInvoice, viewInvoice } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { dotted } from "../ui/dotted.ts";
import { closeButton, listSheet } from "../ui/drawn-sheet.ts";
import { portionedList } from "../ui/portions.ts";
import type { MenuEntry } from "../ui/record-menu.ts";
import { written } from "../ui/written.ts";
import { keepMoneyAction, redraw } from "./screen-state.ts";
import { storeTypedAmount } from "./settlement.ts";

/** What can be done about a job's invoices, in its profile and in the menu of the list. */
export const INVOICE_ACTIONS: MenuEntry<Job>[] = [
  { label: "صدور فاکتور", run: createInvoiceForJob },
  { label: "اتصال به فاکتور", run: openInvoicePicker },
];

/** The job's invoices, with the buttons that link and issue them. */
export function invoiceLinks(job: Job): TemplateResult {
  const invoices = Accounting.findInvoicesForJob(job.id);
  // an amount that is still being typed counts: the invoice begins with it, or is added to it
  const start = (run: (job: Job) => void) => () => {
    // A false result stops the action. The job is looked up again because storing may have changed
    // it; the drawn one serves only if it is no longer found.
    if (storeTypedAmount()) run(findJob(job.id) ?? job);
  };
  return html`
    ${
      invoices.length
        ? html`<h3>🔗 فاکتورهای مرتبط</h3>${invoices.map(linkedInvoice)}`
        : html`<p>🔗 فاکتور مرتبط: <span class="muted">متصل نیست</span></p>`
    }
    <div class="buttons">
      ${INVOICE_ACTIONS.map(
        ({ label, run }) =>
          html`<button class="btn-neutral" type="button" @click=${start(run)}>${label}</button>`,
      )}</div>`;
}

const linkedInvoice = (invoice: Invoice) => html`<div class="card">
  ${invoiceFacts(invoice, "ت")}
  <div class="buttons">
    <button class="btn-neutral" type="button" @click=${() => viewInvoice(invoice.id)}>مشاهده</button>
    <button class="btn-danger" type="button" @click=${() => unlinkInvoiceFromThisJob(invoice)}>قطع</button>
  </div></div>`;

function invoiceFacts(invoice: Invoice, currency: string, more: string | null = "") {
  const { title, number, date } = invoice;
  const sum = invoiceWorth(invoice);
  // A missing date or a worth of 0 leaves a falsy entry in the list instead of a text with no
  // figure in it.
  const facts = [date && formatDate(date), sum && `${faDigits(sum)} ${currency}`, more];
  return html`<b><bdi>${written(title || number || "فاکتور")}</bdi></b><p class="muted">${dotted(...facts)}</p>`;
}

/**
 * The link is cut by the invoice's id alone, so the job need not be passed. A refused question
 * changes nothing.
 */
function unlinkInvoiceFromThisJob(invoice: Invoice): void {
  if (!confirm(unlinkQuestion("اتصال این فاکتور به کار قطع شود؟", invoice))) return;
  Accounting.unlinkInvoiceFromJob(invoice.id);
  redraw.profile();
}

/**
 * The body is only an empty box; openInvoicePicker fills it after each opening.
 */
const picker = listSheet("invoicePicker", () => ({
  title: "انتخاب فاکتور",
  body: html`<div id="invoicesToLink"></div>`,
  actions: closeButton(),
}));

function openInvoicePicker(job: Job): void {
  // Opening comes first, because the box that byId looks for is part of the sheet's body.
  picker.open();
  const box = byId("invoicesToLink");
  const row = (invoice: Invoice) => {
    // Invoices of other jobs are offered too, so the row says where each one hangs: on this job,
    // on another, or no mark when it is free.
    const linked = Accounting.linkedJobId(invoice);
    const mark = linked && (linked === job.id ? "همین کار" : "کار دیگر");
    return html`<button class="list-card" type="button" @click=${() => pick(invoice)}>
      ${invoiceFacts(invoice, "تومان", mark)}</button>`;
  };
  const pick = (invoice: Invoice) => {
    // The picker closes before the question about the amount comes up. Only ids go on from here,
    // and askAndLink looks both records up afresh.
    picker.close();
    askAndLink(job.id, invoice.id);
  };
  const empty = () => html`<p class="empty">فاکتوری نیست.
    <button class="btn-accent" type="button" @click=${() => createInvoiceForJob(job)}>صدور فاکتور جدید</button></p>`;
  portionedList(box, row, empty, { scroller: box.parentElement }).fromStart(invoicesFor(job));
}

/** The customer's invoices and nobody's, or all for a job without a customer; the newest first. */
function invoicesFor(job: Job): Invoice[] {
  // For a job of customer "c1", an invoice of "c1" passes, one of "c2" does not, and one whose
  // customer id is not a real one passes as nobody's.
  const fits = ({ customerId }: Invoice) =>
    !hasCustomer(job) || !isRealCustomer(customerId) || customerId === job.customerId;
  const invoices = AppDB.list("savedInvoices").filter(fits);
  return newestFirst(invoices, ({ date }) => date);
}

function askAndLink(jobId: string, invoiceId: string): void {
  const job = findJob(jobId);
  const invoice = findInvoice(invoiceId);
  // Either record may be gone since the list was drawn, so both are checked before anything is
  // asked.
  if (!job || !invoice) {
    alert("فاکتور پیدا نشد");
    return;
  }
  // Noted before the question, since linking changes the answer.
  const isHeld = Accounting.linkedJobId(invoice) === job.id;
  // Leaving the question does not by itself call off the link: it ends here only for an invoice
  // that this job already holds. For any other, linkInvoice still runs with the choice handed in.
  askJobAmount(jobAmountQuestion(Accounting.proposeJobAmountIncrease(job.id, invoice)), (choice, left) => {
    // it is charged already, as it was chosen then
    if (left && isHeld) return;
    // A link that was not made gets no redraw and no message of success.
    if (!linkInvoice(job, invoice.id, choice)) return;
    keepMoneyAction();
    // Both views are drawn before the message, because alert holds the page until it is dismissed.
    redraw.profile();
    redraw.list();
    alert(
      choice === "keep" ? "فاکتور جداگانه به حساب مشتری متصل شد." : "فاکتور به کار متصل و مبلغ اعمال شد.",
    );
  });
}

/** Hands the job over to the invoice builder, with its amount as the first line. */
function createInvoiceForJob(job: Job): void {
  const { id, title, description, guestName } = job;
  // The builder gets a first line only when the job has a title and the price is above 0. A job
  // "Painting" billed at 500000 gives one line with count 1, price 500000 and discount 0, marked
  // with the job's id; at price 0 no line is passed. Without a registered customer the id stays
  // empty, and the guest's name stands in where customerOf finds none.
  const price = amountToBill(job);
  newInvoice({
    jobId: id,
    customerId: hasCustomer(job) ? job.customerId : "",
    customerName: customerOf(job)?.name ?? guestName,
    row:
      title && price > 0
        ? { name: title, count: 1, price, unit: "عدد", discount: 0, note: description ?? "", ofJob: id }
        : undefined,
  });
}
