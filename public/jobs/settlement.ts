import { html, type TemplateResult } from "lit-html";
import { readAmount, shownAmount } from "../common/money.ts";
import { PAY_STATES } from "../common/pay-state.ts";
import type { Job } from "../common/records.ts";
import { forgiveRemainder } from "../core/jobs/job-money.ts";
import { jobPaySummary } from "../core/jobs/pay-state.ts";
import { formatMoney, isAppointment } from "../core/jobs/record.ts";
import { jobWorkersTotal } from "../core/jobs/workers-pay.ts";
import { payBadge } from "../ui/badge.ts";
import { radio } from "../ui/choice.ts";
import { drawnSheet } from "../ui/drawn-sheet.ts";
import { openJobPaymentForm, openJobPaymentsList } from "./payment-sheets.ts";
import { changeProfileJob, keepMoneyAction, profileJob, redraw } from "./screen-state.ts";

/** What the job charges, what was received, what remains; each sum leads to where it is changed. */
export function paySummary(job: Job): TemplateResult | null {
  if (isAppointment(job)) return null;
  const { total, paid, remain, state } = jobPaySummary(job);
  const cell = (name: string, value: string, open: () => void, tone = "") => html`
    <button class="fact" type="button" @click=${() => open()}><small>${name}</small><b class="amount ${tone}">${value}</b></button>`;
  return html`
    <div class="row spread"><h3>وضعیت پرداخت</h3>${payBadge(PAY_STATES[state])}</div>
    <div class="facts">
      ${cell("مبلغ کل", job.contractPrice ? "طبق قرارداد" : formatMoney(total), amountSheet.open)}
      ${cell("دریافتی", formatMoney(paid), openJobPaymentsList, "paid")}
      ${cell("باقیمانده", formatMoney(remain), remainPanel.open, remain > 0 ? "debt" : "paid")}
      <div class="fact"><small>حقوق نیروها</small><b class="amount">${formatMoney(jobWorkersTotal(job))}</b></div>
    </div>
    <div class="buttons">
      <button class="btn-primary" type="button" @click=${() => openJobPaymentForm()}>+ ثبت پرداخت</button></div>`;
}

/** Asks for the amount of a job that has none. */
export function amountBox(job: Job): TemplateResult | null {
  if (job.contractPrice || (job.amount ?? 0) > 0 || isAppointment(job)) return null;
  return html`<form class="card amount-box" @submit=${saveProfileJobAmount}>
    <h3>مبلغ کار هنوز ثبت نشده</h3>
    ${priceFields(job)}
    <button class="btn-primary wide">ذخیره مبلغ</button></form>`;
}

function saveProfileJobAmount(event: SubmitEvent): void {
  const price = submittedPrice(event);
  if (price.contractPrice || price.amount > 0) changeProfileJob((job) => void Object.assign(job, price));
  else alert("مبلغ را وارد کن یا «طبق قرارداد» را بزن.");
}

const amountSheet = drawnSheet("jobAmountSheet", () => {
  const job = profileJob();
  return (
    job && {
      title: "مبلغ کار",
      body: html`<form id="jobAmountForm" @submit=${saveJobEditAmount}>${priceFields(job)}</form>`,
      actions: html`
        <button class="btn-primary" form="jobAmountForm">ذخیره</button>
        <button class="btn-neutral" type="button" @click=${amountSheet.close}>انصراف</button>`,
    }
  );
});

function saveJobEditAmount(event: SubmitEvent): void {
  const price = submittedPrice(event);
  if (changeProfileJob((job) => void Object.assign(job, price))) amountSheet.close();
}

/** The amount, or the mark that a contract sets it. The form holds them until it is saved. */
function priceFields({ amount, contractPrice }: Job): TemplateResult {
  const toggle = ({ target }: Event) => {
    const { checked, form } = target as HTMLInputElement;
    (form!.elements.namedItem("amount") as HTMLInputElement).disabled = checked;
  };
  const label = "مبلغ توافقی (تومان)";
  return html`
    <label class="choice"><input type="checkbox" name="contractPrice" ?checked=${contractPrice} @change=${toggle}>
      طبق قرارداد</label>
    <input class="field" name="amount" inputmode="numeric" placeholder=${label} aria-label=${label}
      value=${contractPrice ? "" : shownAmount(amount)} ?disabled=${contractPrice}>`;
}

function submittedPrice(event: SubmitEvent): { contractPrice: boolean; amount: number } {
  event.preventDefault();
  const fields = new FormData(event.target as HTMLFormElement);
  const contractPrice = fields.has("contractPrice");
  return {
    contractPrice,
    amount: contractPrice ? 0 : readAmount(fields.get("amount"), profileJob()?.amount),
  };
}

const remainPanel = drawnSheet("jobRemainPanel", () => {
  const job = profileJob();
  if (!job) return null;
  return {
    title: "باقیمانده",
    body: html`<form id="jobRemainForm" @submit=${applyJobRemainChoice}>
      <p>باقیمانده فعلی: <b>${formatMoney(jobPaySummary(job).remain)}</b></p>
      ${radio("remain", "keep", true, "همچنان باقیمانده بماند (طلب از مشتری)")}
      ${radio("remain", "discount", false, "تبدیل به تخفیف (تسویه با تخفیف)")}</form>`,
    actions: html`
      <button class="btn-primary" form="jobRemainForm">تأیید</button>
      <button class="btn-neutral" type="button" @click=${remainPanel.close}>انصراف</button>`,
  };
});

function applyJobRemainChoice(event: SubmitEvent): void {
  event.preventDefault();
  const choice = new FormData(event.target as HTMLFormElement).get("remain");
  const job = profileJob();
  remainPanel.close();
  if (!job || choice !== "discount" || !forgiveRemainder(job)) return;
  keepMoneyAction();
  redraw.profile();
  alert("باقیمانده بهعنوان تخفیف ثبت شد — وضعیت: تسویه با تخفیف");
}
