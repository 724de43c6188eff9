/** A busy shop after some years, the same on every run: what the benchmark and the pictures are drawn on. */
import type {
  AttendanceRecord,
  CatalogFolder,
  Customer,
  Invoice,
  Job,
  LedgerEntry,
  Payment,
  Worker,
} from "../public/common/records.ts";

const NAMES = ["رضا", "مریم", "حسین", "زهرا", "علی", "فاطمه", "مهدی", "سارا", "امیر", "نرگس"];
const FAMILIES = ["احمدی", "کریمی", "محمدی", "رضایی", "حسینی", "مرادی", "جعفری", "صادقی"];
const WORK = [
  "سیم کشی ساختمان",
  "تعویض تابلو برق",
  "نصب لوستر",
  "رفع اتصالی",
  "نصب آیفون تصویری",
  "کولر و پمپ",
];
/**
 * "done" stands three times among seven, so about three jobs in seven are drawn as finished.
 */
const STATUSES = ["todo", "inprogress", "done", "done", "done", "postponed", "cancelled"] as const;

/**
 * The defaults give 500 customers, 1250 jobs and 1563 invoices, as 1562.5 is rounded up. One
 * generator feeds everything in turn, so an added, removed or moved draw changes all values drawn
 * after it.
 */
export function fullStore({ customers: count = 500, jobsEach = 2.5, invoicesEach = 3.125 } = {}) {
  const random = seeded(7);
  // The generator stays below 1, so the index stays inside the list; the first draw, about 0.597,
  // picks index 5 of the ten names.
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const day = () => {
    // Goes back 0 to 899 days from 20 June 2025, since months count from 0. Fixed UTC dates keep
    // the store independent of today and of the time zone.
    const date = new Date(Date.UTC(2025, 5, 20) - Math.floor(random() * 900) * 86_400_000);
    return date.toISOString().slice(0, 10);
  };
  // Bounds are in thousands: 300 and 9000 give amounts from 300,000 to 9,000,000, without odd
  // hundreds.
  const thousands = (from: number, to: number) => Math.round(from + random() * (to - from)) * 1000;

  const customers: Customer[] = Array.from({ length: count }, (_, i) => {
    // The step of 37 gives each customer another number; with the default count it stays at eleven
    // digits.
    const phone = `0912${String(1_000_000 + i * 37)}`;
    return {
      id: `c_${1_700_000_000_000 + i}_${i % 1000}`,
      name: `${pick(NAMES)} ${pick(FAMILIES)} ${i + 1}`,
      phones: [phone],
      phone,
      address: `تهران، خیابان ${pick(FAMILIES)}، پلاک ${i + 1}`,
      notes: "",
      alias: "",
      lastAlias: "",
      image: null,
      favorite: i % 17 === 0,
    };
  });
  const jobs: Job[] = Array.from({ length: Math.round(count * jobsEach) }, (_, i) => {
    // Jobs go round the customers in order, so with 1250 jobs for 500 customers the first 250 have
    // three and the rest two.
    const customer = customers[i % count]!;
    const scheduledAt = day();
    const status = pick(STATUSES);
    return {
      id: `id_${1_710_000_000_000 + i}_${i}`,
      customerId: customer.id,
      guestName: customer.name,
      guestPhone: customer.phone,
      title: pick(WORK),
      address: customer.address,
      lat: null,
      lng: null,
      description: "تماس قبل از مراجعه؛ مصالح با مشتری است",
      media: [],
      checklist: [{ text: "بازدید", done: true }],
      amount: thousands(300, 9000),
      contractPrice: false,
      status,
      color: null,
      scheduledAt,
      scheduledEnd: null,
      endUnknown: true,
      workerIds: [],
      workDays: [],
      completedAt: status === "done" ? scheduledAt : null,
      kind: "job",
      createdAt: scheduledAt,
    };
  });
  const savedInvoices: Invoice[] = Array.from({ length: Math.round(count * invoicesEach) }, (_, i) => {
    // Steps of 7 spread neighbouring invoices over the customers. As 7 and 500 share no divisor,
    // all 500 are reached before one comes again.
    const customer = customers[(i * 7) % count]!;
    const items = Array.from({ length: 3 }, () => {
      const price = thousands(50, 900);
      const qty = 1 + Math.floor(random() * 5);
      return { name: pick(WORK), price, unit: "عدد", count: qty, qty, discount: 0, note: "" };
    });
    // No discount or tax is drawn, so `subtotal`, `itemsSum` and `total` can share this sum.
    const total = items.reduce((sum, item) => sum + item.price * item.count, 0);
    const date = day();
    return {
      id: `inv_${1_720_000_000_000 + i}`,
      number: i + 1,
      title: pick(WORK),
      customerId: customer.id,
      customerIds: [customer.id],
      customerName: customer.name,
      date,
      dueDate: "",
      items,
      subtotal: total,
      itemsSum: total,
      lineDiscount: 0,
      discount: 0,
      tax: 0,
      taxPercent: 0,
      total,
      builder: "modern",
      separateCharge: true,
      accountingMode: "separate",
      jobId: null,
      linkedJobId: null,
      createdAt: `${date}T09:00:00.000Z`,
    };
  });

  const payments: Payment[] = [];
  const ledger: LedgerEntry[] = [];
  // The entry is spread last, so a `createdAt` or `voided` of its own would win over these
  // defaults.
  const book = (entry: LedgerEntry) =>
    ledger.push({ createdAt: `${entry.date}T09:00:00.000Z`, voided: false, ...entry });
  // Books the charge for a job or invoice and perhaps one payment, writes `paidAmount` on the
  // record and returns the pay state. The caller stores that state, because jobs keep it in
  // `payStatus` and invoices in `status`.
  const account = (
    refType: "job" | "invoice",
    record: Job | Invoice,
    date: string,
    note: string,
    amount: number,
  ) => {
    const { id: refId, customerId = "" } = record;
    book({
      id: `chg_${refId}`,
      customerId,
      type: "charge",
      amount,
      date,
      note,
      refType,
      refId,
      synced: true,
    });
    // The repeated 1 makes full payment twice as likely as none or half.
    const paid = pick([0, 1, 1, 0.5]);
    if (paid) {
      const id = `id_${refId}`;
      const share = Math.round(amount * paid);
      const allocations = [
        {
          type: refType,
          refId,
          amount: share,
          settlement: paid === 1 ? ("full" as const) : ("partial" as const),
        },
      ];
      // Payment and ledger entry point at each other through `ledgerId` and `paymentId`, so both
      // ids must be built from the same `id`.
      payments.push({
        id,
        customerId,
        amount: share,
        date,
        method: "card",
        note: "",
        allocations,
        ledgerId: `led_${id}`,
      });
      book({
        id: `led_${id}`,
        customerId,
        type: "payment",
        amount: share,
        date,
        method: "card",
        note: "",
        allocations,
        refType,
        refId,
        paymentId: id,
      });
    }
    // Gives 0 when nothing was paid, and otherwise the same rounding as `share`, so record and
    // payment agree.
    record.paidAmount = Math.round(amount * paid);
    return paid === 1 ? "paid" : paid ? "partial" : "unpaid";
  };
  for (const job of jobs) {
    // A cancelled job gets no charge and no `payStatus`, and takes no draw from the generator.
    if (job.status !== "cancelled") {
      job.payStatus = account("job", job, job.scheduledAt!, job.title, Number(job.amount));
    }
  }
  for (const invoice of savedInvoices) {
    const note = `فاکتور ${invoice.number}`;
    invoice.status = account("invoice", invoice, invoice.date!, note, Number(invoice.total));
  }
  return { customers, jobs, savedInvoices, payments, ledger, ledgerVersion: "3" };
}

/** A price list of 3,000 items in 200 folders, a third of them at the top. */
export function fullCatalogue(): CatalogFolder[] {
  // Folder 7 lies in folder 2, and folders 0, 3, 6 and so on lie at the top. A parent's number is
  // lower than its child's, so the tree has no loops.
  return Array.from({ length: 200 }, (_, i) => ({
    id: `f_${i}`,
    parentId: i % 3 ? `f_${Math.floor(i / 3)}` : null,
    name: `${WORK[i % WORK.length]} ${i + 1}`,
    image: null,
    favorite: false,
    items: Array.from({ length: 15 }, (_, n) => ({
      id: `i_${i}_${n}`,
      name: `${WORK[(i + n) % WORK.length]} نوع ${n + 1}`,
      price: `${(i % 9) + 1},${100 + n}0,000`,
      unit: n % 2 ? "متر" : "عدد",
      note: "با مصالح",
      favorite: n === 3,
    })),
  }));
}

/** A dozen workers, the first of them with two years of days. */
export function fullCrew(): Record<string, unknown> {
  const ids = Array.from({ length: 12 }, (_, i) => `wk_${1_700_000_000_000 + i}`);
  // Day 0 is 10 June 2025 and larger numbers lie further back, so the lists below run from newest
  // to oldest.
  const before = (days: number) =>
    new Date(Date.UTC(2025, 5, 10) - days * 86_400_000).toISOString().slice(0, 10);
  const workers: Worker[] = ids.map((id, i) => ({
    ...{
      id,
      name: `${NAMES[i % NAMES.length]} ${FAMILIES[i % FAMILIES.length]}`,
      role: "سیمکش",
      sortOrder: i,
    },
    ...{
      phones: ["09121234567"],
      phone: "09121234567",
      payType: "daily",
      wage: 1_200_000,
      note: "",
      photo: null,
    },
  }));
  // The first worker has 620 days and the others 60. Every fifth day is a half one and every
  // seventh has overtime, both counted from day 0. Ids repeat between workers, whose lists are
  // kept under separate keys.
  const daysOf = (i: number): AttendanceRecord[] =>
    Array.from({ length: i ? 60 : 620 }, (_, n) => ({
      ...{ id: `a_${1_749_000_000_000 - n}`, date: before(n), from: "08:00", to: "16:00", hours: 8 },
      ...{ dayType: n % 5 ? "full" : "half", mode: "day", ranges: null, amount: 0, fixedForJob: false },
      ...{ otAmount: n % 7 ? 0 : 100_000, jobMode: "none", jobId: "", jobIds: [], jobTitle: "" },
    }));
  // Payments lie ten days apart, so the first worker's 60 reach back 590 days, within his 620 days
  // of work.
  const paymentsOf = (i: number) =>
    Array.from({ length: i ? 6 : 60 }, (_, n) => ({
      ...{ id: `p_${1_749_000_000_000 - n}_1`, amount: 9_000_000, date: before(n * 10), note: "" },
    }));
  return {
    workers,
    ...Object.fromEntries(ids.map((id, i) => [`workerAttendance_${id}`, daysOf(i)])),
    ...Object.fromEntries(ids.map((id, i) => [`workerPayments_${id}`, paymentsOf(i)])),
  };
}

/** A small repeatable generator, so that every run draws the same store. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    // The remainder is below the divisor, so the result lies from 0 up to but not including 1, as
    // `pick` needs. The same seed gives the same row of numbers.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}
