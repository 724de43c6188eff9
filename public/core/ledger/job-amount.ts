import { converted, invoiceWorth } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import type { Invoice, InvoicePart, Job } from "../../common/records.ts";
import {
  findInvoice,
  findInvoicesForJob,
  findJob,
  invoicesUnderJob,
  linkedJobId,
  newestFor,
} from "./documents.ts";
import {
  formerPlace,
  isGone,
  isInstead,
  type PendingInvoice,
  type Place,
  placeFor,
  wholeAmount,
  withoutTax,
} from "./job-place.ts";
import { amountIn, fieldsOf, type JobAmount, worthOf } from "./job-price.ts";
import { handOver } from "./party.ts";
import { touchGroups, touchRecord } from "./store.ts";
import { sum } from "./values.ts";

/** What invoices put into their job's amount, and take out again. */

export type LinkChoice = "add" | "replace" | "keep";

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

function ownPart(invoice: PendingInvoice): InvoicePart {
  const { id, tax, roundCut = 0, currency } = invoice;
  const part = { id, total: invoiceWorth(invoice) };
  return tax ? { ...part, tax: Math.round(converted(tax - roundCut, currency)) } : part;
}

/** On older records only the invoices' link flags tell of them. */
const formerParts = (job: Job): InvoicePart[] =>
  findInvoicesForJob(job.id)
    .filter((invoice) => isInJobAmount(invoice) && !isAnothers(invoice, job))
    .map((invoice) => {
      const { jobAmountMode, _lastAppliedTotal } = invoice;
      const part = ownPart(invoice);
      part.total = _lastAppliedTotal ?? part.total;
      return jobAmountMode === "replace" ? { ...part, replaced: 0 } : part;
    });

/** A job without an amount is worth what its invoices come to, until one of them gives it an amount. */
function begun(job: Job): JobAmount & { sum: number } {
  const { sum: amount, parts } = amountOfJob(job);
  if (amount !== undefined) return { sum: amount, parts };
  const invoices = invoicesUnderJob(job);
  const isNewest = (invoice: Invoice) => newestFor(invoice) === invoice;
  return {
    sum: sum(invoices.filter(isNewest), invoiceWorth),
    parts: invoices.filter(isInJobAmount).map((invoice) => {
      const part = ownPart(invoice);
      const { replaced, over } = parts.find(({ id }) => id === part.id) ?? {};
      if (!isNewest(invoice)) return { ...part, replaced: part.total, over };
      return replaced === undefined ? part : { ...part, replaced: 0, over: over?.length ? over : undefined };
    }),
  };
}

/** The job's amount once the invoice is saved with this answer. Without one it goes on as it was, with its new total. */
export function amountWith(job: Job, invoice: PendingInvoice, choice?: LinkChoice): JobAmount {
  const isChosen = choice === "add" || choice === "replace";
  const amount = isChosen ? begun(job) : amountOfJob(job);
  const former = amount.parts.find(({ id }) => id === invoice.id);
  if (choice === "keep") {
    const { sum: left, parts } = withPart(amount, former);
    // less was typed, and the invoice corrected to that: it takes the difference along
    return { sum: left === undefined ? left : left - Math.min(0, former?.replaced ?? 0), parts };
  }
  if (isChosen) return withInvoice(amount, invoice, chosenPlace());
  return withInvoice(amount, invoice, former ? formerPlace(former, amount, invoiceWorth(invoice)) : {});

  function chosenPlace(): Partial<Place> {
    const place = placeFor(invoice, job, amount);
    const isOnceMore = choice === "replace" && former?.replaced !== undefined;
    if (place.answer === choice || isOnceMore) return place;
    if (choice === "add") return { former };
    return { former, ...wholeAmount(amount, [], former) };
  }
}

/** The job's amount for a further invoice that is taxed itself. */
export const untaxedAmount = (job: Job): number => withoutTax(amountOfJob(job));

/** The answer that suggests itself. */
export const proposedAnswer = (job: Job, invoice: PendingInvoice): Place["answer"] =>
  placeFor(invoice, job, begun(job)).answer;

const withInvoice = (amount: JobAmount, invoice: PendingInvoice, place: Partial<Place>): JobAmount => {
  const { former, replaced } = place;
  const over = place.over?.filter((id) => id !== invoice.id);
  // one that stood for it gives way, and stands for no others than this one does
  const parts = amount.parts.map((part) =>
    over?.includes(part.id) && part.over?.includes(invoice.id)
      ? { ...part, over: part.over.filter((id) => over.includes(id)) }
      : part,
  );
  return withPart({ ...amount, parts }, former, { ...ownPart(invoice), replaced, over });
};

function withPart({ sum: before, parts }: JobAmount, former?: InvoicePart, part?: InvoicePart): JobAmount {
  const place = former ? parts.findIndex(({ id }) => id === former.id) : parts.length;
  const others = parts.filter(({ id }) => id !== former?.id);
  return {
    sum: before === undefined ? undefined : before - worthOf(former) + worthOf(part),
    parts: part ? others.toSpliced(place, 0, part) : others,
  };
}

export function setAmount(job: Job, amount: JobAmount): void {
  touchRecord("jobs", job);
  Object.assign(job, fieldsOf(amount));
}

/** The job's amount holds the invoice, which notes for what it stands there: it outlasts the job. */
export function putIn(job: Job, invoice: Invoice, amount: JobAmount): void {
  setAmount(job, amount);
  // one that stood for it may have given way
  const others = findInvoicesForJob(job.id).filter(({ insteadIn }) => insteadIn?.includes(invoice.id));
  for (const one of [invoice, ...others]) noteInstead(job, one);
}

function noteInstead(job: Job, invoice: Invoice): void {
  const part = partOf(job, invoice.id);
  touchGroups("savedInvoices");
  if (part && isInstead(part)) invoice.insteadIn = [job.id, ...(part.over ?? [])];
  else if (invoice.insteadIn?.[0] === job.id) delete invoice.insteadIn;
}

/** The invoice leaves the job with all that it has put in; a quote leaves the amount to the invoice that came for it. */
export function takeOut(job: Job, invoice: Invoice): void {
  const part = partOf(job, invoice.id);
  noteInstead(job, invoice);
  if (part && isInstead(part) && job.invoiceParts?.some(({ over }) => over?.includes(part.id)))
    leaveIn(job, invoice);
  else setAmount(job, amountWith(job, invoice, "keep"));
}

/** The job's amount stays, and remembers what the invoice has put in. */
export function leaveIn(job: Job, { id }: Invoice): void {
  const { sum: amount, parts } = amountOfJob(job);
  setAmount(job, {
    sum: amount,
    parts: parts.map((part) => (part.id === id ? { ...part, isLeft: true } : part)),
  });
}

/** The other way round: the invoice comes to a job whose amount holds it already. */
export function foundIn(job: Job, invoice: Invoice): JobAmount {
  if (partOf(job, invoice.id)) return amountWith(job, invoice);
  return withInvoice(amountOfJob(job), invoice, { replaced: invoiceWorth(invoice) });
}

/** An amount was typed: what invoices that are gone have left is part of the price from now on. */
export const withoutLeft = ({ invoiceParts, ...job }: Job): Job =>
  invoiceParts ? { ...job, invoiceParts: invoiceParts.filter((part) => !isGone(part)) } : job;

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
  for (const { id, isLeft } of parts) {
    const invoice = findInvoice(id);
    if (!isLeft && invoice && !linked.includes(invoice)) change(amountWith(job, invoice, "keep"));
  }
  for (const invoice of linked) {
    const part = parts.find(({ id }) => id === invoice.id);
    if (isAnothers(invoice, job)) {
      if (!part) continue;
      parties.push(invoice.customerId);
      handOver(invoice, job.customerId!);
    }
    const worth = invoiceWorth(invoice);
    if (part && !part.isLeft && (part.total === worth || !job.invoiceParts)) continue;
    change(part || invoice.jobAmountMode !== "replace" ? amountWith(job, invoice) : foundIn(job, invoice));
    touchRecord("savedInvoices", invoice);
    invoice._lastAppliedTotal = worth;
  }
  return parties;
}
