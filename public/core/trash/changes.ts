import { isRealCustomer } from "../../common/ids.ts";
import { clone } from "../../common/json.ts";
import { compare } from "../../common/order.ts";
import type { Invoice, Job, LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { isStanding, together } from "../ledger/entries.ts";
import { ACCOUNT_KEYS, type AccountKey } from "../ledger/keys.ts";
import { revivePayment } from "../ledger/payments.ts";
import { shared, shareOut } from "../ledger/share-out.ts";
import { UNBOUND } from "../ledger/spread.ts";
import { ALL_TIP, CUSTOMER_DELETED } from "../ledger/values.ts";
import { AppDB } from "../store/db.ts";
import { soundRecords } from "../store/sound-records.ts";

/**
 * What a deletion changes in the accounts beside the deleted record itself: the receipts and shares that it cuts off,
 * the rows that it voids. The trash keeps it, so that a restore brings back just that.
 */

type Key = Exclude<AccountKey, "customers">;
const KEYS = ACCOUNT_KEYS.filter((key): key is Key => key !== "customers");
type Row = { id: string };

interface Change {
  before: Row | null;
  after: Row | null;
}

export type Changes = Partial<Record<Key, Change[]>>;

/** Runs a deletion and answers what it changed, without the record that it is about: copies, as the rows live on. */
export function changesOf(deletion: () => void, deletedId: string): Changes {
  const texts = new Map(KEYS.map((key) => [key, AppDB.text(key)]));
  deletion();
  const changes: Changes = {};
  for (const [key, text] of texts) {
    if (AppDB.text(key) === text) continue;
    const before = new Map(rowsIn(key, text).map((row) => [row.id, row]));
    const now: readonly Row[] = AppDB.list(key);
    const after = new Map(now.map((row) => [row.id, row]));
    const ids = [...new Set([...before.keys(), ...after.keys()])].filter((id) => id !== deletedId);
    const changed = ids.flatMap((id) => {
      const change = { before: before.get(id) ?? null, after: after.get(id) ?? null };
      return isSame(change.before, change.after) ? [] : [change];
    });
    if (changed.length) changes[key] = changed;
  }
  return clone(changes);
}

function rowsIn(key: Key, text: string | null): Row[] {
  try {
    const rows = soundRecords(key, JSON.parse(text ?? "[]"));
    return Array.isArray(rows) ? rows : [];
  } catch {
    return [];
  }
}

/** Follows from the accounts, which are brought up to date after a restore. */
const WORKED_OUT = ["paidAmount", "settledDiscount", "payStatus", "status"];

const textOf = (row: Row, key?: Key): string => {
  const isDocument = key === "jobs" || key === "savedInvoices";
  const fields = Object.entries(row).filter(
    ([name, value]) => value !== undefined && !(isDocument && WORKED_OUT.includes(name)),
  );
  return JSON.stringify(fields.sort(([a], [b]) => compare(a, b)));
};

const isSame = (a: Row | null, b: Row | null, key?: Key): boolean =>
  a === b || (!!a && !!b && textOf(a, key) === textOf(b, key));

/** Takes the changes back, as far as nothing else was done to these records since. */
export function undoChanges(changes: Changes): boolean {
  const isKept = ofKeptReceipt(changes);
  const isUndone = (Object.keys(changes) as Key[]).every((key) => {
    const rows: (Row | undefined)[] = [...AppDB.list(key)];
    const places = new Map(rows.map((row, place) => [row?.id, place]));
    const isAway = key === "ledger" ? ofDeletedReceipt(changes) : () => false;
    for (const change of changes[key] ?? []) {
      if (isAway(change) || isKept(change)) continue;
      const place = places.get((change.before ?? change.after)!.id);
      if (place !== undefined) rows[place] = undone(key, rows[place]!, change);
      else if (change.before && !change.after) rows.push(change.before);
    }
    return AppDB.putAny(
      key,
      rows.filter((row) => row),
      { refused: "" },
    );
  });
  return isUndone && reviveReceipts(receiptsIn(changes));
}

/** The receipts that went with the deletion. */
export const receiptsIn = ({ payments = [] }: Changes): Payment[] =>
  payments.flatMap(({ before, after }) => (before && !after ? (before as Payment) : []));

/** Receipts that another phone has kept and given back stand as they should, and so do their rows. */
function ofKeptReceipt(changes: Changes): (change: Change) => boolean {
  const kept = receiptsIn(changes).filter(({ id }) => AppDB.findById("payments", id));
  return (change) =>
    kept.some((payment) => (change.before ?? change.after)!.id === payment.id || isRowOf(payment, change));
}

/** The changes without receipts that another phone has deleted by themselves: these don't come back. */
export function withoutReceipts(changes: Changes, deleted: readonly string[]): Changes {
  const gone = receiptsIn(changes).filter(({ id }) => deleted.includes(id));
  const isTheirs = (change: Change) =>
    gone.some((payment) => change.before?.id === payment.id || isRowOf(payment, change));
  return Object.fromEntries(
    Object.entries(changes).map(([key, rows]) => [key, rows.filter((change) => !isTheirs(change))]),
  );
}

/** Another phone may have changed what a row says; that it counts again is the deletion's to take back all the same. */
export function reviveReceipts(receipts: readonly Payment[]): boolean {
  const isDead = ({ id }: Payment) => {
    const rows = AppDB.list("ledger").filter((row) => row.type === "payment" && row.paymentId === id);
    return (
      rows.length > 0 && rows.every(({ voided, voidReason }) => voided && voidReason !== CUSTOMER_DELETED)
    );
  };
  const dead = receipts.flatMap(({ id }) => AppDB.findById("payments", id) ?? []).filter(isDead);
  if (dead.length) together(() => dead.forEach(revivePayment));
  return true;
}

/** A receipt that the deletion had left, and that was deleted since, keeps its rows with it. */
function ofDeletedReceipt({ payments = [] }: Changes): (change: Change) => boolean {
  const left = payments.flatMap(({ before, after }) => (before && after ? (after as Payment) : []));
  const gone = left.filter(({ id }) => !AppDB.findById("payments", id));
  return (change) => gone.some((payment) => isRowOf(payment, change));
}

function isRowOf({ id, ledgerId = `led_${id}` }: Payment, { before, after }: Change): boolean {
  const row = (before ?? after) as LedgerEntry;
  return row.id === ledgerId || row.paymentId === id || row.linkedPaymentId === ledgerId;
}

/**
 * What was deleted later, and is still in the trash, was deleted as the earlier deletion had left it. Once that one is
 * taken back, the later one holds its records as they would have been without it.
 */
export function withoutEarlier<P extends Deleted>(payload: P, earlier: Changes): P {
  const undo = <R extends Row | null | undefined>(key: Key, row: R): R => {
    const change = row && earlier[key]?.find(({ before, after }) => (before ?? after)!.id === row.id);
    return change ? (undone(key, row, change) as R) : row;
  };
  const { payment, job, invoice, changes } = payload;
  const changed = Object.entries(changes ?? {}).map(([key, rows]) => [
    key,
    rows.map(({ before, after }) => ({ before: undo(key as Key, before), after: undo(key as Key, after) })),
  ]);
  const undoneChanges: Changes = Object.fromEntries(changed);
  return {
    ...payload,
    ...(payment && { payment: undo("payments", payment) }),
    ...(job && { job: undo("jobs", job) }),
    ...(invoice && { invoice: undo("savedInvoices", invoice) }),
    ...(changes && { changes: payment ? withRowsOf(payment, undoneChanges, earlier) : undoneChanges }),
  };
}

/** A receipt's rows that the earlier deletion had made void already are deleted with the receipt now. */
function withRowsOf(payment: Payment, changes: Changes, earlier: Changes): Changes {
  const known = new Set(changes.ledger?.map(({ before, after }) => (before ?? after)!.id));
  const rows = (earlier.ledger ?? []).filter(
    (change) => change.before && !known.has(change.before.id) && isRowOf(payment, change),
  );
  return rows.length ? { ...changes, ledger: [...(changes.ledger ?? []), ...rows] } : changes;
}

interface Deleted {
  payment?: Payment;
  job?: Job;
  invoice?: Invoice;
  changes?: Changes;
}

/** Whose accounts the changes bear on. */
export const ownersIn = (changes: Changes): string[] => [
  ...new Set(
    Object.values(changes)
      .flat()
      .flatMap(({ before, after }) => [before, after] as ({ customerId?: string } | null)[])
      .flatMap((row) => row?.customerId || []),
  ),
];

function undone(key: Key, now: Row, { before, after }: Change): Row {
  // another phone has given it back already
  if (isSame(now, before, key)) return now;
  const holdsMoney = key === "payments" || (key === "ledger" && (now as LedgerEntry).type === "payment");
  // a receipt and its row are always treated alike, whichever of the two was changed since
  if (holdsMoney && before && after && stands(now)) {
    const left = stands(after) ? (after as Payment) : { amount: 0 };
    const row: LedgerEntry | Payment = withMoney(now as Payment, before as Payment, left);
    return isAllTip(row) && row.amount > 0 ? asItsCustomer({ ...row, ...LIVE }) : row;
  }
  const given = key === "ledger" && before && after && asGiven(now);
  if (given && isSame(given, asGiven(after!))) {
    const { voided, voidReason, customerId } = now as LedgerEntry;
    return asItsCustomer({ ...(before as LedgerEntry), voided, voidReason, customerId });
  }
  if (!isSame(now, after, key)) return now;
  if (key !== "ledger") return before ?? now;
  return before ? asItsCustomer(before as LedgerEntry) : ({ ...now, voided: true } as Row);
}

/** A discount without what the ledger makes of it as its document's debt changes, or goes to somebody else. */
function asGiven(row: Row): Row | null {
  const { voided, voidReason, customerId, amount, given = amount, ...rest } = row as LedgerEntry;
  const isFitted = rest.type === "discount" && isStanding(row as LedgerEntry);
  return isFitted ? ({ ...rest, given } as Row) : null;
}

/** The row counts, or will once its customer is out of the trash. */
const stands = (row: Row & { voided?: boolean; voidReason?: string }): boolean =>
  !row.voided || row.voidReason === CUSTOMER_DELETED || isAllTip(row);

const isAllTip = (row: Row): row is LedgerEntry => (row as LedgerEntry).voidReason === ALL_TIP;
const LIVE = { voided: false, voidReason: undefined };

/** The customer may have gone to the trash, or come out of it, since the row stood like this. */
function asItsCustomer(row: LedgerEntry): LedgerEntry {
  const isThere = !isRealCustomer(row.customerId) || !!AppDB.findById("customers", row.customerId);
  if (row.voidReason === CUSTOMER_DELETED && isThere) {
    return { ...row, ...LIVE };
  }
  return isThere || row.voided ? row : { ...row, voided: true, voidReason: CUSTOMER_DELETED };
}

/** A receipt gets back the money and the shares that the deletion took, and loses those that it brought. */
function withMoney(now: Payment, before: Payment, after: Pick<Payment, "amount" | "allocations">): Payment {
  const keyOf = ({ type, refId, autoCredit, settlement }: PaymentAllocation) =>
    [type, refId, !!autoCredit, settlement === "discount"].join();
  /** What a receipt pays on one document may stand in two shares. */
  const byKey = (allocations: readonly PaymentAllocation[] = []) => {
    const sums = new Map<string, PaymentAllocation>();
    for (const share of allocations) {
      const amount = share.amount + (sums.get(keyOf(share))?.amount ?? 0);
      sums.set(keyOf(share), { ...share, amount });
    }
    return sums;
  };
  const shares = byKey(now.allocations);
  const { freed: former } = now as Partial<LedgerEntry>;
  const freed = former && byKey(former);
  const add = (share: PaymentAllocation, change: number) => {
    const amount = (shares.get(keyOf(share))?.amount ?? 0) + change;
    if (amount > 0) shares.set(keyOf(share), { ...share, amount });
    else shares.delete(keyOf(share));
    // what the deletion had moved there may have been freed since
    const there = amount < 0 ? freed?.get(keyOf(share)) : undefined;
    if (!there) return;
    if (there.amount + amount > 0) freed!.set(keyOf(share), { ...there, amount: there.amount + amount });
    else freed!.delete(keyOf(share));
  };
  const held = byKey(after.allocations);
  for (const share of byKey(before.allocations).values()) {
    const change = share.amount - (held.get(keyOf(share))?.amount ?? 0);
    held.delete(keyOf(share));
    if (change) add(share, change);
  }
  for (const share of held.values()) add(share, -share.amount);
  const amount = Math.max(0, now.amount + before.amount - after.amount);
  const paying = within([...shares.values()], amount - (now.tipAmount ?? 0));
  const discounts = [...(before.allocations ?? []), ...(now.allocations ?? [])].filter(isDiscountAlone);
  const allocations = [...paying, ...new Map(discounts.map((share) => [keyOf(share), share])).values()];
  const left = freed && { freed: [...freed.values()] };
  return { ...now, ...namesOf(before, allocations.length > 0), amount, allocations, ...left };
}

/** What a receipt forgives on a job stands apart from what it pays there. */
const isDiscountAlone = ({ amount, settlement }: PaymentAllocation): boolean =>
  !amount && settlement === "discount";

/** A receipt without shares belongs whole to what it names: one whose shares are gone names nothing. */
function namesOf(before: Payment | LedgerEntry, hasShares: boolean): Partial<LedgerEntry> {
  const named: Partial<LedgerEntry> = hasShares || !before.allocations?.length ? before : UNBOUND;
  const { invoiceId, jobId, refType, refId } = named;
  return hasShares || !("refType" in before) ? { invoiceId, jobId } : { invoiceId, jobId, refType, refId };
}

/** No more than there is: what the ledger itself placed somewhere gives way first. */
function within(shares: readonly PaymentAllocation[], amount: number): PaymentAllocation[] {
  const paying = shares.filter((share) => share.amount > 0);
  const inTurn = [...paying].sort((a, b) => Number(!!a.autoCredit) - Number(!!b.autoCredit));
  const parts = shareOut(
    amount,
    inTurn.map((share) => share.amount),
  );
  return shared(
    paying,
    paying.map((share) => parts[inTurn.indexOf(share)]!),
  );
}
