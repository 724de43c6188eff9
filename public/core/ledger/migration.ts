/*
 * Turns older invoices, jobs, tips and payments into ledger rows, then stamps the store with the
 * ledger version. `ensureMigrated` is the guarded entry: it leaves at once when the stamp is
 * current, and spaces out failed attempts through the shared `refusedAt` and `broken`.
 * `migrateIfNeeded` decides whether rows are missing or just the stamp. `missingRows` compares the
 * records with what `bookedIn` finds in the ledger and passes over what is booked.
 * `resetAndMigrate` clears rows and stamp, then takes the same path.
 */
import { idText, newId } from "../../common/ids.ts";
import type { CustomerBonus, Invoice, Job, LedgerEntry, Payment } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import {
  type DocumentType,
  documentsComplete,
  findJob,
  invoiceCharge,
  invoiceCoveredByJob,
  invoiceOwner,
  jobEffectiveChargeAmount,
  linkedJobId,
} from "./documents.ts";
import { LEDGER_VERSION } from "./keys.ts";
import { withinAmount } from "./share-out.ts";
import { formerTip, holdUnstored, ledgerIsUnstored, records, stepRuns } from "./store.ts";
import { dayOf, refKey, todayISO } from "./values.ts";

/** Brings the data of the time before the ledger into it, once. */

const VERSION_KEY = "ledgerVersion";
const RETRY_MS = 10_000;
/**
 * Minus infinity makes the first elapsed time infinite, so the first attempt never has to wait.
 */
let refusedAt = Number.NEGATIVE_INFINITY;
/**
 * Set when an attempt threw, so that the wait applies even if no unstored ledger is held.
 */
let broken = false;

export function ledgerVersion(): number {
  const stored = AppDB.get(VERSION_KEY, 0);
  // Text is read as a whole number, so "2" gives 2; what can't be read gives 0, the same as no
  // stamp.
  return typeof stored === "number" ? stored : Number.parseInt(stored, 10) || 0;
}

/**
 * Every operation starts here. A refused migration is tried again after a while, or when records have changed, but not
 * at each of a screen's thousand reads.
 */
export function ensureMigrated(): void {
  if (stepRuns()) return;
  if (ledgerVersion() >= LEDGER_VERSION && !AppDB.isDamaged("ledger")) {
    holdUnstored(null);
    return;
  }
  if ((ledgerIsUnstored() || broken) && Date.now() - refusedAt < RETRY_MS) return;
  broken = false;
  try {
    if (!migrateIfNeeded()) refusedAt = Date.now();
  } catch (error) {
    refusedAt = Date.now();
    broken = true;
    console.error("ledger migrate", error);
  }
}

export function migrateIfNeeded(): boolean {
  const version = ledgerVersion();
  // an unreadable ledger is made anew before anybody judges by its absence
  if (version >= LEDGER_VERSION && !AppDB.isDamaged("ledger")) return true;
  const before = records("ledger");
  // rows of later operations say that the older data was booked before them: only the stamp is lost
  const isBooked = version > 0 ? before.length > 0 : before.some((row) => !row.migrated);
  const ledger = isBooked ? null : [...before, ...missingRows(before)];
  // Rows and stamp go in together: a stamp without its rows would make the next run leave early,
  // with the older data unbooked.
  const stored = AppDB.atomically(
    () =>
      (!ledger || AppDB.put("ledger", ledger, { refused: "" })) &&
      AppDB.put(VERSION_KEY, LEDGER_VERSION, { refused: "" }),
  );
  if (!stored) holdUnstored(ledger ?? before);
  return stored;
}

/** Builds the ledger anew from the records. The tips that only the ledger knows are put by first. */
export function resetAndMigrate(): boolean {
  if (!documentsComplete()) return false;
  const bonuses = records("customerBonuses");
  const known = new Set(bonuses.map((bonus) => bonus.id ?? ""));
  // Read before the ledger is removed below. A tip whose id is among the stored bonuses is left
  // out, or it would be there twice.
  const tips = records("ledger")
    .filter((row) => row.type === "bonus" && !row.voided && !known.has(row.id))
    .map(formerTip);
  return AppDB.atomically(() => {
    if (!AppDB.put("customerBonuses", [...bonuses, ...tips])) return false;
    AppDB.remove("ledger");
    // With the stamp still current, `migrateIfNeeded` could return early without building a row,
    // so it goes to 0 first.
    return AppDB.put(VERSION_KEY, 0) && migrateIfNeeded();
  });
}

/** The rows that the older records call for and the ledger does not hold yet, in whatever state. */
function missingRows(ledger: readonly LedgerEntry[]): LedgerEntry[] {
  const rows: LedgerEntry[] = [];
  const booked = bookedIn(ledger);
  const now = new Date().toISOString();
  const taken = (id: string) => booked.ids.has(id);
  const add = (prefix: string, row: Omit<LedgerEntry, "id"> & { id?: string }) => {
    // Ids given out in this run count as taken too. The id is written last into the row, since the
    // spread may carry an undefined one.
    const id = row.id || newId(prefix, taken);
    booked.ids.add(id);
    rows.push({ createdAt: now, migrated: true, ...row, id });
  };

  const addDocument = (
    refType: DocumentType,
    record: Job | Invoice,
    customerId: string,
    charge: number,
    texts: { date: string; note: string; discountDate: string; discountNote: string },
  ) => {
    if (!record.id || !customerId) return;
    const ref = { customerId, refType, refId: record.id };
    const key = refKey(refType, record.id);
    // A voided charge is in this set as well, so one that was taken back is not booked again.
    if (charge > 0 && !booked.charges.has(key)) {
      add("chg", { ...ref, type: "charge", amount: charge, date: texts.date, note: texts.note });
    }
    const discount = isForgivenOnJob(record) ? 0 : (record.settledDiscount ?? 0);
    if (discount > 0 && !booked.discounts.has(key)) {
      add("dsc", {
        ...ref,
        type: "discount",
        amount: discount,
        date: texts.discountDate,
        note: texts.discountNote,
      });
    }
  };

  for (const invoice of records("savedInvoices")) {
    if ((invoice.total ?? 0) <= 0) continue;
    const date = invoice.date || todayISO();
    addDocument("invoice", invoice, invoiceOwner(invoice), invoiceCharge(invoice), {
      date,
      note: `فاکتور ${invoice.number ?? ""}`,
      discountDate: date,
      discountNote: `تخفیف فاکتور ${invoice.number ?? ""}`,
    });
  }
  for (const job of records("jobs")) {
    if (job.status === "cancelled") continue;
    addDocument("job", job, job.customerId ?? "", jobEffectiveChargeAmount(job), {
      date: dayOf(job.scheduledAt) || dayOf(job.createdAt) || todayISO(),
      note: job.title || "کار",
      discountDate: todayISO(),
      discountNote: "تخفیف کار",
    });
  }

  const tips = new Map<string, number>();
  for (const bonus of records("customerBonuses")) {
    if (!isLiveTip(bonus)) continue;
    const payment = (bonus.paymentId ?? "").replace(/^led_/, "");
    // Summed before the check for a booked id: a tip already in the ledger must still be taken off
    // its payment below.
    if (payment) tips.set(payment, (tips.get(payment) ?? 0) + (bonus.amount ?? 0));
    if (bonus.id && booked.ids.has(bonus.id)) continue;
    // Keeps the payment loop from booking the same tip again out of `tipAmount`, which is why tips
    // come before payments.
    if (payment) booked.tips.add(payment);
    add("bns", {
      id: bonus.id,
      customerId: bonus.customerId,
      type: "bonus",
      amount: bonus.amount ?? 0,
      date: bonus.date || todayISO(),
      note: bonus.note || "انعام",
      paymentId: bonus.paymentId ?? null,
      createdAt: bonus.createdAt || now,
    });
  }

  for (const payment of records("payments")) {
    if (!payment.customerId || payment.isBonus) continue;
    const amount = payment.amount;
    const ownTip = payment.tipAmount ?? 0;
    const id = payment.id;
    // The receipt's own tip goes before the sum of the stored bonuses. Of 500 with a tip of 100,
    // 400 becomes the payment row; 100 with a tip of 100 makes no payment row.
    const tip = Math.min(ownTip || tips.get(id) || 0, amount);
    if (amount - tip > 0 && !booked.payments.has(id)) add("pay", paymentRow(payment, amount - tip, now));
    if (ownTip > 0 && !booked.tips.has(id)) {
      add("bns", {
        customerId: payment.customerId,
        type: "bonus",
        amount: ownTip,
        date: payment.date || todayISO(),
        note: "انعام از واریزی",
        paymentId: payment.id,
      });
    }
  }
  return rows;
}

/** An invoice under a job shows what is forgiven on the job as well: that is one discount. */
function isForgivenOnJob(record: Job | Invoice): boolean {
  // The test for `total` tells an invoice from a job, which keeps its own discount. With 50
  // forgiven on both a job and its invoice, one row of 50 is made, on the job.
  if (!("total" in record) || !invoiceCoveredByJob(record)) return false;
  return !!findJob(linkedJobId(record))?.settledDiscount;
}

const isLiveTip = (bonus: CustomerBonus | null): bonus is CustomerBonus =>
  !!bonus?.customerId && !bonus.converted && (bonus.amount ?? 0) > 0;

/**
 * The id is the payment's own behind `led_`, the prefix that `bookedIn` strips, so a later run
 * finds the payment again.
 */
const paymentRow = (payment: Payment, amount: number, now: string): LedgerEntry => ({
  id: `led_${payment.id || newId("pay")}`,
  customerId: payment.customerId,
  type: "payment",
  amount,
  date: payment.date || todayISO(),
  note: payment.note || "",
  method: payment.method || "",
  refType: payment.invoiceId ? "invoice" : null,
  refId: payment.invoiceId || null,
  // a part of its money may have become a tip since
  allocations: withinAmount(payment.allocations, amount),
  proofImage: payment.proofImage ?? null,
  createdAt: payment.createdAt || now,
  paymentId: payment.id,
});

function bookedIn(ledger: readonly LedgerEntry[]) {
  const booked = {
    ids: new Set<string>(),
    charges: new Set<string>(),
    discounts: new Set<string>(),
    payments: new Set<string>(),
    tips: new Set<string>(),
  };
  for (const row of ledger) {
    booked.ids.add(row.id);
    // A payment row without `paymentId` is known by its own id: `led_p1` gives `p1`.
    const payment = idText(row.paymentId ?? (row.type === "payment" ? row.id : "")).replace(/^led_/, "");
    if (row.type === "charge") booked.charges.add(refKey(row.refType, row.refId));
    if (row.type === "discount") booked.discounts.add(refKey(row.refType, row.refId));
    if (row.type === "payment" && payment) booked.payments.add(payment);
    if (row.type === "bonus" && payment) booked.tips.add(payment);
  }
  return booked;
}
