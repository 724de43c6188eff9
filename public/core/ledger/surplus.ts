import type { LedgerEntry, PaymentAllocation } from "../../common/records.ts";
import { givenOn } from "./charges.ts";
import { type Debt, debtOf } from "./debt.ts";
import { documentOwner, invoicesForCustomer, isCharged, jobsForCustomer } from "./documents.ts";
import { activeLedger, changed } from "./entries.ts";
import { shared, shareOut, totalOf, withinAmount } from "./share-out.ts";
import { cutShares, mirrorInPayments, sharesIn } from "./shares.ts";
import { referencesOf, UNBOUND } from "./spread.ts";
import { refKey, sum } from "./values.ts";

/**
 * What was paid on a document beyond what it charges now, because its amount fell or the job was cancelled, is the
 * customer's free credit again.
 */
export function releaseSurplus(customerId: string): void {
  const customer = { id: customerId };
  const alone = invoicesForCustomer(customer).filter(isCharged);
  const debts = [
    ...jobsForCustomer(customer).map(({ id }) => debtOf("job", id)),
    ...alone.map(({ id }) => debtOf("invoice", id)),
  ];
  // on a job without an amount a deposit waits
  for (const debt of debts) if (debt && Number.isFinite(debt.room)) release(customerId, debt);
}

function release(customerId: string, debt: Debt): void {
  const paid = debt.paid - releasePlaced(customerId, debt);
  let surplus = Math.min(paid, paid + debt.discount - debt.charged);
  if (surplus <= 0) return;
  for (const document of debt.documents) {
    for (const row of newestPayments(customerId)) {
      surplus -= cutShares(row, (share) => refKey(share.type, share.refId) === document, surplus);
    }
  }
}

/** Credit that the ledger itself placed on a document never takes the place of what was forgiven there. */
function releasePlaced(customerId: string, { documents, charged, paid, discount }: Debt): number {
  const given = givenOn(customerId, documents);
  const surplus = given > discount ? paid + Math.min(given, charged) - charged : 0;
  let cut = 0;
  for (const row of surplus > 0 ? newestPayments(customerId) : []) {
    const isPlaced = ({ type, refId, autoCredit }: PaymentAllocation) =>
      !!autoCredit && documents.has(refKey(type, refId));
    cut += cutShares(row, isPlaced, surplus - cut);
  }
  return cut;
}

const newestPayments = (customerId: string): LedgerEntry[] =>
  activeLedger(customerId)
    .filter((row) => row.type === "payment")
    .reverse();

/**
 * Money that a document once had goes back to it as soon as it charges its customer again, also out of the credit that
 * went to other documents meanwhile: an amount or a status put right leaves no trace.
 */
export function returnFreed(customerId: string): void {
  for (const row of newestPayments(customerId).reverse()) {
    for (const share of row.freed ?? []) {
      const debt = debtOf(share.type, share.refId);
      // gone, or somebody else's now
      if (!debt || documentOwner(share.type, share.refId) !== customerId) continue;
      const isPlaced = (here: boolean) => (one: PaymentAllocation) =>
        !!one.autoCredit && debt.documents.has(refKey(one.type, one.refId)) === here;
      const free = Math.max(0, row.amount - totalOf(sharesIn(row)));
      // what the ledger placed on the same debt is paid there for good again
      const again = takeBack(row, isPlaced(true), share.amount);
      const more = Math.min(share.amount - again, debt.room);
      const taken = again + Math.min(more, free + takeBack(row, isPlaced(false), more - free));
      if (taken <= 0) continue;
      const freed = row.freed ?? [];
      const rest = shared(
        freed,
        freed.map((one) => (one === share ? one.amount - taken : one.amount)),
      );
      const allocations = joined(row.allocations ?? [], { ...share, amount: taken });
      Object.assign(row, { allocations }, referencesOf(allocations, {}));
      if (rest.length) row.freed = rest;
      else delete row.freed;
      changed(row);
      // a receipt whose document had gone to somebody else does not name it any more
      mirrorInPayments(new Map([[row, 0]]));
    }
  }
}

/**
 * A payment's shares with what its own documents had no need of: an amount typed too high and put right then pays the
 * same again. Credit that the ledger itself placed is free, and placed anew.
 */
export function withFreed(row: LedgerEntry) {
  const isBack = ({ type, refId, amount, autoCredit }: PaymentAllocation) =>
    amount > 0 && !autoCredit && documentOwner(type, refId) === row.customerId;
  const { freed = [] } = row;
  let allocations = sharesIn(row).filter((share) => !share.autoCredit);
  const room = row.amount - totalOf(allocations);
  for (const share of withinAmount(freed.filter(isBack), room)) allocations = joined(allocations, share);
  const rest = freed.filter((share) => !isBack(share));
  const named = allocations.length ? {} : UNBOUND;
  return { ...named, allocations, freed: rest.length ? rest : undefined };
}

/** Takes credit off the documents that the ledger itself gave it to. */
function takeBack(row: LedgerEntry, isOther: (share: PaymentAllocation) => boolean, wanted: number): number {
  const shares = row.allocations ?? [];
  const parts = shareOut(
    wanted,
    shares.map((share) => (isOther(share) ? share.amount : 0)),
  );
  row.allocations = shared(
    shares,
    shares.map((share, i) => share.amount - parts[i]!),
  ).map((share) => (shares.includes(share) ? share : { ...share, settlement: "partial" }));
  return sum(parts, (part) => part);
}

/** With one more share; what the document has of this payment already becomes one with it. */
function joined(shares: readonly PaymentAllocation[], added: PaymentAllocation): PaymentAllocation[] {
  const isSame = (share: PaymentAllocation) =>
    refKey(share.type, share.refId) === refKey(added.type, added.refId) &&
    !share.autoCredit === !added.autoCredit;
  const place = shares.findIndex(isSame);
  return place < 0
    ? [...shares, added]
    : shares.map((share, i) => (i === place ? { ...share, amount: share.amount + added.amount } : share));
}
