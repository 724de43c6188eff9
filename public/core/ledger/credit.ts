/*
 * Moves money between what a customer owes, free credit, tips and discounts by writing, changing
 * and voiding ledger rows. Credit has no row of its own: it is worked out from active payments as
 * the part no allocation has used, so spending it means adding allocations and tipping it means
 * shrinking the payment. The changes run inside `change`, whose second argument is the answer when
 * the store refuses. Where credit is spent or tipped, or a discount comes or goes, `refit` then
 * brings charges, discounts and paid flags back in step.
 */
import { idText, isRealCustomer } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import { compare } from "../../common/order.ts";
import type { LedgerEntry } from "../../common/records.ts";
import { refit } from "./charges.ts";
import type { CustomerRef, DocumentType } from "./documents.ts";
import {
  activeLedger,
  addEntry,
  change,
  changed,
  hasEntry,
  type NewEntry,
  voidEntry,
  voidRow,
} from "./entries.ts";
import { calcCustomerFinance, getChargeLines } from "./finance.ts";
import { documentsNamed } from "./paid.ts";
import { shareOut, totalOf } from "./share-out.ts";
import { formerTip, records, touch } from "./store.ts";
import { ALL_TIP, sum, todayISO } from "./values.ts";

/** Money beyond what is owed: credit that waits for the next debt, tips, and discounts given. */

/** A tip; it never changes the balance. */
export const recordBonus = (
  customerId: string,
  amount: unknown,
  date?: string | null,
  note?: string | null,
  paymentId?: string | null,
): LedgerEntry | null =>
  change<LedgerEntry | null>(
    () =>
      addEntry({
        customerId,
        type: "bonus",
        amount,
        date: date || todayISO(),
        note: note || "انعام / اضافه واریزی",
        paymentId: paymentId ?? null,
      }),
    null,
  );
export const addBonus = recordBonus;

/** The part of a payment that pays nothing yet. */
function paymentFreeAmount(row: LedgerEntry): number {
  const { amount, allocations } = row;
  if (row.type !== "payment" || row.voided || amount <= 0) return 0;
  // A payment of 100 with allocations of 70 has 30 free; one allocated beyond its amount has 0,
  // never less.
  if (allocations?.length) return Math.max(0, amount - totalOf(allocations));
  // Without allocations, a row that still names a document counts as spent on it, so its money is
  // not used twice.
  return documentsNamed(row).size ? 0 : amount;
}

const freePayments = (customerId: unknown): LedgerEntry[] =>
  activeLedger(customerId).filter((row) => paymentFreeAmount(row) > 0);

/** Spends the customer's free payments on the open lines, oldest first; answers how much. */
export function applyCustomerCredit(customerId: unknown): number {
  if (!isRealCustomer(customerId)) return 0;
  const id = idText(customerId);
  return change(() => {
    const open = getChargeLines({ id }).filter((line) => line.remain > 0);
    const payments = open.length ? freePayments(id) : [];
    let applied = 0;
    // The free amounts are worked out anew for each line, because the allocations pushed for the
    // line before have already used some of them.
    for (const { type, refId, remain } of open) {
      let need = remain;
      shareOut(need, payments.map(paymentFreeAmount)).forEach((amount, i) => {
        if (!amount) return;
        const payment = payments[i]!;
        // `need` shrinks with each share, so only the share that closes the line is "full". With
        // 100 open and payments with 60 and 70 free, the first gives 60 as "partial", the second
        // 40 as "full", and 30 stays free for the next line.
        const settlement = amount === need ? "full" : "partial";
        payment.allocations ??= [];
        payment.allocations.push({ type, refId, amount, settlement, autoCredit: true });
        changed(payment);
        need -= amount;
        applied += amount;
      });
    }
    if (applied) refit(id);
    return applied;
  }, 0);
}

export const bonusesForCustomer = (customer: CustomerRef) =>
  activeLedger(customer?.id)
    .filter((row) => row.type === "bonus" && row.amount > 0)
    .map(formerTip);

/**
 * Gives new objects, not the ledger's rows. `amount` is what the discount counts for now, which
 * `fitDiscounts` may have cut below what was given.
 */
export const discountsForCustomer = (customer: CustomerRef) =>
  activeLedger(customer?.id)
    .filter((row) => row.type === "discount")
    .map(({ id, customerId, amount, date, note, refType, refId }) => ({
      id,
      customerId,
      amount,
      date,
      note,
      refType,
      refId,
    }));

/**
 * Voided rows are not found, so converting or ending the same row a second time answers null and
 * books nothing twice.
 */
const activeRow = (type: LedgerEntry["type"], id: unknown): LedgerEntry | undefined =>
  records("ledger").find((row) => row.type === type && !row.voided && row.id === id);

export const convertBonusToCredit = (bonusId: string): LedgerEntry | null =>
  change<LedgerEntry | null>(() => {
    const tip = activeRow("bonus", bonusId);
    if (!tip) return null;
    tip.converted = true;
    voidRow(tip);
    // The empty allocations leave the whole sum free, for `applyCustomerCredit` to spend later.
    // The answer is the voided tip, not this new payment.
    addEntry({
      customerId: tip.customerId,
      type: "payment",
      amount: tip.amount,
      date: tip.date || todayISO(),
      note: "تبدیل انعام به بستانکاری",
      allocations: [],
      fromBonusId: tip.id,
    });
    return tip;
  }, null);

/**
 * Turns free credit, all of it without an amount, into tips; answers how much there was to turn, or null when the
 * store refused.
 */
export function convertCreditToTip(customerId: unknown, amount?: unknown): number | null {
  if (!isRealCustomer(customerId)) return 0;
  const id = idText(customerId);
  return change<number | null>(() => {
    const asked = amountOf(amount);
    const wanted = Math.round(asked > 0 ? asked : calcCustomerFinance({ id }, { light: true }).credit);
    const oldestFirst = freePayments(id).sort((a, b) => compare(a.date, b.date));
    const taken = new Map<LedgerEntry, number>();
    // All takes are settled before any row changes. Asked for 70 with 50 and 80 free, it takes 50
    // from the older payment and 20 from the newer.
    shareOut(wanted, oldestFirst.map(paymentFreeAmount)).forEach((take, i) => {
      if (take) taken.set(oldestFirst[i]!, take);
    });
    if (taken.size) {
      for (const [payment, take] of taken) shrink(payment, take);
      raiseTips(taken);
      // a tip for each receipt: it goes with the one that it came from
      for (const [row, take] of taken) {
        const tip = recordBonus(id, take, todayISO(), "تبدیل بستانکاری به انعام", row.paymentId || row.id);
        if (tip) tip.fromCredit = true;
      }
      refit(id);
    }
    return sum([...taken.values()], (take) => take);
  }, null);
}

function shrink(payment: LedgerEntry, take: number): void {
  // A take comes out of the free part alone, so the allocations stay covered. A row left with
  // nothing is voided under `ALL_TIP` instead of standing at zero.
  payment.amount -= take;
  delete payment.given;
  payment.note = `${payment.note ? `${payment.note} · ` : ""}تبدیل ${take} به انعام`;
  if (payment.amount) changed(payment);
  else voidRow(payment, ALL_TIP);
}

/** The receipts behind these rows keep their sums; more of each is now a tip. */
function raiseTips(taken: ReadonlyMap<LedgerEntry, number>): void {
  const takes = new Map<string, number>();
  for (const [row, take] of taken) {
    takes.set(row.id, take);
    // A ledger row may lack `paymentId`, but its id can be "led_" and the receipt's id, so the
    // bare id is a key too. Receipts are then looked up by their own id or by `ledgerId`.
    takes.set(row.paymentId || `${row.id}`.replace(/^led_/, ""), take);
  }
  for (const payment of records("payments")) {
    const take = takes.get(payment.id) ?? takes.get(payment.ledgerId ?? "");
    if (!take) continue;
    payment.tipAmount = (payment.tipAmount ?? 0) + take;
    touch("payments");
  }
}

export const deleteBonus = (bonusId: unknown): boolean => voidEntry(bonusId);

/** Forgives part of what the customer owes on one document. */
export const recordDiscount = (
  customerId: string,
  amount: number,
  refType: DocumentType,
  refId: string,
  date: string,
  note = "تبدیل مانده به تخفیف",
): LedgerEntry | null =>
  change<LedgerEntry | null>(() => {
    // The sum may exceed what is open, since `refit` trims it: 50 forgiven where 20 is left
    // becomes an amount of 20, with 50 kept in `given`.
    const discount = forgive({ customerId, amount, refType, refId, date, note });
    refit(customerId);
    return discount;
  }, null);

/** Forgives all that the customer owes, oldest lines first; answers how much that was, null when the store refused. */
export const discountBalance = (customer: CustomerRef, date: string): number | null =>
  change<number | null>(() => {
    const customerId = idText(customer?.id);
    const { net, openLines } = calcCustomerFinance(customer);
    const common = { customerId, date, note: "تخفیف مانده حساب" };
    // Net can be less than the open lines add up to, and then the later ones get less or nothing:
    // 80 over lines of 70 and 30 gives 70 and 10.
    const parts = shareOut(
      net,
      openLines.map((line) => line.remain),
    );
    const ofBalance = openLines.length > 1 || undefined;
    openLines.forEach(({ type: refType, refId }, i) => {
      if (parts[i]) forgive({ ...common, amount: parts[i], refType, refId, ofBalance });
    });
    // a debt that no document stands behind
    const left = net - sum(parts, (part) => part);
    // With a net of 120 over the same lines, 20 remains. Its row names no document, so
    // `fitDiscounts` passes over it and leaves its amount alone.
    if (left > 0) forgive({ ...common, amount: left }, "bal");
    refit(customerId);
    return Math.max(0, net);
  }, null);

function forgive(discount: Omit<NewEntry, "type">, ending = fourSigns()): LedgerEntry {
  // Several discounts can be written within one millisecond, so the time alone does not tell them
  // apart; an id already in the ledger is drawn again with a random ending.
  let id = `led_disc_${Date.now()}_${ending}`;
  while (hasEntry(id)) id = `led_disc_${Date.now()}_${fourSigns()}`;
  return addEntry({ ...discount, type: "discount", id });
}

const fourSigns = (): string => Math.random().toString(36).slice(2, 6);

export const voidDiscount = (discountId: string): LedgerEntry | null =>
  endDiscount(discountId, (note) => `${note} · حذفشده`);

export const convertDiscountToDebt = (discountId: string): LedgerEntry | null =>
  endDiscount(discountId, (note) => `${note || "تخفیف"} · تبدیل به بدهی`, { convertedToDebt: true });

const endDiscount = (
  discountId: string,
  noted: (note: string) => string,
  marks: Partial<LedgerEntry> = {},
): LedgerEntry | null =>
  change<LedgerEntry | null>(() => {
    const discount = activeRow("discount", discountId);
    if (!discount) return null;
    Object.assign(discount, marks, { note: noted(discount.note ?? "") });
    // No reason is passed here, unlike in `fitDiscounts`, where `NOTHING_OWED` marks a row that a
    // later fitting may revive. The `refit` that follows reopens what the discount had covered.
    voidRow(discount);
    if (discount.customerId) refit(discount.customerId);
    return discount;
  }, null);
