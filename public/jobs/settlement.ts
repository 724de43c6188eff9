/*
 * Shows what a job charges, has received and still lacks, and lets the user set the price or
 * forgive the remainder. A price is typed either in the box within the profile or in a sheet of
 * its own; both edit a Price object and store it through storePrice. The box's draft belongs to
 * one profile opening, and the profile's save collects it through storeTypedAmount. A new price
 * can be undone by the profile's cancel until a money action follows, whereas a forgiven remainder
 * is kept at once.
 */
import { html, type TemplateResult } from "lit-html";
import { PAY_STATES } from "../common/pay-state.ts";
import type { Job } from "../common/records.ts";
import { forgiveRemainder } from "../core/jobs/job-money.ts";
import { jobPaySummary } from "../core/jobs/pay-state.ts";
import { formatMoney, isAppointment, isByContract } from "../core/jobs/record.ts";
import { jobWorkersTotal } from "../core/jobs/workers-pay.ts";
import { payBadge } from "../ui/badge.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { moneyField, radioField, tickField } from "../ui/fields.ts";
import { openJobPaymentForm, openJobPaymentsList } from "./payment-sheets.ts";
import { changeProfileJob, keepMoneyAction, profileJob, profileOpening, redraw } from "./screen-state.ts";

/** What the job charges, what was received, what remains; each sum leads to where it is changed. */
export function paySummary(job: Job): TemplateResult | null {
  if (isAppointment(job)) return null;
  const { total, paid, remain, state } = jobPaySummary(job);
  const cell = (name: string, value: string, open: () => void, tone = "") => html`
    <button class="fact" type="button" @click=${() => open()}><small>${name}</small><b class="amount ${tone}">${value}</b></button>`;
  return html`
    <div class="row spread"><h3>وضعیت پرداخت</h3>${payBadge(PAY_STATES[state])}</div>
    <div class="facts">
      ${cell("مبلغ کل", isByContract(job) ? "طبق قرارداد" : formatMoney(total), openAmountSheet)}
      ${cell("دریافتی", formatMoney(paid), openJobPaymentsList, "paid")}
      ${cell("باقیمانده", formatMoney(remain), openRemainPanel, remain > 0 ? "debt" : "paid")}
      <div class="fact"><small>حقوق نیروها</small><b class="amount">${formatMoney(jobWorkersTotal(job))}</b></div>
    </div>
    <div class="buttons">
      <button class="btn-primary" type="button" @click=${() => openJobPaymentForm()}>+ ثبت پرداخت</button></div>`;
}

interface Price {
  amount: number;
  contractPrice: boolean;
}

/** The amount, or the mark that a contract sets it. */
const priceFields = (price: Price) => html`
  ${tickField("طبق قرارداد", price, "contractPrice")}
  ${moneyField("", price, "amount", { placeholder: "مبلغ توافقی (تومان)", disabled: price.contractPrice })}`;

const storePrice = ({ amount, contractPrice }: Price): boolean =>
  changeProfileJob((job) => {
    // The contract mark wins over a typed amount: 500 with the mark set is stored as 0. Any
    // earlier shortfall is emptied along with the old price.
    Object.assign(job, { contractPrice, amount: contractPrice ? 0 : amount, shortfall: undefined });
  });

/**
 * Undefined until the box is first drawn, hence the optional access wherever it may be read before
 * that.
 */
let asked: Price & { opening: number };

/**
 * A missing, zero or negative amount counts as none, unless a contract sets the price or the job
 * is still an appointment.
 */
const needsAmount = (job: Job): boolean =>
  !isByContract(job) && (job.amount ?? 0) <= 0 && !isAppointment(job);

/** Asks for the amount of a job that has none. */
export function amountBox(job: Job): TemplateResult | null {
  if (!needsAmount(job)) return null;
  const opening = profileOpening();
  // The draft outlives redraws within one opening; a different opening number starts an empty one,
  // so an amount typed for one job can't reach another.
  if (asked?.opening !== opening) asked = { opening, amount: 0, contractPrice: false };
  const save = () => {
    // The draft is emptied only once stored, so a refusal leaves the typed amount in the box.
    if (!asked.contractPrice && asked.amount <= 0) alert("مبلغ را وارد کن یا «طبق قرارداد» را بزن.");
    else if (storePrice(asked)) asked = { opening, amount: 0, contractPrice: false };
  };
  return html`<div class="card amount-box">
    <h3>مبلغ کار هنوز ثبت نشده</h3>
    ${priceFields(asked)}
    <button class="btn-primary wide" type="button" @click=${save}>ذخیره مبلغ</button></div>`;
}

/** The profile's save takes what stands in the box as well; false when the store refused. */
export function storeTypedAmount(): boolean {
  const typed = asked?.opening === profileOpening() && (asked.contractPrice || asked.amount > 0);
  const job = profileJob();
  // True also when there is nothing to store. needsAmount is asked again because the price may
  // have been set elsewhere: with 300 left in the box and 500 stored from the amount sheet, the
  // 500 stays.
  return !typed || !job || !needsAmount(job) || storePrice(asked);
}

/**
 * Both are set by openAmountSheet before the sheet is drawn; the sheet must not be opened without
 * it.
 */
let price: Price;
let opened: Price;
/**
 * Saving an unchanged price just closes the sheet. Storing it would empty the job's shortfall
 * although nothing was altered.
 */
const isAsOpened = () => price.amount === opened.amount && price.contractPrice === opened.contractPrice;

const amountSheet = formSheet("jobAmountSheet", () => ({
  title: "مبلغ کار",
  body: priceFields(price),
  actions: html`
    <button class="btn-primary" type="button" @click=${() => (isAsOpened() || storePrice(price)) && amountSheet.close()}>ذخیره</button>
    ${cancelButton()}`,
}));

function openAmountSheet(): void {
  const job = profileJob();
  if (!job) return;
  opened = { amount: job.amount ?? 0, contractPrice: isByContract(job) };
  // A copy, since the fields write into price while opened must keep the values to compare with.
  price = { ...opened };
  amountSheet.open();
}

/**
 * The radio buttons write into this one object, so each opening sets it back to keep.
 */
const rest = { choice: "keep" };

const remainPanel = formSheet("jobRemainPanel", () => {
  const job = profileJob();
  if (!job) return null;
  return {
    title: "باقیمانده",
    body: html`<p>باقیمانده فعلی: <b>${formatMoney(jobPaySummary(job).remain)}</b></p>
      ${radioField(rest, "choice", {
        keep: "همچنان باقیمانده بماند (طلب از مشتری)",
        discount: "تبدیل به تخفیف (تسویه با تخفیف)",
      })}`,
    actions: html`
      <button class="btn-primary" type="button" @click=${applyJobRemainChoice}>تأیید</button>
      ${cancelButton()}`,
  };
});

function openRemainPanel(): void {
  rest.choice = "keep";
  remainPanel.open();
}

function applyJobRemainChoice(): void {
  const job = profileJob();
  remainPanel.close();
  // Keeping the remainder changes nothing, so only the discount goes on to forgiveRemainder. If
  // that fails, no redraw or message follows.
  if (!job || rest.choice !== "discount" || !forgiveRemainder(job)) return;
  keepMoneyAction();
  redraw.profile();
  alert("باقیمانده بهعنوان تخفیف ثبت شد — وضعیت: تسویه با تخفیف");
}
