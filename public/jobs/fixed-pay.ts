/*
 * Lets a worker on a job be paid one fixed amount, and lists what the workers cost. What is being
 * typed lives in the worker's row of the worklog form, while the amount that counts is stored in
 * the job. Saving and deleting both end in `storeFixedPay`, which writes the job first and then
 * brings the form into line with it. Zero stands for no fixed pay.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { faDigits, toman } from "../common/money.ts";
import type { Job, Worker } from "../common/records.ts";
import { formatMoney } from "../core/jobs/record.ts";
import { fixedPayOf, jobWorkerCosts, setFixedPay } from "../core/jobs/workers-pay.ts";
import { byTheHour, type WorkerRow, type WorklogForm } from "../core/jobs/worklog-rows.ts";
import { tenths } from "../core/workers/attendance.ts";
import { loadWorkersList } from "../core/workers/store.ts";
import { dot } from "../ui/dotted.ts";
import { moneyField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";
import { changeProfileJob, keepWorkAction, profileJob, redraw } from "./screen-state.ts";

/** The end of a ticked worker's row: one amount for the whole job, stored without logging a day. */
export function fixedPayArea(job: Job, worker: Worker, row: WorkerRow, form: WorklogForm): TemplateResult {
  // The stored amount chooses the view: above zero it is shown with buttons, or with the field
  // while `editing`; otherwise a tick box offers to enter one.
  const saved = fixedPayOf(job, worker.id);
  const store = () => saveWorkerJobFixedPay(worker, row, form);
  const field = (placeholder: string) => html`<div class="stack">
    ${moneyField("", row, "amount", { placeholder })}
    <button class="btn-accent" type="button" @click=${store}>ثبت مبلغ ثابت</button></div>`;
  // Builds a handler that changes the row and then puts the cursor into the amount field. It
  // doesn't draw by itself; the focus call simply finds nothing if the field isn't shown, as after
  // unticking.
  const show =
    (change: Partial<WorkerRow>) =>
    ({ currentTarget }: Event) => {
      Object.assign(row, change);
      // Looked up before the timeout, because the browser clears `currentTarget` once the event
      // has been handled.
      const shown = (currentTarget as Element).closest(".worker-row")!;
      // the field is there once the row has been drawn
      setTimeout(() => shown.querySelector<HTMLElement>(".fixed-pay [name=amount]")?.focus());
    };

  if (saved > 0) {
    if (row.editing) return html`<div class="fixed-pay">${field("مبلغ جدید")}</div>`;
    return html`<div class="fixed-pay">مبلغ ثابت این کار: <b>${faDigits(saved)}</b> تومان
      <div class="buttons">
        <button class="btn-neutral" type="button" @click=${show({ editing: true, amount: saved })}>ویرایش</button>
        <button class="btn-danger" type="button" @click=${() => deleteWorkerJobFixedPay(worker, form)}>حذف مبلغ ثابت</button>
      </div></div>`;
  }
  // Ticking and unticking both reset the amount to 0, so a number typed earlier doesn't return.
  // `live` checks the box's real state, which the user's tap has already changed before the
  // drawing.
  return html`<div class="fixed-pay">
    <label class="choice"><input type="checkbox" .checked=${live(row.wantFixed)}
      @change=${show({ wantFixed: !row.wantFixed, amount: 0 })}> مبلغ ثابت این کار</label>
    ${
      row.wantFixed
        ? html`${field("فقط عدد — جداکننده هزارگان")}
          <p class="muted">با ثبت، بدون نیاز به ذخیره روز، مبلغ ثابت این کار برای نیرو ذخیره میشود.</p>`
        : nothing
    }</div>`;
}

function saveWorkerJobFixedPay(worker: Worker, row: WorkerRow, form: WorklogForm): void {
  const { amount } = row;
  // The tests run in order and stop at the first that fits. Zero must be turned away here, because
  // `storeFixedPay` takes it as a deletion. The message of success appears just when the store
  // accepted the amount.
  if (!profileJob()) alert("کار پیدا نشد.");
  else if (amount <= 0) alert("مبلغ ثابت را بهصورت عدد وارد کنید.");
  else if (storeFixedPay(worker, amount, form)) alert(`مبلغ ثابت ${toman(amount)} ثبت شد.`);
}

function deleteWorkerJobFixedPay(worker: Worker, form: WorklogForm): void {
  const job = profileJob();
  if (!job) return;
  // Read from the job at the click and not from the row, so the question names the amount that is
  // really stored.
  const amount = fixedPayOf(job, worker.id);
  if (amount <= 0) {
    alert("مبلغ ثابتی ثبت نشده.");
    return;
  }
  const question = `مبلغ ثابت ${toman(amount)} حذف شود؟\nروزهای این کار برای این نیرو به روزمزد/ساعتی برمیگردند.`;
  // Nothing is written unless the user agrees; the amount 0 then removes the fixed pay.
  if (confirm(question) && storeFixedPay(worker, 0, form)) alert("مبلغ ثابت حذف شد.");
}

function storeFixedPay(worker: Worker, amount: number, form: WorklogForm): boolean {
  // A refused write ends here, before the form is touched, so the typed amount is still there for
  // another try.
  if (!changeProfileJob((job) => setFixedPay(job, worker.id, amount))) return false;
  keepWorkAction();
  form.clearFixed();
  // Goes over the whole list of workers, not just the one who was changed, and after `clearFixed`,
  // so that the rows are set from a form without leftover amounts.
  for (const one of loadWorkersList()) byTheHour(one, form.row(one));
  redraw.profile();
  return true;
}

/** What the job's workers cost. */
export function workersCost(job: Job): TemplateResult | null {
  const rows = jobWorkerCosts(job);
  // No rows means no card at all, not a card with a total of zero.
  if (!rows.length) return null;
  // The total adds the same costs that the rows show: 300 and 200 give 500. Hours are printed
  // beside a worker's count if there are more than zero.
  const total = rows.reduce((sum, row) => sum + row.cost, 0);
  return html`<div id="jobWorkerCostBox" class="card">
    <h3>هزینه نیروها تا این لحظه (بر اساس کارکرد ثبتشده)</h3>
    ${rows.map(
      ({ worker, count, hours, cost }) => html`<div class="row spread ruled">
        <div><b><bdi>${written(worker.name || "نیرو")}</bdi></b>
          <small>${count} حضور${hours > 0 ? html`${dot}${tenths(hours)} ساعت` : ""}</small></div>
        <span class="amount">${formatMoney(cost)}</span></div>`,
    )}
    <div class="row spread ruled"><b>جمع تخصیص به نیروها</b> <span class="amount">${formatMoney(total)}</span></div>
    <p class="muted">مبلغ تقریبی است (طبق نوع حقوق هر نیرو). پرداختهای کلی پروفایل نیرو ممکن است بین چند کار مشترک باشد.</p>
  </div>`;
}
