import { ANON, isRealCustomer } from "../../common/ids.ts";
import type { LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { bookPayment } from "./booking.ts";
import { documentsOfJob } from "./debt.ts";
import { type DocumentType, documentOwner, findDocument, findJob } from "./documents.ts";
import {
  accountOf,
  activeLedger,
  allRowsOf,
  changed,
  countsForDocuments,
  isStanding,
  MOVED_AWAY,
  reviveRow,
} from "./entries.ts";
import { documentsNamed, type PaymentLike, paidByDocument } from "./paid.ts";
import { totalOf } from "./share-out.ts";
import { cutShares, sharesIn } from "./shares.ts";
import { derived, records, touchGroups } from "./store.ts";
import { CUSTOMER_DELETED, refKey, sum } from "./values.ts";

/**
 * What was taken for one job or invoice alone goes with it from one customer to the next, who would otherwise owe it
 * again. What came in one sum with other documents stays where it is, as credit.
 */

/** The rows of one payment: itself, its discounts and tips, and whatever credit and tips were made out of those. */
export function rowsOfPayment(id: string, ledgerId = ""): LedgerEntry[] {
  const names = new Set([id, id && `led_${id}`, ledgerId].filter(Boolean));
  const rows = records("ledger").filter((row) => row);
  const belongs = (row: LedgerEntry) =>
    [row.id, row.paymentId, row.linkedPaymentId, row.fromBonusId].some((name) => names.has(name ?? ""));
  for (let known = -1; known < names.size; ) {
    known = names.size;
    for (const row of rows) if (belongs(row)) names.add(row.id);
  }
  return rows.filter(belongs);
}

/** Brings money of nobody to the customer who has its documents now; answers whether there was any. */
export function claimMoney(customerId: string, live: ReadonlySet<string>): boolean {
  const paidByNobody = paidByDocument(ANON);
  const isAny = paidByNobody.size > 0 && [...live].some((key) => paidByNobody.has(key));
  const passed = isAny && passOn(ANON).length > 0;
  const unbooked = unbookedPayments().filter((payment) => {
    const documents = documentsPaid(payment);
    return documents.length > 0 && documents.every((key) => live.has(key));
  });
  for (const payment of unbooked) {
    payment.customerId = customerId;
    payment.ledgerId = `led_${payment.id}`;
    touchGroups("payments");
    bookPayment(customerId, { ...payment, id: payment.ledgerId, paymentId: payment.id });
  }
  return passed || unbooked.length > 0;
}

const documentsPaid = (payment: PaymentLike): string[] =>
  payment.allocations?.length
    ? payment.allocations.map((share) => refKey(share.type, share.refId))
    : [...documentsNamed(payment)];

/** Receipts on invoices that have no customer: the ledger has no rows for them, the invoice itself says what is paid. */
const unbookedPayments = derived(["payments"], () => {
  const candidates = records("payments").filter((payment) => !payment.customerId && !payment.ledgerId);
  if (!candidates.length) return candidates;
  const booked = new Set(activeLedger(ANON).map((row) => row.paymentId ?? ""));
  return candidates.filter((payment) => !booked.has(payment.id));
});

/**
 * Gives away what was taken for documents that are somebody else's now, and answers whose. `moved` are documents that
 * have just gone over: of those also what they had no need of at the time.
 */
export function passOn(account: string, moved: ReadonlySet<string> = new Set()): string[] {
  const receivers = new Set<string>();
  for (const row of [...allRowsOf(account)]) {
    // it may have gone along with another one
    if (row.customerId !== account) continue;
    const receiver = row.type === "discount" ? receiverOfDiscount(row, moved) : receiverOf(row, moved);
    if (receiver === null || receiver === account) continue;
    hand(row, receiver);
    receivers.add(receiver);
  }
  return [...receivers];
}

function receiverOfDiscount(row: LedgerEntry, moved: ReadonlySet<string>): string | null {
  const { refType, refId, linkedPaymentId, ofBalance } = row;
  const isMoved = moved.has(refKey(refType, refId)) && row.voidReason !== MOVED_AWAY;
  // one that was given with a payment goes where that goes
  if (!refId || linkedPaymentId || ofBalance || !(countsForDocuments(row) || (isMoved && isStanding(row))))
    return null;
  return findDocument(refType, refId) ? accountOf(documentOwner(refType, refId)) : null;
}

/** The one who has all that a payment was taken for; null where there is no such one, or it has not gone anywhere. */
function receiverOf(row: LedgerEntry, moved: ReadonlySet<string>): string | null {
  if (row.type !== "payment" || !countsForDocuments(row)) return null;
  const own = sharesIn(row).filter((share) => !share.autoCredit);
  const { freed = [] } = row;
  const ownerOf = ({ type, refId }: PaymentAllocation) => accountOf(documentOwner(type, refId));
  const isThere = ({ type, refId }: PaymentAllocation) => !!findDocument(type, refId);
  const isAway =
    own.some((share) => share.amount && isThere(share) && ownerOf(share) !== row.customerId) ||
    freed.some((share) => moved.has(refKey(share.type, share.refId)));
  if (!isAway) return null;
  const shares = [...own, ...freed].filter(isThere);
  const owners = new Set(shares.map(ownerOf));
  // taken on a job, it may have paid that through its invoices
  const job = findJob(row.jobId);
  if (job) owners.add(accountOf(job.customerId));
  // one of several documents with which it had come is back there: so is the money
  if (row.cameFrom && owners.has(row.cameFrom)) return row.cameFrom;
  const [owner = null] = owners;
  const isWhole = totalOf(shares) >= row.amount || row.customerId === ANON || !!receiptOf(row)?.forDocument;
  return owners.size === 1 && isWhole ? owner : null;
}

const receiptOf = ({ paymentId }: LedgerEntry): Payment | undefined =>
  paymentId ? records("payments").find(({ id }) => id === paymentId) : undefined;

/** A payment goes with its discounts and tips, and leaves what its credit has paid meanwhile. */
function hand(row: LedgerEntry, receiver: string): void {
  const isThere = !isRealCustomer(receiver) || records("customers").some(({ id }) => id === receiver);
  const rows = row.type === "payment" ? rowsOfPayment(row.paymentId ?? "", row.id) : [row];
  const former = isRealCustomer(row.customerId) && row.cameFrom !== receiver ? row.customerId : undefined;
  if (row.type === "payment") row.cameFrom = former;
  for (const one of rows) {
    changed(one);
    one.customerId = receiver;
    if (one.voidReason === CUSTOMER_DELETED && isThere) reviveRow(one);
    if (one.type !== "payment") continue;
    one.allocations = one.allocations?.filter((share) => !share.autoCredit);
    cutShares(one, ({ type, refId }) => accountOf(documentOwner(type, refId)) !== receiver);
  }
  touchGroups("ledger");
  const receipt = receiptOf(row);
  if (!receipt) return;
  receipt.customerId = receiver;
  touchGroups("payments");
}

/** What was taken on a document in one sum with others, and stayed with the customer it had. */
export function moneyLeftWith(former: string, type: DocumentType, id: string): number {
  const documents = type === "job" ? documentsOfJob(id) : new Set([refKey(type, id)]);
  return sum(
    activeLedger(former).flatMap((row) => row.freed ?? []),
    (share) => (documents.has(refKey(share.type, share.refId)) ? share.amount : 0),
  );
}
