/*
 * Checks that balances stay right when receipts, invoices and jobs are corrected, trashed,
 * restored or moved between customers. A scenario seeds a small store, changes it through the
 * ledger, job and trash calls, and then compares balances or paid amounts with sums worked out
 * from the seeded figures. A positive balance is debt, a negative one is credit. The store is
 * shared by the whole file, so a scenario has to open its own before it does anything else.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Job, Payment } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment, paymentsOfJob, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { seed } from "../store.ts";

const customers = ["c1", "c2"].map((id) => ({ id, name: id }) as Customer);
const job = (id: string, amount: number) =>
  ({ id, title: id, customerId: "c1", amount, scheduledAt: "2025-01-01T09:00", status: "todo" }) as Job;
const entry = (amount: number) => ({ amount, date: "2025-03-01", method: "cash", note: "" });
/**
 * The jobs come without ledger rows or payments, and accounts are settled for c1 alone because the
 * job helper gives every job to that customer. c2 owes nothing until a test moves something there.
 */
const open = (...jobs: Job[]) => {
  seed({ customers, jobs, ledgerVersion: "3" });
  Accounting.settleAccounts("c1");
};
const net = (id = "c1") => Accounting.repairCustomer({ id }).net;
/**
 * Takes the first stored payment, which is the right one only while the receipt under test heads
 * the list. Where credit adds a second payment, that one is picked by its differing id.
 */
const receipt = (): Payment => AppDB.list("payments")[0]!;
const find = (id: string) => AppDB.findById("jobs", id)!;

test("a receipt that gets its former amount back pays what is still there; the rest is credit", async (t) => {
  const deletions = {
    "among the charges": () => Accounting.removeJobOnly("j"),
    "in the usual way": () => AppTrash.softDeleteJob(find("j")),
  };
  for (const [way, remove] of Object.entries(deletions)) {
    await t.test(way, () => {
      open(job("j", 900), job("k", 300));
      // The 800 splits into 500 of the 900 for j and the whole 300 for k.
      const allocations = [shareOf("job", "j", 900, 500), shareOf("job", "k", 300, 300)];
      savePayment({ ...entry(800), customerId: "c1", allocations });
      storeJobPayment(find("j"), entry(400), receipt());
      remove();
      assert.ok(editPayment(receipt().id, entry(800)));
      // With j gone, k's 300 is all that is charged, so 500 of the 800 stands as credit and the
      // net is -500.
      assert.equal(net(), 300 - 800);
      assert.equal(receipt().amount, 800);
    });
  }
});

test("an invoice that comes back to a job of another customer is owed once", () => {
  open(job("j", 500));
  const invoice = { id: "i", number: 1, customerId: "c1", date: "2025-02-01", total: 200, jobId: "j" };
  const saved = Accounting.saveInvoice(invoice, "add")!;
  const entry = AppTrash.softDeleteInvoice(saved)!;
  // The job moves while its invoice is in the trash, so the restored 200 must join the 500 at c2
  // and leave nothing behind at c1.
  changeJob("j", (one) => void (one.customerId = "c2"));
  assert.ok(AppTrash.restore(entry.id));
  assert.deepEqual([net("c1"), net("c2")], [0, 700]);
  changeJob("j", (one) => void (one.customerId = "c1"));
  assert.deepEqual([net("c1"), net("c2")], [700, 0]);
});

test("what was forgiven on an invoice comes back with it, whoever its job belonged to meanwhile", () => {
  const back = [
    (id: string) => assert.ok(AppTrash.restore(id)),
    () => void changeJob("j", (one) => void (one.customerId = "c1")),
  ];
  // Runs both orders: the invoice restored while the job is still with c2, and the job returned
  // first. The copy matters because reverse works in place and would turn the first order round as
  // well.
  for (const steps of [back, [...back].reverse()]) {
    open(job("j", 500));
    const invoice = { id: "i", number: 1, customerId: "c1", date: "2025-02-01", total: 200, jobId: "j" };
    const saved = Accounting.saveInvoice(invoice, "add")!;
    Accounting.recordDiscount("c1", 150, "invoice", "i", "2025-02-02");
    const entry = AppTrash.softDeleteInvoice(saved)!;
    changeJob("j", (one) => void (one.customerId = "c2"));
    for (const step of steps) step(entry.id);
    const { discount } = Accounting.paidOnRef("c1", "invoice", "i");
    // 500 for the job plus 200 for the invoice, less the 150 forgiven, leaves 550.
    assert.deepEqual([discount, net("c1"), net("c2")], [150, 550, 0]);
  }
});

test("what became of an invoice while its job was in the trash, the job's amount follows", async (t) => {
  const linked = (fields: object, choice?: "add") =>
    Accounting.saveInvoice({ ...AppDB.findById("savedInvoices", "i")!, ...fields }, choice);
  // On its own j is 500, k is 100 and the invoice 200. Moved to k, the invoice makes that job 300;
  // unlinked, it is owed beside both jobs; handed to c2, it leaves c1 with 600.
  const changes: [string, () => unknown, { c1: number; c2: number }][] = [
    ["another total", () => linked({ total: 250 }), { c1: 750 + 100, c2: 0 }],
    ["another customer", () => linked({ customerId: "c2", customerIds: ["c2"] }), { c1: 500 + 100, c2: 200 }],
    ["another job", () => linked({ jobId: "k", linkedJobId: "k" }, "add"), { c1: 500 + 300, c2: 0 }],
    ["no job", () => Accounting.unlinkInvoiceFromJob("i"), { c1: 500 + 200 + 100, c2: 0 }],
  ];
  for (const [what, change, owed] of changes) {
    await t.test(what, () => {
      open(job("j", 500), job("k", 100));
      const invoice = { id: "i", number: 1, customerId: "c1", date: "2025-02-01", total: 200, jobId: "j" };
      Accounting.saveInvoice(invoice, "add");
      const entry = AppTrash.softDeleteJob(find("j"))!;
      change();
      assert.ok(AppTrash.restore(entry.id));
      assert.deepEqual({ c1: net("c1"), c2: net("c2") }, owed);
    });
  }
});

test("a deposit comes back to its job when a mistaken cancellation is undone", () => {
  // Nothing is charged for j, so the 400 paid on it is a deposit. During the cancellation 300 of
  // it covers k; reopening j must take that 300 back.
  open(job("j", 0), job("k", 300));
  storeJobPayment(find("j"), entry(400));
  changeJob("j", (one) => void (one.status = "cancelled"));
  assert.equal(find("k").paidAmount, 300, "as long as it is cancelled its money pays what is owed");
  changeJob("j", (one) => void (one.status = "todo"));
  assert.deepEqual([find("j").paidAmount, find("k").paidAmount], [400, 0]);
});

test("credit made out of a tip is lowered and put right, and never more than the tip", () => {
  open(job("j", 500));
  savePayment({
    ...entry(300),
    customerId: "c1",
    tipAmount: 200,
    allocations: [shareOf("job", "j", 500, 100)],
  });
  const [tip] = Accounting.bonusesForCustomer({ id: "c1" });
  Accounting.convertBonusToCredit(tip!.id);
  Accounting.settleAccounts("c1");
  const credit = () => paymentsOfJob("j", "c1").find(({ id }) => id !== receipt().id)!;
  // The order of the rows matters: 2000 exceeds the tip of 200, and the balance must stay at the
  // 320 left by the 80 before it. Trimming the amount to the tip would give 200 instead.
  const owed: [number, number][] = [
    [80, 500 - 100 - 80],
    [2000, 500 - 100 - 80],
    [200, 500 - 100 - 200],
  ];
  for (const [amount, left] of owed) {
    storeJobPayment(find("j"), entry(amount), credit());
    assert.equal(net(), left, `${amount}`);
  }
});

test("however often a receipt with a forgiven rest is corrected, its last state alone counts", () => {
  // The amounts lie on both sides of the job's 1000: 999 leaves a rest of 1, 1000 leaves none and
  // 1200 pays more than is owed.
  const sums = [300, 700, 999, 1000, 1200, 50];
  const ways = {
    "in the list": (amount: number) => assert.ok(editPayment(receipt().id, entry(amount))),
    "on the job": (amount: number) =>
      assert.notEqual(
        storeJobPayment(find("j"), entry(amount), paymentsOfJob("j", "c1")[0] ?? receipt()),
        null,
      ),
  };
  const state = () => [
    net(),
    find("j").paidAmount,
    find("j").settledDiscount,
    Accounting.discountsForCustomer({ id: "c1" })[0]?.amount,
  ];
  // Starts from a fresh store each time, with 600 paid on 1000 and the remaining 400 forgiven.
  // Returning the state lets two histories be compared without working out the figures for each.
  const played = (way: (amount: number) => void, corrections: number[]) => {
    open(job("j", 1000));
    savePayment({
      ...entry(600),
      customerId: "c1",
      allocations: [shareOf("job", "j", 1000, 600, "discount")],
    });
    for (const sum of corrections) way(sum);
    return state();
  };
  for (const [name, way] of Object.entries(ways)) {
    for (const first of sums) {
      for (const second of sums) {
        for (const last of [...sums, 600]) {
          if (last === second) continue;
          // The receipt begins at 600, so a history that ends there must equal one with no
          // correction; another end is compared with a single step to it.
          const direct = played(way, last === 600 ? [] : [last]);
          assert.deepEqual(
            played(way, [first, second, last]),
            direct,
            `${name}: ${first}, ${second}, ${last}`,
          );
        }
      }
    }
  }
});
