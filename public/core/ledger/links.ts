import { invoiceWorth } from "../../common/currency.ts";
import { ANON, idText, isRealCustomer, sameId } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { Invoice, InvoiceLink, Job } from "../../common/records.ts";
import { giveAway } from "./charges.ts";
import { documentsOfJob } from "./debt.ts";
import {
  type DocumentType,
  documentOwner,
  findInvoice,
  findInvoicesForJob,
  findJob,
  invoiceIsSeparate,
  invoiceOwner,
  linkedJobId,
} from "./documents.ts";
import { change, chargesOf, isStanding } from "./entries.ts";
import {
  amountWith,
  fitAmount,
  foundIn,
  hostOf,
  isAnothers,
  isInJobAmount,
  type LinkChoice,
  leaveIn,
  noteParts,
  partOf,
  proposedAnswer,
  putIn,
  takeOut,
  withoutLeft,
} from "./job-amount.ts";
import type { PendingInvoice } from "./job-place.ts";
import { handOver } from "./party.ts";
import { settle } from "./settle.ts";
import { records, touch, touchGroups } from "./store.ts";
import { formatMoney, refKey, sum } from "./values.ts";

/** The link between an invoice and its job, and how the invoice's total enters the job's amount. */

/** Everybody whom a document bears on: its owner now, and whoever is still charged for it. */
const partiesOf = (type: DocumentType, id: string): string[] => [
  documentOwner(type, id),
  ...chargesOf(type, id)
    .filter(isStanding)
    .map((row) => row.customerId ?? ""),
];

export const recordChargeForInvoice = (invoice: Invoice): boolean =>
  change(() => {
    settle(...partiesOf("invoice", invoice.id));
    return true;
  }, false);

/**
 * After a job was saved: its charge, and those of its invoices, which it may carry now or no longer. `former` is the
 * customer it had before.
 */
export const recordChargeForJob = (job: Job, former?: unknown): boolean =>
  change(() => {
    const invoices = findInvoicesForJob(job.id);
    const parties = invoices.flatMap((invoice) => partiesOf("invoice", invoice.id));
    if (isRealCustomer(former) && isRealCustomer(job.customerId) && !sameId(former, job.customerId)) {
      for (const invoice of invoices) {
        if (!invoiceIsSeparate(invoice) && sameId(invoice.customerId, former))
          handOver(invoice, job.customerId);
      }
    }
    const stored = findJob(job.id);
    if (stored) noteParts(stored);
    const before = idText(former);
    if (before && !sameId(before, job.customerId)) giveAway(before, documentsOfJob(job.id));
    settle(former, ...partiesOf("job", job.id), ...parties);
    return true;
  }, false);

/**
 * The jobs and their invoices may have come from different sides, out of the trash or from another phone: each amount
 * becomes what its invoices say now.
 */
export const fitJobAmounts = (jobId?: string): boolean =>
  change(() => {
    const jobs = records("jobs").filter(({ id }) => !jobId || id === jobId);
    const parties = jobs.flatMap(fitAmount);
    settle(...parties);
    return true;
  }, false);

/**
 * Saves an invoice with all that follows from it: its link flags, its job's amount, the charges, credit and paid
 * flags of everybody concerned. The choice says how its total bears on the job; without one a linked invoice keeps
 * the flags it has. Answers the stored record, or null, with nothing changed, when it could not be stored.
 */
export function saveInvoice(invoice: Invoice, choice?: LinkChoice): Invoice | null {
  return change<Invoice | null>(() => {
    const before = findInvoice(invoice.id);
    const jobId = linkedJobId(invoice);
    const job = findJob(jobId);
    // a cut one may have left its money in the job that it comes back to
    const host = hostOf(before) ?? (job && partOf(job, invoice.id) ? job : null);
    const former = [before && invoiceOwner(before), findJob(linkedJobId(before))?.customerId];
    const worth = invoiceWorth(invoice);

    const total = Math.round(invoice.total ?? 0);
    const saved: Invoice = { ...invoice, total, jobId, linkedJobId: jobId };
    if (before && before.customerId !== saved.customerId) delete saved.formerParty;
    const apart = !!job && isAnothers(saved, job);
    // its job may be in the trash, and comes back for the customer it had
    const leaves = !job && !!before && before.customerId !== saved.customerId;
    // without a job of its customer it is charged on its own, whatever its flags said while it had one
    if (!jobId || apart || leaves) Object.assign(saved, flagsOf("keep", worth));
    else if (choice) Object.assign(saved, flagsOf(choice, worth));
    // the job that holds it, or takes it over from another one, holds it at its new total
    else if (job && isInJobAmount(saved)) saved._lastAppliedTotal = worth;
    if (before && isRealCustomer(former[0]) && !isRealCustomer(invoiceOwner(saved))) {
      // what was paid on it alone goes with it, to where the rows of nobody stand
      Object.assign(saved, { paidAmount: 0, settledDiscount: 0, status: "unpaid", customerId: ANON });
    }
    const isIn = !!job && isInJobAmount(saved);
    if (host && (host !== job || !isIn)) {
      if (jobId || isAnothers(saved, host)) takeOut(host, saved);
      else leaveIn(host, saved);
    }
    if (isIn) putIn(job, saved, amountWith(job, saved, choice));
    store(saved, before);
    if (former[0] && former[0] !== invoiceOwner(saved)) {
      giveAway(former[0], new Set([refKey("invoice", saved.id)]));
    }
    settle(...former, invoiceOwner(saved), job?.customerId);
    return saved;
  }, null);
}

/** Links a stored invoice to a job by the user's choice; as `saveInvoice`. */
export function linkInvoiceByChoice(invoiceId: unknown, jobId: string, choice: LinkChoice): Invoice | null {
  const invoice = findInvoice(invoiceId);
  return invoice ? saveInvoice({ ...invoice, jobId, linkedJobId: jobId }, choice) : null;
}

function store(invoice: Invoice, before: Invoice | undefined): void {
  const invoices = records("savedInvoices");
  if (before) invoices[invoices.indexOf(before)] = invoice;
  else invoices.push(invoice);
  touchGroups("savedInvoices");
}

function flagsOf(choice: LinkChoice, total: number): InvoiceLink {
  if (choice === "keep") {
    return {
      separateCharge: true,
      accountingMode: "separate",
      jobAmountMode: "separate",
      jobAmountApplied: false,
      jobLinkChoice: "keep",
      mergedWithJob: false,
      _lastAppliedTotal: null,
    };
  }
  return {
    separateCharge: false,
    accountingMode: "bundled",
    jobAmountMode: choice,
    jobAmountApplied: true,
    jobLinkChoice: choice,
    mergedWithJob: true,
    _lastAppliedTotal: total,
  };
}

/** Links a stored invoice to a job, or unlinks it without one; its choice flags stay as they are. */
export const linkInvoiceToJob = (invoiceId: unknown, jobId?: string | null): boolean => {
  if (!findInvoice(invoiceId)) return false;
  return change(() => {
    const invoice = findInvoice(invoiceId)!;
    const former = [invoiceOwner(invoice), findJob(linkedJobId(invoice))?.customerId];
    const host = hostOf(invoice);
    const job = findJob(jobId);
    if (host && host !== job) {
      // what it put into one job's amount goes along to another
      if (jobId) takeOut(host, invoice);
      else leaveIn(host, invoice);
    }
    if (job) noteParts(job);
    invoice.jobId = invoice.linkedJobId = jobId || null;
    touchGroups("savedInvoices");
    if (job && job !== host && isInJobAmount(invoice) && !isAnothers(invoice, job)) {
      putIn(job, invoice, host ? amountWith(job, invoice) : foundIn(job, invoice));
    }
    settle(...former, invoiceOwner(invoice), job?.customerId);
    return true;
  }, false);
};

export const linkJobToInvoice = (jobId: string | null, invoiceId: unknown): boolean =>
  linkInvoiceToJob(invoiceId, jobId);
export const unlinkInvoiceFromJob = (invoiceId: unknown): boolean => linkInvoiceToJob(invoiceId, null);

/** The totals of all invoices linked to the job, with the pending one at its new total. */
export function sumLinkedInvoiceTotals(jobId: unknown, pending?: PendingInvoice | null): number {
  if (!idText(jobId)) return 0;
  const others = findInvoicesForJob(jobId).filter((invoice) => invoice.id !== pending?.id);
  return sum(others, invoiceWorth) + (pending?.id ? invoiceWorth(pending) : 0);
}

export interface JobAmountProposal {
  /** The user is to be asked how the invoice bears on the job's amount. */
  needed: boolean;
  job: Job | null;
  sum: number;
  current: number;
  mode: "none" | "empty" | "linked";
  invTotal: number;
  prevInvTotal: number;
  alreadyInJobAmount: boolean;
  amountIfAdd: number;
  amountIfReplace: number;
  amountIfKeep: number;
  /** The answer that suggests itself. */
  proposed: "add" | "replace";
}

/** What the choices would make of the job's amount; ask before the invoice is saved or linked. */
export function proposeJobAmountIncrease(jobId: unknown, pending?: PendingInvoice | null): JobAmountProposal {
  const job = findJob(jobId) ?? null;
  const invTotal = pending ? invoiceWorth(pending) : 0;
  const part = job && pending ? partOf(job, pending.id) : undefined;
  const current = job?.amount ?? 0;
  const amountIf = (choice: LinkChoice) =>
    job && pending ? Math.max(0, amountWith(job, pending, choice).sum ?? current) : 0;
  const linked = job ? sumLinkedInvoiceTotals(jobId, pending) : 0;
  const total = job && linked <= 0 ? invTotal : linked;
  return {
    needed: !!job && !isAnothers(pending ?? {}, job) && (invTotal > 0 || total > 0),
    job,
    sum: total,
    current,
    mode: !job ? "none" : current > 0 ? "linked" : "empty",
    invTotal,
    prevInvTotal: part?.total ?? 0,
    alreadyInJobAmount: !!part,
    amountIfAdd: amountIf("add"),
    amountIfReplace: amountIf("replace"),
    amountIfKeep: amountIf("keep"),
    proposed: job && pending ? proposedAnswer(job, pending) : "add",
  };
}

export function applyJobAmountFromInvoice(
  jobId: unknown,
  invoice: Invoice | null | undefined,
  mode: "add" | "replace",
): boolean {
  const job = findJob(jobId);
  if (!job || !invoice) return false;
  const total = invoiceWorth(invoice);
  const former = invoice.jobAmountApplied ? (invoice._lastAppliedTotal ?? 0) : 0;
  return setJobAmount(jobId, mode === "replace" ? total : Math.max(0, (job.amount ?? 0) - former) + total);
}

export function setJobAmount(jobId: unknown, amount: unknown): boolean {
  if (!findJob(jobId)) return false;
  return change(() => {
    const job = findJob(jobId)!;
    Object.assign(job, withoutLeft(job), { amount: amountOf(amount) });
    touch("jobs");
    noteParts(job);
    settle(job.customerId);
    return true;
  }, false);
}

export interface RaiseOutcome {
  increased: boolean;
  asked: boolean;
  sum: number;
  current: number;
  needed?: true;
}

/** Offers to raise a job's amount to the total of its invoices. */
export function maybeRaiseJobAmountForInvoices(
  jobId: unknown,
  pending?: PendingInvoice | null,
  silent = false,
): RaiseOutcome {
  const { needed, sum: total, current } = proposeJobAmountIncrease(jobId, pending);
  const outcome = { increased: false, asked: false, sum: total, current };
  if (!needed || total <= current) return outcome;
  if (silent) return { ...outcome, needed: true };
  const question = [
    `جمع فاکتورهای مرتبط با این کار (${formatMoney(total)}) از مبلغ کار (${formatMoney(current)}) بیشتر است.`,
    "",
    `آیا مبلغ کار به ${formatMoney(total)} افزایش یابد؟`,
    "",
    "• بله: مبلغ کار برابر جمع فاکتورها میشود",
    "• خیر: مبلغ کار ثابت میماند؛ با رسیدن پرداخت به مبلغ کار، کار تسویه میشود حتی اگر فاکتورها کامل تسویه نشده باشند",
  ].join("\n");
  let agreed = false;
  try {
    agreed = confirm(question);
  } catch {
    // a question that cannot be shown is answered with no
  }
  return { ...outcome, asked: true, increased: agreed && setJobAmount(jobId, total) };
}
