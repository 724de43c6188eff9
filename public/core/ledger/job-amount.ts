import { invoiceWorth } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import type { Json } from "../../common/json.ts";
import type { Invoice, InvoicePart, Job } from "../../common/records.ts";
import { findInvoice, findInvoicesForJob, findJob, invoicesUnderJob, linkedJobId } from "./documents.ts";
import { amountIn, fieldsOf, type JobAmount, worthOf } from "./job-price.ts";
import type { LinkChoice } from "./links.ts";
import { handOver } from "./party.ts";
import { touchRecord } from "./store.ts";
import { sum } from "./values.ts";

/** What invoices put into their job's amount, and take out again. */

/** The job and the invoice charge different customers: in the job's amount the invoice would be owed twice. */
export const isAnothers = ({ customerId }: Partial<Invoice>, job: Job): boolean =>
  isRealCustomer(customerId) && isRealCustomer(job.customerId) && customerId !== job.customerId;

export const isInJobAmount = (invoice: Invoice): boolean =>
  !!linkedJobId(invoice) &&
  (!!invoice.jobAmountApplied || ["add", "replace"].includes(invoice.jobAmountMode ?? ""));

/** The job in whose amount a stored invoice is. */
export function hostOf(invoice?: Invoice | null): Job | null {
  const job = findJob(linkedJobId(invoice));
  return job && partOf(job, invoice!.id) ? job : null;
}

export const partOf = (job: Job, id: unknown): InvoicePart | undefined =>
  amountOfJob(job).parts.find((part) => part.id === id);

function amountOfJob(job: Job): JobAmount {
  const amount = amountIn(job);
  return job.invoiceParts ? amount : { ...amount, parts: formerParts(job) };
}

/** Earlier versions noted them on the invoices. */
const formerParts = (job: Job): InvoicePart[] =>
  findInvoicesForJob(job.id)
    .filter((invoice) => isInJobAmount(invoice) && !isAnothers(invoice, job))
    .map((invoice) => {
      const { id, jobAmountMode, _lastAppliedTotal } = invoice;
      const { _replacedAmount = 0 } = invoice as { _replacedAmount?: number };
      const part = { id, total: _lastAppliedTotal ?? invoiceWorth(invoice) };
      return jobAmountMode === "replace" ? { ...part, replaced: _replacedAmount } : part;
    });

/** Once the job has noted its parts, these are not needed. */
export const withoutFormerNotes = (invoice: Invoice): Invoice => {
  const { _jobAmount, _replacedAmount, leftInJob, ...rest } = invoice as Invoice & Json;
  return rest as Invoice;
};

/** A job without an amount is worth what its invoices come to, until one of them gives it an amount. */
function begun(job: Job): JobAmount & { sum: number } {
  const { sum: amount, parts } = amountOfJob(job);
  if (amount !== undefined) return { sum: amount, parts };
  const invoices = invoicesUnderJob(job);
  return {
    sum: sum(invoices, invoiceWorth),
    parts: invoices.filter(isInJobAmount).map((invoice) => {
      const part = { id: invoice.id, total: invoiceWorth(invoice) };
      return parts.find(({ id }) => id === part.id)?.replaced === undefined ? part : { ...part, replaced: 0 };
    }),
  };
}

/**
 * The job's amount once the invoice is saved with this answer. Without one it goes on as it was, with its new total; the
 * answer "replace" once more leaves what came later beside it.
 */
export function amountWith(
  job: Job,
  invoice: Pick<Invoice, "id" | "total" | "currency">,
  choice?: LinkChoice,
): JobAmount {
  const { sum: before, parts } = choice && choice !== "keep" ? begun(job) : amountOfJob(job);
  const former = parts.find(({ id }) => id === invoice.id);
  const others = parts.filter((part) => part !== former);
  const without = (before ?? 0) - worthOf(former);
  const replaced =
    choice === "add" ? undefined : (former?.replaced ?? (choice === "replace" ? without : undefined));
  const part: InvoicePart = { id: invoice.id, total: invoiceWorth(invoice) };
  if (replaced !== undefined) part.replaced = replaced;
  const isOut = choice === "keep";
  return {
    sum: before === undefined ? undefined : without + (isOut ? 0 : worthOf(part)),
    parts: isOut ? others : [...others, part],
  };
}

export function setAmount(job: Job, amount: JobAmount): void {
  touchRecord("jobs", job);
  Object.assign(job, fieldsOf(amount), { invoiced: undefined });
}

/** The invoice leaves the job with all that it has put in. */
export const takeOut = (job: Job, invoice: Invoice): void => setAmount(job, amountWith(job, invoice, "keep"));

/** The job's amount stays: what the invoice has put in is part of its price from now on. */
export function leaveIn(job: Job, { id }: Invoice): void {
  const { sum: amount, parts } = amountOfJob(job);
  setAmount(job, { sum: amount, parts: parts.filter((part) => part.id !== id) });
}

/** The other way round: the invoice is linked again to a job whose amount holds it. */
export function findIn(job: Job, invoice: Invoice): void {
  setAmount(job, { sum: amountOfJob(job).sum, parts: amountWith(job, invoice).parts });
}

/** Before the job's invoices change otherwise than here, and after its amount was typed. */
export function noteParts(job: Job): void {
  const isStale = !!job.amount && job.shortfall !== undefined;
  if (job.invoiceParts && !isStale) return;
  touchRecord("jobs", job);
  job.invoiceParts ??= formerParts(job);
  if (isStale) delete job.shortfall;
}

/**
 * The job and its invoices come from different sides: each invoice is in the amount with the total that it has now, or
 * not at all. A deleted one stays in it. Answers whose accounts have changed.
 */
export function fitAmount(job: Job): (string | undefined)[] {
  const { parts } = amountOfJob(job);
  const linked = findInvoicesForJob(job.id).filter(isInJobAmount);
  const parties: (string | undefined)[] = [];
  const change = (amount: JobAmount) => {
    setAmount(job, amount);
    parties.push(job.customerId);
  };
  for (const { id } of parts) {
    const invoice = findInvoice(id);
    if (invoice && !linked.includes(invoice)) change(amountWith(job, invoice, "keep"));
  }
  for (const invoice of linked) {
    const part = parts.find(({ id }) => id === invoice.id);
    if (isAnothers(invoice, job)) {
      if (!part) continue;
      parties.push(invoice.customerId);
      handOver(invoice, job.customerId!);
    }
    const worth = invoiceWorth(invoice);
    if (part && (part.total === worth || !job.invoiceParts)) continue;
    change(amountWith(job, invoice));
    touchRecord("savedInvoices", invoice);
    invoice._lastAppliedTotal = worth;
  }
  return parties;
}
