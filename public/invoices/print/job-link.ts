/*
 * Links a saved invoice to a job, removes that link, and names the linked job. `openJobLink`
 * offers the fitting jobs in a sheet and hands the chosen one to `link`, which asks how the
 * invoice should affect the job's amount when the accounting calls for it. The link itself is made
 * and removed by `Accounting`, and the caller's `changed` runs only after that succeeded, so a
 * screen can redraw from the stored state.
 */
import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { isRealCustomer } from "../../common/ids.ts";
import { formatDate } from "../../common/jalali.ts";
import { faDigits } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { jobLabel } from "../../core/invoices/job-label.ts";
import { findJob } from "../../core/jobs/record.ts";
import { Accounting, type JobAmountProposal, type LinkChoice } from "../../core/ledger/accounting.ts";
import { AppDB } from "../../core/store/db.ts";
import { askJobAmount, unlinkQuestion } from "../../sheets/job-amount.ts";
import { isTicked } from "../../ui/dom.ts";
import { dotted } from "../../ui/dotted.ts";
import { cancelButton, formSheet } from "../../ui/drawn-sheet.ts";
import { sheetList } from "../../ui/portions.ts";
import { written } from "../../ui/written.ts";

/** Linking a saved invoice to a job, or to another one. */

const STATUSES: Record<string, string> = {
  todo: "در صف",
  pending: "در صف",
  queue: "در صف",
  waiting: "در صف",
  inprogress: "در حال انجام",
  in_progress: "در حال انجام",
  progress: "در حال انجام",
  postponed: "تعویق",
  delayed: "تعویق",
  done: "انجام شد",
  completed: "انجام شد",
  cancelled: "کنسل",
  canceled: "کنسل",
};

/** The jobs that an invoice may belong to: its customer's and nobody's, the newest first. */
function jobsFor({ customerId }: Invoice): Job[] {
  // Only two different real customers keep a job out. An invoice without a real customer is
  // therefore offered the jobs of all customers, and a job without one is offered to every
  // invoice.
  const fits = (job: Job) =>
    !isRealCustomer(customerId) || !isRealCustomer(job.customerId) || job.customerId === customerId;
  const jobs = AppDB.list("jobs").filter((job) => job.status !== "cancelled" && fits(job));
  return newestFirst(jobs, ({ createdAt }) => createdAt);
}

export function openJobLink(invoiceId: string, changed: () => void): void {
  const invoice = findInvoice(invoiceId);
  if (!invoice) return;
  const jobs = jobsFor(invoice);
  const linked = Accounting.linkedJobId(invoice) ?? "";
  // The sheet opens with the present job ticked. If that job no longer exists, nothing is chosen
  // and the confirm button stays disabled until a job is ticked.
  let chosen = findJob(linked) ? linked : "";

  // Uses `sheet` before its declaration, which is fine because it runs only on a click, when the
  // sheet exists. The sheet is closed first, since `link` may bring up a question of its own.
  const confirmLink = () => {
    sheet.close();
    link(invoice, chosen, changed);
  };
  // The checkboxes act as a single choice that can be taken back: ticking another job replaces
  // `chosen`, and unticking empties it. `live` compares with the actual state of the box, which a
  // tap changes without lit-html knowing, so a box can't keep a tick that `chosen` no longer
  // backs.
  const row = (job: Job) => html`
    <label class="choice card">
      <input
        type="checkbox"
        .checked=${live(job.id === chosen)}
        @change=${(event: Event) => {
          chosen = isTicked(event) ? job.id : "";
        }}
      >
      <span><b><bdi>${written(job.title || "کار")}</bdi></b><br><small>${detail(job)}</small>${job.id === chosen ? moreDetail(job) : ""}</span>
    </label>`;
  const sheet = formSheet("jobLinkSheet", () => ({
    title: "اتصال به کار",
    body: sheetList("jobLinkList", jobs, row, () => html`<p class="empty">کاری برای اتصال پیدا نشد</p>`),
    actions: html`
      <button id="jobLinkConfirmBtn" class="btn-primary" type="button" ?disabled=${!chosen} @click=${confirmLink}>تأیید اتصال</button>
      ${cancelButton()}`,
  }));
  sheet.open();
}

function detail(job: Job): unknown {
  // A real customer's name is looked up by id; any other job shows the guest name stored on it.
  const name = isRealCustomer(job.customerId) ? findCustomer(job.customerId)?.name : job.guestName;
  // Only a missing amount becomes a dash; an amount of 0 is printed as a number.
  const amount = job.amount == null ? "—" : `${faDigits(job.amount)} ت`;
  const status = job.status ?? "";
  return dotted(name, amount, STATUSES[status] ?? (status || "—"));
}

/**
 * Carries a fixed id, which stays unique because only the row of the chosen job includes it.
 */
const moreDetail = ({ createdAt, description }: Job) => html`
  <small id="jobLinkDetail">
    <br>تاریخ: ${formatDate(createdAt)}
    ${description ? html`<br><bdi class="muted">${written(description)}</bdi>` : ""}
  </small>`;

function link(invoice: Invoice, jobId: string, changed: () => void): void {
  // Does nothing further if the link is refused. `changed` runs before the message because `alert`
  // holds up the script until it is dismissed.
  const store = (choice: LinkChoice, said: string) => {
    if (!Accounting.linkInvoiceByChoice(invoice.id, jobId, choice)) return;
    changed();
    alert(said);
  };
  const proposal = Accounting.proposeJobAmountIncrease(jobId, invoice);
  // Without a need to ask, the invoice is linked with the choice "add" straight away.
  if (!proposal.needed) {
    store("add", "فاکتور به کار متصل شد");
    return;
  }
  // With `left` set, the choice is dropped only if the invoice already belongs to this very job;
  // if it is linked to another job or none, the choice is stored like any other.
  askJobAmount(question(proposal), (choice, left) => {
    // it is charged already, as it was chosen then
    if (left && Accounting.linkedJobId(invoice) === jobId) return;
    store(
      choice,
      choice === "keep" ? "فاکتور متصل شد (مبلغ جداگانه در حساب مشتری)" : "اتصال و محاسبه حساب انجام شد",
    );
  });
}

/**
 * Puts the accounting's proposal into words: the present figures, then the result of each choice.
 * The amounts come ready from the proposal and nothing is calculated here. The total of linked
 * invoices is left out when it is 0.
 */
function question({
  proposed,
  mode,
  current,
  invTotal,
  sum,
  amountIfAdd,
  amountIfReplace,
}: JobAmountProposal) {
  const bold = (label: string, amount: number) => html`${label}: <b>${faDigits(amount)} تومان</b>`;
  return {
    proposed,
    title: mode === "empty" ? "کار مبلغ ندارد — نحوه ثبت مبلغ فاکتور" : "نحوه اعمال مبلغ فاکتور روی کار",
    about: html`${bold("مبلغ فعلی کار", current)}<br>${bold("مبلغ این فاکتور", invTotal)}${
      sum ? html`<br>${bold("جمع فاکتورهای مرتبط", sum)}` : ""
    }`,
    options: {
      add: ["اضافه به مبلغ کار", `مبلغ کار میشود ${faDigits(amountIfAdd)} تومان (فعلی + فاکتور)`],
      replace: ["جایگزین مبلغ کار", `مبلغ کار دقیقاً ${faDigits(amountIfReplace)} تومان شود`],
      keep: ["ثبت جداگانه در حساب مشتری", "با مبلغ کار قاطی نشود"],
    } satisfies Record<LinkChoice, [string, string]>,
  };
}

/** Takes the link away; the job's amount stays as it is. */
export function unlinkJob(invoiceId: string, changed: () => void): void {
  const invoice = findInvoice(invoiceId);
  // Asks first and stops if the invoice is gone or the user declines; nothing has been changed up
  // to that point.
  if (!invoice || !confirm(unlinkQuestion("اتصال فاکتور به کار برداشته شود؟", invoice))) return;
  if (Accounting.unlinkInvoiceFromJob(invoiceId)) changed();
}

/** The job of an invoice, as the invoice's own screen names it; empty without one. */
export function linkedJobLabel(invoice: Invoice): string {
  const id = Accounting.linkedJobId(invoice);
  return id ? jobLabel(id, "کار") : "";
}
