import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Invoice, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { Accounting } from "../../public/core/accounting.ts";
import { AppDB } from "../../public/core/db.ts";
import { AppTrash } from "../../public/core/trash.ts";
import { phone, seed, stored } from "../store.ts";

/** Runs more seeds, or one: LEDGER_SEEDS=2000, LEDGER_SEED=17. */
const SEEDS = Number(process.env.LEDGER_SEEDS ?? 30);
const ONLY = process.env.LEDGER_SEED;
const STEPS = 40;

const CUSTOMERS = [
  { id: "c1", name: "رضا" },
  { id: "c2", name: "رضا" },
  { id: "c3", name: "مریم" },
  { id: "c4", name: "سارا" },
] as Customer[];

test("whatever is done, every account adds up", () => {
  const seeds = ONLY ? [Number(ONLY)] : Array.from({ length: SEEDS }, (_, i) => i + 1);
  for (const number of seeds) {
    const log: string[] = [];
    try {
      play(number, log);
    } catch (error) {
      console.error(`seed ${number}\n${log.join("\n")}`);
      throw error;
    }
  }
});

function play(number: number, log: string[]): void {
  seed({ customers: CUSTOMERS, ledgerVersion: "3" });
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  const pick = <T>(list: readonly T[]): T | undefined => list[below(list.length)];
  const money = () => (below(9) + 1) * 100;
  const day = () => `2025-0${below(9) + 1}-10`;
  const owner = () => pick([...customers().map(({ id }) => id), "anon", ""])!;
  let made = 0;

  const jobs = () => AppDB.list<Job>("jobs");
  const invoices = () => AppDB.list<Invoice>("savedInvoices");
  const payments = () => AppDB.list<Payment>("payments");
  const rows = (type: LedgerEntry["type"]) =>
    AppDB.list<LedgerEntry>("ledger").filter((row) => row.type === type && !row.voided);
  const saveJob = (job: Job) => {
    AppDB.setSync("jobs", [...jobs().filter((other) => other.id !== job.id), job]);
    Accounting.recordChargeForJob(job);
  };

  const operations: Record<string, () => unknown> = {
    newJob: () => {
      const kind = below(8) ? "job" : "appointment";
      const id = `j${++made}`;
      const amount = below(5) && money();
      saveJob({ id, title: id, customerId: owner(), amount, scheduledAt: day(), kind, status: "todo" });
    },
    editJob: () => {
      const job = pick(jobs());
      if (job) saveJob({ ...job, amount: money(), status: below(4) ? "done" : "cancelled" });
    },
    moveJob: () => {
      const job = pick(jobs());
      if (job) saveJob({ ...job, customerId: owner() });
    },
    jobAmount: () => Accounting.setJobAmount(pick(jobs())?.id, money()),
    newInvoice: () => {
      const customerId = owner();
      const job = below(3) ? pick(jobs()) : undefined;
      const id = `i${++made}`;
      const customerName = pick(["رضا", "مریم", ""]);
      Accounting.saveInvoice(
        { id, number: made, customerId, customerName, date: day(), total: money(), jobId: job?.id },
        pick(["add", "replace", "keep", undefined] as const),
      );
    },
    editInvoice: () => {
      const invoice = pick(invoices());
      const choice = pick(["add", "replace", "keep", undefined] as const);
      if (invoice) Accounting.saveInvoice({ ...invoice, total: below(9) && money() }, choice);
    },
    link: () => Accounting.linkInvoiceToJob(pick(invoices())?.id, pick(jobs())?.id),
    linkByChoice: () => {
      const job = pick(jobs());
      const choice = pick(["add", "replace", "keep"] as const)!;
      if (job) Accounting.linkInvoiceByChoice(pick(invoices())?.id, job.id, choice);
    },
    unlink: () => Accounting.unlinkInvoiceFromJob(pick(invoices())?.id),
    remove: () =>
      below(2) ? AppTrash.softDeleteJob(pick(jobs())) : AppTrash.softDeleteInvoice(pick(invoices())),
    removeCustomer: () => AppTrash.softDeleteCustomer(customers().find(({ id }) => id === "c4")),
    removePayment: () => AppTrash.softDeletePayment(pick(payments())),
    restore: () => AppTrash.restore(pick(AppTrash.list())?.id ?? ""),
    pay: () => {
      const customer = pick(customers())!;
      const amount = money();
      const state = Accounting.buildAllocState(customer);
      for (const i of state.keys()) if (below(2)) Accounting.toggleCheck(state, i, true, amount);
      const allocations = state
        .filter((entry) => entry.checked)
        .map(({ type, refId, alloc, remain, settlement }) => ({
          type,
          refId,
          amount: alloc,
          remainBefore: remain,
          settlement: settlement === "partial" && below(3) === 0 ? ("discount" as const) : settlement,
        }));
      const id = `p${++made}`;
      const tipAmount = below(4) ? 0 : 50;
      const payment = { id, customerId: customer.id, date: day(), allocations, ledgerId: `led_${id}` };
      AppDB.setSync("payments", [...payments(), { ...payment, amount: amount + tipAmount, tipAmount }]);
      Accounting.recordPayment(customer.id, {
        ...payment,
        id: `led_${id}`,
        paymentId: id,
        amount,
        tipAmount,
      });
    },
    payJob: () => {
      const job = pick(jobs());
      if (job) Accounting.recordPayment(job.customerId, { amount: money(), jobId: job.id });
    },
    editPayment: () => {
      const row = pick(rows("payment").filter((payment) => !payment.paymentId));
      const allocations = row?.allocations?.map((share) => ({ ...share, amount: share.amount * 2 }));
      if (row) Accounting.editPaymentEntry(row.id, { amount: row.amount * 2, allocations });
    },
    voidPayment: () => {
      const payment = pick(payments());
      if (!payment) return;
      AppDB.setSync(
        "payments",
        payments().filter((other) => other !== payment),
      );
      Accounting.voidPaymentEntry(payment.ledgerId, payment.id);
      if (below(2)) return;
      AppDB.setSync("payments", [...payments(), payment]);
      Accounting.restorePaymentToLedger(payment);
    },
    tip: () => Accounting.recordBonus(pick(customers())!.id, money()),
    tipToCredit: () => Accounting.convertBonusToCredit(pick(rows("bonus"))?.id ?? ""),
    creditToTip: () => Accounting.convertCreditToTip(pick(customers())!.id, below(2) && money()),
    applyCredit: () => Accounting.applyCustomerCredit(pick(customers())!.id),
    discountToDebt: () => Accounting.convertDiscountToDebt(pick(rows("discount"))?.id ?? ""),
    voidDiscount: () => Accounting.voidDiscount(pick(rows("discount"))?.id ?? ""),
  };

  // what a customer handed over changes only where money comes in, goes back or loses its document
  const moves = [
    "pay",
    "payJob",
    "editPayment",
    "voidPayment",
    "tip",
    "remove",
    "removePayment",
    "removeCustomer",
    "restore",
  ];
  const received = () => [...rows("payment"), ...rows("bonus")].reduce((sum, row) => sum + row.amount, 0);
  const opening = ["newJob", "newJob", "newInvoice", "newInvoice", "pay", "newJob", "newInvoice"];
  for (let step = 0; step < STEPS; step++) {
    const name = opening[step] ?? pick(Object.keys(operations))!;
    log.push(name);
    const before = received();
    operations[name]!();
    check();
    if (!moves.includes(name)) assert.equal(received(), before, `${name} loses and makes no money`);
  }

  Accounting.settleAccounts(...customers().map(({ id }) => id));
  check();
  for (const line of customers().flatMap((customer) => Accounting.getChargeLines(customer))) {
    const stuck = Math.min(line.paid, line.paid + line.discount - line.total);
    assert.ok(stuck <= 0, `${line.key} holds no money that the customer could spend`);
  }
}

const customers = () => AppDB.list<Customer>("customers");

function check(): void {
  const before = customers().map(Accounting.quickCustomerNet);
  const full = customers().map((customer) => Accounting.repairCustomer(customer));
  const writes = phone.writes;
  for (const customer of customers()) {
    Accounting.repairCustomer(customer);
    Accounting.rebuildCustomerFinance(customer.id);
  }
  assert.equal(phone.writes, writes, "a second sync changes nothing");

  AppDB.invalidate();
  const ledger = (stored<LedgerEntry[]>("ledger") ?? []).filter((row) => !row.voided);
  const charges = ledger.filter((row) => row.type === "charge").map((row) => `${row.refType} ${row.refId}`);
  assert.equal(new Set(charges).size, charges.length, "no charge stands twice");

  customers().forEach((customer, i) => {
    const sum = (type: LedgerEntry["type"]) =>
      ledger
        .filter((row) => row.customerId === customer.id && row.type === type)
        .reduce((total, row) => total + row.amount, 0);
    const net = sum("charge") - sum("payment") - sum("discount");
    assert.equal(full[i]!.net, net, `${customer.id}: the balance is what the rows add up to`);
    assert.equal(Accounting.quickCustomerNet(customer), net);
    assert.equal(before[i], net, `${customer.id}: the lists were right before anybody repaired`);
    assert.equal(sum("charge"), Accounting.expectedChargeFromDocuments(customer));
  });

  for (const row of ledger.filter((entry) => entry.type === "payment")) {
    const shared = (row.allocations ?? []).reduce((total, share) => total + share.amount, 0);
    assert.ok(row.amount > 0 && shared <= row.amount, `${row.id} gives away no more than was paid`);
    const payment = (stored<Payment[]>("payments") ?? []).find((record) => record.id === row.paymentId);
    if (!row.paymentId || !payment) continue;
    assert.equal(payment.amount, row.amount + Number(payment.tipAmount), `${row.id} and its receipt agree`);
  }
}

function generator(state: number): () => number {
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}
