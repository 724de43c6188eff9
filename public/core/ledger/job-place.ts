import { converted, invoiceWorth } from "../../common/currency.ts";
import type { Invoice, InvoiceLine, InvoicePart, Job } from "../../common/records.ts";
import { isSameText } from "../../common/search.ts";
import { jobEffectivePaid } from "./debt.ts";
import { findInvoice } from "./documents.ts";
import { type JobAmount, worthOf } from "./job-price.ts";
import { sum } from "./values.ts";

/**
 * Where an invoice comes into its job's amount. One that bills what the amount already holds takes the place of that, as
 * does the one that comes instead of a deleted one. Anything else is added.
 */

export type PendingInvoice = Pick<Invoice, "id" | "total"> & Partial<Invoice>;

export interface Place extends Pick<InvoicePart, "replaced" | "over"> {
  answer: "add" | "replace";
  /** The part that the invoice goes on from: its own, or what a deleted or cut one has left. */
  former?: InvoicePart;
}

export function placeFor(invoice: PendingInvoice, job: Job, amount: JobAmount): Place {
  const own = amount.parts.find(({ id }) => id === invoice.id);
  const total = invoiceWorth(invoice);
  if (own && (isInstead(own) || own.total === total)) return formerPlace(own, amount, total);
  const billed = billedBy(invoice, job, amount, own);
  if (billed) return { answer: "replace", former: own, ...billed };
  const former = own ?? moneyLeft(job, amount, total);
  if (former) return formerPlace(former, amount, total);
  const isPriced = (amount.sum ?? 0) !== sum(amount.parts, worthOf);
  return { answer: "add", replaced: isPriced ? undefined : 0 };
}

/** Where it was, with its new total. In the place of the amount it counts whole, whatever price was typed meanwhile. */
export function formerPlace(former: InvoicePart, amount: JobAmount, total: number): Place {
  const { id, replaced, over = [] } = former;
  const place: Place = { answer: isInstead(former) ? "replace" : "add", former, replaced, over: former.over };
  if (replaced === undefined || total === former.total) return place;
  const parts = standing(amount);
  const isNewer = (part: InvoicePart) => !!part.over?.includes(id);
  const final = parts.find(isNewer);
  // a quote for which another sum stands is corrected without changing the amount
  if (final && final.total !== former.total)
    return isInstead(former)
      ? { ...place, replaced: replaced + total - former.total }
      : { ...place, former: { ...former, total } };
  // of copies the corrected one counts, and a deleted one gives its place back
  const newer = amount.parts.filter(isNewer).map((part) => part.id);
  const others = parts.filter((part) => !newer.includes(part.id));
  const rest = restBeside(others, amount, former);
  if (newer.length) return { ...place, answer: "replace", replaced: rest, over: [...over, ...newer] };
  // what was typed above an invoice that gave the job its first amount is the price of other work
  return { ...place, replaced: isInstead(former) ? rest : Math.min(0, rest) };
}

export const isInstead = ({ replaced = 0, over }: InvoicePart): boolean => replaced > 0 || !!over;

/**
 * What of the amount the invoice bills: all of it, or the rest that the job's other invoices leave. The cases that it has
 * to tell apart stand in a table, `test/ledger/job-amount.test.ts`.
 */
function billedBy(invoice: PendingInvoice, job: Job, amount: JobAmount, own?: InvoicePart) {
  const others = standing(amount).filter(({ id }) => id !== own?.id);
  const invoices = others.filter((part) => !isGone(part));
  const rest = restBeside(invoices, amount, own);
  const billed = sumsIn(invoice, job);
  const { sums, lines, ofJob, stoodFor } = billed;
  // what gone ones have left is billed with the rest, and by nobody once more
  const over = others.filter(isGone).map(({ id }) => id);
  // corrected to the total that was typed for the job
  if (rest && sums.includes(rest + worthOf(own))) return { replaced: rest, over };
  const again = own ? null : billedAgain(billed, job, amount, invoices);
  if (again) return again;
  if (rest <= 0) return null;

  const isBegun = !own && (!!stoodFor || ofJob.length > 0);
  const all = restBeside([], amount, own);
  const comesFromJob = ofJob.includes(all) || ofJob.includes(withoutTax(amount));
  const speaksForAll = isBegun && (!invoices.length || comesFromJob);
  if (speaksForAll || sums.includes(all)) return wholeAmount(amount, [], own);
  const isBilled = (one: number) => one > 0 && (sums.includes(one) || lines.includes(one));
  if (isBilled(rest)) return { replaced: rest, over };
  const price = restBeside(others, amount, own);
  if (isBilled(price)) return { replaced: price };
  return isBegun ? { replaced: rest, over } : null;
}

/** A new invoice for work that others have billed stands for those too; what was billed apart stays beside it. */
function billedAgain(billed: Billed, job: Job, amount: JobAmount, invoices: readonly InvoicePart[]) {
  const { sums, lines, titled } = billed;
  // it was on another job meanwhile, or a deleted one is written anew at about its total
  const deleted = newest(amount.parts).findLast((part) => isGone(part) && 4 * sums[0]! > 3 * part.total);
  const former = billed.stoodFor ?? deleted?.over;
  if (former?.some(findInvoice)) {
    const others = invoices.filter(({ id }) => !former.includes(id));
    return wholeAmount(amount, others);
  }
  if (!invoices.length || !isSameWork(billed, job, amount)) return null;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  if (titled.some((line) => line > price || line === untaxed)) return wholeAmount(amount);
  // at the agreed price or below it is for the work and its stages, or for a total that was typed for all
  const isTyped = untaxed <= price && typedBeside(amount) !== 0;
  const workIn = (part: InvoicePart) =>
    sumsIn(findInvoice(part.id)!, job).titled[0] ?? (isInstead(part) ? part.total : 0);
  const isByStages = sum(invoices, workIn) <= price;
  const isWork = (part: InvoicePart) => isTyped || isInstead(part) || (isByStages && workIn(part) > 0);
  const isNamed = ({ total, tax = 0 }: InvoicePart) => lines.includes(total - tax);
  const apart = invoices.filter((part) => !isWork(part) && !isNamed(part));
  return wholeAmount(amount, apart);
}

/**
 * The job's own line under its title is the same work again: a copy, the final invoice after a quote, or the price bargained
 * down by less than a quarter. Up to half of the agreed price is a stage of it, just what a payment has left is the rest,
 * and less than is paid already is other work.
 */
function isSameWork({ titled, sums }: Billed, job: Job, amount: JobAmount): boolean {
  const { sum: all = 0 } = amount;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  const { paid, discount } = jobEffectivePaid(job.customerId, job.id);
  const settled = paid + discount;
  const isStage = (line: number) => Math.max(line, all) < price && 2 * Math.min(line, all) <= price;
  const isRest = (line: number) => settled > 0 && [all, untaxed, price].includes(line + settled);
  const isChanged = (line: number) => line > (0.75 * price || all) && !isRest(line) && sums[0]! >= paid;
  return titled.some((line) => !isStage(line) && (line === untaxed || isChanged(line)));
}

/** What the first invoice in the place of the amount stood for. */
const agreedPrice = ({ parts }: JobAmount): number => parts.find(isInstead)?.replaced ?? 0;

/** The amount as a further invoice bills it, which adds tax of its own. What was typed since is the price without tax. */
export function withoutTax(amount: JobAmount): number {
  const { sum: all = 0, parts } = amount;
  return typedBeside(amount) ? all : all - sum(newest(parts), ({ tax = 0 }) => tax);
}

/** How far the amount was typed beside what its invoices come to. */
const typedBeside = (amount: JobAmount): number => restBeside(newest(amount.parts), amount);

export const wholeAmount = (amount: JobAmount, beside: readonly InvoicePart[] = [], own?: InvoicePart) => ({
  replaced: restBeside(beside, amount, own),
  over: amount.parts.filter((part) => part !== own && !beside.includes(part)).map(({ id }) => id),
});

type Billed = ReturnType<typeof sumsIn>;

/**
 * What an invoice names, in toman: its sums, its lines, those that came from the job, and still bear its title. One that
 * was on the job before says for which others it stood there.
 */
function sumsIn(invoice: PendingInvoice, job: Job) {
  const { items = [], total = 0, tax = 0, roundCut = 0, subtotal = 0, currency } = invoice;
  const worth = (amount: number) => Math.round(converted(amount, currency));
  const price = (line: InvoiceLine) => worth(line.price * line.count);
  const ofJob = items.filter((line) => line.ofJob === job.id);
  const [home, ...stoodFor] = invoice.insteadIn ?? [];
  return {
    sums: [total, total + roundCut, total + roundCut - tax, subtotal].map(worth),
    lines: items.flatMap((line) => [price(line), price(line) - worth(line.discount)]),
    ofJob: ofJob.map(price),
    titled: ofJob.filter(({ name }) => isSameText(name, job.title)).map(price),
    stoodFor: home === job.id ? stoodFor : undefined,
  };
}

/** What the last invoice that is gone has left, unless another one has come for it or the job was settled with it. */
function moneyLeft(job: Job, amount: JobAmount, total: number): InvoicePart | undefined {
  const parts = standing(amount);
  // what is far less than the job's price does not come for that
  const place = parts.findLastIndex(
    (part) => isGone(part) && 4 * total > Math.min(part.total, part.replaced ?? 0),
  );
  const invoices = parts.filter((part) => !isGone(part));
  if (place < 0 || restBeside(invoices, amount) <= 0) return undefined;
  const { paid, discount } = jobEffectivePaid(job.customerId, job.id);
  const isSettled = parts.some(
    (_, i) => i >= place && paid + discount === restBeside(parts.slice(i + 1), amount),
  );
  return isSettled ? undefined : parts[place];
}

/** Its invoice was deleted or cut off. */
export const isGone = ({ id, isLeft }: InvoicePart): boolean => !!isLeft || !findInvoice(id);

/** Without those for which another one stands. */
const newest = (parts: readonly InvoicePart[]): readonly InvoicePart[] =>
  parts.filter(({ id }) => !parts.some(({ over }) => over?.includes(id)));

/**
 * What the amount consists of. A deleted invoice gives its place back to those that are still there, and leaves only what it
 * had added.
 */
const standing = ({ parts }: JobAmount): readonly InvoicePart[] =>
  newest(
    parts.map((part) => {
      const hasOlder = parts.some((one) => part.over?.includes(one.id) && !isGone(one));
      return isGone(part) && hasOlder ? { id: part.id, isLeft: true, total: worthOf(part) } : part;
    }),
  );

/** What others leave of the amount. */
const restBeside = (parts: readonly InvoicePart[], amount: JobAmount, own?: InvoicePart): number =>
  (amount.sum ?? 0) - worthOf(own) - sum(parts, (part) => (part.id === own?.id ? 0 : part.total));
