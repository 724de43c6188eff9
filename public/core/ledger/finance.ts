/*
 * Turns a customer's ledger rows and documents into one account: totals from the active rows, and
 * one line for each charging job or invoice. A full calculation may first repair the ledger, so
 * reading an account can write to it; the light form only sums rows. The repairs bring charges in
 * line with the documents and void rows instead of removing them. Totals and lines come from
 * separate sources, so the account also reports how far the two agree.
 */
import { idText } from "../../common/ids.ts";
import { compare } from "../../common/order.ts";
import { payStateOf } from "../../common/pay-state.ts";
import type { PayStatus } from "../../common/records.ts";
import { syncChargesFromDocuments } from "./charges.ts";
import { debtOf } from "./debt.ts";
import {
  type CustomerRef,
  type DocumentType,
  documentsComplete,
  expectedChargeFromDocuments,
  findInvoicesForJob,
  invoicesForCustomer,
  isCharged,
  jobsForCustomer,
  linkedJobId,
} from "./documents.ts";
import { activeLedger, change, chargesOf, followUp, type Paid, voidRow } from "./entries.ts";
import { syncAllPaidFlags } from "./flags.ts";
import { cleanupOrphanLedger } from "./shares.ts";
import { dayOf, sum } from "./values.ts";

/** A customer's open lines and totals, and their repair. */

export interface ChargeLine extends Paid {
  /** "job:" or "invoice:" and the document's id. */
  key: string;
  type: DocumentType;
  refId: string;
  title: string;
  date: string;
  total: number;
  remain: number;
  status: PayStatus;
  jobAmount?: number;
  linkedInvoiceIds?: string[];
  jobId?: string | null;
}

export interface CustomerFinance {
  lines: ChargeLine[];
  openLines: ChargeLine[];
  charged: number;
  paid: number;
  discount: number;
  bonusTotal: number;
  balance: number;
  credit: number;
  /** Positive is debt, negative is credit. */
  net: number;
  /**
   * What the lines leave open, or 0 when the customer has no balance, even if single lines are
   * still open. The light form puts the balance here.
   */
  lineRemain: number;
  allocatedPaid: number;
  /**
   * Paid money that no line shows: 1000 paid with 700 on the lines gives 300. It is held at 0
   * because a line can take its paid sum from the invoice itself, which may exceed the ledger's.
   */
  unallocatedPaid: number;
  /**
   * Tells an account whose lines were not worked out from one that has none.
   */
  light?: true;
}

export interface FinanceOptions {
  /** Only the sums of the rows, without lines and repairs: for lists. */
  light?: boolean;
  /** False leaves the repairs out. */
  fix?: boolean;
  /**
   * Looked at only when `fix` is false and `light` is off: charges are then synced without the
   * rest of the repair.
   */
  sync?: boolean;
}

export function calcCustomerFinance(customer: CustomerRef, options: FinanceOptions = {}): CustomerFinance {
  // Comes before the lines are read, because the repairs in here can change the charges they show.
  const totals = totalsOf(customer, options);
  if (!customer?.id) return { ...totals, lines: [], openLines: [], lineRemain: 0, unallocatedPaid: 0 };
  if (options.light) {
    return {
      ...totals,
      lines: [],
      openLines: [],
      lineRemain: totals.balance,
      unallocatedPaid: 0,
      light: true,
    };
  }
  const lines = linesOf(customer);
  const allocatedPaid = sum(lines, (line) => line.paid);
  return {
    ...totals,
    lines,
    openLines: lines.filter((line) => line.remain > 0),
    lineRemain: totals.balance ? sum(lines, (line) => line.remain) : 0,
    allocatedPaid,
    unallocatedPaid: Math.max(0, totals.paid - allocatedPaid),
  };
}

function totalsOf(customer: CustomerRef, { light, fix, sync }: FinanceOptions) {
  if (!light && customer?.id) {
    if (fix !== false) autoFixLedgerIfNeeded(customer);
    else if (sync) syncChargesFromDocuments(customer);
  }
  const totals = { charge: 0, payment: 0, discount: 0, bonus: 0 };
  for (const { type, amount } of activeLedger(customer?.id)) {
    // Rows of other types are left out, and a negative amount counts as 0 instead of lowering its
    // total.
    if (type in totals) totals[type as keyof typeof totals] += Math.max(0, amount);
  }
  const { charge: charged, payment: paid, discount, bonus: bonusTotal } = totals;
  const net = charged - paid - discount;
  // Charges of 1000 with 700 paid and 100 discount give net 200, so balance 200 and credit 0; with
  // 1000 paid, net is -100 and credit 100. Bonuses stay out of net.
  const [balance, credit] = [Math.max(0, net), Math.max(0, -net)];
  return { charged, paid, discount, bonusTotal, net, balance, credit, allocatedPaid: paid };
}

export const quickCustomerNet = (customer: CustomerRef): number => totalsOf(customer, { light: true }).net;

/** One line for each document that charges, oldest first; undated ones lead. */
export function getChargeLines(customer: CustomerRef): ChargeLine[] {
  // A fault in the sync is logged and the lines are still built from the charges as they stand.
  followUp(() => void syncChargesFromDocuments(customer));
  return linesOf(customer);
}

function linesOf(customer: CustomerRef): ChargeLine[] {
  const lines: ChargeLine[] = [];
  const add = (
    line: Pick<ChargeLine, "type" | "refId" | "title" | "date"> & Partial<ChargeLine>,
    own?: Paid,
  ) => {
    const { key, charged: total, ...booked } = debtOf(line.type, line.refId)!;
    if (total <= 0) return;
    // The invoice's own figures stand in only when the ledger shows neither a payment nor a
    // discount; the two sources are never added together.
    const { paid, discount } = own && !booked.paid && !booked.discount ? own : booked;
    const remain = Math.max(0, total - paid - discount);
    lines.push({ ...line, key, total, paid, discount, remain, status: payStateOf(total, paid, discount) });
  };

  for (const job of jobsForCustomer(customer)) {
    const linked = findInvoicesForJob(job.id);
    add({
      type: "job",
      refId: job.id,
      title: (job.title || "کار") + (linked.length ? ` · ${linked.length} فاکتور` : ""),
      date: dayOf(job.scheduledAt) || dayOf(job.createdAt),
      jobAmount: job.amount ?? 0,
      linkedInvoiceIds: linked.map((invoice) => invoice.id),
    });
  }
  for (const invoice of invoicesForCustomer(customer)) {
    if (!isCharged(invoice)) continue;
    const { id, number, date = "", paidAmount: paid = 0, settledDiscount: discount = 0 } = invoice;
    add(
      {
        type: "invoice",
        refId: id,
        title: `فاکتور ${number || date}`,
        date,
        jobId: linkedJobId(invoice),
      },
      { paid, discount },
    );
  }
  return lines.sort((a, b) => compare(a.date, b.date));
}

/** Brings the customer's charges in line with the documents; true when rows had to go that no document explains. */
export const autoFixLedgerIfNeeded = (customer: CustomerRef): boolean =>
  change(() => {
    if (!customer?.id) return false;
    let rebuilt = false;
    followUp(() => {
      cleanupOrphanLedger(customer.id);
      syncChargesFromDocuments(customer);
      const booked = activeLedger(customer.id).filter((row) => row.type === "charge");
      const expected = expectedChargeFromDocuments(customer);
      // Without complete documents a difference proves nothing, so the rows stay as they are.
      if (sum(booked, (row) => row.amount) === expected || !documentsComplete()) return;
      hardRebuildCustomerFinance(customer.id);
      rebuilt = true;
    });
    return rebuilt;
  }, false);

/** Leaves the customer just the charges that its documents call for, and rewrites the paid flags. */
export const hardRebuildCustomerFinance = (customerId: unknown): boolean =>
  change(() => {
    const id = idText(customerId);
    if (!id) return true;
    cleanupOrphanLedger(id);
    if (documentsComplete()) {
      // `activeLedger` hands out a filtered copy, so voiding rows during the loop skips none.
      for (const row of activeLedger(id)) if (row.type === "charge" && !row.refId) voidRow(row);
    }
    syncChargesFromDocuments({ id });
    // Runs after the sync so that the flags follow the new charges; a fault here does not take
    // those back.
    followUp(() => void syncAllPaidFlags(id));
    return true;
  }, false);

export const rebuildCustomerFinance = hardRebuildCustomerFinance;

export function repairCustomer(customer: CustomerRef): CustomerFinance {
  if (customer?.id) {
    // The flags are rewritten only if the sync answers true. A refused change is not reported, and
    // the account is worked out either way.
    change(() => syncChargesFromDocuments(customer) && syncAllPaidFlags(customer.id), false);
  }
  return calcCustomerFinance(customer);
}

/** What does not add up in the customer's account, in words. `known` is the full account, if just worked out. */
export function validateCustomer(customer: CustomerRef, known?: CustomerFinance): string[] {
  if (!customer?.id) return ["مشتری نامعتبر"];
  // Without `known` this runs the full calculation with its repairs. A light account has no lines,
  // so no overpayment would be found in it.
  const { lines } = known ?? calcCustomerFinance(customer);
  const overpaid = lines
    .filter((line) => line.paid + line.discount > line.total)
    .map((line) => `پرداخت+تخفیف بیش از مبلغ: ${line.title || line.key}`);
  const chargedTwice = invoicesForCustomer(customer)
    .filter(
      (invoice) =>
        !isCharged(invoice) && chargesOf("invoice", invoice.id).some((row) => !row.voided && row.amount > 0),
    )
    .map((invoice) => `فاکتور متصل به کار هنوز بدهی جدا دارد: ${invoice.number || invoice.id}`);
  return [...overpaid, ...chargedTwice];
}
