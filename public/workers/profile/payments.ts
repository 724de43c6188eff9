/*
 * Draws the form for a new payment above the list of stored ones, and passes additions, changes
 * and removals on to the stored records. A submitted amount is first held against the worker's
 * balance: it is either stored directly or goes through a sheet that asks what to do with the
 * surplus. A stored change ends in the shared redraw of the whole page, while a newly picked
 * receipt redraws just this part. startPayments has to run before drawPayments, because it sets
 * the box that is drawn into.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { jalaliText, todayLocal } from "../../common/jalali.ts";
import { faDigits } from "../../common/money.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import type { WorkerPayment } from "../../common/records.ts";
import { editPayment, payWorker, removeMoney } from "../../core/workers/payments.ts";
import { PICTURE_FILES } from "../../media/choose-file.ts";
import { cropPhoto } from "../../media/framing.ts";
import { showFullPhoto } from "../../media/person-photo.ts";
import { dotted } from "../../ui/dotted.ts";
import { addedMark, cancelButton, choiceButton, drawOnChange, formSheet } from "../../ui/drawn-sheet.ts";
import { dateField, field, moneyField } from "../../ui/fields.ts";
import { accountOf, money, page, startsToday, worker } from "./page.ts";

/** Wages paid to the worker. What the form holds stays while the page is open. */

const draft = startsToday({ date: todayLocal(), amount: 0, note: "", receipt: "" });

/**
 * Unset until startPayments has run; drawPayments hands it to render without a check.
 */
let root: HTMLElement;

export function startPayments(box: HTMLElement): void {
  root = box;
  // The button that drops the receipt changes draft and calls no drawing itself, so its redraw is
  // left to what is registered here.
  drawOnChange(root, drawPayments);
}

export function drawPayments(): void {
  // Asked for again at every draw, so a redraw after a change needs no list kept in step by hand.
  const payments = money("payments");
  render(
    html`
      ${dateField("تاریخ پرداخت (شمسی)", draft, "date", { years: [5, 2] })}
      ${moneyField("مبلغ پرداخت (تومان)", draft, "amount", { placeholder: "۰" })}
      ${field("توضیحات", draft, "note", { placeholder: "مثلاً علیالحساب هفته" })}
      ${receiptField()}
      <button class="btn-primary wide" type="button" @click=${addPayment}>ثبت پرداخت</button>
      <div class="money-list">${payments.length ? payments.map(paymentCard) : html`<p class="empty">پرداختی ثبت نشده</p>`}</div>`,
    root,
  );
}

const paymentCard = (payment: WorkerPayment): TemplateResult => {
  // Without an address the card leaves out the receipt button altogether, so there is no broken
  // picture and nothing to tap.
  const receipt = pictureAddress(payment.receipt);
  return html`<article class="card">
    <div class="row">
      ${
        receipt
          ? html`<button class="receipt" type="button" aria-label="رسید"
              @click=${() => showFullPhoto("receiptPhoto", receipt, "رسید پرداخت")}><img src=${receipt} alt="" loading="lazy"></button>`
          : nothing
      }
      <div class="who"><b>${faDigits(payment.amount)} تومان</b><small>${dateAndNote(payment)}</small></div>
    </div>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => openEditPay(payment)}>ویرایش</button>
      <button class="btn-danger" type="button" @click=${() => removePay(payment)}>حذف</button>
    </div></article>`;
};

export const dateAndNote = ({ date, note }: Pick<WorkerPayment, "date" | "note">): unknown =>
  dotted(jalaliText(date), note);

/**
 * The order matters: a declined question stops before removeMoney, and a removal that reports
 * failure leaves the page as drawn.
 */
function removePay({ id }: WorkerPayment): void {
  if (confirm("این پرداخت حذف شود؟") && removeMoney("payments", worker(), id)) page.redraw();
}

// the receipt

function receiptField(): TemplateResult {
  // Giving nothing makes lit drop the capture attribute, which leaves an ordinary file chooser;
  // "environment" asks a phone for its rear camera. Both inputs end in the same handler.
  const pick = (label: string, camera: boolean) => html`<label class="btn-neutral">${label}
    <input type="file" accept=${PICTURE_FILES} capture=${camera ? "environment" : nothing} hidden @change=${onPayReceiptPicked}></label>`;
  return html`<div class="field"><span class="field-label">سند / رسید پرداخت (اختیاری)</span>
    <div class="buttons">${pick("📎 انتخاب فایل", false)}${pick("📷 دوربین", true)}
      ${draft.receipt ? html`<button class="btn-danger" type="button" @click=${() => (draft.receipt = "")}>حذف سند</button>` : nothing}</div>
    ${draft.receipt ? html`<img class="proof-picture" src=${draft.receipt} alt="رسید پرداخت">` : nothing}
    ${addedMark(draft.receipt)}</div>`;
}

function onPayReceiptPicked({ target }: Event): void {
  const input = target as HTMLInputElement;
  // Must be taken before the input is emptied, since clearing the value also clears its list of
  // files. The File held here stays usable.
  const file = input.files?.[0];
  // emptied at once, so that the same file can be chosen again
  input.value = "";
  // No file was chosen, so a receipt picked earlier stays in the draft.
  if (!file) return;
  void cropPhoto(file, {
    ...{ shape: "rect", aspect: 0.75, maxSize: 1000, quality: 0.75, title: "تنظیم سند پرداخت" },
    // Runs some time after the change event is over, hence the explicit draw. The picture sits in
    // the draft until the payment itself is stored.
    onDone(picture) {
      draft.receipt = picture;
      drawPayments();
    },
  });
}

// a new payment

function addPayment(): void {
  if (!draft.amount) {
    alert("مبلغ را وارد کن");
    return;
  }
  // A positive balance is what is still owed to the worker. With 500 owed, paying 500 is stored at
  // once, while 700 opens the sheet. With 0 owed, any positive amount opens it. With a balance of
  // -100 the worker is already overpaid, and the amount is stored without asking.
  const { balance } = accountOf();
  if (balance >= 0 && draft.amount > balance) excessSheet.open();
  else finalizePayment();
}

/**
 * Reached directly from addPayment and from both choices of the sheet. The surplus stays 0 unless
 * the first choice hands it over.
 */
function finalizePayment(surplus = 0): void {
  const { date, amount, note, receipt } = draft;
  // On failure everything stays as it was, the sheet and the typed values included, so the user
  // can try again. An empty receipt is passed as null.
  if (!payWorker(worker(), { date, amount, note: note.trim(), receipt: receipt || null }, surplus)) return;
  excessSheet.close();
  // The object is changed in place because startsToday keeps a reference to it for moving the date
  // on overnight. The date is not reset, so the next payment starts on the day of this one.
  Object.assign(draft, { amount: 0, note: "", receipt: "" });
  page.redraw();
}

const excessSheet = formSheet("excessPayment", () => {
  const owed = accountOf().balance;
  // A negative balance counts as 0, so an earlier overpayment never enlarges the surplus: 700
  // against 500 owed gives 200, and 700 against -100 gives 700, not 800.
  const surplus = draft.amount - Math.max(0, owed);
  return {
    title: "پرداخت بیشتر از مانده",
    body: html`
      <p>مانده فعلی (باید پرداخت شود): ${faDigits(owed)} تومان</p>
      <p>مبلغ پرداخت: ${faDigits(draft.amount)} تومان</p>
      <p class="field">مازاد: <b>${faDigits(surplus)}</b> تومان</p>
      <p class="field">یکی از گزینهها را انتخاب کنید:</p>
      <div class="stack">
        ${choiceButton("ثبت مازاد بهعنوان تشویق", "حساب تسویه میماند (پیشنهادی)", () => finalizePayment(surplus))}
        ${choiceButton("ثبت کامل — اضافه پرداخت", "مانده سبز / اضافه پرداخت شد", () => finalizePayment())}
      </div>`,
    actions: cancelButton(),
  };
});

// changing one

let edited: { id: string; amount: number; note: string; date: string };

function openEditPay({ id, amount, note, date }: WorkerPayment): void {
  // A copy, so that typing leaves the listed record alone until it is saved. It has to be filled
  // before the sheet opens, because the sheet's fields are bound to it. A missing note becomes
  // empty text and a missing date becomes today.
  edited = { id, amount, note: note ?? "", date: date || todayLocal() };
  editSheet.open();
}

const editSheet = formSheet("editWorkerPayment", () => ({
  title: "ویرایش پرداخت",
  body: html`
    ${moneyField("مبلغ (تومان)", edited, "amount")}
    ${field("توضیحات", edited, "note")}
    ${dateField("تاریخ پرداخت (شمسی)", edited, "date", { years: [5, 2] })}`,
  actions: html`<button class="btn-primary" type="button" @click=${saveEditPay}>ذخیره</button> ${cancelButton()}`,
}));

function saveEditPay(): void {
  const { id, amount, note, date } = edited;
  if (!amount) {
    alert("مبلغ را وارد کن");
    return;
  }
  // If the change is not stored, the sheet stays open with what was typed. The receipt is not
  // among the fields passed on.
  if (!editPayment(worker(), id, { amount, note: note.trim(), date })) return;
  editSheet.close();
  page.redraw();
}
