import { invoiceWorth } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import type { Invoice, Job } from "../../common/records.ts";
import {
  addTo,
  findInvoice,
  findInvoicesForJob,
  findJob,
  invoicesUnderJob,
  linkedJobId,
} from "./documents.ts";
import { handOver } from "./party.ts";
import { derived, records, touch, touchRecord } from "./store.ts";
import { sum } from "./values.ts";

/** What invoices have put into their job's amount, and how it is taken out again. */

/** The job and the invoice charge different customers: in the job's amount the invoice would be owed twice. */
export const isAnothers = ({ customerId }: Partial<Invoice>, job: Job): boolean =>
  isRealCustomer(customerId) && isRealCustomer(job.customerId) && customerId !== job.customerId;

export const isInJobAmount = (invoice: Invoice): boolean =>
  !!linkedJobId(invoice) &&
  (!!invoice.jobAmountApplied || ["add", "replace"].includes(invoice.jobAmountMode ?? ""));

/** What an invoice has put into a job's amount. */
export interface JobShare {
  job: Job;
  total: number;
  /** The amount that it took the place of. */
  replaced: number;
  /** It took that place: what was added since stands beside it, and stays when the same is answered again. */
  replaces: boolean;
  /** The amount is still what the invoices have made it: one typed since is the user's own. */
  isWithin: boolean;
}

export function heldShare(invoice?: Invoice | null): JobShare | null {
  const left = invoice?.leftInJob;
  const job = findJob(left ? left.jobId : linkedJobId(invoice));
  if (!invoice || !job) return null;
  const replaces = left?.replaces || invoice.jobAmountMode === "replace";
  const amount = job.amount ?? 0;
  if (left) {
    const { total, replaced } = left;
    return amount === left.jobAmount ? { job, total, replaced, replaces, isWithin: amount > 0 } : null;
  }
  if (!isInJobAmount(invoice)) return null;
  return {
    job,
    // an older record without the note put in its total as it stands, whatever its currency
    total: invoice._lastAppliedTotal ?? invoiceWorth(invoice),
    replaced: invoice._replacedAmount ?? 0,
    replaces,
    isWithin: amount > 0 && (invoice._jobAmount ?? amount) === amount,
  };
}

/** An invoice charged on its own may still stand in a job's amount: linked again, it is not put in twice. */
export function noteLeft(invoice: Invoice, share: JobShare | null): void {
  delete invoice.leftInJob;
  if (!share || isInJobAmount(invoice)) return;
  const { job, total, replaced, replaces } = share;
  invoice.leftInJob = { jobId: job.id, jobAmount: job.amount ?? 0, total, replaced, replaces };
}

/** What the job's amount is worth beside this invoice; without an amount, what its other invoices charge. */
export function amountWithout(job: Job, share: JobShare | null, invoiceId?: string): number {
  if (job.amount) return Math.max(0, job.amount - (share?.total ?? 0)) + (share?.replaced ?? 0);
  const others = invoicesUnderJob(job).filter((invoice) => invoice.id !== invoiceId);
  return sum(others, invoiceWorth);
}

/** Answers what is left where the invoice had taken the place of another amount: that stands there again. */
export function takeOut(share: JobShare, invoiceId: string): JobShare | null {
  const { job, replaced, replaces } = share;
  if (job.amount) setAmount(job, amountWithout(job, share, invoiceId));
  return replaces ? { ...share, total: replaced } : null;
}

/** An invoice changes the job's amount: for the others it is still the one that they have made. */
export function setAmount(job: Job, amount: number): void {
  const before = job.amount ?? 0;
  const parts = partsOf(job);
  for (const invoice of amount === before ? [] : records("savedInvoices")) {
    const { leftInJob: left } = invoice;
    const isLeft = left?.jobId === job.id && left.jobAmount === before;
    const isHeld = invoice._jobAmount === before && linkedJobId(invoice) === job.id;
    if (!isLeft && !isHeld) continue;
    touchRecord("savedInvoices", invoice);
    if (isLeft) left.jobAmount = amount;
    else invoice._jobAmount = amount;
  }
  job.amount = amount;
  job.invoiced = { amount, parts };
  touch("jobs");
}

/** By the job in whose amount they still stand: an exchange looks at all jobs. */
const leftInJobs = derived(["savedInvoices"], () => {
  const invoices = new Map<string, Invoice[]>();
  for (const invoice of records("savedInvoices")) {
    if (invoice.leftInJob) addTo(invoices, invoice.leftInJob.jobId, invoice);
  }
  return invoices;
});

/** What the amount holds of each invoice. Where nothing is noted, or an older version has changed it: what they say. */
function partsOf(job: Job): Record<string, number> {
  const { invoiced, amount = 0 } = job;
  if (invoiced?.amount === amount) return invoiced.parts;
  const invoices = [...findInvoicesForJob(job.id), ...(leftInJobs().get(job.id) ?? [])];
  const parts = invoices.map((invoice) => [invoice.id, partIn(job, invoice)] as const);
  return Object.fromEntries(parts.filter(([, part]) => part));
}

function partIn(
  job: Job,
  invoice: Invoice,
  total = invoice._lastAppliedTotal ?? invoiceWorth(invoice),
): number {
  const { leftInJob: left } = invoice;
  if (left?.jobId === job.id) return left.total - left.replaced;
  return isPartOf(job, invoice) ? total - (invoice._replacedAmount ?? 0) : 0;
}

const isPartOf = (job: Job, invoice: Invoice): boolean =>
  linkedJobId(invoice) === job.id && isInJobAmount(invoice) && !isAnothers(invoice, job);

/** After this invoice was saved. */
export function notePart(job: Job, invoice: Invoice): void {
  const { [invoice.id]: _, ...others } = partsOf(job);
  const part = partIn(job, invoice);
  job.invoiced = { amount: job.amount ?? 0, parts: part ? { ...others, [invoice.id]: part } : others };
  touch("jobs");
}

/** The user has typed the amount: what the invoices have put in is in it still. */
export function noteTyped(job: Job): void {
  const { invoiced, amount = 0 } = job;
  if (invoiced?.amount === amount) return;
  touchRecord("jobs", job);
  job.invoiced = { amount, parts: invoiced?.parts ?? partsOf(job) };
}

/** Answers whose accounts have changed with the amount. */
export function fitAmount(job: Job): (string | undefined)[] {
  const known = partsOf(job);
  const linked = findInvoicesForJob(job.id).filter(isInJobAmount);
  const moved = linked.filter((invoice) => invoice.id in known && isAnothers(invoice, job));
  const parties = moved.map(({ customerId }) => customerId);
  for (const invoice of moved) handOver(invoice, job.customerId!);

  const before = job.amount ?? 0;
  if (!before) return parties;
  let amount = before;
  const parts = { ...known };
  let own =
    before -
    sum(
      linked.filter(({ id }) => id in known),
      ({ _lastAppliedTotal: total }) => total,
    );
  for (const id of new Set([...Object.keys(known), ...linked.map((invoice) => invoice.id)])) {
    const invoice = findInvoice(id);
    // what a deleted one has put in stays
    if (!invoice) continue;
    const worth = invoiceWorth(invoice);
    if (!(id in known) && isPartOf(job, invoice)) {
      touchRecord("savedInvoices", invoice);
      invoice._replacedAmount = invoice.jobAmountMode === "replace" ? Math.max(0, own) : 0;
      own -= invoice._replacedAmount;
    }
    const part = partIn(job, invoice, worth);
    if (part === (known[id] ?? 0)) continue;
    amount += part - (known[id] ?? 0);
    parts[id] = part;
    if (!part) delete parts[id];
    if (!isPartOf(job, invoice)) continue;
    touchRecord("savedInvoices", invoice);
    invoice._lastAppliedTotal = worth;
  }
  if (amount === before) return parties;
  setAmount(job, Math.max(0, amount));
  job.invoiced = { amount: job.amount!, parts };
  for (const invoice of linked) invoice._jobAmount = job.amount;
  touch("savedInvoices");
  return [...parties, job.customerId];
}
