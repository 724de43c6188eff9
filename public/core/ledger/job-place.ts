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
  if (sums.includes(all) || (!own && ofJob.includes(all))) return wholeAmount(amount, [], own);
  const isBilled = (one: number) => one > 0 && (sums.includes(one) || lines.includes(one));
  return isBegun || isBilled(rest) ? { replaced: rest, over } : null;
}

/** A new invoice for work that others have billed stands for those too, and for what was billed apart if it names that. */
function billedAgain(billed: Billed, job: Job, amount: JobAmount, invoices: readonly InvoicePart[]) {
  const { sums, titled, further } = billed;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  const workIn = (part: InvoicePart) =>
    sumsIn(findInvoice(part.id)!, job).titled[0] ?? (isInstead(part) ? net(part) : 0);
  const isAgain = isSameWork(billed, job, amount, sum(invoices, workIn));
  // as it comes, for more than was agreed, or with nothing billed apart
  const isAll = sums.includes(amount.sum!) || titled.some((line) => line === untaxed || line > price);
  const isForAll = isAgain && (isAll || untaxed === price);
  // it was on another job meanwhile, or a deleted one is written anew at about its total
  const deleted = newest(amount.parts).findLast((part) => isGone(part) && 4 * sums[0]! > 3 * part.total);
  const former = (billed.stoodFor ?? deleted?.over ?? []).filter(findInvoice);
  const isNamed = (part: InvoicePart) => {
    const { lines } = sumsIn(findInvoice(part.id)!, job);
    return further.includes(net(part)) || (lines.length > 0 && lines.every((line) => further.includes(line)));
  };
  // the same wire at a second visit is more wire
  const isForWork = isAgain || (!price && titled.length > 0);
  const standsFor = (part: InvoicePart) =>
    isForAll || former.includes(part.id) || (workIn(part) ? isAgain : isForWork && isNamed(part));
  const beside = invoices.filter((part) => !standsFor(part));
  return beside.length < invoices.length ? wholeAmount(amount, beside) : null;
}

/**
 * The job's own line under its title is the same work again: a copy, the agreed price in detail, or bargained down by less
 * than a quarter. What still fits into that price is a stage of it, just what a payment has left is the rest, and less than
 * is paid already is other work.
 */
function isSameWork({ titled, sums }: Billed, job: Job, amount: JobAmount, worked: number): boolean {
  const { sum: all = 0 } = amount;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  const { paid, discount } = jobEffectivePaid(job.customerId, job.id);
  const settled = paid + discount;
  const isStage = (line: number) => line < price && line + worked <= 1.1 * price;
  const isRest = (line: number) => settled > 0 && line + settled === all;
  const isInDetail = [all, price].some((one) => one > 0 && sums.includes(one));
  const isChanged = (line: number) =>
    (isInDetail || line > (0.75 * price || all)) && !isRest(line) && sums[0]! >= paid;
  return titled.some((line) => !isStage(line) && (line === untaxed || isChanged(line)));
}

const net = ({ total, tax = 0 }: InvoicePart): number => total - tax;

/** What the first invoice in the place of the amount stood for. */
const agreedPrice = ({ parts }: JobAmount): number => parts.find(isInstead)?.replaced ?? 0;

/** The amount as a further invoice bills it, which adds tax of its own. What was typed since is the price without tax. */
export function withoutTax(amount: JobAmount): number {
  const { sum: all = 0 } = amount;
  const parts = newest(amount.parts);
  return restBeside(parts, amount) ? all : all - sum(parts, ({ tax = 0 }) => tax);
}

export const wholeAmount = (amount: JobAmount, beside: readonly InvoicePart[] = [], own?: InvoicePart) => ({
  replaced: restBeside(beside, amount, own),
  over: amount.parts.filter((part) => part !== own && !beside.includes(part)).map(({ id }) => id),
});

type Billed = ReturnType<typeof sumsIn>;

/**
 * What an invoice names, in toman: its sums, its lines, those beside the job's own, the job's, and which of these still bear
 * its title. One that was on the job before says for which others it stood there.
 */
function sumsIn(invoice: PendingInvoice, job: Job) {
  const { items = [], total = 0, tax = 0, roundCut = 0, subtotal = 0, currency } = invoice;
  const worth = (amount: number) => Math.round(converted(amount, currency));
  const price = (line: InvoiceLine) => worth(line.price * line.count);
  const prices = (line: InvoiceLine) => [price(line), price(line) - worth(line.discount)];
  const ofJob = items.filter((line) => line.ofJob === job.id);
  const [home, ...stoodFor] = invoice.insteadIn ?? [];
  return {
    sums: [total, total + roundCut, total + roundCut - tax, subtotal].map(worth),
    lines: items.flatMap(prices),
    further: items.filter((line) => !ofJob.includes(line)).flatMap(prices),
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
