/*
 * Plays two phones and a team server in one process and checks what is left on each side after
 * records are exchanged. There is a single simulated store, so the phone not in hand exists just
 * as its saved texts, and take swaps one for the other. Whatever a test reads or changes through
 * AppDB, Accounting, AppTrash or stored therefore belongs to the phone taken last. The usual
 * course is that the boss uploads, ali pulls, both edit without hearing of each other, and pulls
 * in turn must then bring them to the same records.
 */
import assert from "node:assert/strict";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, beforeEach, test } from "node:test";
import { openTeams, type Teams } from "../../host/accounts/teams.ts";
import type { Json } from "../../public/common/json.ts";
import { pushBackup } from "../../public/core/exchange/slot/backup.ts";
import {
  enterWorkshop,
  exchange,
  type TeamServer,
} from "../../public/core/exchange/workshop/team-exchange.ts";
import { hasExchanged } from "../../public/core/exchange/workshop/team-state.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay } from "../../public/core/jobs/day-log.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment, findPayment, savePayment } from "../../public/core/ledger/receipts.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { plainDay, storeDay } from "../../public/core/workers/days.ts";
import { payWorker } from "../../public/core/workers/payments.ts";
import { buildPayload, checkBackup, restoreBackup } from "../../public/media/full-backup.ts";
import { bringBack, bringOwnBack, formerStates, keepOwn } from "../../public/social/former-state.ts";
import { heldMedia } from "../media-store.ts";
import { phone, seed, stored } from "../store.ts";

/** Two phones and the server between them. */

const folder = mkdtempSync(join(tmpdir(), "teams-"));
// The folder serves the whole run, so it goes once after the last test and not between tests.
after(() => rmSync(folder, { recursive: true, force: true }));

heldMedia();

/**
 * Shared by the helpers below and set anew before each test; current is the phone whose texts are
 * now in the store.
 */
let teams: Teams;
let team: string;
let current: Phone | undefined;

/**
 * A phone as it lies aside. Its texts begin as the plain values given to phoneOf and become the
 * raw stored strings once take has put it by, so seed is handed both kinds.
 */
interface Phone {
  user: string;
  texts: Record<string, unknown>;
}

// The folder outlives a test and the boss is the same user in each, so his new team is looked up
// by its id among those he has. Clearing current matters too: otherwise the next take would copy
// the last test's store into a phone that is done with.
beforeEach(() => {
  teams = openTeams(folder);
  team = teams.create("u_boss", "").id;
  teams.join("u_ali", teams.mine("u_boss").find(({ id }) => id === team)!.inviteCode);
  current = undefined;
});

/**
 * The given records are spread last, so a test can replace the session or ledgerVersion as well as
 * add lists.
 */
const phoneOf = (user: string, records: Record<string, unknown>): Phone => ({
  user,
  texts: { pelmaro_session: { token: "t", user: { id: user } }, ledgerVersion: 3, ...records },
});

/** Takes a phone in hand: what the other one holds is put by. */
function take(next: Phone): TeamServer {
  // The store is copied out before seed fills it with the next phone's texts; the other way round
  // the edits made in hand would be lost. Taking the phone already in hand writes it out and loads
  // it again. The server returned speaks for this phone's user, but exchange reads whatever is in
  // the store, so use it while this phone is in hand.
  if (current) {
    const keys = Array.from({ length: phone.length }, (_, i) => phone.key(i)!);
    // The texts are rebuilt whole and not merged, so a key removed while the phone was in hand is
    // gone from them too.
    current.texts = Object.fromEntries(keys.map((key) => [key, phone.getItem(key)!]));
  }
  current = next;
  seed(next.texts);
  return {
    // The trip through JSON stands for the network: undefined fields drop out, and phone and
    // server never share an object. The user is read at each call, so changing next.user later
    // changes who is speaking.
    send: async (collection, operation, since) =>
      teams.apply(next.user, team, JSON.parse(JSON.stringify({ ...operation, collection, since }))),
    pull: async (since) => JSON.parse(JSON.stringify(teams.pull(next.user, team, since))),
  };
}

/**
 * Gives the number of records sent, which tests use to prove that unchanged ones stay at home.
 */
const upload = async (id: string, server: TeamServer) => (await exchange(id, server)).sent;
/**
 * A phone's first visit goes through enterWorkshop, which is given keepOwn for what the phone
 * held; later ones are plain exchanges. In pull(team, take(x)) the argument is worked out first,
 * so hasExchanged already looks at phone x.
 */
const pull = (id: string, server: TeamServer) =>
  hasExchanged(id) ? exchange(id, server) : enterWorkshop(id, server, keepOwn);

/**
 * The key must be there: stored gives null for a missing one, and the map would throw.
 */
const ids = (key: string) => stored<{ id: string }[]>(key).map(({ id }) => id);
const customer = (id: string, name = id) => ({ id, name, phone: "" });

test("what either phone changes reaches the other, and no change is lost between two pulls", async () => {
  const boss = phoneOf("u_boss", { customers: [customer("a"), customer("b"), customer("c")] });
  const ali = phoneOf("u_ali", {});
  assert.equal(await upload(team, take(boss)), 3);
  await pull(team, take(ali));
  assert.deepEqual(ids("customers"), ["a", "b", "c"]);

  // both work on while neither hears of the other
  phone.setItem("customers", JSON.stringify([customer("new"), customer("a", "اکبر"), customer("b")]));
  // Ali is put by with three changes unsent: new is added, a renamed and c left out. The boss
  // still has c and the old name of a.
  take(boss);
  phone.setItem("customers", JSON.stringify([customer("a"), customer("b", "بهار"), customer("c")]));
  // The boss sends b's new name, ali receives it and sends his three changes, and the boss needs a
  // second pull to get them.
  await pull(team, take(boss));
  await pull(team, take(ali));
  await pull(team, take(boss));
  const names = () =>
    stored<any[]>("customers")
      .map(({ name }) => name)
      .sort();
  // c is gone although the boss's list still had it: an unchanged copy must not undo a deletion.
  // The pull after this one must leave ali's phone with the same names.
  assert.deepEqual(names(), ["new", "اکبر", "بهار"]);
  await pull(team, take(ali));
  assert.deepEqual(names(), ["new", "اکبر", "بهار"]);
});

test("two phones change one customer and one job: both changes stay, and only what changed is sent", async () => {
  const job = { id: "j", title: "سیم کشی", workDays: [] };
  const boss = phoneOf("u_boss", { customers: [customer("c"), customer("d")], jobs: [job] });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(ali));
  AppDB.change("customers", "c", { address: "کرج" });
  AppDB.change("jobs", "j", { workDays: [{ id: "wd1", date: "2025-01-02" }] });
  await pull(team, take(ali));
  const server = take(boss);
  // The boss edits copies that lack ali's address and wd1, so sending them whole over the server's
  // would wipe both out.
  AppDB.change("customers", "c", { notes: "زنگ دوم" });
  AppDB.change("jobs", "j", { workDays: [{ id: "wd2", date: "2025-01-03" }] });
  // One customer and one job; customer d was not touched and is not counted.
  assert.equal(await upload(team, server), 2);
  assert.equal(await upload(team, server), 0, "pressed again it sends no old copies");
  for (const one of [boss, ali]) {
    await pull(team, take(one));
    const { address, notes } = AppDB.findById("customers", "c")!;
    assert.deepEqual([address, notes], ["کرج", "زنگ دوم"]);
    // Work days are joined by their id: neither phone's list replaces the other's.
    assert.deepEqual(
      AppDB.list("jobs")[0]!
        .workDays!.map(({ id }) => id)
        .sort(),
      ["wd1", "wd2"],
    );
  }
});

test("a change that arrives between another phone's look and its answer is not written over", async () => {
  const boss = phoneOf("u_boss", { customers: [customer("c")] });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(ali));
  const server = take(boss);
  AppDB.change("customers", "c", { notes: "زنگ دوم" });
  let first = true;
  await exchange(team, {
    ...server,
    // Ali's address reaches the server once the boss's exchange is under way, just before the
    // boss's own record. The flag lets this happen once, so if exchange sends again, that goes
    // straight through.
    async send(...one) {
      const data = { ...customer("c"), address: "کرج" };
      if (first) teams.apply("u_ali", team, { type: "upsert", collection: "customers", recordId: "c", data });
      first = false;
      return server.send(...one);
    },
  });
  await pull(team, take(ali));
  const { address, notes } = AppDB.findById("customers", "c")!;
  assert.deepEqual([address, notes], ["کرج", "زنگ دوم"]);
});

test("a shared worker's days and pay travel with him; a day that both phones logged is one", async () => {
  const boss = phoneOf("u_boss", {
    workers: [{ id: "w", name: "کریم", payType: "daily", wage: 900 }],
    workerBonuses_w: [{ id: "b", amount: 50 }],
    jobs: [{ id: "j", title: "سیم کشی", status: "todo" }],
  });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(ali));
  assert.deepEqual(ids("workerBonuses_w"), ["b"], "with the first upload");
  const day = (id: string, date: string) => ({ id, date, ...plainDay("full", 8) });
  storeDay("w", day("a1", "2025-01-02"));
  storeDay("w", day("a2", "2025-01-03"));
  // From here the boss works without knowing of a1 and a2, which ali has not sent yet.
  take(boss);
  const there = {
    workerId: "w",
    dayType: "full",
    mode: "day",
    from: "08:00",
    to: "17:00",
    hours: 8,
  } as const;
  // The boss logs through a job the same date that ali stored by hand as a1, so the two phones now
  // hold separate entries for 2025-01-02.
  changeJob("j", (job) => logDay(job, { date: "2025-01-02", assignments: [there], note: "" }));
  payWorker(AppDB.findById("workers", "w")!, { amount: 500, note: "", date: "2025-01-04", receipt: null });
  // Two rounds, since the boss's first pull comes before ali has sent his days.
  for (const one of [boss, ali, boss, ali]) await pull(team, take(one));
  for (const one of [boss, ali]) {
    take(one);
    assert.deepEqual(
      AppDB.list("workerAttendance_w")
        .map(({ date }) => date)
        .sort(),
      ["2025-01-02", "2025-01-03"],
    );
    assert.deepEqual(
      AppDB.list("workerPayments_w").map(({ amount }) => amount),
      [500],
    );
    // Two days at 900 make 1800. Had 2025-01-02 stayed double it would be three days, 2700. The
    // 500 paid does not lower the wage earned.
    assert.equal(accountOf(AppDB.findById("workers", "w")!).wage, 1800);
    // The joined day must keep its tie to the job, which only the boss's entry had.
    assert.ok(AppDB.list("workerAttendance_w").some(({ jobIds }) => jobIds?.includes("j")));
  }

  // the one makes a whole day of a half, the other adds the second half on another job
  const half = { id: "h1", date: "2025-01-05", ...plainDay("half", 8), jobIds: ["j"] };
  storeDay("w", half);
  await pull(team, take(ali));
  await pull(team, take(boss));
  // The boss turns h1 into a whole day under the same id, while ali, who has not heard of it, adds
  // h2 for the same date.
  storeDay("w", day("h1", half.date), half);
  take(ali);
  storeDay("w", { ...half, id: "h2", jobIds: ["k"] });
  for (const one of [ali, boss, ali]) {
    await pull(team, take(one));
    // Three dates at 900 make 2700: the whole day and the extra half on 2025-01-05 count as one
    // day, not one and a half. The boss is checked as soon as he has pulled.
    if (one === boss) assert.equal(accountOf(AppDB.findById("workers", "w")!).wage, 2700);
  }
  assert.equal(accountOf(AppDB.findById("workers", "w")!).wage, 2700);
});

test("a server that keeps no workers' days costs nobody his", async () => {
  const boss = phoneOf("u_boss", { workers: [{ id: "w", name: "کریم" }], workerAttendance_w: [{ id: "d" }] });
  const server = take(boss);
  // Refuses workerRecords when sent and leaves that collection out of its answers. Upload and pull
  // must still succeed, and a collection that is absent must not be read as one whose records were
  // all deleted.
  const bare: TeamServer = {
    send: (collection, operation) =>
      collection !== "workerRecords"
        ? server.send(collection, operation, "")
        : Promise.reject(new Error("نه")),
    async pull(since) {
      const { workerRecords: _, ...collections } = (await server.pull(since)).collections as Json;
      return { collections, serverTime: new Date().toISOString() };
    },
  };
  await upload(team, bare);
  await pull(team, bare);
  assert.deepEqual(ids("workerAttendance_w"), ["d"]);
});

test("what was corrected while it was being sent stays corrected, also the workshop's very first", async () => {
  const receipt = { amount: 2000, date: "2025-01-02", method: "cash", note: "" };
  await upload(team, take(phoneOf("u_boss", { customers: [customer("c")] })));
  const ali = phoneOf("u_ali", {});
  const server = take(ali);
  await pull(team, server);
  const { id } = savePayment({ ...receipt, customerId: "c", allocations: [] })!;
  const invoice = { id: "i", customerId: "c", total: 2000 };
  AppDB.append("savedInvoices", invoice as any);
  // Kept to be put back after the pull: the server then has the receipt and the invoice at 2000
  // while the phone has no note of having sent them.
  const before = phone.getItem("pelmaro_team_exchanged")!;
  await pull(team, server);
  // he has left the page before the server's answer was noted
  phone.setItem("pelmaro_team_exchanged", before);
  // The text was written past AppDB, so what AppDB has already read must be dropped before the
  // edits.
  AppDB.invalidate();
  editPayment(id, { ...receipt, amount: 3000 });
  AppDB.change("savedInvoices", "i", { total: 3000 });
  await pull(team, server);
  // The server's 2000 differs from the phone's 3000 with no note of which came later; the phone's
  // correction has to win.
  assert.deepEqual([findPayment(id)!.amount, AppDB.list("savedInvoices")[0]!.total], [3000, 3000]);
});

test("a list that a phone has lost comes back from the workshop, and is deleted nowhere", async () => {
  const server = take(phoneOf("u_boss", { customers: [customer("a"), customer("b")] }));
  await upload(team, server);
  phone.removeItem("customers");
  // No room is left, so the lost list cannot be written back and the pull must fail. The next
  // pull, with room again, still has to see the list as lost and not as deleted.
  phone.limit = phone.size();
  await assert.rejects(pull(team, server), /حافظه/);
  phone.limit = 5_000_000;
  await pull(team, server);
  assert.deepEqual(ids("customers"), ["a", "b"]);
  // one that can't be read is begun anew
  phone.setItem("customers", "[{");
  AppDB.invalidate();
  AppDB.append("customers", customer("c"));
  await pull(team, server);
  assert.deepEqual(ids("customers").sort(), ["a", "b", "c"]);
  // The server is asked too: a and b were never deleted there, and c has been added.
  assert.equal((teams.pull("u_boss", team, "").collections.customers as unknown[]).length, 3);
});

test("what two phones were paid for one job counts together on both", async () => {
  const job = { id: "j", title: "", customerId: "c", amount: 1000, scheduledAt: "2025-01-01" };
  const boss = phoneOf("u_boss", { customers: [customer("c")], jobs: [job] });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(ali));
  Accounting.recordPayment("c", { amount: 300, jobId: "j" });
  take(boss);
  Accounting.recordPayment("c", { amount: 200, jobId: "j" });
  // Each phone's job knows just its own payment, 300 or 200, so the second round is needed for
  // both to hold the two.
  for (const one of [boss, ali, boss, ali]) await pull(team, take(one));
  for (const one of [boss, ali]) {
    take(one);
    // 300 and 200 make 500 paid, and 1000 less 500 leaves a balance of 500. Taking either phone's
    // paidAmount as it stood would give 300 or 200.
    assert.equal(stored<any[]>("jobs")[0].paidAmount, 500);
    assert.equal(Accounting.calcCustomerFinance({ id: "c", name: "" } as any).balance, 500);
  }
});

test("who and what one phone deletes while the other changes it is there again, with its money", async () => {
  const job = { id: "j", title: "", customerId: "c", amount: 1000, scheduledAt: "2025-01-01" };
  const boss = phoneOf("u_boss", { customers: [customer("c")], jobs: [job] });
  const ali = phoneOf("u_ali", {});
  const receipt = { amount: 300, date: "2025-01-02", method: "cash", note: "" };
  take(boss);
  const { id } = savePayment({ ...receipt, customerId: "c", allocations: [] })!;
  await upload(team, take(boss));
  await pull(team, take(ali));
  AppTrash.softDeletePayment(findPayment(id));
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "c"));
  // Ali's deletions reach the server before the boss, who has not heard of them, makes his
  // changes.
  await pull(team, take(ali));
  take(boss);
  editPayment(id, { ...receipt, note: "نقد داد" });
  AppDB.setSync("customers", [customer("c", "رضا")] as any);
  for (const one of [boss, ali, boss, ali]) await pull(team, take(one));
  for (const one of [boss, ali]) {
    take(one);
    assert.deepEqual([findPayment(id)?.note, AppDB.list("customers")[0]!.name], ["نقد داد", "رضا"]);
    // The job's 1000 less the receipt of 300; without the receipt it would be 1000.
    assert.equal(Accounting.calcCustomerFinance({ id: "c", name: "" } as any).balance, 700);
  }
});

// The result must not hang on who comes first, so the same story runs in both orders. Whoever
// begins also pulls last, to hear the other's answer.
for (const first of ["payer", "deleter"]) {
  test(`a customer whom one phone deletes while the other is paid by him is there again; the ${first} exchanges first`, async () => {
    const job = { id: "j", title: "", customerId: "c", amount: 1000, scheduledAt: "2025-01-01" };
    const boss = phoneOf("u_boss", { customers: [customer("c")], jobs: [job] });
    const ali = phoneOf("u_ali", {});
    take(boss);
    Accounting.recordChargeForJob(AppDB.list("jobs")[0]!);
    await upload(team, take(boss));
    await pull(team, take(ali));
    AppTrash.softDeleteCustomer(AppDB.findById("customers", "c"));
    take(boss);
    savePayment({
      customerId: "c",
      amount: 300,
      date: "2025-01-02",
      method: "cash",
      note: "",
      allocations: [],
    });
    for (const one of first === "payer" ? [boss, ali, boss] : [ali, boss, ali]) await pull(team, take(one));
    for (const one of [boss, ali]) {
      take(one);
      // The customer must be in the list and no longer in the trash, on both phones; were he in
      // both, he could be restored twice.
      assert.deepEqual([ids("customers"), AppTrash.list().length], [["c"], 0]);
      assert.equal(Accounting.calcCustomerFinance(customer("c") as any).balance, 700);
    }
  });
}

test("an invoice deleted on one phone and renamed on the other is there again with what was paid for it", async () => {
  const boss = phoneOf("u_boss", { customers: [customer("c")] });
  const ali = phoneOf("u_ali", {});
  take(boss);
  const items = [{ id: "l", name: "کابل", count: 1, price: 200 }];
  Accounting.saveInvoice({
    id: "i",
    title: "",
    customerId: "c",
    date: "2025-01-01",
    items,
    total: 200,
  } as any);
  const paid = { type: "invoice" as const, refId: "i", amount: 200 };
  const receipt = { amount: 200, date: "2025-01-02", method: "cash", note: "" };
  savePayment({ ...receipt, customerId: "c", allocations: [paid] });
  await upload(team, take(boss));
  await pull(team, take(ali));
  AppTrash.softDeleteInvoice(AppDB.findById("savedInvoices", "i"));
  take(boss);
  Accounting.saveInvoice({ ...AppDB.findById("savedInvoices", "i")!, title: "تابلو" });
  for (const one of [boss, ali, boss]) await pull(team, take(one));
  for (const one of [boss, ali]) {
    take(one);
    assert.deepEqual([AppDB.list("payments")[0]?.amount, AppTrash.list().length], [200, 0]);
    // The invoice of 200 less the 200 paid for it. A nonzero balance would mean that one came back
    // without the other.
    assert.equal(Accounting.calcCustomerFinance({ id: "c", name: "" } as any).balance, 0);
  }
});

test("a receipt that another phone has put right and given back is not restored a second time", async () => {
  const boss = phoneOf("u_boss", { customers: [customer("c")] });
  const ali = phoneOf("u_ali", {});
  const receipt = { amount: 300, date: "2025-01-02", method: "cash", note: "" };
  take(boss);
  const { id } = savePayment({ ...receipt, customerId: "c", allocations: [] })!;
  await upload(team, take(boss));
  await pull(team, take(ali));
  AppTrash.softDeletePayment(findPayment(id));
  take(boss);
  editPayment(id, { ...receipt, date: "2025-01-03" });
  for (const one of [boss, ali]) await pull(team, take(one));
  // One receipt and an empty trash on ali's phone: the corrected copy takes the place of the one
  // he deleted, so nothing is left there to restore as a second receipt.
  assert.deepEqual([AppDB.list("payments").length, AppTrash.list().length], [1, 0]);
});

test("a job deleted on one phone and changed on the other is there again with what was paid for it", async () => {
  const job = { id: "j", title: "", customerId: "c", amount: 1000, scheduledAt: "2025-01-01" };
  const boss = phoneOf("u_boss", { customers: [customer("c")], jobs: [job] });
  const ali = phoneOf("u_ali", {});
  take(boss);
  const paid = { type: "job" as const, refId: "j", amount: 300 };
  savePayment({
    customerId: "c",
    amount: 300,
    date: "2025-01-02",
    method: "cash",
    note: "",
    allocations: [paid],
  });
  await upload(team, take(boss));
  await pull(team, take(ali));
  AppTrash.softDeleteJob(AppDB.findById("jobs", "j"));
  await pull(team, take(ali));
  take(boss);
  Accounting.setJobAmount("j", 1200);
  // Ali pulls twice running on purpose: the second time must not bring the job or its payment back
  // again.
  for (const one of [boss, ali, ali, boss]) await pull(team, take(one));
  for (const one of [boss, ali]) {
    take(one);
    assert.deepEqual([AppDB.list("payments").length, AppTrash.list().length], [1, 0]);
    // The new amount of 1200 less the 300 paid.
    assert.equal(Accounting.calcCustomerFinance({ id: "c", name: "" } as any).balance, 900);
  }
});

test("a restored file brings deleted records back to the workshop, and takes nothing that is newer", async () => {
  const boss = phoneOf("u_boss", {
    customers: [customer("a"), customer("b")],
    workers: [{ id: "w", name: "" }],
  });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(boss));
  // The file knows a, b and the worker without pay. After it the worker is paid 500, b is deleted
  // and new is added, and the workshop learns all this before the file is restored.
  const file = JSON.stringify(buildPayload());
  payWorker(AppDB.findById("workers", "w")!, { amount: 500, note: "", date: "2025-01-04", receipt: null });
  AppDB.setSync("customers", [customer("a"), customer("new")] as any);
  await pull(team, take(boss));
  await pull(team, take(ali));
  take(boss);
  restoreBackup(checkBackup(JSON.parse(file)));
  for (const one of [boss, ali]) {
    await pull(team, take(one));
    // b returns though the workshop had it deleted, while new and the 500, which the file lacks,
    // are not taken for deletions.
    assert.deepEqual(ids("customers").sort(), ["a", "b", "new"]);
    assert.equal(AppDB.list("workerPayments_w")[0]?.amount, 500);
  }
});

test("a record saved while the answer is on its way stays, and is sent", async () => {
  const boss = phoneOf("u_boss", { customers: [customer("a")] });
  const server = take(boss);
  await upload(team, server);
  let first = true;
  await pull(team, {
    ...server,
    // The new customer is written after the server has made its answer and before exchange sees
    // it. An exchange that wrote its earlier reading of the list back would lose this record.
    pull: async (since) => {
      const answer = await server.pull(since);
      if (first) phone.setItem("customers", JSON.stringify([customer("late"), customer("a")]));
      first = false;
      return answer;
    },
  });
  assert.deepEqual(ids("customers").sort(), ["a", "late"]);
  assert.equal((teams.pull("u_boss", team, "").collections.customers as unknown[]).length, 2);
});

test("an upload that breaks off is finished by the next exchange", async () => {
  const server = take(phoneOf("u_boss", { customers: [customer("a"), customer("b"), customer("c")] }));
  let left = 1;
  const failing = {
    ...server,
    // The first call goes through and the second is refused, so the server is left with part of
    // the list. The check inside proves that the phone is marked as having exchanged before its
    // first record leaves; without the mark the next pull would enter as a newcomer.
    send(...one: Parameters<TeamServer["send"]>) {
      assert.ok(hasExchanged(team), "a phone that stops here knows of it");
      return left-- ? server.send(...one) : Promise.reject(new Error("قطع"));
    },
  };
  await assert.rejects(upload(team, failing), { message: "قطع" });
  await pull(team, server);
  assert.deepEqual(ids("customers"), ["a", "b", "c"]);
});

test("a full workshop takes what makes it smaller, and says why the rest waits", async () => {
  const server = take(phoneOf("u_boss", { customers: [customer("a"), customer("b")] }));
  await upload(team, server);
  AppDB.setSync("customers", [customer("a"), { ...customer("c"), notes: "x".repeat(100) }]);
  const full: TeamServer = {
    ...server,
    // Just the new record c is refused. The deletion of b must get through all the same, because
    // that is what makes room.
    send: async (collection, operation, since) => {
      if (operation.recordId === "c") throw new Error("جای کارگاه روی سرور پر است.");
      return server.send(collection, operation, since);
    },
  };
  const held = async () =>
    ((await server.pull("")).collections as Record<string, Json[]>).customers!.map(({ id }) => id);
  // The upload still fails with the server's own words, so the user learns why c is waiting. The
  // later upload to a server with room sends it.
  await assert.rejects(upload(team, full), /جای کارگاه/);
  assert.deepEqual(await held(), ["a"]);
  await upload(team, server);
  assert.deepEqual(await held(), ["a", "c"]);
});

test("the first pull keeps what it replaces, and it can be brought back", async () => {
  await upload(team, take(phoneOf("u_boss", { customers: [customer("boss")], ledger: [{ id: "l" }] })));
  const own = { customers: [customer("own")], payments: [{ id: "p", customerId: "own", amount: 5 }] };
  const server = take(phoneOf("u_ali", { ...own, ledgerVersion: "" }));
  assert.ok(!hasExchanged(team), "nothing is pulled by the clock before");
  await pull(team, server);
  // Ali's payment is gone from the list because the workshop has none: the first pull replaces his
  // records and does not mix them in.
  assert.deepEqual([ids("customers"), ids("payments"), stored("ledgerVersion")], [["boss"], [], 3]);

  AppDB.append("customers", customer("unsent") as any);
  // The second argument is a callback that must not be called here; assert.fail would end the
  // test.
  await bringOwnBack(false, assert.fail);
  assert.deepEqual([ids("customers"), ids("payments")], [["own"], ["p"]]);
  assert.ok(!hasExchanged(team));

  // Going back to his own records has put the workshop's by in turn, with the customer that was
  // never sent, and the pull below then delivers it.
  await bringBack(formerStates()[0]!);
  assert.deepEqual(ids("customers"), ["boss", "unsent"], "so is what the workshop has not got");
  await pull(team, server);
  assert.equal((teams.pull("u_boss", team, "").collections.customers as unknown[]).length, 2);
  await bringOwnBack(true, assert.fail);
  assert.deepEqual([ids("customers"), formerStates()], [["own"], []], "also after a second visit");
});

test("what another user has left on the manager's phone gets into no workshop of his", async () => {
  const server = take(
    phoneOf("u_sara", { customers: [customer("hers")], jobs: [{ id: "j", customerId: "hers" }] }),
  );
  const slot = { pull: async () => ({}), push: async () => ({ at: "1" }) };
  await pushBackup(slot);
  AppDB.put("pelmaro_session" as any, { token: "t", user: { id: "u_boss" } } as any);
  await pushBackup(slot);
  AppDB.append("customers", customer("his") as any);
  // The server made for u_sara reads the user at each call, so from here on it speaks for the
  // boss, who belongs to the team.
  current!.user = "u_boss";
  await upload(team, server);
  const { customers, jobs } = teams.pull("u_boss", team, "").collections as Record<string, { id: string }[]>;
  // Her customer and job are not sent, yet her customer stays on the phone beside his: they are
  // held back, not deleted.
  assert.deepEqual([customers!.map(({ id }) => id), jobs, ids("customers")], [["his"], [], ["hers", "his"]]);
});

test("a full store keeps what it had, and the pull counts as not done", async () => {
  const long = "x".repeat(3000);
  await upload(team, take(phoneOf("u_boss", { customers: [customer("a", long)], workers: [{ id: "w" }] })));
  const server = take(phoneOf("u_ali", { customers: [customer("own")] }));
  // There is room for 1000 more, too little for the name of 3000 that the workshop's customer
  // carries.
  phone.limit = phone.size() + 1000;
  await assert.rejects(pull(team, server), /حافظه/);
  // The old list is whole and no sync mark is written, so a later pull does not take the missing
  // records for received.
  assert.deepEqual([ids("customers"), stored("pelmaro_team_sync_meta")], [["own"], null]);
});

test("a member brings himself to the workshop and none of his own workers, and everybody is himself", async () => {
  // Both phones call their own user wk_self, so the two ids clash as soon as the records meet.
  const self = { id: "wk_self", name: "رئیس", isSelf: true };
  const job = { id: "j", title: "", workerIds: ["wk_self"], workerFixedPay: { wk_self: 7 } };
  await upload(team, take(phoneOf("u_boss", { workers: [self, { id: "w1", name: "کریم" }], jobs: [job] })));
  const ali = phoneOf("u_ali", {
    workers: [
      { id: "wk_self", name: "علی", isSelf: true },
      { id: "paid", name: "حسن" },
      { id: "idle", name: "ناصر" },
    ],
    workerPayments_paid: [{ id: "p1", amount: 100 }],
    ledger: [{ id: "l1", type: "wage", workerId: "paid", amount: 100 }],
  });
  await pull(team, take(ali));
  const workers = stored<any[]>("workers");
  // On ali's phone wk_self stays ali, and the boss comes in as an ordinary worker. Neither paid
  // nor idle is carried along.
  assert.deepEqual(
    workers.map(({ name, isSelf }) => [name, !!isSelf]),
    [
      ["علی", true],
      ["رئیس", false],
      ["کریم", false],
    ],
  );
  assert.deepEqual([ids("ledger"), stored("workerPayments_paid")], [[], null]);
  const [shared] = stored<any[]>("jobs");
  // The job named wk_self, meaning the boss. Here it must point to the id he has been given on
  // this phone, in the list and in the key of the fixed pay alike, or ali would get the boss's job
  // and his 7.
  assert.deepEqual([shared.workerIds, shared.workerFixedPay], [[workers[1].id], { [workers[1].id]: 7 }]);

  await pull(team, take(ali)); // his own worker is sent
  await pull(team, take(current!));
  // A new phone of the boss with no records: there wk_self must mean the boss again, in the
  // workers and in the job, with ali as somebody else.
  const boss = phoneOf("u_boss", {});
  await pull(team, take(boss));
  const own = stored<any[]>("workers").filter(({ id }) => id === "wk_self");
  assert.deepEqual(
    own.map(({ name }) => name),
    ["رئیس"],
  );
  assert.deepEqual(stored<any[]>("jobs")[0].workerIds, ["wk_self"]);
  assert.ok(stored<any[]>("workers").some(({ name }) => name === "علی"));
});

test("a picture that one phone has given up for room stays on the others and in the workshop", async () => {
  const proofImage = `data:image/jpeg;base64,${"A".repeat(3000)}`;
  const payment = { id: "p", customerId: "", amount: 5, date: "2025-01-01", note: "", proofImage };
  const boss = phoneOf("u_boss", { payments: [payment] });
  const ali = phoneOf("u_ali", {});
  await upload(team, take(boss));
  await pull(team, take(ali));
  // Only 10 are left for a job of over 1000, so the append can succeed only by giving up the
  // stored picture, which the null below confirms.
  phone.limit = phone.size() + 10;
  assert.ok(AppDB.append("jobs", { id: "j", title: "x".repeat(1000) } as any));
  phone.limit = 5_000_000;
  const proof = () => stored<any>("payments")[0].proofImage;
  assert.equal(proof(), null);
  assert.equal(await upload(team, take(ali)), 1, "the job alone");
  // Now the payment really has changed and is sent without its picture. The missing picture must
  // not count as a change, or it would be wiped from the workshop and from the boss's phone.
  AppDB.change("payments", "p", { note: "نقد" });
  await upload(team, take(ali));
  assert.equal(proof(), null);
  const server = take(boss);
  await upload(team, server);
  assert.deepEqual([proof(), stored<any>("payments")[0].note], [proofImage, "نقد"]);
  const held: any = (await server.pull("")).collections;
  assert.equal(held.payments[0].proofImage, proofImage);
});
