/*
 * Plays random sequences of ledger operations, each fixed by its seed, and checks the books after
 * every step. play seeds four customers, runs a fixed opening and then random operations, and
 * compares the money in hand before and after those that must not change it. check compares the
 * store with the cached lists, repairs each account and recomputes balances from the raw rows. At
 * the end of a run the accounts are settled, and checkDamage breaks the ledger on purpose; it has
 * to come last because it does not put the old rows back.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { forgiveRemainder, linkInvoice, storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import {
  editPayment,
  invoicePaidDisc,
  payerOf,
  paymentsOfJob,
  removePayment,
  savePayment,
} from "../../public/core/ledger/receipts.ts";
import { oldestFirst, tickedShares } from "../../public/core/ledger/share-form.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { generator, playSeeds } from "../random.ts";
import { phone, seed, stored } from "../store.ts";

const STEPS = 40;

/**
 * Two customers share a name, so a document that carries only that name cannot be assigned by it
 * without doubt. New invoices below do get such names, sometimes with an empty customer id.
 */
const CUSTOMERS = [
  { id: "c1", name: "رضا" },
  { id: "c2", name: "رضا" },
  { id: "c3", name: "مریم" },
  { id: "c4", name: "سارا" },
] as Customer[];

test("whatever is done, every account adds up", () => playSeeds("LEDGER", 30, play));

function play(number: number, log: string[]): void {
  seed({ customers: CUSTOMERS, ledgerVersion: "3" });
  // The random choices in play are drawn from this one generator, so adding, removing or
  // reordering a draw can change what a known seed plays.
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  // An empty list gives undefined, since below(0) is 0. The operations have to bear that, which is
  // why they pass optional ids or return early.
  const pick = <T>(list: readonly T[]): T | undefined => list[below(list.length)];
  const money = () => (below(9) + 1) * 100;
  const day = () => `2025-0${below(9) + 1}-10`;
  const received = (amount: number) => ({ amount, date: day(), method: "cash", note: "" });
  // Besides real customers a document may belong to "anon" or to nobody, so charges without an
  // account occur too.
  const owner = () => pick([...customers().map(({ id }) => id), "anon", ""])!;
  // One counter serves jobs and invoices and never goes back, so a new record cannot take the id
  // of one waiting in the trash.
  let made = 0;

  const jobs = () => AppDB.list("jobs");
  const invoices = () => AppDB.list("savedInvoices");
  const rows = (type: LedgerEntry["type"]) =>
    AppDB.list("ledger").filter((row) => row.type === type && !row.voided);
  const saveJob = (job: Job) => {
    AppDB.setSync("jobs", [...jobs(), job]);
    Accounting.recordChargeForJob(job);
  };

  const operations: Record<string, () => unknown> = {
    newJob: () => {
      const kind = below(8) ? "job" : "appointment";
      const id = `j${++made}`;
      // One time in five the job has no amount: below(5) gives 0, and the && passes that 0 on.
      const amount = below(5) && money();
      saveJob({ id, title: id, customerId: owner(), amount, scheduledAt: day(), kind, status: "todo" });
    },
    editJob: () => {
      const status = below(4) ? "done" : "cancelled";
      const price = below(4) ? { amount: money() } : { amount: 0, contractPrice: true };
      changeJob(pick(jobs())?.id, (job) => void Object.assign(job, { status, ...price }));
    },
    moveJob: () =>
      changeJob(pick(jobs())?.id, (job) => void Object.assign(job, { customerId: owner(), guestName: "" })),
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
      const [job, invoice] = [pick(jobs()), pick(invoices())];
      if (job && invoice) linkInvoice(job, invoice.id, pick(["add", "replace", "keep"] as const)!);
    },
    unlink: () => Accounting.unlinkInvoiceFromJob(pick(invoices())?.id),
    remove: () =>
      below(2) ? AppTrash.softDeleteJob(pick(jobs())) : AppTrash.softDeleteInvoice(pick(invoices())),
    // Only "c4" is ever deleted, so there is always a customer left for the operations that pick
    // one without checking.
    removeCustomer: () => AppTrash.softDeleteCustomer(customers().find(({ id }) => id === "c4")),
    removePayment: () => AppTrash.softDeletePayment(pick(payments())),
    restore: () => AppTrash.restore(pick(AppTrash.list())?.id ?? ""),
    pay: () => {
      const customerId = pick(customers())!.id;
      // The extra 7 gives sums that do not fit the round charges, so that some money can be left
      // over.
      const amount = money() + below(2) * 7;
      const lines = oldestFirst(Accounting.buildAllocState({ id: customerId }), amount);
      // One in three of the partly paid lines is closed with a discount instead of staying open.
      for (const line of lines) if (line.settlement === "partial" && !below(3)) line.settlement = "discount";
      const allocations = tickedShares(lines);
      // Half the time what the shares leave over becomes a tip, otherwise the tip is 0. With 507
      // received and 300 shared out, that is a tip of 207 or none.
      const tipAmount = below(2) && amount - allocations.reduce((sum, share) => sum + share.amount, 0);
      savePayment({ ...received(amount), customerId, tipAmount, allocations });
    },
    payInvoice: () => {
      const invoice = pick(invoices());
      const remain = invoice ? invoicePaidDisc(invoice).remain : 0;
      if (!invoice || !remain) return;
      const share = shareOf("invoice", invoice.id, remain, money(), pick(["partial", "discount"] as const));
      const customerId = payerOf(invoice, below(2) ? pick(customers())!.id : "");
      // The receipt is made out for the share's own amount, not for the sum drawn, so nothing is
      // left over here.
      savePayment({ ...received(share.amount), customerId, allocations: [share] });
    },
    payJob: () => {
      const job = pick(jobs());
      if (job?.kind === "job") storeJobPayment(job, received(money()));
    },
    editJobPayment: () => {
      const job = pick(jobs());
      const payment = job && pick(paymentsOfJob(job.id, job.customerId));
      if (payment) storeJobPayment(job, received(money()), payment);
    },
    editPayment: () => editPayment(pick(payments())?.id ?? "", received(money() + below(2) * 33)),
    dropPayment: () => {
      const payment = pick(payments());
      if (payment) removePayment(payment);
    },
    forgive: () => {
      const job = pick(jobs());
      if (job?.kind === "job") forgiveRemainder(job);
    },
    forgiveAll: () => below(3) || Accounting.discountBalance(pick(customers())!, day()),
    tip: () => Accounting.recordBonus(pick(customers())!.id, money()),
    tipToCredit: () => Accounting.convertBonusToCredit(pick(rows("bonus"))?.id ?? ""),
    creditToTip: () => Accounting.convertCreditToTip(pick(customers())!.id, below(2) && money()),
    applyCredit: () => Accounting.applyCustomerCredit(pick(customers())!.id),
    discountToDebt: () => Accounting.convertDiscountToDebt(pick(rows("discount"))?.id ?? ""),
    voidDiscount: () => Accounting.voidDiscount(pick(rows("discount"))?.id ?? ""),
  };

  // what was handed over changes only where money comes in, goes back or loses its document; a job's customer may come
  // out of the trash to have it forgiven
  const moves = /^(pay|tip$|forgive$|remove|restore|drop|edit(Job)?Payment)/;
  // that of a customer in the trash waits there, until its job goes over to somebody else
  const isMoney = ({ type, voided, voidReason }: LedgerEntry) =>
    (type === "payment" || type === "bonus") && (!voided || voidReason === "customer_deleted");
  // Receipts without a customer are counted from the payments themselves; for the others the
  // ledger rows are counted, tips included.
  const inHand = () =>
    [...AppDB.list("ledger").filter(isMoney), ...payments().filter(({ customerId }) => !customerId)].reduce(
      (sum, { amount }) => sum + Number(amount),
      0,
    );
  // The first seven steps are fixed, so that the 33 random ones have jobs, invoices and a payment
  // to work on.
  const opening = ["newJob", "newJob", "newInvoice", "newInvoice", "pay", "newJob", "newInvoice"];
  for (let step = 0; step < STEPS; step++) {
    const name = opening[step] ?? pick(Object.keys(operations))!;
    // Logged before it runs, so that the step that fails is the last name in the log.
    log.push(name);
    const before = inHand();
    operations[name]!();
    check();
    if (!moves.test(name)) assert.equal(inHand(), before, `${name} loses and makes no money`);
  }

  Accounting.settleAccounts(...customers().map(({ id }) => id));
  check();
  for (const line of customers().flatMap((customer) => Accounting.getChargeLines(customer))) {
    // Money is stuck only where something was paid and the charge is more than covered. Total 500,
    // paid 400 and discount 200 gives 100, which fails; a discount too large with nothing paid
    // gives 0.
    const stuck = Math.min(line.paid, line.paid + line.discount - line.total);
    assert.ok(stuck <= 0, `${line.key} holds no money that the customer could spend`);
  }
  checkDamage();
}

/** The books add up after their stamp, and then the whole ledger, have become unreadable. */
function checkDamage(): void {
  const nets = () => customers().map((customer) => Accounting.repairCustomer(customer).net);
  const before = nets();
  AppDB.remove("ledgerVersion");
  // Drops what is held in memory, so that the next read finds the store without the stamp.
  AppDB.invalidate();
  assert.deepEqual(nets(), before, "a ledger without its stamp counts nothing twice");

  phone.setItem("ledger", "[{damaged");
  AppDB.invalidate();
  // Repairs the accounts first, since check also expects the balances to be right before its own
  // repair. The result is not compared with the earlier one; after this loss the books only have
  // to agree with themselves.
  nets();
  check();
}

const customers = () => AppDB.list("customers");
const payments = () => AppDB.list("payments");

function check(): void {
  for (const key of ["ledger", "payments", "jobs", "savedInvoices"] as const) {
    // The round trip through JSON drops fields that are undefined, as storing does. A key never
    // written counts as an empty list.
    assert.deepEqual(
      stored(key) ?? [],
      JSON.parse(JSON.stringify(AppDB.list(key))),
      `${key} is stored as it is`,
    );
  }
  // Taken before the repair on the next line, because it has to show that the quick balance was
  // right without one.
  const before = customers().map(Accounting.quickCustomerNet);
  const full = customers().map((customer) => Accounting.repairCustomer(customer));
  // The first repair may still write. Everything after this count must find the accounts in order
  // and write nothing.
  const writes = phone.writes;
  for (const customer of customers()) {
    Accounting.repairCustomer(customer);
    Accounting.rebuildCustomerFinance(customer.id);
  }
  assert.equal(phone.writes, writes, "a second sync changes nothing");

  // From here the rows come from the store itself, so that an error in the cached lists cannot
  // hide one in what was saved.
  AppDB.invalidate();
  const ledger = (stored<LedgerEntry[]>("ledger") ?? []).filter((row) => !row.voided);
  const charges = ledger.filter((row) => row.type === "charge").map((row) => `${row.refType} ${row.refId}`);
  assert.equal(new Set(charges).size, charges.length, "no charge stands twice");

  customers().forEach((customer, i) => {
    const sum = (type: LedgerEntry["type"]) =>
      ledger
        .filter((row) => row.customerId === customer.id && row.type === type)
        .reduce((total, row) => total + row.amount, 0);
    // Tips do not count towards the balance: charges of 900, payments of 500 and discounts of 100
    // leave 300, whatever was given as a tip.
    const net = sum("charge") - sum("payment") - sum("discount");
    assert.equal(full[i]!.net, net, `${customer.id}: the balance is what the rows add up to`);
    assert.equal(Accounting.quickCustomerNet(customer), net);
    assert.equal(before[i], net, `${customer.id}: the lists were right before anybody repaired`);
    assert.equal(sum("charge"), Accounting.expectedChargeFromDocuments(customer));
  });

  for (const row of ledger.filter((entry) => entry.type === "payment")) {
    const shared = (row.allocations ?? []).reduce((total, share) => total + share.amount, 0);
    assert.ok(row.amount >= 0 && shared <= row.amount, `${row.id} gives away no more than was paid`);
    const payment = (stored<Payment[]>("payments") ?? []).find((record) => record.id === row.paymentId);
    // A payment row may have no receipt to compare with; the limit on its shares has been checked
    // by then.
    if (!row.paymentId || !payment) continue;
    // The receipt holds the whole sum handed over and the row only what goes to the account: 507
    // with a tip of 207 needs a row of 300.
    assert.equal(
      payment.amount,
      row.amount + Number(payment.tipAmount ?? 0),
      `${row.id} and its receipt agree`,
    );
  }
}
