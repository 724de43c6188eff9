/*
 * Gives each kind of record a service with the same four methods, built by one function on top of
 * the repository. A save copies the given record, sets its id, lets the kind's own step fill in or
 * refuse fields, and hands the row to upsert, which validates, stores and queues it. Jobs and
 * invoices add a method that moves them to another customer. Faults reach the caller as thrown
 * errors.
 */
import { publishAll } from "../../common/publish.ts";
import { copyOf, PelmaroRepository, type Row } from "./repository.ts";
import { PelmaroDomain, spelledNumber } from "./schema.ts";

/** One service a kind of record: what it needs, and what it gets when that is missing. */

const { get, find, upsert, remove, write, transaction } = PelmaroRepository;

const text = (value: unknown): string => String(value ?? "").trim();
/**
 * An empty or unreadable amount becomes 0, so a job or an invoice can be saved without one.
 */
const amountIn = (value: unknown): number => {
  const amount = spelledNumber(value);
  return Number.isFinite(amount) ? amount : 0;
};
/**
 * The ISO time is in UTC, and so is the day cut from it.
 */
const today = (): string => PelmaroDomain.now().slice(0, 10);

function required(value: unknown, fault: string): void {
  if (!value) throw new Error(fault);
}

/**
 * The prepare step changes the row in place and throws to refuse it; as it runs before upsert, a
 * refused record leaves the store untouched.
 */
function service(key: string, prefix: string, prepare: (row: Row) => void) {
  return {
    list: () => get(key),
    get: (id: unknown) => find(key, id),
    delete: (id: unknown) => remove(key, id),
    save(given: unknown): Row {
      const row = copyOf(given);
      // Set here so that the id carries the service's prefix, "c" for a customer; upsert would
      // make one from the list's key, "customer".
      row.id ||= PelmaroDomain.newId(prefix);
      prepare(row);
      return upsert(key, row);
    },
  };
}

const CustomerService = service("customers", "c", (row) => {
  row.name = text(row.name);
  required(row.name, "نام مشتری الزامی است");
  // Takes a list of phones or a single one and fills both fields: ["", "A", "B"] gives the phones
  // A and B, with A as the main one.
  const phones = Array.isArray(row.phones) ? row.phones : [row.phone];
  row.phones = phones.filter(Boolean);
  row.phone = phones.find(Boolean) ?? "";
});

const JobService = {
  ...service("jobs", "job", (row) => {
    row.amount = amountIn(row.amount);
  }),
  /** Gives a job to another customer; its invoices stay with theirs, without the job. */
  changeCustomer(jobId: unknown, customerId?: unknown) {
    // The job and its invoices change together: if the invoices cannot be written, the job is back
    // with its former customer.
    const outcome = transaction(["jobs", "savedInvoices"], () => {
      const found = find("jobs", jobId);
      if (!found) throw new Error("کار پیدا نشد");
      const job = upsert("jobs", { ...found, customerId: customerId || "anon" });
      let detachedInvoices = 0;
      const invoices = get("savedInvoices").map((invoice) => {
        // An invoice may name its job in either field, and ids are compared as text. The others go
        // back into the list unchanged.
        if (String(invoice?.jobId || invoice?.linkedJobId || "") !== String(jobId)) return invoice;
        detachedInvoices++;
        return { ...invoice, jobId: null, linkedJobId: null, updatedAt: PelmaroDomain.now() };
      });
      write("savedInvoices", invoices);
      // upsert builds a new row, so found still holds the former customer.
      return { job, oldCustomerId: found.customerId ?? null, detachedInvoices };
    });
    // transaction returns a failure instead of throwing it, so it is thrown again here for the
    // caller.
    if (!outcome.ok) throw outcome.error;
    return outcome.result;
  },
};

const InvoiceService = {
  ...service("savedInvoices", "inv", (row) => {
    row.total = amountIn(row.total);
  }),
  /** Gives an invoice to another customer, without the job it belonged to. */
  reassignCustomer(invoiceId: unknown, customerId?: unknown): Row {
    const invoice = find("savedInvoices", invoiceId);
    if (!invoice) throw new Error("فاکتور پیدا نشد");
    // upsert replaces the whole row, so the other fields have to be copied in first. A null
    // customer passes validation, which skips null values.
    return upsert("savedInvoices", {
      ...copyOf(invoice),
      customerId: customerId || null,
      jobId: null,
      linkedJobId: null,
    });
  },
};

const PaymentService = service("payments", "pay", (row) => {
  const amount = spelledNumber(row.amount);
  // NaN >= 0 is false, so this refuses an empty or unreadable amount as well as a negative one; 0
  // is accepted.
  required(amount >= 0, "مبلغ پرداخت نامعتبر است");
  row.amount = amount;
});

const WorkerService = service("workers", "worker", (row) => {
  row.name = text(row.name || row.fullName);
  required(row.name, "نام نیرو الزامی است");
});

const AttendanceService = service("attendance", "attendance", (row) => {
  required(row.workerId, "نیرو برای حضور الزامی است");
  row.date ||= today();
});

const ExpenseService = service("expenses", "expense", (row) => {
  row.amount = amountIn(row.amount);
  // amountIn has already turned unreadable amounts into 0, so only negative ones are refused here.
  required((row.amount as number) >= 0, "مبلغ هزینه نامعتبر است");
  row.date ||= today();
});

const LedgerRepository = {
  list: () => get("ledger"),
  // Replaces the whole list, so the caller must pass every entry that is to stay.
  write: (list: Row[]) => write("ledger", list),
};

export const SERVICES = {
  CustomerService,
  JobService,
  InvoiceService,
  PaymentService,
  WorkerService,
  AttendanceService,
  ExpenseService,
};

publishAll({ ...SERVICES, LedgerRepository });
