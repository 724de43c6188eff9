import { sameId } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { LedgerEntry, PaymentAllocation } from "../../common/records.ts";
import { activeLedger, addEntry, followUp } from "./entries.ts";
import { expandAllocationsForJobs, forgivenOn, referencesOf } from "./spread.ts";
import { todayISO } from "./values.ts";

/** How a payment enters the ledger. What follows from it for charges and paid flags is the caller's. */

export interface PaymentOptions {
  /** The row's id: "led_" and the id of the `Payment` record. */
  id?: string;
  paymentId?: string | null;
  amount: unknown;
  date?: string;
  method?: string;
  note?: string;
  allocations?: PaymentAllocation[] | null;
  jobId?: string | null;
  invoiceId?: string | null;
  proofImage?: string | null;
  /** Beyond `amount`, not part of it. */
  tipAmount?: unknown;
  tipNote?: string;
}

/** The active row of a payment that is booked already. */
export const bookedPayment = (payer: string, id?: string): LedgerEntry | undefined =>
  id ? activeLedger(payer).find((row) => row.type === "payment" && sameId(row.id, id)) : undefined;

/** Enters a payment and what it forgives; null when there is nothing to enter, or it is there. Call it within `change`. */
export function bookPayment(payer: string, options: PaymentOptions): LedgerEntry | null {
  const amount = amountOf(options.amount);
  if (amount <= 0 || bookedPayment(payer, options.id)) return null;
  const allocations = spreadShares(payer, amount, options);
  const date = options.date || todayISO();
  const payment = addEntry(
    {
      id: options.id,
      customerId: payer,
      type: "payment",
      amount,
      date,
      note: options.note || "",
      method: options.method || "",
      allocations,
      ...referencesOf(allocations, options),
      proofImage: options.proofImage || null,
      paymentId: options.paymentId || null,
    },
    "pay",
  );
  for (const share of allocations) {
    const forgiven = share.settlement === "discount" ? forgivenOn(share) : 0;
    if (forgiven <= 0) continue;
    addEntry({
      customerId: payer,
      type: "discount",
      amount: forgiven,
      date,
      note: `تخفیف تسویه ${share.type === "invoice" ? "فاکتور" : "کار"}`,
      refType: share.type,
      refId: share.refId,
      linkedPaymentId: payment.id,
    });
  }
  return payment;
}

function spreadShares(customerId: string, amount: number, { allocations, jobId }: PaymentOptions) {
  const given = (allocations ?? []).filter(Boolean);
  if (!given.length && jobId) given.push({ type: "job", refId: jobId, amount, settlement: "partial" });
  let spread = given;
  followUp(() => {
    spread = expandAllocationsForJobs(customerId, given);
  });
  return spread;
}
