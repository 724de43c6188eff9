/*
 * Records a payment and spreads it over the customer's open lines. Typing an amount rebuilds
 * `form.lines`, the boxes and radios change them, and `savePaymentForm` turns the ticked lines
 * into allocations. What is left over becomes a tip or stays as credit. The parts share `form`,
 * which is reset at each opening, and `redraw`, which comes from the opened sheet.
 */
import { html } from "lit-html";
import { formatDate, todayUtc } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { Accounting, type AllocStateEntry } from "../../core/ledger/accounting.ts";
import { savePayment } from "../../core/ledger/receipts.ts";
import { findExactDebtCover, oldestFirst, tickedShares } from "../../core/ledger/share-form.ts";
import { openDocumentPayment, type PaymentEntry } from "../../sheets/payment.ts";
import { dot } from "../../ui/dotted.ts";
import { radioField } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { calcFinance, customer, refresh } from "./page.ts";

/** Recording money received: typed, spread over the open lines, and what is left over kept as a tip or as credit. */

const form = {
  amount: 0,
  lines: [] as AllocStateEntry[],
  /** An amount was typed, and the lines stand for it. */
  built: false,
  excess: "tip" as "tip" | "credit",
};
/**
 * Does nothing until `openPaymentForm` puts the sheet's own drawing function here; `coverExactly`
 * needs it to show ticks it has set itself.
 */
let redraw = () => {};

const allocated = () => Accounting.sumCheckedAlloc(form.lines);
/**
 * Worked out afresh from the lines at each call: 700 received with 500 allocated leaves 200.
 */
const left = () => form.amount - allocated();

export function openPaymentForm(): void {
  // The form outlives the sheet, so the amount and ticks of the last payment have to be cleared
  // before the next one.
  Object.assign(form, { amount: 0, lines: [], built: false, excess: "tip" });
  redraw = openDocumentPayment({
    sheet: "paymentOverlay",
    heading: "ثبت واریزی",
    amountHint: "مبلغ واریزی (تومان) *",
    amountTyped(amount) {
      form.amount = amount;
      if (amount > 0) buildAllocList();
      // with nothing owed it is a deposit for what comes next
      form.excess = form.lines.length ? "tip" : "credit";
    },
    day: todayUtc(),
    dateLabel: "تاریخ واریز (شمسی)",
    start: { method: "transfer" },
    proofLabel: "مدرک پرداخت (عکس فیش واریزی)",
    noteHint: "توضیح (اختیاری)",
    below: allocationBox,
    saveLabel: "ثبت واریزی",
    amountMissing: "مبلغ واریزی را وارد کنید",
    save: savePaymentForm,
  });
}

/**
 * Starts from the customer's open lines each time, so a newly typed amount replaces ticks that
 * were set by hand.
 */
function buildAllocList(): void {
  form.lines = oldestFirst(Accounting.buildAllocState(customer()), form.amount);
  form.built = true;
}

/**
 * Drawn below the payment fields: the whole debt at first, and the lines to tick once `form.built`
 * is set.
 */
function allocationBox() {
  const { balance, openLines } = calcFinance();
  const count = faDigits(openLines.length);
  return html`
    <p class="alloc-debt">
      ${
        form.built
          ? html`کل بدهی باز: <b>${toman(balance)}</b>${dot}${count} مورد (کار/فاکتور) — مرتب از قدیمیترین`
          : html`کل بدهی باز مشتری: <b>${toman(balance)}</b> (${count} مورد)`
      }
    </p>
    ${form.built ? allocationList() : ""}`;
}

const allocationList = () => html`
  <p class="alloc-remain">
    مبلغ واریزی: ${toman(form.amount)}${dot}تخصیصیافته: ${toman(allocated())}${dot}<b class=${left() > 0 ? "left" : "none-left"}>باقی واریزی: ${toman(Math.max(0, left()))}</b>
  </p>
  ${
    form.lines.length
      ? html`<h3>تخصیص (اولویت با تاریخ قدیمیتر):</h3>${form.lines.map(allocationLine)}`
      : html`<p class="muted">بدهی بازی نیست — واریزی بهعنوان بستانکار/پاداش قابل ثبت است</p>`
  }
  ${left() > 0 ? excessChoice() : ""}`;

/**
 * The choice between part payment and discount appears where a ticked line gets something but not
 * all it needs: 300 towards a remaining 500 offers it, 500 of 500 does not. The index keeps the
 * radio groups of the lines apart.
 */
const allocationLine = (line: AllocStateEntry, i: number) => html`
  <div class="card alloc-line ${line.checked ? "checked" : ""}">
    <label class="choice">
      <input
        type="checkbox"
        .checked=${line.checked}
        @change=${(event: Event) => onAllocCheck(event.target as HTMLInputElement, i)}
      >
      <span class="row-facts"><bdi dir="rtl">${written(line.title)}</bdi><small>${formatDate(line.date)}</small></span>
      ${line.checked ? html`<b class="amount">${toman(line.alloc)}</b>` : ""}
    </label>
    ${
      line.checked && line.alloc > 0 && line.alloc < line.remain
        ? html`
            ${radioField(line, "settlement", { partial: "پرداخت جزئی", discount: "مابقی تخفیف / تسویه" }, `settlement${i}`)}`
        : ""
    }
  </div>`;

/**
 * Drawn while money is left over. A tip does not lower the debt; credit counts for the customer.
 */
const excessChoice = () => html`
  <div class="card excess-box">
    <p>مبلغ اضافه <b>${toman(left())}</b> چطور ثبت شود؟</p>
    ${radioField(form, "excess", {
      tip: html`انعام / اضافه (از بدهی کم <b>نمیشود</b>)`,
      credit: "بستانکار مشتری (از مانده کم میشود)",
    })}
  </div>`;

function onAllocCheck(box: HTMLInputElement, i: number): void {
  // Receives the whole amount along with the lines, since whether a line may be ticked depends on
  // what the others have taken.
  const { ok } = Accounting.toggleCheck(form.lines, i, box.checked, form.amount);
  if (!ok) {
    // The browser has already ticked the box by now, so a refused tick is taken back by hand.
    box.checked = false;
    alert("مبلغ واریزی کامل تخصیص یافته. اول تیک دیگری را بردار.");
  }
}

/**
 * Gives the message to show, or null when nothing was saved.
 */
function savePaymentForm({ amount, date, method, note, proofImage }: PaymentEntry): string | null {
  // With nothing ticked, `coverExactly` gets a say first. Its false stops the saving, so that the
  // user can look over the ticks it has just set.
  if (!allocated() && !coverExactly()) return null;
  // Read after the check above, which may have replaced the lines.
  const allocations = tickedShares(form.lines);
  const surplus = left();
  // With 700 received and 500 allocated, "tip" stores 200 as a tip, while "credit" stores 0 and
  // leaves the 200 unallocated.
  const tipAmount = form.excess === "tip" ? surplus : 0;
  const receipt = { customerId: customer().id, amount, tipAmount, date, method, note, proofImage };
  if (!savePayment({ ...receipt, allocations })) return null;
  refresh();
  // Both texts rest on the tip and surplus taken before the refresh, so they describe the receipt
  // just saved.
  const more = tipAmount
    ? `\nانعام: ${toman(tipAmount)} (از بدهی کم نشد)`
    : surplus > 0
      ? "\nمازاد بهعنوان بستانکاری لحاظ شد."
      : "";
  return `واریزی ثبت شد.${more}`;
}

/** With nothing ticked: ticks the lines that the amount pays exactly. Else the user reviews the usual ticks first. */
function coverExactly(): boolean {
  const open = Accounting.buildAllocState(customer());
  // Searches for lines that add up to the amount; without such a set, the oldest lines are
  // proposed instead.
  const cover = findExactDebtCover(open, form.amount);
  form.lines = cover ?? oldestFirst(open, form.amount);
  redraw();
  // True also when nothing is open: the payment is then a plain deposit and there are no ticks to
  // look over.
  return !!cover || !open.length;
}
