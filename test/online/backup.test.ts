/*
 * Plays several phones of one user, and several users of one phone, on a single store, and checks
 * that records, accounts and deletions agree in the end. `take` parks the texts of the phone in
 * use and lays out those of another; `signIn` writes the session from which `server` reads, at
 * each call, whose slot is meant. Between such changes records are altered through AppDB,
 * Accounting and AppTrash and exchanged with `pullBackup` and `pushBackup`. The server runs for
 * the whole file, so each test takes a new user, while the longer series use a slot in memory. The
 * later half adds files of a full backup, which are restored or only asked for what is missing.
 */
import assert from "node:assert/strict";
import { after, before, beforeEach, test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import type { Customer, Job, Worker } from "../../public/common/records.ts";
import { hasUnsent, pullBackup, pushBackup } from "../../public/core/exchange/slot/backup.ts";
import { hasOthersUnsent } from "../../public/core/exchange/slot/claim.ts";
import { enterWorkshop } from "../../public/core/exchange/workshop/team-exchange.ts";
import { editableSettings, saveSettings } from "../../public/core/invoices/edit-settings.ts";
import { changeSettings, loadSettings } from "../../public/core/invoices/settings.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment as editReceipt, savePayment } from "../../public/core/ledger/receipts.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { editPayment, payWorker, removeMoney } from "../../public/core/workers/payments.ts";
import {
  bringMissing,
  buildPayload,
  checkBackup,
  hasSlot,
  restoreBackup,
} from "../../public/media/full-backup.ts";
import { bringOwnBack, keepOwn } from "../../public/social/former-state.ts";
import { heldMedia } from "../media-store.ts";
import { seed as fill, phone as store, stored } from "../store.ts";
import { type Pack, startPack, tokenFor } from "./server.ts";

let pack: Pack;
/**
 * Counts on through the whole file. The server isn't emptied between tests, so a number used twice
 * would find the slot of an earlier test.
 */
let users = 0;
let user: Record<string, unknown>;
before(async () => {
  pack = await startPack();
});
after(() => pack.close());
beforeEach(beginAnew);

/** Another user, who has no phone yet. */
function beginAnew(): void {
  user = { sub: `u${++users}` };
  phones.clear();
  // Without this the next `take` would park the leftovers of the last test as a phone of the new
  // user.
  inUse = "";
}

/** The stores of the phones that are not in use just now. */
const phones = new Map<string, Record<string, string>>();
/**
 * Empty while no phone is in use; then nothing is parked.
 */
let inUse = "";

/**
 * The raw texts by key, as a browser would keep them, damaged ones included.
 */
const textsOfPhone = () =>
  Object.fromEntries(
    Array.from({ length: store.length }, (_, i) => store.key(i)!).map((key) => [key, store.getItem(key)!]),
  );

/** Takes up a phone; a new one holds these records. */
function take(name: string, records: Json = {}, who = user): void {
  // The present phone is parked first, also when the same one is taken again, so it goes on with
  // what it has. `records` count only for a name not seen before.
  if (inUse) phones.set(inUse, textsOfPhone());
  inUse = name;
  fill(phones.get(name) ?? records);
  // Comes last, since the texts just laid out may hold another session. Unless `who` is given,
  // this signs in the test's own user, even on a phone that somebody else used last.
  signIn(who);
}

function signIn(who: Record<string, unknown>): void {
  store.setItem(
    "pelmaro_session",
    JSON.stringify({ token: tokenFor(who), user: { role: who.role ?? "user" } }),
  );
}

/** The road to the server; with `fails` there is none. */
function server(fails = false) {
  // Read from the session at each call and not once, so a road made earlier serves whoever is
  // signed in by then. The claims are the middle part of the token.
  const claims = () =>
    JSON.parse(Buffer.from(stored<any>("pelmaro_session").token.split(".")[1], "base64url").toString());
  // An answer other than 200 becomes a rejection with the server's message, as the exchange would
  // meet it on a real road.
  const checked = ({ status, body }: { status: number; body: any }) => {
    if (status !== 200) throw new Error(body.message);
    return body;
  };
  const sent: Json[] = [];
  return {
    sent,
    async pull(known: Record<string, string>) {
      if (fails) throw new Error("no network");
      return checked(await pack.as(claims()).get(`backup/pull?${new URLSearchParams(known)}`));
    },
    async push(body: { collections: Json }) {
      if (fails) throw new Error("no network");
      // Noted before the server answers, so a refused push is seen as well. An empty `sent` means
      // that nothing was pushed at all.
      sent.push(body.collections);
      return checked(await pack.as(claims()).post("backup/push", body));
    },
  };
}

const customer = (id: string, name = id) => ({ id, name, phone: "" });
/**
 * `undefined` where the key is missing, which is different from an empty list.
 */
const ids = (key: string) => stored<{ id: string }[] | null>(key)?.map(({ id }) => id);

test("a new phone gets the shop back, to the last toman", async () => {
  const reza = customer("c1");
  const paid = [{ amount: 100, date: "2024-01-01" }];
  take("old", { customers: [reza], workers: [{ id: "w", name: "کریم", payments: paid }] });
  AppDB.setSync("jobs", [
    { id: "j1", customerId: "c1", title: "سیم کشی", amount: 900_000, status: "done" } as any,
  ]);
  Accounting.recordChargeForJob(AppDB.findById("jobs", "j1")!);
  Accounting.recordPayment("c1", { id: "led_p1", amount: 250_000, jobId: "j1" });
  await pushBackup(server());

  // A new phone already holds empty lists and a bare profile. These mustn't count as deletions of
  // what the slot has.
  take("new", { myProfile: { displayName: "", loggedIn: true }, customers: [], categories: [] });
  // The accounts are brought to their present form before anything has arrived. The old phone's
  // ledger must still come through unchanged and not be built a second time.
  Accounting.ensureMigrated();
  await pullBackup(server());
  // 900,000 charged less 250,000 paid.
  assert.equal(Accounting.quickCustomerNet(reza as any), 650_000);
  assert.equal(stored("ledgerVersion"), 3);
  assert.deepEqual(stored("ledger"), JSON.parse(phones.get("old")!.ledger!));
  assert.equal(AppDB.list("workers")[0]!.payments, undefined, "paid for days that are not here");
  // The new phone's own profile is the one thing that the slot lacks. Everything just received
  // must not go back up.
  assert.equal(hasUnsent(), true);
  const only = server();
  await pushBackup(only);
  assert.deepEqual(only.sent.map(Object.keys), [["myProfile"]]);
  assert.equal(hasUnsent(), false);
});

test("nothing goes over what the phone has not received", async () => {
  take("a", { customers: [customer("c1")] });
  await pushBackup(server());
  take("b", { customers: [customer("c2")] });
  // A push without a network rejects and leaves nothing marked as sent; the next one does the
  // whole work.
  await assert.rejects(pushBackup(server(true)));
  await pushBackup(server());
  // The push met a slot that had moved on, took in c1 first, and only then sent. The phone's own
  // records stand in front.
  assert.deepEqual(ids("customers"), ["c2", "c1"]);

  // both change what they know, and neither has seen the other's change
  take("a");
  // Phone a still thinks of the slot as it left it: it doesn't know of c2, and not sending c2
  // mustn't delete it.
  AppDB.setSync("customers", [customer("c1", "رضا"), customer("c3")] as any);
  await pushBackup(server());
  take("b");
  AppDB.setSync("customers", [customer("c2", "سارا")] as any);
  await pushBackup(server());
  const both = [customer("c2", "سارا"), customer("c1", "رضا"), customer("c3")];
  assert.deepEqual(stored("customers"), both);
  take("a");
  await pullBackup(server());
  assert.deepEqual(new Set(ids("customers")), new Set(["c1", "c2", "c3"]));
  // After both have met, there is nothing to say: an exchange without changes sends no collection.
  const quiet = server();
  await pushBackup(quiet);
  assert.deepEqual(quiet.sent, []);

  // what was noted of the exchange is damaged: it begins anew, and nothing is lost
  for (const [id, damaged] of Object.entries({ c4: "[]", c5: '{"users":5}', c6: "{" })) {
    store.setItem("pelmaro_online_exchange", damaged);
    // The text was changed past AppDB, which would otherwise go on with what it had read before.
    AppDB.invalidate();
    AppDB.setSync("customers", [customer(id), ...AppDB.list("customers")] as any);
    await pushBackup(server());
    assert.equal(hasUnsent(), false);
  }
  take("b");
  await pullBackup(server());
  assert.deepEqual(new Set(ids("customers")), new Set(["c1", "c2", "c3", "c4", "c5", "c6"]));
});

test("payments taken on two phones are both in the account, and the job is charged once", async () => {
  const reza = customer("c1");
  const job = { id: "j1", customerId: "c1", title: "تابلو", amount: 1_000_000, status: "done" };
  take("a", { customers: [reza], jobs: [job] });
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  Accounting.recordPayment("c1", { id: "led_b", amount: 300_000, jobId: "j1" });
  await pushBackup(server());
  take("a");
  // Phone a pays without knowing of the payment on b. Both entries have ids of their own, so they
  // add up and neither replaces the other.
  Accounting.recordPayment("c1", { id: "led_a", amount: 200_000, jobId: "j1" });
  await pushBackup(server());
  // 1,000,000 less 300,000 and 200,000. If each phone's charge for the job counted, it would be
  // 1,500,000.
  assert.equal(Accounting.quickCustomerNet(reza as any), 500_000);
  // Reckoned anew from both payments; taking over either phone's figure would give 300,000 or
  // 200,000.
  assert.equal(stored<any>("jobs")[0].paidAmount, 500_000);
  take("b");
  await pullBackup(server());
  assert.equal(Accounting.quickCustomerNet(reza as any), 500_000);
});

test("money that two phones receive for one bill fills it once, and the rest is the job's", async () => {
  take("a", {
    customers: [customer("c1")],
    jobs: [{ id: "j1", customerId: "c1", title: "تابلو", amount: 500_000, status: "done" }],
  });
  Accounting.saveInvoice({ id: "i1", customerId: "c1", total: 200_000, jobId: "j1", date: "" } as any, "add");
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  for (const name of ["a", "b"]) {
    take(name);
    // Each phone sees an open bill of 200,000 and lets its own payment fill it, as b pays before
    // it has heard of a's.
    Accounting.recordPayment("c1", { id: `led_${name}`, amount: 200_000, jobId: "j1" });
    await pushBackup(server());
  }
  const [[invoice], [job]] = [stored<any>("savedInvoices"), stored<any>("jobs")];
  // The bill takes only its 200,000. The job, now 700,000 with the bill, counts all 400,000 as
  // paid.
  assert.deepEqual([invoice.paidAmount, job.paidAmount, job.amount], [200_000, 400_000, 700_000]);
});

test("a customer deleted on one phone and changed on the other is there again, and owes what he owed", async () => {
  const job = { id: "j1", customerId: "c1", title: "تابلو", amount: 1_000_000, status: "done" };
  take("a", { customers: [customer("c1")], jobs: [job] });
  // Brings the charge for the job into the ledger before the push, so b receives and deletes the
  // accounts too.
  Accounting.settleAccounts("c1");
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "c1"));
  await pushBackup(server());
  take("a");
  // Phone a hasn't seen the deletion. Its change shows that the customer is still wanted, so the
  // change wins over the deletion, and the job and its charge must return with him.
  AppDB.setSync("customers", [customer("c1", "رضا")] as any);
  await pushBackup(server());
  for (const name of ["a", "b"]) {
    take(name);
    await pullBackup(server());
    assert.deepEqual(stored("customers"), [customer("c1", "رضا")]);
    assert.equal(Accounting.quickCustomerNet(customer("c1") as any), 1_000_000);
  }
});

test("what was put right before it was deleted is so too when the other phone gives it back", async () => {
  const worker = { id: "w1", name: "علی", wage: 100, createdAt: "2025-01-01" };
  const paid = { date: "2025-01-02", method: "cash", note: "" };
  // Functions and not values, because each call has to read the phone that is in use at that
  // moment.
  const [invoice, receipt] = [() => AppDB.list("savedInvoices")[0]!, () => AppDB.list("payments")[0]!];
  const own = () => AppDB.findById("workers", "w1")!;
  // Each letter is a phone and its turn; either of them may be the first to exchange. Together
  // with `isKnown`, whether b's corrections reached the slot before its deletions, this gives four
  // runs.
  for (const order of ["baba", "abab"]) {
    for (const isKnown of [false, true]) {
      beginAnew();
      take("a", { customers: [customer("c1")], workers: [worker], ledgerVersion: 3 });
      Accounting.saveInvoice({ id: "i1", title: "", customerId: "c1", total: 200, date: "2025-01-01" });
      savePayment({ ...paid, amount: 50, customerId: "c1", allocations: [] });
      payWorker(own(), { amount: 100, note: "", date: "2025-01-03", receipt: null });
      await pushBackup(server());
      take("b");
      await pullBackup(server());
      // Phone b corrects all three: the invoice from 200 to 500, the receipt from 50 to 70, the
      // worker's pay from 100 to 250. Then it deletes them, so the corrections may survive only
      // inside its trash.
      Accounting.saveInvoice({ ...invoice(), title: "تابلو", total: 500 });
      editReceipt(receipt().id, { ...paid, amount: 70 });
      editPayment(own(), stored<any>("workerPayments_w1")[0].id, {
        amount: 250,
        note: "",
        date: "2025-01-03",
      });
      if (isKnown) await pushBackup(server());
      AppTrash.softDeleteInvoice(invoice());
      AppTrash.softDeletePayment(receipt());
      AppTrash.softDeleteWorker(own());
      take("a");
      const allocations = [{ type: "invoice" as const, refId: "i1", amount: 100 }];
      // Phone a knows none of this and uses each of the three once, which brings them all back: a
      // payment on the invoice, a note on the receipt, a note on the worker.
      savePayment({ ...paid, amount: 100, customerId: "c1", allocations });
      // 50 is only what a knows; the change made here is the note. The result therefore has to
      // join this note with b's 70.
      editReceipt(receipt().id, { ...paid, amount: 50, note: "نقد داد" });
      AppDB.change("workers", "w1", { note: "برقکار" });
      for (const name of order) {
        take(name);
        await pullBackup(server());
        await pushBackup(server());
      }
      for (const name of ["a", "b"]) {
        take(name);
        const { title, total } = invoice();
        assert.deepEqual([title, total, own().note, accountOf(own()).paid], ["تابلو", 500, "برقکار", 250]);
        assert.equal(receipt().note, "نقد داد");
        // 330 in all: b's corrected total and receipt, and a's new payment.
        assert.equal(Accounting.quickCustomerNet(customer("c1") as any), 500 - 100 - 70);
      }
    }
  }
});

/** The accounts have to be settled after the next exchange: the customer is wanted again. */
async function deletedThereAndPaidHere(): Promise<void> {
  take("first", { customers: [customer("c1")], ledgerVersion: 3 });
  await pushBackup(server());
  take("second");
  await pullBackup(server());
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "c1"));
  await pushBackup(server());
  // The first phone hasn't heard of the deletion and takes 300 from the customer. It stays in use
  // with this receipt unsent, so the caller's next pull brings the deletion and must then make the
  // customer again.
  take("first");
  const receipt = { amount: 300, date: "2025-01-02", method: "cash", note: "", allocations: [] };
  savePayment({ ...receipt, customerId: "c1" });
}

test("an exchange that was killed before it had settled the accounts is settled by the next one", async (t) => {
  await deletedThereAndPaidHere();
  // its last write before that
  let killed: Json = {};
  const write = store.setItem.bind(store);
  t.mock.method(store, "setItem", (key: string, text: string) => {
    write(key, text);
    // Keeps the store as it is when the exchange has been noted but the customer isn't there yet:
    // what came is stored, the accounts aren't settled. A later such write replaces an earlier
    // one.
    if (key !== "pelmaro_online_exchange" || ids("customers")?.length) return;
    const keys = Array.from({ length: store.length }, (_, i) => store.key(i)!);
    killed = Object.fromEntries(keys.map((one) => [one, store.getItem(one)]));
  });
  await pullBackup(server());
  t.mock.restoreAll();
  // The pull above ran to its end; the phone is set back to the moment caught, as if it had been
  // killed there.
  fill(killed);
  assert.deepEqual(ids("customers"), []);
  await pullBackup(server());
  assert.deepEqual(ids("customers"), ["c1"]);
  // He owes nothing and has paid 300, so the balance is in his favour.
  assert.equal(Accounting.quickCustomerNet(AppDB.findById("customers", "c1")!), -300);
});

test("another user on the phone sends nothing of the first one's, who finds his unsent change later", async () => {
  const workshop = { teamId: "t", marks: { customers: { c1: "12345" } } };
  take("shared", { customers: [customer("c1")], pelmaro_team_exchanged: workshop });
  const first = server();
  await pushBackup(first);
  assert.match(JSON.stringify(first.sent), /"teamId":"t"/);
  AppDB.setSync("customers", [customer("c1"), customer("unsent")] as any);

  // Only the session changes. The store is still that of the first user, with his records and his
  // unsent customer in it.
  signIn({ sub: "other" });
  const others = server();
  await pushBackup(others);
  assert.ok(!JSON.stringify(others.sent).includes("c1"));
  AppDB.setSync("customers", [...AppDB.list("customers"), customer("theirs")] as any);
  await pushBackup(others);
  // The phone's list now holds c1, "unsent" and "theirs", but only what was added under this user
  // goes into his slot.
  assert.deepEqual(others.sent.at(-1)!.customers, [customer("theirs")]);
  assert.ok(!AppDB.get("pelmaro_team_exchanged"), "the first one's workshop is not theirs");
  assert.ok(hasOthersUnsent(), "who signs out is asked before it goes");
  // A third user in between must not wipe out what was noted of the first one's unsent change.
  signIn({ sub: "third" });
  await pushBackup(server());

  signIn(user);
  const own = server();
  await pushBackup(own);
  // His own two, without "theirs", even though the phone shows all three to whoever is signed in.
  assert.deepEqual(own.sent.at(-1)!.customers, [customer("c1"), customer("unsent")]);
  assert.deepEqual(ids("customers"), ["c1", "unsent", "theirs"]);
  assert.deepEqual([stored<any>("pelmaro_team_exchanged").teamId, hasOthersUnsent()], ["t", false]);
});

test("whoever is signed in is himself as a worker, and his days are nobody else's", async () => {
  // Both users get the same worker id and the same attendance key, so records can't be told apart
  // by id; only the change of user keeps them separate.
  const works = (name: string) => {
    if (!AppDB.findById("workers", "wk_self"))
      AppDB.append("workers", { id: "wk_self", name, isSelf: true } as Worker);
    AppDB.put("workerAttendance_wk_self", [
      ...AppDB.list("workerAttendance_wk_self"),
      { id: name, date: "2025-01-02" },
    ] as any);
  };
  const known = () => [
    AppDB.findById("workers", "wk_self")?.name,
    AppDB.list("workerAttendance_wk_self").map(({ id }) => id),
  ];
  const both = [
    [user, "رضا"],
    [{ sub: "of the same phone" }, "سارا"],
  ] as const;
  take("shared", { customers: [customer("c")] });
  for (const [who, name] of both) {
    signIn(who);
    await pushBackup(server());
    works(name);
  }
  // The second round finds both already there: signing in has to put the other's worker and days
  // aside and bring one's own back, on the same phone.
  for (const [who, name] of both) {
    signIn(who);
    await pushBackup(server());
    assert.deepEqual(known(), [name, [name]]);
  }
  // On a phone of his own each receives from his slot exactly his one day, so nothing was mixed up
  // on the server either.
  for (const [who, name] of both) {
    take(`new ${name}`, {}, who);
    await pullBackup(server());
    assert.deepEqual(known(), [name, [name]]);
  }
});

test("a workshop that one user of a phone enters and leaves deletes and reverts nothing in another's slot", async (t) => {
  heldMedia(t.mock);
  // A workshop with a single customer, which takes whatever is sent and does nothing with it.
  const workshop = {
    pull: async () => ({ collections: { customers: [customer("of the workshop")] }, serverTime: "2025" }),
    send: async () => {},
  };
  const ali = { sub: "member" };
  const exchange = async () => {
    await pullBackup(server());
    await pushBackup(server());
  };
  // Asks for everything, as a phone that knows nothing would, and reads the slot of whoever is
  // signed in.
  const inSlot = async () => {
    const { collections } = await server().pull({ since: "", officialSince: "" });
    return (collections.customers as Customer[]).map(({ id, notes }) => [id, notes].join(" ").trim()).sort();
  };
  take("shared", { customers: ["c1", "c2", "deleted"].map((id) => customer(id)), ledgerVersion: 3 });
  await exchange();
  // Left unsent on purpose: the other user signs in before this note has gone up.
  AppDB.change("customers", "c2", { notes: "نرسیده" });

  signIn(ali);
  await exchange();
  await enterWorkshop("t", workshop, keepOwn);
  await exchange();
  signIn(user);
  await exchange();
  // The workshop's customer hasn't got into this slot, and its arrival on the phone has deleted
  // nothing here.
  assert.deepEqual(await inSlot(), ["c1", "c2", "deleted"]);
  // One deletion, one change and one addition, made while the other user is still in the workshop.
  // What he later gets back is older than these three and must not undo them.
  AppDB.drop("customers", "deleted");
  AppDB.change("customers", "c1", { notes: "زنگ دوم" });
  AppDB.append("customers", customer("c3"));
  await exchange();

  signIn(ali);
  await exchange();
  // The second argument is a function that must not be called here; if it were, the test would
  // fail.
  await bringOwnBack(true, assert.fail);
  await exchange();
  signIn(user);
  await exchange();
  // The three changes stand, and c2 has its note at last, although it was made before the workshop
  // came and went.
  assert.deepEqual(await inSlot(), ["c1 زنگ دوم", "c2 نرسیده", "c3"]);
  assert.deepEqual(new Set(ids("customers")), new Set(["c1", "c2", "c3"]));
});

test("what a workshop has of the books comes and goes with them, else the next visit would delete them there", async () => {
  const workshop = { teamId: "t", marks: { customers: { c1: "12345" } } };
  const known = () => stored<any>("pelmaro_team_exchanged")?.marks;
  take("a", { customers: [customer("c1")], pelmaro_team_exchanged: workshop });
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  // The marks arrive together with the customers they belong to. Customers without marks, or marks
  // without customers, would look like a difference from the workshop.
  assert.deepEqual([ids("customers"), known()], [["c1"], workshop.marks]);
  take("a");
  // Phone a has left the workshop and holds its own customers again. On b the marks have to go
  // with the records, or the next visit would take the workshop's customers for deleted.
  AppDB.remove("pelmaro_team_exchanged");
  AppDB.setSync("customers", [customer("own")] as any);
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  assert.deepEqual([ids("customers"), known()], [["own"], undefined]);
});

test("a phone without room keeps its own, and sends nothing over what did not fit", async () => {
  take("a", { customers: [customer("c1", "ن".repeat(50_000))], userCategories: [{ id: "f1" }] });
  await pushBackup(server());
  take("b", {
    customers: [customer("c2")],
    payments: [{ id: "p", proofImage: "x".repeat(5000) }, { id: "q" }],
  });
  // Less than the 50,000 characters of c1's name, but enough for the small list of categories.
  store.limit = 20_000;
  // Whether the push rejects isn't the point; what the phone holds and notes afterwards is.
  await pushBackup(server()).catch(() => {});
  // Each collection stands for itself: the categories have arrived although the customers didn't
  // fit.
  assert.deepEqual([ids("customers"), ids("userCategories")], [["c2"], ["f1"]]);
  // The phone doesn't give up a picture of its own to make room for what comes from the slot.
  assert.equal(stored<any>("payments")[0].proofImage.length, 5000);
  // The phone remembers that something is still waiting. Were c1 counted as received, the next
  // push would send a list without him, which means deleted.
  assert.deepEqual([hasUnsent(), store.getItem("pelmaro_backup_waits")], [true, "1"]);
  store.limit = 5_000_000;
  await pullBackup(server());
  assert.deepEqual(ids("customers"), ["c2", "c1"]);
  await pushBackup(server());
  assert.deepEqual([hasUnsent(), store.getItem("pelmaro_backup_waits")], [false, null]);
});

test("what a full phone has given up is changed nowhere else, and does not come back to it", async () => {
  const proofImage = `data:image/jpeg;base64,${"A".repeat(3000)}`;
  const payment = { id: "p", customerId: "", amount: 5, date: "2025-01-01", note: "", proofImage };
  const said = (id: string, text: string, at: string) => ({ id, from: "sara", status: "received", text, at });
  const chat = [said("m1", "x".repeat(2000), "2025-01-01"), said("m2", "نو", "2025-01-02")];
  const records = { payments: [payment], appChatMessages: { t: chat } };
  take("other", records);
  await pushBackup(server());
  take("full");
  await pullBackup(server());
  store.limit = store.size() + 10;
  // Needs far more than the 10 characters left. The phone makes room by giving up the picture and
  // the messages, both of which the slot has.
  assert.ok(AppDB.append("customers", { id: "c", name: "x".repeat(4500), phone: "" }));
  const messages = () => stored<any>("appChatMessages")?.t?.map(({ id }: { id: string }) => id) ?? [];
  const proof = () => stored<any>("payments")[0].proofImage;
  assert.deepEqual([proof(), messages()], [null, []]);

  const quiet = server();
  await pushBackup(quiet);
  // Giving up isn't changing: neither the payments nor the chat go up, or the empty picture would
  // replace the real one everywhere.
  assert.deepEqual(quiet.sent.map(Object.keys), [["customers"]], "no change");
  // Now the lessened payment is changed for real. Its note has to travel without carrying the
  // missing picture along as a deletion.
  AppDB.change("payments", "p", { note: "نقد" });
  store.limit = 5_000_000;
  AppDB.putAny("appChatMessages", { t: [said("m3", "تازه", "2025-01-03")] });
  await pushBackup(server());
  await pullBackup(server());
  // There is room again, but what was given up stays away; fetching it back would only fill the
  // phone anew.
  assert.deepEqual([proof(), messages(), hasUnsent()], [null, ["m3"], false]);
  // The other phone and an entirely new one show what the slot holds: the picture with the new
  // note, and all three messages, though the full phone sent only the third.
  for (const name of ["other", "new"]) {
    take(name);
    await pullBackup(server());
    assert.deepEqual([proof(), stored<any>("payments")[0].note], [proofImage, "نقد"], name);
    assert.deepEqual(messages(), ["m1", "m2", "m3"], name);
  }
  const { limit } = store;
  const size = store.size();
  take("small");
  // Set 3500 below what everything takes on the new phone. The records come whole, and the picture
  // is left out on arrival.
  store.limit = size - 3500;
  await pullBackup(server());
  store.limit = limit;
  assert.deepEqual([ids("customers"), stored<any>("payments")[0].note, proof()], [["c"], "نقد", null]);
});

test("records whose text was damaged come back from the slot, and are deleted nowhere", async () => {
  take("a", { customers: [customer("c1"), customer("c2")] });
  await pushBackup(server());
  // Cut off in the middle, so the list can't be parsed at all.
  store.setItem("customers", '[{"id":"c1"');
  AppDB.invalidate();
  // After this the phone's list has only c3. Compared with the last exchange, c1 and c2 look
  // deleted, and this must not be believed.
  AppDB.append("customers", customer("c3"));
  await pushBackup(server());
  assert.deepEqual(ids("customers")!.sort(), ["c1", "c2", "c3"]);
  // Once the list is whole again, a real deletion must count as one.
  AppDB.drop("customers", "c2");
  await pushBackup(server());
  take("b");
  await pullBackup(server());
  assert.deepEqual(ids("customers")!.sort(), ["c1", "c3"]);
});

test("a server that has lost its data gets it again", async () => {
  take("a", { customers: [customer("c1")] });
  await pushBackup(server());
  // The answer of a server that knows nothing: no collections and no time. It mustn't be read as
  // everything having been deleted.
  const lost = { pull: async () => ({ ok: true, collections: {}, at: null }), push: server().push };
  await pullBackup(lost);
  assert.deepEqual(ids("customers"), ["c1"]);
  // What had been sent before counts as unsent again, so the next push would fill the server anew.
  assert.equal(hasUnsent(), true);
});

const day = (id: string, date: string) => ({
  id,
  date,
  dayType: "full",
  from: "08:00",
  to: "16:00",
  hours: 8,
});
/**
 * Paid by the day: each whole day is worth 100, which makes the sums below easy to follow.
 */
const karim: Worker = { id: "w1", name: "کریم", payType: "daily", wage: 100 };
const owedTo = (id: string) => accountOf(AppDB.findById("workers", id)!).balance;

test("two phones that each kept a worker's days and pay come to one account of him", async () => {
  take("a", { workers: [karim], workerAttendance_w1: [day("d1", "2025-01-01"), day("d2", "2025-01-02")] });
  const entry = { note: "", date: "2025-01-03", receipt: null };
  payWorker(AppDB.list("workers")[0]!, { ...entry, amount: 50 });
  payWorker(AppDB.list("workers")[0]!, { ...entry, amount: 900 });
  // In the order they were entered: the 50 will be removed, the 900 corrected to 60.
  const [wrong, right] = AppDB.list("workerPayments_w1");
  // the second phone was set up from the first one's full backup
  const copy = textsOfPhone();
  // Nothing has been exchanged so far. Phone b begins with both payments and both days under the
  // same ids, and doesn't learn from the copy what a corrects afterwards.
  take("b", copy);
  take("a");
  removeMoney("payments", karim, wrong!.id);
  editPayment(karim, right!.id, { amount: 60, note: "", date: entry.date });
  take("b");
  // The 4th of January is logged on both phones under different ids, so joining by id alone would
  // count that day twice.
  AppDB.setSync("workerAttendance_w1", [
    ...[day("d3", "2025-01-03"), day("logged again", "2025-01-04")],
    ...AppDB.list("workerAttendance_w1"),
  ] as any);
  payWorker(karim, { ...entry, amount: 30 });
  take("a");
  AppDB.setSync("workerAttendance_w1", [
    day("d4", "2025-01-04"),
    ...AppDB.list("workerAttendance_w1"),
  ] as any);
  // Two rounds: b sends first, a answers with its own, and the second turn lets b hear of it.
  for (const name of ["b", "a", "b", "a"]) {
    take(name);
    await pullBackup(server());
    await pushBackup(server());
  }
  for (const name of ["a", "b"]) {
    take(name);
    assert.deepEqual(
      AppDB.list("workerAttendance_w1")
        .map(({ date }) => date)
        .sort(),
      [...["2025-01-01", "2025-01-02", "2025-01-03", "2025-01-04"]],
    );
    // Four days at 100, less the corrected 60 and b's 30. The removed 50 and the old 900 mustn't
    // return from b.
    assert.equal(owedTo("w1"), 400 - 60 - 30, name);
    assert.equal(hasUnsent(), false);
  }
});

test("the seller's details reach the other phone, also where defaults were stored, and no other user", async () => {
  take("a");
  saveSettings({ ...editableSettings(), bizNames: ["برق رضا"], payCard: "6037" });
  await pushBackup(server());
  take("b");
  // This stores the whole settings, empty seller's details included, though only the tax was
  // changed. The empty ones mustn't win over a's.
  saveSettings({ ...editableSettings(), taxEnabled: true, taxPercent: 10 });
  await pushBackup(server());
  take("a");
  await pullBackup(server());
  for (const name of ["a", "b"]) {
    take(name);
    const { bizName, payCard, taxPercent } = loadSettings();
    // Name and card from a, the tax from b: the settings are joined field by field.
    assert.deepEqual([bizName, payCard, taxPercent], ["برق رضا", "6037", 10]);
  }

  // Signs in on phone b, where the first user's settings still lie.
  signIn({ sub: "other" });
  const others = server();
  await pushBackup(others);
  assert.ok(!JSON.stringify(others.sent).includes("برق رضا"));
  changeSettings({ bizName: "برق سارا", bizNames: ["برق سارا"], payInfo: "", payCard: "" });
  await pushBackup(others);
  assert.ok(JSON.stringify(others.sent).includes("برق سارا"));
  signIn(user);
  const own = server();
  await pushBackup(own);
  // The other user's shop has replaced nothing: the first one finds his own name and has nothing
  // to send.
  assert.deepEqual([loadSettings().bizName, own.sent], ["برق رضا", []]);
});

test("accounts that a full phone could not settle are settled once there is room", async (t) => {
  await deletedThereAndPaidHere();
  const write = store.setItem.bind(store);
  let isFull = false;
  t.mock.method(store, "setItem", (key: string, text: string) => {
    // Only the two keys that settling needs are refused, so the phone is full for these and the
    // rest still works.
    if (isFull && ["customers", "ledger"].includes(key)) throw new DOMException("full", "QuotaExceededError");
    // The exchange has been noted and the deletion has arrived; from here on there is no room to
    // make the customer again.
    write(key, text);
    // what came is stored, and the room is gone
    if (key === "pelmaro_online_exchange" && !ids("customers")?.length) isFull = true;
  });
  await pullBackup(server());
  // The pull itself succeeds, yet the phone knows that work is left.
  assert.deepEqual([isFull, ids("customers"), hasUnsent()], [true, [], true]);
  await pullBackup(server());
  // Still full: the second try changes nothing and keeps the sign for a later one.
  assert.deepEqual([ids("customers"), store.getItem("pelmaro_backup_waits")], [[], "1"]);
  t.mock.restoreAll();
  await pullBackup(server());
  // Nothing new came from the server in this pull; the waiting sign alone lets the accounts be
  // settled.
  assert.deepEqual([ids("customers"), store.getItem("pelmaro_backup_waits")], [["c1"], null]);
  assert.equal(Accounting.quickCustomerNet(AppDB.findById("customers", "c1")!), -300);
});

test("what a full phone could not note of its user's workshop comes once there is room", async (t) => {
  const shared = { teamId: "t", marks: { customers: { c1: "mark" } } };
  take("a", { customers: [customer("c1")], pelmaro_team_exchanged: shared });
  await pushBackup(server());
  take("b");
  const write = store.setItem.bind(store);
  t.mock.method(store, "setItem", (key: string, text: string) => {
    // Refuses just the note of the workshop, while the customers it belongs to are stored.
    if (key === "pelmaro_team_exchanged") throw new DOMException("full", "QuotaExceededError");
    write(key, text);
  });
  await pullBackup(server());
  t.mock.restoreAll();
  assert.deepEqual([ids("customers"), stored("pelmaro_team_exchanged")], [["c1"], null]);
  // The slot hasn't changed since. The phone must have kept in mind that a part is lacking, or it
  // would never ask for it again.
  await pullBackup(server());
  assert.deepEqual((stored("pelmaro_team_exchanged") as typeof shared).marks, shared.marks);
});

test("only an administrator's list becomes the official one, and a new phone's empty list does not", async () => {
  const boss = { sub: "boss", role: "manager" };
  const list = [{ id: "f1", name: "کلید", items: [{ id: "i1", name: "نصب", price: 1 }] }];
  take("a", { categories: list }, boss);
  await pushBackup(server());
  // The same administrator on a new phone: its empty list is only a beginning, so it is filled and
  // doesn't empty the official one.
  take("b", { categories: [] }, boss);
  await pushBackup(server());
  assert.deepEqual(stored("categories"), list);

  const own = [{ id: "f1", name: "other", items: [] }];
  take("c", { categories: own });
  const users = server();
  await pushBackup(users);
  // A user's own list is neither overwritten nor sent up as long as nobody has agreed to the
  // change.
  assert.deepEqual([stored("categories"), users.sent], [own, []], "not without a question");
  // With the consent the official list takes the place of his own.
  await pullBackup(users, { replacesList: true });
  await pushBackup(users);
  assert.deepEqual([stored("categories"), users.sent], [list, []]);

  take("b");
  // `take` signed in the test's usual user, so the administrator has to be signed in again.
  signIn(boss);
  // This phone had the list, so emptying it is a decision and goes through to the server. The
  // phones of others still keep the list they have.
  AppDB.setSync("categories", []);
  await pushBackup(server());
  take("c");
  await pullBackup(server());
  assert.deepEqual(stored("categories"), list);
  assert.deepEqual((await pack.as(boss).get("backup/pull")).body.officialCategories, []);
});

test("a restored file brings deleted records back for good; on a new phone the service brings it up to date", async () => {
  take("a", { customers: [customer("c1"), customer("c2")] });
  await pushBackup(server());
  // A fresh copy for each use, so one restore can't affect the next. `older` is read only when
  // this is called, after it has been set.
  const file = () => checkBackup(JSON.parse(older));
  const older = JSON.stringify(buildPayload());
  AppDB.setSync("customers", [customer("c1", "رضا"), customer("c3")] as any);
  await pushBackup(server());

  take("new");
  // This phone has never exchanged anything, so the file only gives it a start. The pull then
  // brings c1's new name and c3 and takes c2 away.
  restoreBackup(file());
  await pullBackup(server());
  assert.deepEqual(stored("customers"), [customer("c1", "رضا"), customer("c3")]);

  take("a");
  // Phone a has its own tie to the slot, so here the restore means going back: c1 gets its old
  // name and c2 returns, while c3, of which the file knows nothing, stays.
  restoreBackup(file());
  await pullBackup(server());
  await pushBackup(server());
  assert.deepEqual(stored("customers"), [customer("c1"), customer("c2"), customer("c3")]);
  take("new");
  await pullBackup(server());
  assert.deepEqual(new Set(ids("customers")), new Set(["c1", "c2", "c3"]));
});

for (const made of ["before his first sign-in", "last month"]) {
  for (const order of ["sign-in, then file", "file, then sign-in"]) {
    test(`an older file brings what the slot lacks and undoes nothing: made ${made}; ${order}`, async () => {
      const job = (id: string, amount: number, status = "todo") => ({
        ...{ id, customerId: "c1", title: id, amount, status },
      });
      take("old", {
        customers: [customer("c1")],
        contracts: [{ id: "k", title: "قرارداد" }],
        workers: [karim, { id: "wk_1735700000000", name: "علی" }],
        workerAttendance_w1: [day("d1", "2025-01-01"), day("d2", "2025-01-02")],
      });
      const pay = { amount: 90, note: "", date: "2025-01-03" };
      payWorker(karim, { ...pay, receipt: null });
      // Puts the job in place of the one with its id and charges for it at once, so ledger and job
      // don't come apart. Within this test the name hides the phone's store.
      const store = (one: Json) => {
        AppDB.setSync("jobs", [...AppDB.list("jobs").filter(({ id }) => id !== one.id), one as any]);
        Accounting.recordChargeForJob(AppDB.findById("jobs", one.id)!);
      };
      for (const id of ["dear", "done", "gone"]) store(job(id, 500));
      const unpriced = ["id_1735700000000_1", "id_1735700000001_1"].map((id) => job(id, 0));
      AppDB.setSync("jobs", [...AppDB.list("jobs"), ...unpriced] as any);
      // In this case the slot already knows the records when the file is made; in the other the
      // file comes from a phone that has never exchanged.
      if (made === "last month") await pushBackup(server());
      // Lives just long enough to get into the file. The slot never sees this customer, so only
      // the file can bring it.
      AppDB.append("customers", customer("only in the file"));
      const file = JSON.stringify(buildPayload());
      AppDB.drop("customers", "only in the file");
      await pushBackup(server());
      // From here on everything is newer than the file: prices, a finished job, deletions, a
      // corrected payment and a day taken away. Each has its counterpart in the file that must not
      // win.
      store(job("dear", 700));
      store(job("done", 500, "done"));
      AppTrash.softDeleteJob(AppDB.findById("jobs", "gone")!);
      AppTrash.softDeleteJob(AppDB.findById("jobs", unpriced[0]!.id)!);
      AppTrash.softDeleteWorker(AppDB.findById("workers", "wk_1735700000000")!);
      store(job("new", 40));
      editPayment(karim, AppDB.list("workerPayments_w1")[0]!.id, { ...pay, amount: 60 });
      AppDB.put("workerAttendance_w1", AppDB.list("workerAttendance_w1").slice(1));
      await pushBackup(server());
      const books = () => [
        AppDB.list("jobs")
          .map(({ id, amount, status }) => [id, amount, status].join())
          .sort(),
        Accounting.quickCustomerNet(AppDB.findById("customers", "c1") as Customer),
        owedTo("w1"),
      ];
      // 700 + 500 + 0 + 40 = 1240 for the customer; the worker has one day left at 100, less the
      // 60 paid.
      const now = [
        ["dear,700,todo", "done,500,done", `${unpriced[1]!.id},0,todo`, "new,40,todo"],
        1240,
        100 - 60,
      ];
      assert.deepEqual(books(), now);

      take("new");
      if (order === "file, then sign-in") localStorage.removeItem("pelmaro_session");
      else {
        await pullBackup(server());
        // A change that hasn't been sent when the file arrives.
        AppDB.change("jobs", "new", { title: "typed before the file came" } as any);
      }
      // With a slot the file is asked only for what is missing; without one it is restored whole,
      // and the sign-in afterwards puts it right.
      (hasSlot() ? bringMissing : restoreBackup)(checkBackup(JSON.parse(file)));
      if (order === "file, then sign-in") {
        AppDB.change("jobs", "done", { title: "typed before he signed in" } as any);
        signIn(user);
      } else assert.deepEqual(books(), now, "without a network too");
      await pullBackup(server());
      await pushBackup(server());
      for (const phone of ["new", "old"]) {
        take(phone);
        await pullBackup(server());
        assert.deepEqual([phone, ...books()], [phone, ...now]);
        assert.deepEqual(ids("customers")!.sort(), ["c1", "only in the file"]);
        // What was typed after or before the file has survived on both phones.
        assert.ok(AppDB.list("jobs").some(({ title }) => /^typed/.test(title ?? "")));
        assert.deepEqual([ids("contracts"), ids("workers")], [["k"], ["w1"]]);
      }

      // what he makes there himself he may take back to
      take("new");
      const own = checkBackup(JSON.parse(JSON.stringify(buildPayload())));
      // Newer than his own file and already sent. Going back must bring 700 again, as this file
      // was made from the very state that is checked.
      store(job("dear", 900));
      await pushBackup(server());
      restoreBackup(own);
      await pullBackup(server());
      assert.deepEqual(books(), now);
    });
  }
}

/**
 * Takes the phones one after another and leaves the last one in use.
 */
const exchangeOn = async (...names: string[]) => {
  for (const name of names) {
    take(name);
    await pullBackup(server());
    await pushBackup(server());
  }
};
/**
 * Goes through text once, as a file on disk would, so nothing in it is shared with the phone's
 * records.
 */
const fileOfPhone = () => checkBackup(JSON.parse(JSON.stringify(buildPayload())));
const addJob = (id: string, amount: number) => {
  AppDB.append("jobs", { id, customerId: "c1", title: id, amount, status: "todo" });
  Accounting.recordChargeForJob(AppDB.findById("jobs", id)!);
};
/**
 * Nothing, and not 0, where the customer isn't there; a deleted customer can't pass for one who
 * owes nothing.
 */
const owedBy = (id: string) => AppDB.findById("customers", id) && Accounting.quickCustomerNet({ id });

test("a customer who was deleted by mistake comes back by going back, and by nothing else", async (t) => {
  // What may happen between the deletion and the going back. None of it may make the older file
  // useless.
  const ways: Record<string, () => unknown> = {
    "on the phone that made the file": () => {},
    "after the newest file": () => restoreBackup(fileOfPhone()),
    "after the newest file and an exchange": () => {
      restoreBackup(fileOfPhone());
      return exchangeOn("phone");
    },
    "on his other device": () => exchangeOn("tablet"),
    "after signing out and in": () => {
      // Empties the phone with its session. The following `take` parks this empty state first, so
      // the phone starts from nothing and not from its old records.
      fill({});
      return exchangeOn("phone");
    },
  };
  for (const [way, before] of Object.entries(ways)) {
    await t.test(way, async () => {
      beginAnew();
      take("phone", { customers: [customer("c1"), customer("c2")] });
      addJob("j", 5000);
      savePayment({
        customerId: "c1",
        amount: 2000,
        date: "2025-01-01",
        method: "cash",
        note: "",
        allocations: [],
      });
      await exchangeOn("phone", "tablet", "phone");
      const file = fileOfPhone();
      AppTrash.softDeleteCustomer(AppDB.findById("customers", "c1"));
      await exchangeOn("phone", "tablet", "phone");
      await before();
      assert.ok(hasSlot());
      const trash = AppTrash.list();
      bringMissing(file);
      // Asking for what is missing leaves the deletion alone, and the trash as well.
      assert.deepEqual([ids("customers"), AppTrash.list()], [["c2"], trash]);
      restoreBackup(file);
      // First the phone on which it was restored, which in one case is the tablet, then both in
      // turn.
      for (const name of [inUse, "phone", "tablet"]) {
        await exchangeOn(name);
        // The customer comes with his accounts, 5000 less 2000, with his receipt, and leaves no
        // copy in the trash.
        assert.deepEqual([owedBy("c1"), AppDB.list("payments").length, AppTrash.list()], [3000, 1, []], name);
      }
    });
  }
});

test("what the old phone had not sent comes with its file, beside all that the new one has done", async (t) => {
  for (const way of ["brought", "restored twice before the sign-in"]) {
    await t.test(way, async () => {
      beginAnew();
      take("old", { customers: [customer("c1")], contracts: [{ id: "old" }] });
      for (const id of ["corrected", "both", "deleted"]) addJob(id, 5000);
      await exchangeOn("old");
      // These corrections and the deletion below never leave the old phone except in its file.
      for (const id of ["corrected", "both"]) Accounting.setJobAmount(id, 6000);
      AppTrash.softDeleteJob(AppDB.findById("jobs", "deleted")!);
      const file = fileOfPhone();
      await exchangeOn("new");
      addJob("sent", 300);
      // Both phones have corrected this job, the old one to 6000. The later correction on the new
      // phone has to stand.
      Accounting.setJobAmount("both", 7000);
      await exchangeOn("new");
      addJob("unsent", 40);
      AppDB.putAny("contracts", [{ id: "new" }]);
      if (way === "brought") {
        assert.equal(bringMissing(file), 1);
        // 6000 from the file, 7000 and 300 and 40 from the new phone. The deleted job is gone here
        // too, and both contracts are there.
        assert.deepEqual([owedBy("c1"), ids("contracts")], [13_340, ["new", "old"]]);
        assert.deepEqual(
          AppTrash.list().map(({ refId }) => refId),
          ["deleted"],
        );
      } else {
        take("third");
        localStorage.removeItem("pelmaro_session");
        // Restored twice before any sign-in: the second time must not take the first one's records
        // for changes of this phone.
        for (const _ of [1, 2]) restoreBackup(file);
        await exchangeOn("third");
      }
      await exchangeOn("new", "third");
      assert.deepEqual([AppDB.findById("jobs", "corrected")!.amount, owedBy("c1")], [6000, 13_340]);
    });
  }
});

test("what is missing comes from a newer file and for a damaged list too, and whole or not at all", async () => {
  take("phone", { customers: [customer("c1")] });
  for (const id of ["j", "k"]) addJob(id, 5000);
  await exchangeOn("phone", "tablet", "phone");
  // The tablet doesn't hear of this job, so the file made next is newer than what the tablet
  // knows.
  addJob("later", 300);
  await exchangeOn("phone");
  const file = fileOfPhone();
  take("tablet");
  Accounting.setJobAmount("j", 6000);
  AppTrash.softDeleteJob(AppDB.findById("jobs", "k")!);
  const before = buildPayload().data;
  store.limit = store.size() + 50;
  assert.throws(() => bringMissing(file), /جا ندارد/);
  // The room ran out on the way, and all that had been written until then was taken back.
  assert.deepEqual(buildPayload().data, before);
  store.limit = Number.POSITIVE_INFINITY;
  bringMissing(file);
  // The tablet's own 6000 stays, the deleted job stays away, and only "later" is added with its
  // 300.
  assert.equal(owedBy("c1"), 6300);
  await exchangeOn("tablet", "phone");

  store.setItem("jobs", "[{");
  AppDB.invalidate();
  // Reading the list once lets AppDB notice that its text is damaged.
  AppDB.list("jobs");
  bringMissing(file);
  assert.ok(ids("jobs")!.includes("later"), "without a network");
  await exchangeOn("phone", "tablet");
  // Although the whole list came out of the file, j keeps the 6000 that the file doesn't have, and
  // k doesn't rise again.
  assert.deepEqual([ids("jobs")!.sort(), owedBy("c1")], [["j", "later"], 6300]);
});

test("a full phone gives up an old picture for what is missing, and nothing where that doesn't help", async () => {
  take("phone", { customers: [customer("c1")] });
  addJob("missing", 5000);
  await exchangeOn("phone", "tablet");
  take("phone");
  addJob("of the file", 700);
  const file = fileOfPhone();
  take("tablet");
  const proofImage = "data:image/jpeg;base64,".padEnd(3000, "A");
  // Two pictures of the same length, and p1 is the older payment.
  const payments = [1, 2].map((id) => ({ id: `p${id}`, amount: id, date: `2025-01-0${id}`, proofImage }));
  AppDB.putAny("payments", payments);
  store.limit = store.size() + 50;
  const lessened = new Set<string>();
  bringMissing(file, lessened);
  // Names the lists that had to give something up, so the caller can say so.
  assert.deepEqual([...lessened], ["payments"]);
  // Only the older picture went, as one was enough for the job.
  assert.deepEqual(
    AppDB.list("payments").map((one) => !!one.proofImage),
    [false, true],
  );
  assert.ok(ids("jobs")!.includes("of the file"));

  // Now there is no picture left to give up, so the attempt has to fail.
  AppDB.put("payments", []);
  store.setItem("jobs", "[{");
  AppDB.invalidate();
  store.limit = store.size() + 50;
  assert.throws(() => bringMissing(file), /جا ندارد/);
  // Even the damaged text stays as it was; writing an empty list over it would destroy what might
  // still be read.
  assert.equal(store.getItem("jobs"), "[{");
});

/** What the phone holds after each single write of this work: there it may end. */
function writesOf(work: () => unknown): Record<string, string>[] {
  // Begins with the state before the first write, so a work of n writes gives n + 1 states.
  const states = [textsOfPhone()];
  const { setItem, removeItem } = store;
  const noted = (write: (...texts: [string, string]) => void) =>
    function (this: typeof store, ...texts: [string, string]) {
      write.apply(this, texts);
      states.push(textsOfPhone());
    };
  Object.assign(store, { setItem: noted(setItem), removeItem: noted(removeItem) });
  try {
    work();
  } finally {
    // Also after a work that throws, or each later write of the file would go on being noted.
    Object.assign(store, { setItem, removeItem });
  }
  return states;
}

test("a restore that ends at any write of the store costs no phone what is newer", async (t) => {
  const sent = ["corrected 6000", "sent 300", "tablet's 70"];
  const undone = ["corrected 5000", "deleted 5000"];
  type File = ReturnType<typeof fileOfPhone>;
  const onNewPhone = (...restores: ((file: File) => unknown)[]) => ({
    ...{ phone: "new", stays: sent, staysAway: undone },
    // Signed out first, so the phone has no slot and the whole file is restored, several times if
    // so asked.
    restore: (file: File) => {
      localStorage.removeItem("pelmaro_session");
      for (const restore of restores) restore(file);
    },
  });
  const kinds: Record<string, ReturnType<typeof onNewPhone>> = {
    "what is missing": {
      ...{ phone: "phone", stays: [...sent, "unsent 40"], staysAway: undone },
      restore: bringMissing,
    },
    "what is missing, where a list can't be read": {
      ...{ phone: "phone", stays: sent, staysAway: undone },
      restore(file) {
        // Made long, so that the damaged list is among the texts that get shorter, which a restore
        // writes first.
        store.setItem("jobs", "[{".padEnd(5000));
        AppDB.invalidate();
        bringMissing(file);
      },
    },
    "back to the file's state": {
      ...{ phone: "phone", stays: ["sent 300", "tablet's 70"], staysAway: [] },
      restore: restoreBackup,
    },
    "on a new phone": onNewPhone(restoreBackup),
    "two files on a new phone": onNewPhone(restoreBackup, restoreBackup),
    "on a new phone, made before the first sign-in": onNewPhone(({ texts, ...file }) => {
      // Leaves out the note of the exchange, as in a file from a phone that never had one.
      const isOfRecords = ([key]: [string, string]) => key !== "pelmaro_online_exchange";
      restoreBackup({ ...file, texts: new Map([...texts].filter(isOfRecords)) });
    }),
  };
  for (const [kind, { phone, restore, stays, staysAway }] of Object.entries(kinds)) {
    await t.test(kind, async () => {
      beginAnew();
      let slot = memorySlot();
      const exchange = async (...names: string[]) => {
        for (const name of names) {
          take(name);
          await pullBackup(slot);
          await pushBackup(slot);
        }
      };
      take("phone", { customers: [customer("c1")], workers: [{ id: "w", name: "علی" }] });
      AppDB.putAny("workerPayments_w", [{ id: "wp", amount: 500, date: "2025-01-01" }]);
      for (const id of ["corrected", "deleted"]) addJob(id, 5000);
      await exchange("phone", "old");
      addJob("of the file", 100);
      const made = fileOfPhone();
      // the browser may hold any key first
      const note = ["pelmaro_online_exchange", made.texts.get("pelmaro_online_exchange")!] as const;
      // A Map keeps the place of a key's first entry, so the note stays in front although it comes
      // a second time with the other texts.
      const file = { ...made, texts: new Map([note, ...made.texts]) };
      take("phone");
      Accounting.setJobAmount("corrected", 6000);
      AppTrash.softDeleteJob(AppDB.findById("jobs", "deleted")!);
      addJob("sent", 300);
      // a restore writes first what gets shorter
      AppDB.change("jobs", "sent", { description: "x".repeat(5000) });
      const receipt = { amount: 1000, date: "2025-01-01", method: "cash", note: "", allocations: [] };
      savePayment({ ...receipt, customerId: "c1" });
      await exchange("phone", "tablet");
      addJob("tablet's", 70);
      await exchange("tablet");
      take("phone");
      addJob("unsent", 40);
      // The lists are only for the new phone; the old one is taken with what it holds.
      take(phone, { customers: [], workers: [], jobs: [] });
      const states = writesOf(() => restore(file));
      // The starting point for all the ends below: a copy of the parked phones and the content of
      // the slot.
      const [others, held] = [new Map(phones), await slot.pull()];
      for (const [end, state] of states.entries()) {
        phones.clear();
        for (const [name, texts] of others) phones.set(name, texts);
        phones.set(phone, state);
        // Otherwise `take` would park the texts of the round before over the state just put there.
        inUse = "";
        // Each end starts from the same slot. A push puts a new object in its place and leaves
        // `held` unchanged.
        slot = memorySlot(held);
        await exchange(phone, "tablet", phone);
        for (const name of [phone, "tablet"]) {
          take(name);
          const jobs = AppDB.list("jobs").map(({ id, amount }) => `${id} ${amount}`);
          // Stands on both sides of the comparisons, so that a failure tells the phone, the write
          // and the jobs found.
          const place = `${name}, ended at write ${end}: ${jobs}`;
          assert.deepEqual([stays.filter((one) => !jobs.includes(one)), place], [[], place]);
          assert.deepEqual([staysAway.filter((one) => jobs.includes(one)), place], [[], place]);
          assert.equal(AppDB.anyList("workerPayments_w").length, 1, `${place}, the worker's pay`);
          const amounts = AppDB.list("jobs").map(({ amount }) => Number(amount));
          // All jobs less the one receipt of 1000. Jobs and ledger are written separately, so an
          // end between the two would show here if it weren't settled.
          assert.equal(owedBy("c1"), amounts.reduce((sum, one) => sum + one, 0) - 1000, place);
        }
      }
      // The last state is the finished restore, and only there must the file's own job have
      // arrived.
      assert.ok(ids("jobs")!.includes("of the file"));
    });
  }
});

test("a phone that goes back while it waits for the server deletes nothing that is newer", async () => {
  for (const way of ["pull", "push"] as const) {
    beginAnew();
    take("phone", { customers: [customer("c1"), customer("deleted")] });
    await exchangeOn("phone", "tablet");
    take("phone");
    const file = fileOfPhone();
    AppDB.setSync("customers", [customer("c1"), customer("sent")] as any);
    await exchangeOn("phone");
    AppDB.append("customers", customer("just sent"));
    const road = server();
    const waits = {
      ...road,
      // Replaces one of the two calls. The restore happens when the server has answered but the
      // exchange hasn't seen the answer yet, so the exchange goes on with records that have
      // changed under it.
      async [way](body: any) {
        const answer = await road[way](body);
        restoreBackup(file);
        return answer;
      },
    };
    await (way === "pull" ? pullBackup : pushBackup)(waits);
    // the page's next turn
    await pushBackup(server());
    for (const name of ["tablet", "phone"]) {
      await exchangeOn(name);
      // On a push "just sent" had already reached the server before the going back. On a pull it
      // existed only on the phone and went with the restore.
      const newer = way === "push" ? ["just sent", "sent"] : ["sent"];
      assert.deepEqual(ids("customers")!.sort(), ["c1", "deleted", ...newer], `${way}, ${name}`);
    }
  }
});

test("a file of one user is whoever's who signs in first on its phone, and each keeps his own slot", async () => {
  const [old, next] = [user, { sub: "new number" }];
  take("old", { customers: [customer("c1")], pelmaro_team_exchanged: { teamId: "t", marks: {} } });
  addJob("j", 5000);
  await exchangeOn("old");
  const file = fileOfPhone();
  take("new");
  localStorage.removeItem("pelmaro_session");
  restoreBackup(file);

  /** What the phone and the user's slot say of the job. */
  const exchangeAs = async (who: Json) => {
    signIn(who);
    await pullBackup(server());
    await pushBackup(server());
    const { collections } = (await pack.as(who).get("backup/pull")).body;
    return [AppDB.findById("jobs", "j")?.amount, collections.jobs[0]?.amount];
  };
  // The first to sign in takes over the file's records, and they go up into his empty slot.
  assert.deepEqual(await exchangeAs(next), [5000, 5000]);
  assert.equal(AppDB.get("pelmaro_team_exchanged"), null, "the workshop is the old number's");
  Accounting.setJobAmount("j", 6000);
  assert.deepEqual(await exchangeAs(next), [6000, 6000]);
  // The old number finds 5000 in his slot: the other's 6000 was for the other only.
  assert.deepEqual(await exchangeAs(old), [5000, 5000]);
  assert.deepEqual(await exchangeAs(next), [6000, 6000]);
  assert.equal(owedBy("c1"), 6000);

  // several users' records are told apart as ever
  const ofBoth = fileOfPhone();
  take("third");
  localStorage.removeItem("pelmaro_session");
  restoreBackup(ofBoth);
  signIn({ sub: "somebody else" });
  const others = server();
  await pushBackup(others);
  assert.ok(!JSON.stringify(others.sent).includes("c1"));
});

test("what one of two numbers has deleted stays deleted for him where both go on from one file", async () => {
  const deletions: Record<string, () => unknown> = {
    job: () => AppTrash.softDeleteJob(AppDB.findById("jobs", "deleted")!),
    receipt: () => AppTrash.softDeletePayment(AppDB.list("payments")[0]!),
  };
  for (const [what, remove] of Object.entries(deletions)) {
    beginAnew();
    // Named after the test's user, so the second round doesn't find the slot of the first.
    const next = { sub: `other number of ${user.sub}` };
    take("old", { customers: [customer("c1")] });
    for (const id of ["j", "deleted"]) addJob(id, 5000);
    const receipt = { amount: 1000, date: "2025-01-01", method: "cash", note: "", allocations: [] };
    savePayment({ ...receipt, customerId: "c1" });
    await exchangeOn("old");
    const file = fileOfPhone();
    remove();
    await exchangeOn("old");
    const owed = owedBy("c1");
    // Two jobs of 5000 and a receipt of 1000: without the job 4000 are owed, without the receipt
    // 10,000.
    assert.equal(owed, what === "job" ? 4000 : 10_000);

    take("new");
    localStorage.removeItem("pelmaro_session");
    restoreBackup(file);
    // Each signs in twice on the same phone. The second time shows whether the first change of
    // user has carried a deletion over or undone it.
    for (const who of [next, user, next, user]) {
      signIn(who);
      await pullBackup(server());
      await pushBackup(server());
    }
    // The last two are new phones that hold nothing, so they show purely what each slot contains.
    // The other number never deleted anything and has all 9000.
    for (const [name, who, sum] of [
      ["old", user, owed],
      ["his next phone", user, owed],
      ["the other's next phone", next, 9000],
    ] as const) {
      take(name, {}, who);
      await pullBackup(server());
      await pushBackup(server());
      assert.equal(owedBy("c1"), sum, `${what}, ${name}`);
    }
  }
});

test("an invoice that was finished since does not come back unfinished; the old phone's comes along", async () => {
  const invoice = [{ name: "کلید", price: 5, count: 1 }];
  take("phone", { deviceUserId: "d_1", dashTheme: "pro", customers: [customer("c1")], invoice });
  await exchangeOn("phone", "other", "phone");
  const file = fileOfPhone();
  // The draft is gone because the invoice was finished; the file still has it.
  AppDB.remove("invoice");
  bringMissing(file);
  assert.equal(stored("invoice"), null);
  take("other");
  // Written as plain texts, not as JSON. `lostKeys` stays empty below, so they aren't taken for
  // damaged records.
  for (const [key, text] of Object.entries({ deviceUserId: "d_2", dashTheme: "pro" }))
    store.setItem(key, text);
  bringMissing(file);
  assert.deepEqual(
    [stored("invoice"), store.getItem("deviceUserId"), AppDB.lostKeys()],
    [invoice, "d_1", []],
  );
});

test("others' posts are the feed's to bring; one's own stands once", async () => {
  // One's own post has a local id and the id it got on publishing. The feed delivers the same post
  // under the latter.
  const own = { id: "pf_1", remoteId: "p_1", caption: "تابلو", media: [{ mediaId: "m" }] };
  take("a", { portfolio: [own, { id: "p_2", remoteId: "p_2", remote: true }] });
  const first = server();
  await pushBackup(first);
  assert.deepEqual(first.sent[0]!.portfolio, [own]);
  take("b", {
    portfolio: [
      { id: "p_1", remoteId: "p_1", remote: true },
      { id: "p_3", remoteId: "p_3", remote: true },
    ],
  });
  await pushBackup(server());
  // The feed's copy of p_1 gives way to the real post with its picture; p_3, somebody else's,
  // stays on the phone.
  assert.deepEqual(ids("portfolio")!.sort(), ["p_3", "pf_1"]);
});

test("however two phones work on the same accounts, both end with what is owed", async () => {
  const customers = [customer("c1"), customer("c2")];
  // The steps are drawn by chance but repeat exactly for the same seed, so the number in a failure
  // message is enough to see it again.
  for (let seed = 1; seed <= 60; seed++) {
    const random = seeded(seed);
    // An empty list gives `undefined`: the length 0 is replaced by 1, and there is nothing at
    // position 0.
    const pick = <T>(list: readonly T[]): T | undefined => list[random(list.length || 1)];
    const slot = memorySlot();
    phones.clear();
    inUse = "";
    take("a", { customers });
    await pushBackup(slot);
    take("b");
    await pullBackup(slot);
    let file = "";
    const [fileAt, isSignedInFirst] = [random(25), random(2)];
    for (let step = 0; step < 25; step++) {
      take(pick(["a", "b"])!);
      if (step === fileAt) file = JSON.stringify(buildPayload());
      // Phone and step together are unique, so two phones never make records with the same id.
      const id = `${inUse}${step}`;
      const customerId = pick(customers)!.id;
      const job = pick(AppDB.list("jobs").filter((one) => one.customerId === customerId));
      const payment = pick(AppDB.list("payments"));
      const amount = 500 * (1 + random(9));
      // Changes or moves the drawn job and charges for it at once; if the customer changes, the
      // charge has to move with him.
      const store = (change: object) => {
        const changed = { ...job, ...change } as Job;
        AppDB.setSync("jobs", [...AppDB.list("jobs").filter((one) => one !== job), changed]);
        Accounting.recordChargeForJob(changed);
      };
      const steps: (() => unknown)[] = [
        () => pullBackup(slot),
        () => pushBackup(slot),
        () => job && Accounting.setJobAmount(job.id, amount),
        () => job && store({ customerId: pick(customers)!.id }),
        () => job && AppTrash.softDeleteJob(job),
        () => payment && AppTrash.softDeletePayment(payment),
        () => {
          if (!job) return;
          const receipt = {
            id,
            customerId,
            amount,
            date: "2025-01-01",
            ledgerId: `led_${id}`,
            jobId: job.id,
          };
          AppDB.setSync("payments", [...AppDB.list("payments"), receipt]);
          Accounting.recordPayment(customerId, { ...receipt, id: receipt.ledgerId, paymentId: id });
        },
      ];
      // Three times in four something happens to an existing job or payment; otherwise, and as
      // long as the customer has no job, a new one is added.
      if (job && random(4)) await pick(steps)!();
      else
        AppDB.setSync("jobs", [...AppDB.list("jobs"), { id, customerId, title: id, amount, status: "done" }]);
      Accounting.settleAccounts("c1", "c2");
    }
    const exchange = async (name: string) => {
      take(name);
      await pullBackup(slot);
      await pushBackup(slot);
    };
    // Two rounds, so that what b sends in the first is heard by a in the second.
    for (const name of ["a", "b", "a", "b"]) await exchange(name);
    // a third phone, on which an old file is restored
    take("c");
    if (isSignedInFirst) await exchange("c");
    const backup = checkBackup(JSON.parse(file));
    const agree = async () => {
      for (const name of ["c", "a", "b"]) await exchange(name);
      // For each phone what the ledger says is owed, and what its jobs less its payments come to.
      const sums = ["a", "b", "c"].map((name) => {
        take(name);
        const sum = (key: "jobs" | "payments") =>
          (AppDB.list(key) as { amount?: number }[]).reduce((total, one) => total + (one.amount ?? 0), 0);
        return [
          customers.reduce((total, one) => total + Accounting.quickCustomerNet(one as Customer), 0),
          sum("jobs") - sum("payments"),
        ];
      });
      // First the phones have to agree with each other, then the ledger with the records. Each
      // check alone would miss what the other finds.
      assert.deepEqual([sums[1], sums[2]], [sums[0], sums[0]], `seed ${seed}`);
      assert.equal(sums[0]![0], sums[0]![1], `seed ${seed}`);
    };
    // The phone that exchanged first has a slot and asks only for what is missing; the other one
    // restores the whole file.
    (isSignedInFirst ? bringMissing : restoreBackup)(backup);
    await agree();

    // and he goes back to it, when no trash holds a later state of its records any more
    for (const name of ["a", "b", "c"]) {
      take(name);
      AppDB.put("appTrash", []);
    }
    restoreBackup(backup);
    await agree();
    take("a");
    for (const key of ["jobs", "payments"] as const) {
      // Going back has to give each job and payment of the file its amount again, also those
      // deleted or changed since. A list that the file lacks counts as empty.
      for (const { id, amount } of JSON.parse(backup.texts.get(key) ?? "[]"))
        assert.equal(AppDB.findById(key, id)?.amount, amount, `seed ${seed}, ${id}`);
    }
  }
});

function seeded(seed: number): (below: number) => number {
  // Never 0 for the seeds used here; from 0 the multiplication would never get away.
  let state = seed * 7919;
  // The product stays below 2 to the power of 53, so it is exact. Seed 1 begins with 7919, the
  // next state is 382,258,049, and `random(25)` gives 24: the file is then made in the last step.
  return (below) => (state = (state * 48_271) % 2_147_483_647) % below;
}

function memorySlot(slot = { collections: {}, at: null as string | null }) {
  // Goes on from the time of a given slot and otherwise from 0, as an unreadable date gives NaN.
  // Each push is one millisecond later, the first being 1970-01-01T00:00:00.001Z.
  let clock = Date.parse(slot.at ?? "") || 0;
  return {
    // A copy, so that a phone can't change the slot by working on what it was given.
    pull: async () => structuredClone(slot),
    async push({ since, collections }: { since: string | null; collections: Json }) {
      // Refuses a push from a phone that hasn't seen the newest state; otherwise it would write
      // over what another has sent.
      if (since !== slot.at) throw new Error("SLOT_CHANGED");
      // Whole collections are replaced and those not sent stay. The new object leaves the former
      // one, which a caller may still hold, as it was.
      slot = structuredClone({
        collections: { ...slot.collections, ...collections },
        at: new Date(++clock).toISOString(),
      });
      return { at: slot.at };
    },
  };
}
