import { newId, takenIn } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import type { Worker, WorkerMoney, WorkerPayment } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { dayOf } from "../ledger/values.ts";
import { AppDB } from "../store/db.ts";
import { WORKER_KEYS } from "../trash/entries.ts";

/** Payments, bonuses and penalties of a worker. Each has a row in the ledger; both are stored or neither. */

export type MoneyKind = "payments" | "bonuses" | "penalties";

const KINDS = {
  payments: { type: "wage", prefix: "p", note: "پرداخت حقوق" },
  bonuses: { type: "worker_bonus", prefix: "b", note: "تشویق" },
  penalties: { type: "worker_penalty", prefix: "pen", note: "جریمه" },
} as const;

export const loadMoney = (kind: MoneyKind, workerId: string): WorkerPayment[] =>
  AppDB.list(`${WORKER_KEYS[kind]}${workerId}`);

/** Older records hold the payments with the worker. They go where all others are: a new one would hide them. */
export function gatherOldPayments(): void {
  const isOld = ({ id, payments }: Worker) => !!payments?.length && !loadMoney("payments", id).length;
  const workers = AppDB.list("workers");
  if (!workers.some(isOld)) return;
  AppDB.atomically(() => {
    const left = workers.map((worker) => {
      if (!isOld(worker)) return worker;
      const { payments = [], ...rest } = worker;
      const dated = payments.map((one) => ({ ...one, date: dayOf(one.date || one.paidAt || one.createdAt) }));
      AppDB.put(`${WORKER_KEYS.payments}${worker.id}`, dated, { refused: "" });
      return rest;
    });
    return AppDB.put("workers", left, { refused: "" });
  });
}

/**
 * Puts what counts in the ledger for a worker into his lists, where it is missing: two phones may have paid him without
 * knowing of each other before one of them deleted him.
 */
export function listAsBooked(workerId: string): boolean {
  const rows = AppDB.list("ledger").filter(({ voided, workerId: id }) => !voided && id === workerId);
  return (Object.keys(KINDS) as MoneyKind[]).every((kind) => {
    const there = loadMoney(kind, workerId);
    const missing = new Map<string, WorkerPayment>();
    for (const { id: ledgerId, type, paymentId, amount, note, date } of rows) {
      if (type !== KINDS[kind].type || !paymentId || there.some(({ id }) => id === paymentId)) continue;
      missing.set(paymentId, { id: paymentId, amount, note, date, ledgerId });
    }
    return (
      !missing.size ||
      AppDB.put(`${WORKER_KEYS[kind]}${workerId}`, [...missing.values(), ...there], { refused: "" })
    );
  });
}

const save = (kind: MoneyKind, workerId: string, records: WorkerMoney[]): boolean =>
  AppDB.put(`${WORKER_KEYS[kind]}${workerId}`, records);

export type PaymentEntry = Pick<WorkerPayment, "date" | "receipt"> & { amount: number; note: string };

/** Records a payment; `surplus` of it is a bonus, so that the account stays settled. */
export function payWorker(worker: Worker, entry: PaymentEntry, surplus = 0): boolean {
  const note = entry.note || defaultNote("payments", worker);
  return AppDB.atomically(() => {
    const payment = add("payments", worker, { ...entry, note });
    return !!payment && setSurplus(worker, { id: payment.id, note: entry.note }, undefined, surplus);
  });
}

export const addBonusOrPenalty = (
  kind: "bonuses" | "penalties",
  worker: Worker,
  amount: number,
  note: string,
): boolean => !!add(kind, worker, { amount, note, date: todayUtc() });

function add(kind: MoneyKind, worker: Worker, entry: Omit<WorkerPayment, "id">): WorkerPayment | null {
  return AppDB.atomically(() => {
    const records = loadMoney(kind, worker.id);
    const record = { id: newId(KINDS[kind].prefix, takenIn(records), 999), ...entry };
    const ledgerId = book(kind, worker, record);
    return ledgerId && save(kind, worker.id, [{ ...record, ledgerId }, ...records]) ? record : null;
  });
}

/** The receipt stays as it was; the ledger gets a new row. A bonus made of the payment's surplus follows it. */
export const editPayment = (
  worker: Worker,
  id: string,
  change: { amount: number; note: string; date: string },
): boolean =>
  AppDB.atomically(() => {
    const old = loadMoney("payments", worker.id).find((one) => one.id === id);
    if (!old) return false;
    const bonus = bonusOf(worker, id);
    const owed = old.owed ?? (bonus && old.amount - bonus.amount);
    const surplus = owed === undefined ? 0 : Math.max(0, change.amount - owed);
    return (
      replace("payments", worker, old, { ...old, ...change, owed }) &&
      setSurplus(worker, { id, note: change.note }, bonus, surplus)
    );
  });

function replace(kind: MoneyKind, worker: Worker, old: WorkerPayment, record: WorkerPayment): boolean {
  if (!unbook(old)) return false;
  const ledgerId = book(kind, worker, record);
  const changed = loadMoney(kind, worker.id).map((one) =>
    one.id === old.id ? { ...record, ledgerId } : one,
  );
  return !!ledgerId && save(kind, worker.id, changed);
}

const bonusOf = (worker: Worker, paymentId: string): WorkerPayment | undefined =>
  loadMoney("bonuses", worker.id).find(({ ofPayment }) => ofPayment === paymentId);

/** The bonus that a payment's surplus is. A payment that was wrong for a while leaves no trace in the account. */
function setSurplus(
  worker: Worker,
  { id, note }: { id: string; note: string },
  bonus: WorkerPayment | undefined,
  amount: number,
): boolean {
  if (amount === (bonus?.amount ?? 0)) return true;
  if (!amount) return drop("bonuses", worker, bonus!);
  if (bonus) return replace("bonuses", worker, bonus, { ...bonus, amount });
  const reason = [note, "مازاد پرداخت → تشویق"].filter(Boolean).join(" · ");
  return !!add("bonuses", worker, { amount, note: reason, date: todayUtc(), ofPayment: id });
}

export const removeMoney = (kind: MoneyKind, worker: Worker, id: string): boolean =>
  AppDB.atomically(() => {
    const old = loadMoney(kind, worker.id).find((one) => one.id === id);
    if (!old) return true;
    const bonus = kind === "payments" ? bonusOf(worker, id) : undefined;
    return (
      drop(kind, worker, old) &&
      (!bonus || drop("bonuses", worker, bonus)) &&
      (!old.ofPayment || forgetSurplus(worker, old.ofPayment))
    );
  });

const drop = (kind: MoneyKind, worker: Worker, record: WorkerPayment): boolean =>
  unbook(record) &&
  save(
    kind,
    worker.id,
    loadMoney(kind, worker.id).filter((one) => one.id !== record.id),
  );

/** The user has taken the bonus back: the payment makes no other. */
const forgetSurplus = (worker: Worker, paymentId: string): boolean =>
  save(
    "payments",
    worker.id,
    loadMoney("payments", worker.id).map((one) => (one.id === paymentId ? { ...one, owed: undefined } : one)),
  );

const defaultNote = (kind: MoneyKind, { name }: Worker): string => `${KINDS[kind].note} — ${name || "نیرو"}`;

/** The id of the record's new row in the ledger. */
const book = (kind: MoneyKind, worker: Worker, { id, amount, note }: WorkerMoney): string | undefined =>
  Accounting.recordWorkerLedger({
    type: KINDS[kind].type,
    amount,
    workerId: worker.id,
    workerName: worker.name,
    note: note || defaultNote(kind, worker),
    paymentId: id,
  })?.id;

const unbook = ({ id, ledgerId }: WorkerMoney): boolean =>
  (!ledgerId || Accounting.voidEntry(ledgerId)) && Accounting.voidWorkerLedgerByPaymentId(id);
