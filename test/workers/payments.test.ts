/*
 * Drives payments, bonuses and penalties of one worker through a seeded store and compares the
 * money lists with the ledger rows booked beside them. Each test seeds the store before it calls
 * anything, and the helpers read it anew on each call, so an assertion sees what the last
 * operation left. Editing and removing must keep the payment, its row and a bonus made from its
 * surplus in step.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { LedgerEntry, WorkerPayment } from "../../public/common/records.ts";
import {
  addBonusOrPenalty,
  editPayment,
  gatherOldPayments,
  loadMoney,
  payWorker,
  removeMoney,
} from "../../public/core/workers/payments.ts";
import { phone, seed, stored } from "../store.ts";

const ali = { id: "w", name: "علی" };
const entry = { amount: 1_500_000, note: "", date: "2025-06-10", receipt: null };
const booked = () =>
  (stored<LedgerEntry[] | null>("ledger") ?? [])
    .filter(({ voided }) => !voided)
    .map(({ type, amount, note }) => [type, amount, note]);
const payments = () => loadMoney("payments", "w");

test("a payment, changed and removed, leaves nothing in the ledger", () => {
  // a payment of older versions doesn't name its row
  const older = { id: "p_1", amount: 70, date: "2025-01-01" };
  // The payment has no field that points here, so the row's paymentId is what ties the two
  // together.
  const row = { id: "led_x", type: "wage", amount: 70, workerId: "w", refType: "worker", paymentId: "p_1" };
  seed({ workers: [ali], workerPayments_w: [older], ledger: [row], ledgerVersion: "3" });
  payWorker(ali, { ...entry, receipt: "data:image/jpeg;base64,AA" });
  assert.deepEqual(booked().at(-1), ["wage", 1_500_000, "پرداخت حقوق — علی"]);
  editPayment(ali, payments()[0]!.id, { amount: 900, note: "علیالحساب", date: "2025-06-11" });
  editPayment(ali, "p_1", { amount: 80, note: "", date: "2025-01-01" });
  // An empty note gives the row the standard text with the worker's name.
  assert.deepEqual(booked(), [
    ["wage", 900, "علیالحساب"],
    ["wage", 80, "پرداخت حقوق — علی"],
  ]);
  // The edit passed no receipt, and the stored one has to survive that.
  const [edited] = payments();
  assert.deepEqual([edited?.amount, edited?.receipt], [900, "data:image/jpeg;base64,AA"]);
  for (const { id } of payments()) removeMoney("payments", ali, id);
  assert.deepEqual([booked(), payments()], [[], []]);
});

test("what is paid beyond the debt may be a bonus", () => {
  seed({ workers: [ali] });
  payWorker(ali, { ...entry, note: "خرداد" }, 500_000);
  assert.deepEqual(
    loadMoney("bonuses", "w").map(({ amount, note }) => [amount, note]),
    [[500_000, "خرداد · مازاد پرداخت → تشویق"]],
  );
  assert.equal(payments()[0]?.amount, 1_500_000);
  assert.deepEqual(
    booked().map(([type]) => type),
    ["wage", "worker_bonus"],
  );

  // it was typed with a nought too many
  const bonuses = () => loadMoney("bonuses", "w").map(({ amount }) => amount);
  const [{ id } = { id: "" }] = payments();
  // A surplus of 500,000 in 1,500,000 means that 1,000,000 was owed. The bonus is worked out again
  // from that debt, so 1,200,000 leaves 200,000.
  editPayment(ali, id, { amount: 1_200_000, note: "", date: "2025-06-10" });
  assert.deepEqual(bonuses(), [200_000]);
  // 150,000 lies below the debt and leaves no surplus. The debt must still be known after that, or
  // the last amount couldn't bring back 500,000.
  for (const amount of [2_000_000, 150_000, 1_500_000]) {
    editPayment(ali, id, { amount, note: "", date: "2025-06-10" });
  }
  assert.deepEqual(bonuses(), [500_000], "put right again, the account is settled as before");
  removeMoney("payments", ali, id);
  assert.deepEqual([bonuses(), booked()], [[], []]);
});

test("a full store keeps neither a record nor its row", () => {
  seed({ workers: [ali], ledgerVersion: "3" });
  addBonusOrPenalty("penalties", ali, 100, "تأخیر");
  const before = [phone.getItem("ledger"), phone.getItem("workerPayments_w")];
  // Leaves room for 450 more, too little for the payment with its long note and its ledger row
  // together.
  phone.limit = phone.size() + 450;
  assert.equal(payWorker(ali, { ...entry, note: "ب".repeat(100) }), false);
  assert.deepEqual([phone.getItem("ledger"), phone.getItem("workerPayments_w")], before);
  assert.deepEqual(stored<WorkerPayment[]>("workerPenalties_w").length, 1);
});

test("payments that an older record holds itself are not hidden by a new one", () => {
  const payments = [{ id: "p_1", amount: 70, paidAt: "2025-01-01T08:00:00Z" }];
  seed({ workers: [{ ...ali, payments }], ledgerVersion: "3" });
  // Has to run before the new payment. It takes the old ones out of the worker's record, and the
  // list then shows both, with paidAt cut to its day.
  gatherOldPayments();
  payWorker(ali, entry);
  assert.deepEqual(
    loadMoney("payments", "w").map(({ amount, date }) => [amount, date]),
    [
      [1_500_000, "2025-06-10"],
      [70, "2025-01-01"],
    ],
  );
  assert.deepEqual(stored("workers"), [ali]);
});
