/*
 * Runs deletions and restores of workers, customers, jobs, invoices, payments and catalogue
 * records on the in-memory phone, and checks records, ledger rows and balances on the way. The
 * usual course is `seed`, a soft delete that returns an entry, a look at the store, then `restore`
 * with the entry's id. Deleting a worker or customer voids the ledger rows instead of removing
 * them, and a restore revives them, so `active` tells which rows count. Several tests change the
 * store between the two steps, as another phone or a further edit would.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { CatalogFolder, Customer, Invoice, Job, LedgerEntry } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash, type TrashEntry } from "../../public/core/trash/trash.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const HOUR = 3_600_000;
const row = (id: string, more: object) => ({ id, type: "charge", amount: 100, date: "2025-01-01", ...more });
const active = () =>
  stored<LedgerEntry[]>("ledger")
    .filter((one) => !one.voided)
    .map((one) => one.id);
const ids = (key: string) => stored<{ id: string }[]>(key).map((one) => one.id);
const snapshot = () =>
  Array.from({ length: phone.length }, (_, i) => phone.key(i)!).map((key) => phone.getItem(key));

test("a deleted worker leaves nothing behind and comes back whole", () => {
  const worker = { id: "w1", name: "علی" };
  const own = {
    workerAttendance_w1: [1],
    workerPayments_w1: [2],
    workerBonuses_w1: [3],
    workerPenalties_w1: [4],
  };
  const ledger = [
    row("a", { type: "wage", workerId: "w1" }),
    row("b", { type: "wage", refType: "worker", refId: "w1" }),
    row("c", { type: "wage", workerId: "w2" }),
  ];
  seed({ workers: [worker, { id: "w2" }], ledger, ...own, workerFixedPay_w1: [5] });
  const entry = AppTrash.softDeleteWorker(worker)!;
  assert.equal(entry.label, "علی");
  assert.deepEqual(ids("workers"), ["w2"]);
  assert.deepEqual(active(), ["c"]);
  for (const key of [...Object.keys(own), "workerFixedPay_w1"]) assert.equal(phone.getItem(key), null);

  // Takes the freed id before the restore, so the worker has to come back under a new one. His own
  // keys and ledger rows have to move to it, including row `b`, which named him only through
  // `refId`.
  AppDB.setSync("workers", [{ id: "w1", name: "دیگری" }]);
  assert.equal(AppTrash.restore(entry.id), true);
  const id = ids("workers")[1]!;
  assert.match(id, /^w_\d+$/, "another worker has taken the id");
  assert.deepEqual(stored(`workerPenalties_${id}`), [4]);
  assert.deepEqual(
    stored<LedgerEntry[]>("ledger").map((one) => [one.workerId, !!one.voided, one.voidReason]),
    [
      [id, false, undefined],
      [id, false, undefined],
      ["w2", false, undefined],
    ],
  );
  assert.deepEqual(stored("appTrash"), []);
});

test("a customer's rows follow it out and back", () => {
  const reza = { id: "c1", name: "رضا", phone: "1" };
  // `old` was voided before the deletion, so the restore must not revive it along with `a`.
  const ledger = [
    row("a", { customerId: "c1" }),
    row("b", { customerId: "c2" }),
    row("old", { customerId: "c1", voided: true }),
  ];
  seed({ customers: [reza], ledger });
  const { id } = AppTrash.softDeleteCustomer(reza, 0)!;
  assert.deepEqual([stored("customers"), active()], [[], ["b"]]);
  assert.ok(AppTrash.restore(id));
  assert.deepEqual([stored("customers"), active()], [[reza], ["a", "b"]]);
});

test("of two customers with one id only the one meant is deleted, and the other keeps the account", () => {
  const [ali, sara] = ["علی", "سارا"].map((name) => ({ id: "c1", name, phone: "" }));
  seed({ customers: [ali, sara], ledger: [row("a", { customerId: "c1" })] });
  // Both records were seeded with the id `c1`, so the list's own second record is passed to say
  // which is meant. The row stays active because the remaining customer still answers to `c1`.
  AppTrash.softDeleteCustomer(AppDB.list("customers")[1]);
  assert.deepEqual([stored("customers"), active()], [[ali], ["a"]]);
});

test("money leaves the account with its document or payment, and comes back", () => {
  const customer = { id: "c1", name: "رضا", phone: "" };
  const document = { customerId: "c1", scheduledAt: "2025-01-01", date: "2025-01-01" };
  const job = { ...document, id: "j1", title: "سیم کشی", amount: 1000, status: "done" as const };
  const invoice = { ...document, id: "i1", number: 12, title: "لوستر", total: 300 };
  const start = () => {
    seed({ customers: [customer], jobs: [job], savedInvoices: [invoice], payments: [], ledger: [] });
    return balance();
  };
  const balance = () => Accounting.calcCustomerFinance(customer).balance;
  assert.equal(start(), 1300);
  const cases = [
    { remove: () => AppTrash.softDeleteJob(job), label: "سیم کشی", key: "jobs", left: 300 },
    {
      remove: () => AppTrash.softDeleteInvoice(invoice),
      label: "#12 لوستر",
      key: "savedInvoices",
      left: 1000,
    },
  ];
  for (const { remove, label, key, left } of cases) {
    start();
    const entry = remove()!;
    assert.equal(entry.label, label);
    assert.deepEqual([stored(key), balance()], [[], left]);
    assert.ok(AppTrash.restore(entry.id));
    assert.deepEqual([ids(key).length, balance()], [1, 1300]);
  }

  start();
  const payment = {
    id: "p1",
    customerId: "c1",
    amount: 400,
    tipAmount: 50,
    date: "2025-01-02",
    ledgerId: "led_p1",
  };
  AppDB.setSync("payments", [payment]);
  // Of the 400, 50 is a tip, so the ledger row carries 350; 300 of that pays the invoice in full
  // and 50 stays unassigned. That is why the deletion has to turn the invoice back to unpaid.
  const allocations = [{ type: "invoice" as const, refId: "i1", amount: 300 }];
  Accounting.recordPayment("c1", { ...payment, id: "led_p1", paymentId: "p1", amount: 350, allocations });
  const paid = () => stored<{ status: string }[]>("savedInvoices")[0]!.status;
  const before = [balance(), paid()];
  const entry = AppTrash.softDeletePayment(payment)!;
  assert.equal(entry.label, "واریزی 400");
  assert.deepEqual([stored("payments"), balance(), paid()], [[], 1300, "unpaid"]);
  assert.ok(AppTrash.restore(entry.id));
  assert.deepEqual([ids("payments"), balance(), paid()], [["p1"], ...before]);
});

test("what was forgiven with a job's payment still follows it, and credit stays free, after a restore", () => {
  const reza = { id: "c1", name: "رضا" };
  const day = { date: "2025-01-02", method: "cash", note: "" };
  const job = { id: "j", customerId: "c1", title: "j", amount: 1000, kind: "job", status: "todo" } as Job;
  const credit = { ...day, customerId: "c1", amount: 300, allocations: [] };
  const net = () => Accounting.quickCustomerNet(reza);
  const pay = () => {
    seed({ customers: [reza], jobs: [job], savedInvoices: [], payments: [], ledger: [] });
    // The share settles a job of 1000 with 200 paid and the remaining 800 forgiven as a discount.
    const share = shareOf("job", "j", 1000, 200, "discount");
    return savePayment({ ...day, customerId: "c1", amount: 200, allocations: [share] })!;
  };
  const { id } = pay();
  // Raising the payment to 2000 covers the whole job, and the job is then deleted and restored.
  // Back at 200, the balance is 1000 - 200 - 800 = 0 only if the forgiven 800 was not lost on the
  // way.
  editPayment(id, { ...day, amount: 2000 });
  assert.ok(AppTrash.restore(AppTrash.softDeleteJob(job)!.id));
  editPayment(id, { ...day, amount: 200 });
  assert.equal(net(), 0);

  const payment = pay();
  savePayment(credit);
  const entry = AppTrash.softDeletePayment(payment)!;
  // Cancelling and reopening the job while its payment is in the trash must not tie the free
  // credit of 300 to it. After the restore the job is settled by 200 paid and 800 forgiven, which
  // leaves -300, the customer's credit.
  for (const status of ["cancelled", "todo"] as const) changeJob("j", (one) => void (one.status = status));
  assert.ok(AppTrash.restore(entry.id));
  assert.equal(net(), -300);
});

test("a receipt and its row come back together, whatever became of them meanwhile", () => {
  const reza = { id: "c1", name: "رضا" };
  const day = { date: "2025-01-02", method: "cash", note: "" };
  const document = { customerId: "c1", date: "2025-01-01", scheduledAt: "2025-01-01" };
  const invoice = { ...document, id: "i", total: 100 } as Invoice;
  const net = () => Accounting.repairCustomer(reza).net;
  // Returns the id of the deleted invoice's entry; the payment stays in place. The share is 100 of
  // the 150 paid, so a tip of 50 uses up the rest, and a tip of 0 leaves 50 as credit.
  const pay = (tipAmount: number) => {
    seed({ customers: [reza], savedInvoices: [invoice], payments: [], ledger: [], ledgerVersion: 3 });
    const allocations = [shareOf("invoice", "i", 100, 100)];
    savePayment({ ...day, customerId: "c1", amount: 150, tipAmount, allocations });
    return AppTrash.softDeleteInvoice(invoice)!.id;
  };
  const deleted = pay(50);
  const receipt = AppTrash.softDeletePayment(AppDB.list("payments")[0])!.id;
  assert.ok(AppTrash.restore(deleted));
  assert.deepEqual([net(), stored("payments")], [100, []]);
  assert.ok(AppTrash.restore(receipt));
  assert.deepEqual([net(), AppDB.list("payments")[0]?.amount], [0, 150]);

  const paid = pay(0);
  // Only 50 becomes tip, not 150: the 100 assigned to the deleted invoice is left for it, so the
  // invoice is paid again when it returns.
  assert.equal(Accounting.convertCreditToTip("c1"), 50);
  assert.ok(AppTrash.restore(paid));
  assert.deepEqual([net(), AppDB.list("savedInvoices")[0]?.status], [0, "paid"]);

  // a receipt that is all tip now still takes more money
  const job = { ...document, id: "j", title: "j", amount: 50, status: "todo" } as Job;
  seed({ customers: [reza], jobs: [job], payments: [], ledger: [], ledgerVersion: 3 });
  const { id } = savePayment({
    ...day,
    customerId: "c1",
    amount: 50,
    allocations: [shareOf("job", "j", 50, 50)],
  })!;
  changeJob("j", (one) => void (one.status = "cancelled"));
  AppTrash.softDeleteJob(job);
  Accounting.convertCreditToTip("c1");
  editPayment(id, { ...day, amount: 100 });
  assert.equal(net(), -50);
});

test("what the trash has no room for goes for good, if the user wants that, or not at all", (t) => {
  const worker = { id: "w1", name: "علی" };
  const payment = { id: "p1", customerId: "c1", amount: 5, date: "" };
  const customer = { id: "c1", name: "رضا", phone: "" };
  const deletes = {
    worker: () => AppTrash.softDeleteWorker(worker),
    customer: () => AppTrash.softDeleteCustomer(customer),
    payment: () => AppTrash.softDeletePayment(payment),
    job: () => AppTrash.softDeleteJob({ id: "j1", title: "کار" }),
    wage: () => AppTrash.softDeleteWage({ folders: [{ id: "f", name: "برق" }] }),
  };
  for (const [name, remove] of Object.entries(deletes)) {
    seed({
      workers: [worker],
      customers: [customer],
      payments: [payment],
      jobs: [{ id: "j1", title: "کار" }],
      ledger: [row("a", { customerId: "c1", workerId: "w1", paymentId: "p1", refType: "job", refId: "j1" })],
      workerPayments_w1: [1],
    });
    const before = snapshot();
    // `snapshot` leaves out the keys, which take 51 characters here, so 109 of the 160 are free.
    // That is too little for the trash entry of any of these deletes.
    phone.limit = before.join("").length + 160;
    // The default `confirm` declines and records its question in `alerts`, so null and one alert
    // mean that the user was asked and said no.
    assert.equal(remove(), null, name);
    assert.deepEqual(snapshot().sort(), before.sort(), name);
    assert.equal(alerts.length, 1, name);

    // Now the answer is yes: the delete goes ahead and returns an entry, though no trash is
    // stored. The mock is undone at the end of the round because the next delete has to be
    // declined first.
    const asked = t.mock.method(globalThis, "confirm", () => true);
    assert.ok(remove(), name);
    assert.equal(stored("appTrash"), null, name);
    // the caller of "wage" takes its records out itself
    if (name !== "wage") assert.notDeepEqual(snapshot().sort(), before.sort(), name);
    asked.mock.restore();
  }
});

test("a restore that cannot be stored or read leaves the entry", (t) => {
  t.mock.method(console, "warn", () => {});
  seed({ customers: [{ id: "c1", name: "رضا" }] });
  const { id } = AppTrash.softDeleteCustomer({ id: "c1", name: "رضا", phone: "", notes: "x".repeat(300) })!;
  const entries = stored("appTrash");
  // One text is broken and the other parses but is no list. Writing the customer into either would
  // replace what is there, so the restore gives up, and both the entry and the text stay as they
  // were.
  for (const customers of ["[{broken", "{}"]) {
    seed({ appTrash: entries, customers });
    assert.equal(AppTrash.restore(id), false);
    assert.deepEqual([stored("appTrash"), phone.getItem("customers")], [entries, customers]);
  }
  seed();
  const generic = AppTrash.softDelete(undefined, 7, { title: "چیزی" })!;
  assert.deepEqual([generic.type, generic.refId, generic.label], ["generic", "7", "چیزی"]);
  assert.equal(AppTrash.restore(generic.id), false);
  assert.equal(AppTrash.restore("none"), false);
  assert.equal(AppTrash.list().length, 1);
});

test("catalogue records return to their folders, or to one of their own", () => {
  const item = (id: string) => ({ id, name: id });
  const catalogue: CatalogFolder[] = [{ id: "a", name: "برق", items: [] }];
  seed({ userCategories: catalogue });
  // The deleted folder `a` shares its id with a folder that is still in the catalogue, and two
  // items name a folder found nowhere.
  const entry = AppTrash.softDeleteWage({
    space: "mine",
    folders: [
      { id: "a", name: "همنام", items: [] },
      { id: "b", name: "آب", items: [item("1")] },
    ],
    items: ["a", "b", "gone", "gone"].map((folderId, index) => ({
      folderId,
      index,
      item: item(`i${index}`),
    })),
  })!;
  assert.equal(entry.type, "wage_batch");
  assert.equal(entry.label, "2 پوشه و 4 آیتم");
  assert.ok(AppTrash.restore(entry.id));
  const folders = stored<CatalogFolder[]>("userCategories");
  // `i0` goes to the folder that holds the id `a` in the catalogue, while the deleted folder `a`
  // returns empty under another id. `i1` joins folder `b` behind its item `1`, and each item of
  // `gone` gets a folder of its own, which makes five.
  assert.deepEqual(
    folders.map((folder) => [folder.name, folder.items!.map((one) => one.id).join()]),
    [
      ["برق", "i0"],
      ["همنام", ""],
      ["آب", "1,i1"],
      ["بازیابیشده", "i2"],
      ["بازیابیشده", "i3"],
    ],
  );
  assert.equal(new Set(folders.map((folder) => folder.id)).size, 5);
});

test("entries last a day, and at most 300 of them", () => {
  const now = Date.now();
  // With null hours, `&&` yields null, so the entry has no expiry at all; `list` has to leave it
  // out like an expired one.
  const entry = (id: number, hours: number | null) => ({
    id: `t${id}`,
    expiresAt: hours && now + hours * HOUR,
  });
  seed({ appTrash: [entry(0, 1), entry(1, -1), null, entry(2, null)] });
  assert.ok(AppTrash.get("t1"));
  assert.deepEqual(
    AppTrash.list().map((one) => one.id),
    ["t0"],
  );
  seed({ appTrash: Array.from({ length: 300 }, (_, i) => entry(i, 20)) });
  const added = AppTrash.softDelete("generic")!;
  assert.equal(added.expiresAt - added.deletedAt, AppTrash.TTL_MS);
  assert.deepEqual(
    [ids("appTrash").length, ids("appTrash")[0], ids("appTrash").at(-1)],
    [300, added.id, "t298"],
  );
  assert.equal(AppTrash.hoursLeft({ expiresAt: now - 60_000 } as TrashEntry), 0);
  AppTrash.hardRemove(added.id);
  assert.equal(ids("appTrash").length, 299);
});

test("a worker who comes back has in his lists all that the ledger holds, also what another phone had paid him", () => {
  const worker = { id: "w1", name: "علی" };
  const paid = (id: string, extra: object = {}) =>
    row(`led_${id}`, { type: "wage", workerId: "w1", paymentId: id, ...extra });
  const own = { id: "p1", amount: 10, date: "2025-06-01", ledgerId: "led_p1", receipt: "data:," };
  const removed = { id: "p0", amount: 3, date: "2025-06-01", ledgerId: "led_p0" };
  const ledger = [paid("p1", { amount: 10 }), paid("p0", { amount: 3 })];
  seed({ workers: [worker], ledger, workerPayments_w1: [own, removed] });
  const entry = AppTrash.softDeleteWorker(worker)!;
  // the other phone has deleted him too: with a payment and a bonus that this one has never seen, and without another
  const away = { voided: true, voidReason: "worker_deleted" };
  // Stands for a ledger that arrived after the deletion. Rows voided with the reason
  // `worker_deleted` fell with the worker and return with him. The rows of `p0` and `taken back`
  // are voided without it, so they stay out, even though `p0` was in this phone's list when the
  // worker was deleted.
  AppDB.setSync("ledger", [
    ...AppDB.list("ledger").filter(({ id }) => id !== "led_p0"),
    paid("p0", { amount: 3, voided: true }),
    paid("p2", { amount: 20, ...away }),
    paid("b1", { amount: 5, type: "worker_bonus", ...away }),
    paid("taken back", { amount: 7, voided: true }),
  ] as LedgerEntry[]);
  assert.ok(AppTrash.restore(entry.id));
  const amounts = (kind: "Payments" | "Bonuses") =>
    AppDB.list(`worker${kind}_w1`).map(({ id, amount }) => [id, amount]);
  assert.deepEqual(
    [amounts("Payments"), amounts("Bonuses")],
    [
      [
        ["p2", 20],
        ["p1", 10],
      ],
      [["b1", 5]],
    ],
  );
  // The ledger row has no receipt, so this shows that `p1` came back from the trash entry and was
  // not rebuilt from its row.
  assert.equal(AppDB.list("workerPayments_w1")[1]!.receipt, "data:,");
});

test("what is left of vanished workers goes, but only while the workers can be read", () => {
  // The first two rows belong to the missing worker `w9`, one with blanks around the id and one
  // through `refId`. The last has `w9` as the id of a job, which must not be mistaken for a
  // worker.
  const records = {
    ledger: [
      row("gone", { type: "wage", workerId: " w9 " }),
      row("by ref", { type: "wage", refId: "w9" }),
      row("here", { type: "wage", workerId: "w1" }),
      row("customer", { refType: "job", refId: "w9" }),
    ],
    workerPayments_w9: [1],
    workerFixedPay_w9: [1],
    workerPayments_w1: [1],
  };
  const aside = { pelmaro_damaged_workers: "[{broken", workers: [{ id: "w1" }] };
  // Without a readable list every worker would seem to have vanished. That covers a missing key,
  // broken text, an object in place of a list, and a readable list beside a damaged text kept
  // aside, which may have named more workers; in each case nothing is touched.
  for (const workers of [{}, { workers: "[{broken" }, { workers: "{}" }, aside]) {
    seed({ ...records, ...workers });
    assert.deepEqual(AppTrash.cleanOrphanWorkerData(), { removedKeys: 0, voided: 0, livingCount: 0 });
    assert.equal(active().length, 4);
    assert.ok(phone.getItem("workerPayments_w9"));
  }
  // The record without an id counts as living, hence 2. The two keys of `w9` are removed and its
  // two rows voided.
  seed({ ...records, workers: [{ id: "w1" }, {}] });
  assert.deepEqual(AppTrash.cleanOrphanWorkerData(), { removedKeys: 2, voided: 2, livingCount: 2 });
  assert.deepEqual(active(), ["here", "customer"]);
  assert.ok(phone.getItem("workerPayments_w1"));
});

test("what another phone has kept and given back is not restored a second time", () => {
  const reza = { id: "c1", name: "رضا", phone: "" };
  const job = { id: "j", title: "سیمکشی", customerId: "c1", amount: 1000, createdAt: "2025-06-01T08:00:00Z" };
  const payment = { id: "p", customerId: "c1", amount: 400, date: "2025-06-02", jobId: "j" };
  const store = { customers: [reza], jobs: [job], payments: [payment] };
  for (const remove of [
    () => AppTrash.softDeleteCustomer(reza as Customer),
    () => AppTrash.softDeleteJob(AppDB.list("jobs")[0]),
    () => AppTrash.softDeletePayment(AppDB.list("payments")[0]),
  ]) {
    seed(store);
    Accounting.migrateIfNeeded();
    const keys = ["customers", "jobs", "payments", "ledger"] as const;
    const before = keys.map((key) => stored<never[]>(key));
    const owed = Accounting.quickCustomerNet(reza);
    assert.equal(owed, 600);
    const entry = remove()!;
    // Puts the four keys back as they were before the deletion, as a sync from another phone
    // would, while the trash entry is still there. The restore then has to succeed without adding
    // a record or a row twice: 1000 - 400 stays 600, and the entry goes.
    keys.forEach((key, i) => void AppDB.setSync(key, before[i]!));
    assert.equal(AppTrash.restore(entry.id), true);
    assert.equal(Accounting.quickCustomerNet(reza), owed);
    assert.deepEqual([ids("customers"), ids("jobs"), ids("payments")], [["c1"], ["j"], ["p"]]);
    assert.deepEqual(stored("appTrash"), []);
  }
});
