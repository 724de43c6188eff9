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
  const former = own ?? moneyLeft(job, amount);
  if (former) return formerPlace(former, amount, total);
  const isPriced = (amount.sum ?? 0) !== sum(amount.parts, worthOf);
  return { answer: "add", replaced: isPriced ? undefined : 0 };
}

/** Where it was, with its new total. In the place of the amount it counts whole, whatever price was typed meanwhile. */
export function formerPlace(former: InvoicePart, amount: JobAmount, total: number): Place {
  const { replaced, over } = former;
  const place: Place = { answer: isInstead(former) ? "replace" : "add", former, replaced, over };
  const parts = standing(amount);
  if (replaced === undefined || total === former.total) return place;
  // a quote for which a newer invoice stands is corrected without changing the amount
  if (!parts.includes(former))
    return isInstead(former) ? { ...place, replaced: replaced + total - former.total } : place;
  const rest = restBeside(parts, amount, former);
  // what was typed above an invoice that gave the job its first amount is the price of other work
  return { ...place, replaced: isInstead(former) ? rest : Math.min(0, rest) };
}

export const isInstead = ({ replaced = 0, over }: InvoicePart): boolean => replaced > 0 || !!over;

/**
 * What of the amount the invoice bills: all of it, or the rest that the job's other invoices leave. The cases that it has
 * to tell apart stand in a table, `test/ledger/job-amount.test.ts`.
 */
function billedBy(invoice: PendingInvoice, job: Job, amount: JobAmount, own?: InvoicePart) {
  const others = standing(amount).filter((part) => part !== own);
  const invoices = others.filter((part) => !isGone(part));
  const rest = restBeside(invoices, amount, own);
  const { sums, lines, ofJob, titled } = sumsIn(invoice, job);
  // what gone ones have left is billed with the rest, and by nobody once more
  const over = others.filter(isGone).map(({ id }) => id);
  // corrected to the total that was typed for the job
  if (rest && sums.includes(rest + worthOf(own))) return { replaced: rest, over };
  const [left, ...formerOver] = (!own && invoice.insteadIn) || [];
  const isBack = left === job.id;
  const stoodForAll = isBack && invoices.every(({ id }) => formerOver.includes(id));
  const untaxed = withoutTax(amount);
  if (!own && invoices.length) {
    if (stoodForAll || billsAgain(titled, sums, amount)) return wholeAmount(amount);
    const quote = invoices.find(isInstead);
    if (quote && isBargainedDown(titled, sums, job, amount)) {
      // what was added to the price that was agreed stays beside
      const isBeside = untaxed > agreedPrice(amount);
      return isBeside
        ? { replaced: quote.total, over: [quote.id, ...(quote.over ?? [])] }
        : wholeAmount(amount);
    }
  }
  if (rest <= 0) return null;

  const isBegun = !own && (isBack || ofJob.length > 0);
  const all = restBeside([], amount, own);
  const comesFromJob = ofJob.includes(all) || ofJob.includes(untaxed);
  const speaksForAll = invoices.length ? isBegun && comesFromJob : isBegun || lines.includes(all);
  if (speaksForAll || sums.includes(all)) return wholeAmount(amount, own);
  const isBilled = (one: number) => one > 0 && (sums.includes(one) || lines.includes(one));
  if (isBilled(rest)) return { replaced: rest, over };
  const price = restBeside(others, amount, own);
  if (isBilled(price)) return { replaced: price };
  return isBegun ? { replaced: rest, over } : null;
}

/**
 * The job's own line under its title, at the job's amount or above it: a copy, or the final invoice after a quote. While
 * the amount is less than the price that was agreed, a line that was raised or fits in once more is the next stage.
 */
function billsAgain(titled: number[], sums: number[], amount: JobAmount): boolean {
  const { sum: all = 0 } = amount;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  return titled.some((line) =>
    line === all || line === untaxed || sums.includes(all)
      ? all >= price || 2 * line > price
      : line > all && all >= price,
  );
}

/**
 * Less than a quarter below the price that was agreed, the job's own line is the same work, bargained down. It is not
 * where more than that is paid already, or where it bills just what is left: after a deposit, or without the material that
 * was added.
 */
function isBargainedDown(titled: number[], sums: number[], job: Job, amount: JobAmount): boolean {
  const { sum: all = 0, parts } = amount;
  const [price, untaxed] = [agreedPrice(amount), withoutTax(amount)];
  const { paid, discount } = jobEffectivePaid(job.customerId, job.id);
  const material = sum(parts, (part) => (isInstead(part) ? 0 : part.total));
  const billed = [paid + discount, material].filter((one) => one > 0);
  const rests = billed.flatMap((part) => [all, untaxed, price].map((one) => one - part));
  const isRest = [...titled, ...sums].some((one) => rests.includes(one));
  return (
    2 * all > price &&
    sums[0]! >= paid &&
    !isRest &&
    titled.some((line) => line < price && 4 * line > 3 * price)
  );
}

/** What the first invoice in the place of the amount stood for. */
const agreedPrice = ({ parts }: JobAmount): number => parts.find(isInstead)?.replaced ?? 0;

/** The amount as a further invoice bills it, which adds tax of its own. What was typed since is the price without tax. */
export function withoutTax(amount: JobAmount): number {
  const { sum: all = 0 } = amount;
  const parts = standing(amount);
  return restBeside(parts, amount) ? all : all - sum(parts, ({ tax = 0 }) => tax);
}

export const wholeAmount = (amount: JobAmount, own?: InvoicePart) => ({
  replaced: restBeside([], amount, own),
  over: amount.parts.filter((part) => part !== own).map(({ id }) => id),
});

/** What an invoice names, in toman: its sums, its lines, those that came from the job, and still bear its title. */
function sumsIn(invoice: PendingInvoice, job: Job) {
  const { items = [], total = 0, tax = 0, roundCut = 0, subtotal = 0, currency } = invoice;
  const worth = (amount: number) => Math.round(converted(amount, currency));
  const price = (line: InvoiceLine) => worth(line.price * line.count);
  const ofJob = items.filter((line) => line.ofJob === job.id);
  return {
    sums: [total, total + roundCut, total + roundCut - tax, subtotal].map(worth),
    lines: items.flatMap((line) => [price(line), price(line) - worth(line.discount)]),
    ofJob: ofJob.map(price),
    titled: ofJob.filter(({ name }) => isSameText(name, job.title)).map(price),
  };
}

/** What the last invoice that is gone has left, unless another one has come for it or the job was settled with it. */
function moneyLeft(job: Job, amount: JobAmount): InvoicePart | undefined {
  const parts = standing(amount);
  const place = parts.findLastIndex(isGone);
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

/** Without those for which another invoice stands. */
const standing = ({ parts }: JobAmount): readonly InvoicePart[] =>
  parts.filter(({ id }) => !parts.some(({ over }) => over?.includes(id)));

/** What others leave of the amount. */
const restBeside = (parts: readonly InvoicePart[], amount: JobAmount, own?: InvoicePart): number =>
  (amount.sum ?? 0) - worthOf(own) - sum(parts, (part) => (part === own ? 0 : part.total));
