/*
 * Lists the payments booked on the profile's job and opens the form that takes or changes one.
 * Starting a new payment or an edit closes the list before the form opens, while a deletion runs
 * straight from its row. The form keeps the job it was opened for, and its save checks the limits
 * before the ledger is asked to store. Each stored or deleted payment ends in showChange, so that
 * the profile's cancel leaves the money alone and the profile shows the new sums.
 */
import { html, type TemplateResult } from "lit-html";
import { formatJalali, todayLocal } from "../common/jalali.ts";
import type { Payment } from "../common/records.ts";
import { storeJobPayment } from "../core/jobs/job-money.ts";
import { jobPaySummary } from "../core/jobs/pay-state.ts";
import { formatMoney, isAppointment } from "../core/jobs/record.ts";
import { isBooked, methodLabel, partsOnJob, paymentsOfJob, removePayment } from "../core/ledger/receipts.ts";
import { openDocumentPayment } from "../sheets/payment.ts";
import { dot, dotted } from "../ui/dotted.ts";
import { closeButton, listSheet } from "../ui/drawn-sheet.ts";
import { keepMoneyAction, profileJob, redraw } from "./screen-state.ts";

/** The payments of the profile's job: their list, and the form that takes or changes one. */

const list = listSheet("jobPaymentsSheet", () => {
  const job = profileJob();
  const payments = job ? paymentsOfJob(job.id, job.customerId) : [];
  return {
    title: "پرداختهای این کار",
    body: payments.length
      ? payments.map((payment) => paymentRow(payment, job!.id))
      : html`<p class="empty">هنوز پرداختی ثبت نشده.</p>`,
    actions: html`
      <button class="btn-primary" type="button" @click=${() => leaveListFor()}>+ ثبت پرداخت جدید</button>
      ${closeButton()}`,
  };
});

export const openJobPaymentsList = (): void => list.open();

function leaveListFor(payment?: Payment): void {
  list.close();
  openJobPaymentForm(payment);
}

function paymentRow(payment: Payment, jobId: string): TemplateResult {
  const amount = payment.amount;
  // One payment can be split over several jobs. With an amount of 500 of which 200 is here, the
  // card is headed 500 and names 200 as this job's share; with all 500 here that fact is just
  // false.
  const { here } = partsOnJob(payment, jobId);
  const facts = [
    formatJalali(payment.date),
    payment.method && methodLabel(payment.method),
    payment.note,
    here < amount && `سهم این کار ${formatMoney(here)}`,
  ];
  return html`<div class="card">
    <b class="amount paid">${formatMoney(amount)}</b>
    <p class="muted">${dotted(...facts)}</p>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => leaveListFor(payment)}>ویرایش</button>
      <button class="btn-danger" type="button" @click=${() => deleteJobPayment(payment)}>حذف</button>
    </div></div>`;
}

function deleteJobPayment(payment: Payment): void {
  if (!confirm("این پرداخت برای همیشه حذف شود؟ دیگر قابل برگشت نیست.\nاز دفتر کل هم حذف/باطل میشود.")) return;
  // A refused removal ends here, with no redraw and no message that the payment is gone.
  if (!removePayment(payment)) return;
  showChange();
  alert("پرداخت حذف شد.");
}

/** Opens the form: empty, or on a payment that is to be changed. */
export function openJobPaymentForm(edited?: Payment): void {
  const job = profileJob();
  if (!job) return;
  if (isAppointment(job)) {
    alert("برای نوبت، پرداخت پس از تبدیل به کار ثبت میشود.");
    return;
  }
  // Taken once, as the form opens: the sums below the fields don't follow the amount being typed.
  const { total, paid, remain } = jobPaySummary(job);
  const { method = "transfer", note = "", date, proofImage } = edited ?? {};
  openDocumentPayment({
    sheet: "jobPayOverlay",
    heading: "ثبت پرداخت این کار",
    amountHint: "مبلغ واریزی (تومان) *",
    day: todayLocal(),
    dateLabel: "تاریخ واریز (شمسی)",
    years: [2, 1],
    start: { amount: edited?.amount ?? 0, method, note, date, proofImage },
    proofLabel: "مدرک پرداخت (اختیاری)",
    noteHint: "توضیح (اختیاری)",
    below: () => html`<p class="muted">مبلغ کار: <b class="amount">${formatMoney(total)}</b>${dot}دریافتشده:
      <b class="amount">${formatMoney(paid)}</b>${dot}باقیمانده: <b class="amount">${formatMoney(remain)}</b></p>`,
    saveLabel: edited ? "ذخیره تغییرات" : "ثبت پرداخت",
    amountMissing: "مبلغ واریزی را وارد کنید.",
    // Answers null when nothing was stored, and the text of the success message otherwise.
    save({ amount, date, method, note, proofImage }) {
      if (!profileJob()) {
        alert("کار پیدا نشد.");
        return null;
      }
      if (edited && !isBooked(edited)) {
        alert("پرداخت پیدا نشد.");
        return null;
      }
      // An edited payment with 300 bound elsewhere and a most of 1000 may take any amount from 300
      // to 1000, both included. A new payment gets its own amount as the most and 0 as the bound,
      // so neither limit stops it.
      const { elsewhere: bound, most } = edited ? partsOnJob(edited, job.id) : { elsewhere: 0, most: amount };
      if (amount > most) {
        alert(`این بستانکاری از انعام ${formatMoney(most)} ساخته شده؛ مبلغ بیشتر از آن نمیشود.`);
        return null;
      }
      if (amount < bound) {
        alert(
          `${formatMoney(bound)} از این پرداخت برای فاکتورها و کارهای دیگر ثبت شده؛ مبلغ کمتر از آن نمیشود.`,
        );
        return null;
      }
      const credit = storeJobPayment(job, { amount, date, method, note, proofImage }, edited);
      // Compared with null on purpose: a credit of 0 is a success without surplus, and only a
      // credit above 0 adds the line about it.
      if (credit === null) return null;
      showChange();
      const more = credit > 0 ? "\nمازاد بهعنوان بستانکاری لحاظ شد." : "";
      return `پرداخت ${formatMoney(amount)} ثبت شد و در دفتر کل لحاظ شد.${more}`;
    },
  });
}

/**
 * Call it only after the store has succeeded, as it drops the old money fields that the profile's
 * cancel would otherwise put back.
 */
function showChange(): void {
  keepMoneyAction();
  redraw.profile();
}
