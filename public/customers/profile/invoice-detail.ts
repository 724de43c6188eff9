/*
 * Shows one invoice in a sheet and starts what can be done with it: editing, payment, linking to a
 * job and deletion. showInvoiceDetail stores the id in shown and opens the sheet, whose callback
 * finds the invoice anew at each draw and builds the body from the small functions below. Linking
 * and deletion are exported as well, since the invoice menu runs them without going through the
 * sheet's buttons.
 */
import { html } from "lit-html";
import { converted, invoiceWorth } from "../../common/currency.ts";
import { formatDate } from "../../common/jalali.ts";
import { faDigits, faExact, latinDigits, toman } from "../../common/money.ts";
import type { Invoice, InvoiceLine, Payment } from "../../common/records.ts";
import { findInvoice, lineAmount, lineDiscount, linesOf } from "../../core/invoices/invoice.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { invoicePaidDisc, methodLabel, paymentsOn } from "../../core/ledger/receipts.ts";
import { AppTrash } from "../../core/trash/trash.ts";
import { askJobAmount, jobAmountQuestion, mayTrash, mayUnlink } from "../../sheets/job-amount.ts";
import { editInvoice, viewInvoice } from "../../shell/links.ts";
import { dot } from "../../ui/dotted.ts";
import { closeButton, listSheet } from "../../ui/drawn-sheet.ts";
import { written } from "../../ui/written.ts";
import { invoiceStatusBadge } from "./badges.ts";
import { openInvoicePayForm, openSettleForm } from "./invoice-payment.ts";
import { customer, customerJobs, refresh } from "./page.ts";
import { openReceiptsPanel } from "./receipts-panel.ts";

/** One invoice of the profile: its items, what was paid on it, and everything that can be done with it. */

let shown = "";

const sheet = listSheet("invDetailOverlay", () => {
  // The id is copied for this draw, so the buttons keep acting on the invoice they were drawn for
  // even if shown changes later.
  const id = shown;
  const invoice = findInvoice(id);
  if (!invoice) return null;
  // Wraps an opener so that this sheet closes before the next one comes up. The settle form is
  // opened differently: it gets sheet.close as a callback and this sheet stays until the payment
  // is stored.
  const leaveFor = (open: (id: string) => void) => () => {
    sheet.close();
    open(id);
  };
  const button = (label: string, act: () => void, cls = "btn-neutral") =>
    html`<button class=${cls} type="button" @click=${act}>${label}</button>`;
  return {
    title: "جزئیات فاکتور",
    body: html`${head(invoice)} ${items(invoice)} ${sums(invoice)} ${history(paymentsOn("invoice", id))}`,
    actions: html`
      ${button("ویرایش فاکتور", () => editInvoice(id))}
      ${button("اتصال به کار", () => linkInvoiceJob(id))}
      ${button("مشاهده کامل", () => viewInvoice(id))}
      ${button("ثبت واریزی", leaveFor(openInvoicePayForm), "btn-primary")}
      ${button("تسویه / تخفیف", () => openSettleForm(id, sheet.close), "btn-primary")}
      ${button("اصلاح پرداخت", leaveFor(openReceiptsPanel))}
      ${button("حذف فاکتور", () => deleteInvoice(id), "btn-danger")}
      ${closeButton()}`,
  };
});

export function showInvoiceDetail(id: string): void {
  // An unknown id leaves the sheet and the previous choice as they were.
  if (!findInvoice(id)) return;
  shown = id;
  sheet.open();
}

function head(invoice: Invoice) {
  const { id, number, customerName, date, dueDate } = invoice;
  return html`
    <p><b>فاکتور <bdi>${number || id || "—"}</bdi></b> ${invoiceStatusBadge(invoice)}</p>
    <p>طرف حساب: <bdi>${written(customerName || customer().name || "—")}</bdi></p>
    <p>تاریخ: ${formatDate(date)}${dueDate ? html`${dot}سررسید: ${formatDate(dueDate)}` : ""}</p>
    ${Accounting.linkedJobId(invoice) ? html`<p>متصل به کار</p>` : ""}`;
}

function items(invoice: Invoice) {
  const lines = linesOf(invoice);
  // Line prices are kept in the invoice's own currency, so each figure of the list passes through
  // this conversion before it is shown.
  const inToman = (amount: number) => faDigits(converted(amount, invoice.currency));
  return html`
    <h3 class="list-heading">اقلام</h3>
    ${lines.length ? lines.map((line, i) => item(line, i, inToman)) : html`<p class="muted">بدون آیتم</p>`}`;
}

/**
 * The small text shows count and price before the discount, the right side the line after it: an
 * amount of 200 with a discount of 30 is shown as 170, then converted. The subtraction comes
 * first, so only one figure is converted.
 */
const item = (line: InvoiceLine, i: number, amount: (value: number) => string) => html`
  <div class="row spread ruled">
    <span>
      ${faDigits(i + 1)}. <bdi>${written(line.name || "—")}</bdi>
      <small>${faExact(line.count)} <bdi>${written(line.unit)}</bdi> × ${amount(line.price)}</small>
    </span>
    <span class="amount">${amount(lineAmount(line) - lineDiscount(line))}</span>
  </div>`;

function sums(invoice: Invoice) {
  const { paid, disc, remain } = invoicePaidDisc(invoice);
  return html`
    <div class="card">
      <b class="amount">${toman(invoiceWorth(invoice))}</b>
      <small class="line-sums">پرداختی: ${toman(paid)}${dot}تخفیف: ${toman(disc)}${dot}مانده: ${toman(remain)}</small>
    </div>`;
}

const history = (payments: Payment[]) => html`
  <h3 class="list-heading">سوابق پرداخت</h3>
  ${
    payments.length
      ? payments.map(
          ({ date, method, note, amount }) => html`
            <div class="row spread ruled">
              <small>${formatDate(date)} ${methodLabel(method)}${note ? html`${dot}<bdi>${written(note)}</bdi>` : ""}</small>
              <span class="amount">${toman(amount)}</span>
            </div>`,
        )
      : html`<p class="muted">پرداخت ثبتشدهای نیست.</p>`
  }`;

/** Asks for the job by its place in the list; 0 cuts the link. */
export function linkInvoiceJob(id: string): void {
  const jobs = customerJobs().filter((job) => job.status !== "cancelled");
  if (!jobs.length) {
    alert("کاری برای اتصال نیست");
    return;
  }
  // The numbers start at 1 and follow the order of jobs, which leaves 0 free for cutting the link.
  // The same array must be used to read the answer.
  const choices = jobs.map((job, i) => `${i + 1}) ${job.title || "کار"} — ${toman(job.amount ?? 0)}`);
  const question = ["شماره کار برای اتصال:", "۰) قطع اتصال", ...choices].join("\n");
  const invoice = findInvoice(id)!;
  const linked = Accounting.linkedJobId(invoice);
  // The suggested answer is 0 for an invoice that is linked already and the first job for one that
  // is not, so accepting it unread cuts an existing link.
  const answer = prompt(question, linked ? "0" : "1");
  if (answer === null) return;
  // With three jobs, 3 gives jobs[2]. An answer of 0 finds no job but passes the check below and
  // reaches the unlinking at the end; 7 finds none either and is refused, as is text, which parses
  // to NaN.
  const chosen = Number.parseInt(latinDigits(answer), 10);
  const job = jobs[chosen - 1];
  if (chosen !== 0 && !job) {
    alert("شماره نامعتبر");
    return;
  }
  if (job) {
    // The link is made only inside the callback, once the question about the job's amount has been
    // answered; the return after it keeps this path away from the unlinking.
    askJobAmount(jobAmountQuestion(Accounting.proposeJobAmountIncrease(job.id, invoice)), (choice, left) => {
      // it is charged already, as it was chosen then
      if (left && linked === job.id) return;
      if (Accounting.linkInvoiceByChoice(id, job.id, choice)) refresh();
    });
    return;
  }
  // Unlinking has a condition of its own: mayUnlink can stop it before anything is changed.
  if (!mayUnlink(invoice)) return;
  if (Accounting.unlinkInvoiceFromJob(id)) refresh();
}

export function deleteInvoice(id: string): void {
  const invoice = findInvoice(id);
  if (!mayTrash(invoice)) return;
  // A stored invoice goes to the trash. If the record can't be found, the removal works by id and
  // customer instead, so that what Accounting still holds under that id can be dealt with.
  const deleted = invoice
    ? AppTrash.softDeleteInvoice(invoice)
    : Accounting.removeDocument("invoice", id, customer().id);
  if (!deleted) return;
  // This also runs from the menu, so it can't count on the detail sheet being the place it was
  // started from.
  sheet.close();
  refresh();
}
