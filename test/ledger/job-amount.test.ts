import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Job } from "../../public/common/records.ts";
import { AppDB } from "../../public/core/db.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { Accounting, type LinkChoice } from "../../public/core/ledger/accounting.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { seed } from "../store.ts";

/** Jobs "j" and "k" of one customer, and what they and their invoices come to, step by step. */
const open = (j: number, k = 0) => {
  const job = (id: string, amount: number) =>
    ({ id, title: id, customerId: "c", amount, status: "todo" }) as Job;
  seed({
    customers: [{ id: "c", name: "رضا" } as Customer],
    jobs: [job("j", j), job("k", k)],
    ledgerVersion: "4",
  });
};
const bill = (id: string, total: number, choice?: LinkChoice, jobId = "j") =>
  Accounting.saveInvoice(
    { ...AppDB.findById("savedInvoices", id), id, customerId: "c", date: "2025-01-01", total, jobId },
    choice,
  );
const price = (amount: number, contractPrice = false) =>
  changeJob("j", (job) => void Object.assign(job, { amount, contractPrice }));
const throughTrash = (id: string) =>
  assert.ok(AppTrash.restore(AppTrash.softDeleteJob(AppDB.findById("jobs", id))!.id));

const cases: [what: string, steps: () => void, owed: number][] = [
  [
    "a price typed after an invoice of the same sum took its place",
    () => {
      open(500);
      bill("i", 500, "replace");
      price(700);
    },
    700,
  ],
  [
    "a final invoice as large as the job and its material together",
    () => {
      open(500);
      bill("i", 300, "add");
      bill("final", 800, "replace");
    },
    800,
  ],
  [
    "an invoice cut off, its total taken out by hand, and linked to another job",
    () => {
      open(500, 800);
      bill("i", 300, "add");
      Accounting.unlinkInvoiceFromJob("i");
      price(500);
      Accounting.linkInvoiceByChoice("i", "k", "add");
    },
    1600,
  ],
  [
    "an invoice saved again under a job that has no amount any more",
    () => {
      open(400);
      bill("i", 300, "replace");
      bill("more", 200, "add");
      price(0, true);
      bill("i", 300, "replace");
    },
    500,
  ],
  [
    "a price typed below its invoice, which is lowered too far and put right",
    () => {
      open(500);
      bill("i", 300, "add");
      price(100);
      bill("i", 150);
      assert.equal(Accounting.quickCustomerNet({ id: "c" }), 0);
      bill("i", 300);
    },
    100,
  ],
];

for (const [what, steps, owed] of cases) {
  test(`what a job comes to: ${what}`, () => {
    steps();
    const net = () => Accounting.repairCustomer({ id: "c" }).net;
    assert.equal(net(), owed);
    Accounting.fitJobAmounts();
    assert.equal(net(), owed, "after an exchange");
    for (const id of ["j", "k"]) throughTrash(id);
    assert.equal(net(), owed, "after the trash");
  });
}

test("a job whose invoices an earlier version noted keeps its amount, and goes on from it", () => {
  open(800);
  const link = { jobId: "j", linkedJobId: "j", jobAmountApplied: true, _lastAppliedTotal: 300 };
  const replaced = { ...link, jobAmountMode: "replace", _replacedAmount: 500, _jobAmount: 300 };
  AppDB.putAny("savedInvoices", [{ id: "i", customerId: "c", date: "2025-01-01", total: 300, ...replaced }]);
  AppDB.change("jobs", "j", { amount: 300, invoiced: { amount: 300, parts: { i: -200 } } } as Partial<Job>);
  Accounting.fitJobAmounts();
  throughTrash("j");
  assert.equal(AppDB.findById("jobs", "j")?.amount, 300);
  bill("i", 350);
  assert.equal(AppDB.findById("jobs", "j")?.amount, 350);
  bill("i", 350, "add");
  assert.equal(AppDB.findById("jobs", "j")?.amount, 850);
});
