import type { Json } from "../../common/json.ts";
import type { InvoicePart, Job } from "../../common/records.ts";
import { sum } from "./values.ts";

/**
 * A job's amount is its own price and what each of its invoices has put in. The price is what the parts leave of the
 * amount: whoever types an amount changes the price alone.
 */

export interface JobAmount {
  /** Below zero where more was taken off the price than the invoices come to now; missing where the job has no amount. */
  sum?: number;
  parts: readonly InvoicePart[];
}

export function amountIn({ amount, shortfall, contractPrice, invoiceParts = [] }: Job): JobAmount {
  const isReckoned = shortfall !== undefined && !contractPrice;
  return { sum: amount || (isReckoned ? 0 - shortfall : undefined), parts: invoiceParts };
}

export const worthOf = (part?: InvoicePart): number => (part ? part.total - (part.replaced ?? 0) : 0);

/** The job's fields with this amount. */
export function fieldsOf({ sum, parts }: JobAmount): Pick<Job, "amount" | "shortfall" | "invoiceParts"> {
  const fields = { invoiceParts: [...parts] };
  if (sum === undefined) return fields;
  const isNothing = sum < 0 || (sum === 0 && parts.length > 0);
  return { ...fields, amount: Math.max(0, sum), shortfall: isNothing ? 0 - sum : undefined };
}

/**
 * As two phones join a job: its price stands in the place of the amount, since each of them may have changed a part of
 * that. It is null where the job has no amount of its own, but invoices.
 */
export function withPrice(job: Job): Json {
  const { sum: amount, parts } = amountIn(job);
  if (amount === undefined) return parts.length ? { ...job, amount: null } : { ...job };
  const { shortfall: _, ...rest } = job;
  return { ...rest, amount: amount - sum(parts, worthOf) };
}

export function withAmount(joined: Json): Json {
  const { amount: price, invoiceParts: parts = [] } = joined as Partial<Job>;
  if (price === null) return { ...joined, amount: 0 };
  if (!parts.length && !(price! < 0)) return joined;
  return { ...joined, ...fieldsOf({ sum: (price ?? 0) + sum(parts, worthOf), parts }) };
}
