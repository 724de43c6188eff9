/*
 * Times steps of the ledger on a full store and prints the median of each. The store is seeded
 * once, so every measure works on what the ones before it left behind, recorded payments included.
 */
import { Accounting } from "../public/core/ledger/accounting.ts";
import { buildReport } from "../public/core/report/report.ts";
import { AppDB } from "../public/core/store/db.ts";
import { fullCrew, fullStore } from "../test/full-store.ts";
import { phone, seed } from "../test/store.ts";

const RUNS = 15;

/** What the ledger's steps take on the full store, beside the bare writing of the keys that they change. */
export function benchLedger(): void {
  const store = { ...fullStore(), ...fullCrew() };
  const { customers } = store;
  seed(store);
  phone.limit = Number.POSITIVE_INFINITY;
  const write = (...keys: ("ledger" | "savedInvoices" | "jobs")[]) => {
    for (const key of keys) AppDB.putAny(key, AppDB.list(key), { refused: "" });
  };
  // The number of the run picks the customer, so each run pays for another one. A customer without
  // such a job gives undefined, and the payment then names no job.
  const openJob = (run: number) =>
    AppDB.list("jobs").find((job) => job.customerId === customers[run]!.id && job.status !== "cancelled");

  const measures: [string, (run: number) => unknown][] = [
    ["writing ledger, invoices and jobs", () => write("ledger", "savedInvoices", "jobs")],
    [
      "recording a payment on a job",
      (run) => Accounting.recordPayment(customers[run]!.id, { amount: 1000, jobId: openJob(run)?.id }),
    ],
    ["a customer's full finance", (run) => Accounting.calcCustomerFinance(customers[run]!)],
    [
      "everybody's balance after a change",
      () => {
        // The ledger is dropped and read again before the clock starts, so the time returned
        // covers the balances alone.
        AppDB.invalidate("ledger");
        AppDB.list("ledger");
        const start = performance.now();
        for (const customer of customers) Accounting.quickCustomerNet(customer);
        return performance.now() - start;
      },
    ],
    ["the report over everything", () => buildReport("2020-01-01", "2099-12-31")],
  ];
  console.log(`\n${"ledger".padEnd(40)}${"ms".padStart(8)}`);
  for (const [name, step] of measures) {
    const times = Array.from({ length: RUNS }, (_, run) => {
      const start = performance.now();
      const own = step(run);
      // A returned number is taken as the step's own time, so a step must not return a number that
      // means anything else.
      return typeof own === "number" ? own : performance.now() - start;
    });
    // Of 15 sorted times this is index 7, the middle one.
    const median = times.sort((a, b) => a - b)[RUNS >> 1]!;
    console.log(`${name.padEnd(40)}${median.toFixed(1).padStart(8)}`);
  }
}
