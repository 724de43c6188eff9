/*
 * Lists the customer's invoices and his jobs that are not cancelled as cards of one shape, with a
 * total above them. Invoices and jobs are sorted separately, and chargeCard ties the document's
 * type and id to the edit and delete buttons. Those two actions branch on the type again, and
 * editing is shared with the balance panel.
 */
import { html, type TemplateResult } from "lit-html";
import { invoiceWorth } from "../../common/currency.ts";
import { formatDate } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { Accounting, type DocumentType } from "../../core/ledger/accounting.ts";
import { deletionQuestion } from "../../sheets/job-amount.ts";
import { editInvoice, showJobDetail } from "../../shell/links.ts";
import { dot, dotted } from "../../ui/dotted.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { written } from "../../ui/written.ts";
import { invoiceDueBadge, invoicePayBadge, jobStatusBadge } from "./badges.ts";
import { calcFinance, customer, customerInvoices, customerJobs, refresh } from "./page.ts";
import { panel } from "./panel.ts";

/** Everything the customer was charged for: his invoices, then his jobs. */

export const openChargesPanel = (): void => charges.open();

const charges = panel("chargesOverlay", "فاکتورها و کارها", () => {
  const invoices = newestFirst(customerInvoices(), (invoice) => invoice.date);
  // Cancelled jobs are dropped before the count and the cards. A job without a scheduled time is
  // sorted by its creation, the same fallback that its card uses for the date, so the order agrees
  // with what is shown.
  const jobs = newestFirst(
    customerJobs().filter((job) => job.status !== "cancelled"),
    (job) => job.scheduledAt || job.createdAt,
  );
  // what an invoice has put into its job is charged there
  const sum = calcFinance().charged;
  return html`<div id="chargesListBody">${
    invoices.length + jobs.length
      ? html`
          <p class="field">جمع: <b>${toman(sum)}</b>${dot}${faDigits(invoices.length)} فاکتور${dot}${faDigits(jobs.length)} کار</p>
          ${invoices.map(invoiceCard)} ${jobs.map(jobCard)}`
      : html`<p class="empty">فاکتور یا کاری ثبت نشده.</p>`
  }</div>`;
});

const invoiceCard = (invoice: Invoice) =>
  chargeCard(
    "invoice",
    invoice.id,
    html`<b>فاکتور ${invoice.number ? html`<bdi>#${invoice.number}</bdi>` : ""}</b>
      ${invoiceDueBadge(invoice)} ${invoicePayBadge(invoice)}`,
    dotted(formatDate(invoice.date), invoice.title),
    invoiceWorth(invoice),
  );

/**
 * A job without an amount still gets a card and shows zero, so it can be edited or deleted from
 * here.
 */
const jobCard = (job: Job) =>
  chargeCard(
    "job",
    job.id,
    html`<b>کار: <bdi>${written(job.title || "بدون عنوان")}</bdi></b> ${jobStatusBadge(job)}`,
    formatDate(job.scheduledAt || job.createdAt),
    job.amount ?? 0,
  );

const chargeCard = (
  type: DocumentType,
  id: string,
  heading: TemplateResult,
  line: unknown,
  amount: number,
) => html`
  <article class="card">
    <div>${heading}</div>
    <div class="row spread"><small>${line}</small><span class="amount">${toman(amount)}</span></div>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => editChargeItem(type, id)}>ویرایش</button>
      <button class="btn-danger" type="button" @click=${() => deleteChargeItem(type, id)}>حذف</button>
    </div>
  </article>`;

/**
 * Closes both sheets by id because an edit can start from either of them. Inside the loop the name
 * panel is such an id and hides the imported function.
 */
const closePanels = () => {
  for (const panel of ["chargesOverlay", "balanceOverlay"]) closeSheet(panel);
};

/**
 * The panels close first, so the invoice form or job detail does not open on top of them.
 */
export function editChargeItem(type: DocumentType, id: string): void {
  closePanels();
  if (type === "invoice") editInvoice(id);
  else showJobDetail(id);
}

function deleteChargeItem(type: DocumentType, id: string): void {
  const name = type === "invoice" ? "فاکتور" : "کار";
  const question = `این ${name} برای همیشه حذف شود؟ دیگر قابل برگشت نیست.`;
  // Only an invoice is looked up for deletionQuestion; for a job it gets null along with the
  // question.
  if (!confirm(deletionQuestion(question, type === "invoice" ? findInvoice(id) : null))) return;
  // The two types take different Accounting calls: removing a job needs its id alone, removing an
  // invoice also names the customer.
  const removed =
    type === "job" ? Accounting.removeJobOnly(id) : Accounting.removeDocument(type, id, customer().id);
  // After a refused removal the panels stay open and nothing is redrawn.
  if (!removed) return;
  refresh();
  closePanels();
}
