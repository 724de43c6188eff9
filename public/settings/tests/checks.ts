/*
 * Supplies the seed records and the ordered list of named checks that try the customer, job and
 * invoice services, the ledger and the repository. A check passes by returning and fails by
 * throwing, either from `holds` or from the code it calls. The checks share one set of records and
 * leave their changes in it, so the order of the list matters: the edit of a customer looks for
 * the one made before it, and the later checks on `j2` and `i2` need the ones that save them.
 */
import { published } from "../../common/publish.ts";
import type { Accounting } from "../../core/ledger/accounting.ts";
import { PelmaroRepository, type Row } from "../../core/self-test/repository.ts";
import { SERVICES } from "../../core/self-test/services.ts";

/** What the self-test tries, on records of its own. */

const { CustomerService, JobService, InvoiceService } = SERVICES;

/**
 * Each key becomes a storage key when the records are laid over the stored ones. Invoice `i1`
 * points to `j1` through both link fields, which gives the change of the job's customer exactly
 * one invoice to detach.
 */
export const SEEDS = {
  customers: [{ id: "c_old", name: "مشتری قدیم", phone: "111" }],
  jobs: [{ id: "j1", customerId: "c_old", title: "کار تست", amount: 1000, status: "todo" }],
  savedInvoices: [
    {
      id: "i1",
      customerId: "c_old",
      customerName: "مشتری قدیم",
      jobId: "j1",
      linkedJobId: "j1",
      total: 500,
      date: "2026-09-14",
    },
  ],
  payments: [],
  ledger: [],
};

function holds(condition: unknown): void {
  if (!condition) throw new Error("assertion failed");
}

/**
 * Looks the ledger up at the time of the call, because the import above brings only its type. If
 * nothing has published it, the throw fails just the check that asked.
 */
function ledger(): typeof Accounting {
  const found = published<typeof Accounting>("Accounting");
  if (!found) throw new Error("Accounting در دسترس نیست");
  return found;
}

/**
 * Matches a row by its own id or by the payment it belongs to, so a second row written for the
 * same payment is counted too.
 */
const ledgerRows = (id: string): Row[] =>
  PelmaroRepository.get("ledger").filter((row) => row.id === id || row.paymentId === id);

export const CHECKS: readonly (readonly [name: string, check: () => void])[] = [
  [
    "ساخت مشتری",
    () => {
      const { id } = CustomerService.save({ name: "مشتری آزمون", phone: "222" });
      holds(id && CustomerService.get(id)?.name === "مشتری آزمون");
    },
  ],
  [
    "ویرایش مشتری",
    () => {
      // Finds the customer by the name that the check before this one saved.
      const found = CustomerService.list().find(({ name }) => name === "مشتری آزمون");
      const { id } = CustomerService.save({ ...found, name: "مشتری ویرایششده" });
      holds(CustomerService.get(id)?.name === "مشتری ویرایششده");
    },
  ],
  [
    "ساخت و ویرایش کار",
    () => {
      const job = { id: "j2", customerId: "c_old", title: "کار دوم", amount: 2500, status: "todo" };
      const saved = JobService.save(job);
      holds(JobService.get("j2")?.amount === 2500);
      // Spreads what the first save returned, so only the amount differs: 2500 becomes 3000 under
      // the same id.
      JobService.save({ ...saved, amount: 3000 });
      holds(JobService.get("j2")?.amount === 3000);
    },
  ],
  [
    "ساخت فاکتور",
    () => {
      InvoiceService.save({ id: "i2", customerId: "c_old", total: 700, date: "2026-09-14" });
      holds(InvoiceService.get("i2")?.total === 700);
    },
  ],
  [
    "تغییر مشتری کار و جداسازی فاکتور",
    () => {
      holds(JobService.changeCustomer("j1", "c_new").detachedInvoices === 1);
      holds(JobService.get("j1")?.customerId === "c_new");
      const invoice = InvoiceService.get("i1");
      // Both links must be exactly null, as undefined would fail here, and the invoice must stay
      // with its old customer while the job moves.
      holds(invoice?.jobId === null && invoice.linkedJobId === null && invoice.customerId === "c_old");
    },
  ],
  [
    "تغییر مشتری فاکتور + جداسازی کار",
    () => {
      const { customerId, jobId } = InvoiceService.reassignCustomer("i2", "c_new");
      holds(customerId === "c_new" && !jobId);
    },
  ],
  [
    "پرداخت تکراری idempotent",
    () => {
      const payment = { id: "pay-test-1", amount: 100, method: "cash" };
      // The numbers only make the call happen twice with the same payment; the second call must
      // answer with the first one's id and add no further payment row.
      const [first, second] = [1, 2].map(() => ledger().recordPayment("c_new", payment));
      holds(first && first.id === second?.id);
      holds(ledgerRows("pay-test-1").filter(({ type }) => type === "payment").length === 1);
    },
  ],
  [
    "جلوگیری از تخصیص بیش از مبلغ",
    () => {
      const allocations = [
        { type: "invoice" as const, refId: "i2", amount: 999, settlement: "partial" as const },
      ];
      // Asks for 999 against `i2` out of a payment of 100; the first ledger row found must still
      // carry 100, and finding no row fails as well.
      ledger().recordPayment("c_new", { id: "pay-over", amount: 100, allocations });
      holds(ledgerRows("pay-over")[0]?.amount === 100);
    },
  ],
  [
    "rollback تراکنش",
    () => {
      // Keeps the raw text, so the comparison after the forced error notices any difference in
      // what is stored, not just a changed amount.
      const before = localStorage.getItem("jobs");
      const { ok } = PelmaroRepository.transaction(["jobs"], () => {
        JobService.save({ ...JobService.get("j2"), amount: 999_999 });
        throw new Error("forced failure");
      });
      holds(!ok && localStorage.getItem("jobs") === before);
    },
  ],
  [
    "audit پایه",
    () => {
      const { schemaVersion, keys } = PelmaroRepository.audit();
      holds(schemaVersion >= 1 && keys.customers && keys.jobs);
    },
  ],
];
