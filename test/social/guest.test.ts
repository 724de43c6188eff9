/*
 * These tests follow a member who keeps his own books, backs them up and works in somebody else's
 * workshop, and they check that the two sets of records never mix. One simulated phone store is
 * swapped between several named phones, the backup slot is a plain object behind `server`, and the
 * workshop is the real host code on a temporary folder. Before each test the boss makes a new
 * workshop with one customer, ali joins it, and his first phone backs up the customers "own" and
 * "deleted". From there a test enters, works, backs up and leaves, and compares what the phone
 * shows (`ids`) with what the slot holds (`inSlot`).
 */
import assert from "node:assert/strict";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, beforeEach, test } from "node:test";
import { openTeams } from "../../host/accounts/teams.ts";
import type { Json } from "../../public/common/json.ts";
import { hasUnsent, pullBackup, pushBackup } from "../../public/core/exchange/slot/backup.ts";
import {
  enterWorkshop,
  exchange,
  type Operation,
} from "../../public/core/exchange/workshop/team-exchange.ts";
import { changeSettings, loadSettings } from "../../public/core/invoices/settings.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { replaceStore } from "../../public/core/store/whole-store.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { bringMissing, buildPayload, checkBackup, restoreBackup } from "../../public/media/full-backup.ts";
import { bringBack, bringOwnBack, formerStates, keepOwn, leftIn } from "../../public/social/former-state.ts";
import { heldMedia } from "../media-store.ts";
import { phone, seed, stored } from "../store.ts";

/** A member with books of his own, his phones, his backup slot, and the workshop in which he works. */

const folder = mkdtempSync(join(tmpdir(), "guest-"));
after(() => rmSync(folder, { recursive: true, force: true }));

/**
 * What is put aside on entering is kept here as well; one test clears it to take the phone's own
 * copy away.
 */
const media = heldMedia();

/**
 * Going through JSON gives what a network would give: no object is shared between the phone and
 * the host, and undefined fields vanish.
 */
const copied = <T>(value: T): T => JSON.parse(JSON.stringify(value));
const customer = (id: string, more: object = {}) => ({ id, name: id, phone: "", ...more }) as any;
const ids = () => AppDB.list("customers").map(({ id }) => id);

let slot: { collections: Json; at: string | null };
const server = {
  pull: async () => structuredClone(slot),
  // A phone may push only if it has seen the latest stamp, so a pull has to come first. The new
  // stamp is one millisecond after the last, whatever the clock says: an empty slot gets
  // 2025-01-01T00:00:00.001Z, the next push .002. Collections that are not sent keep what the slot
  // had.
  async push({ since, collections }: { since: string | null; collections: Json }) {
    if (since !== slot.at) throw new Error("SLOT_CHANGED");
    const at = new Date(Date.parse(slot.at ?? "2025-01-01") + 1).toISOString();
    slot = structuredClone({ collections: { ...slot.collections, ...collections }, at });
    return { at };
  },
};
/**
 * The pull comes first because a push with an outdated stamp is refused.
 */
const backUp = async () => {
  await pullBackup(server);
  await pushBackup(server);
};
const inSlot = () => (slot.collections.customers as Json[]).map(({ id }) => id);

let teams: ReturnType<typeof openTeams>;
let team: string;
const workshop = {
  pull: async (since: string) => copied(teams.pull("ali", team, since)),
  send: async (collection: string, operation: Operation, since: string) =>
    teams.apply("ali", team, copied({ ...operation, collection, since })),
};
/**
 * `keepOwn` is handed over so that the member's books are put aside before the workshop's records
 * take their place.
 */
const enter = () => enterWorkshop(team, workshop, keepOwn);
const work = () => exchange(team, workshop);
/**
 * The pull is only a way out for when the phone's own copy is gone; with the copy there, leaving
 * restores the books from it.
 */
const leave = () => bringOwnBack(true, () => pullBackup(server));

const phones = new Map<string, Record<string, string>>();
let inHand = "";
const texts = () =>
  Object.fromEntries(
    Array.from({ length: phone.length }, (_, i) => phone.key(i)!).map((key) => [key, phone.getItem(key)!]),
  );
const session = { pelmaro_session: { token: "t", user: { id: "ali" } } };

/**
 * It puts down the phone in hand and picks up another. The store's texts are saved under the old
 * name, then those of the new one are loaded. A name not seen before starts with the session and
 * the given records; for a known one `records` is ignored. At the first call in a test `inHand` is
 * empty, so what the test before has left goes under a name that nobody takes up.
 */
function take(name: string, records: Json = {}): void {
  phones.set(inHand, texts());
  inHand = name;
  seed(phones.get(name) ?? { ...session, ...records });
}

/**
 * A worker's days lie in a collection named after his id, so the tests can see whether such
 * collections move together with the customers.
 */
const crew = { workers: [{ id: "w", name: "کریم" }], workerAttendance_w: [{ id: "d", date: "2025-01-02" }] };
const days = () => AppDB.list("workerAttendance_w").map(({ id }) => id);

// The folder outlives a single test, so a new workshop is made each time and its id is kept in
// `team`. The backup at the end matters: the tests count on the slot holding both customers before
// anybody enters.
beforeEach(async () => {
  phones.clear();
  inHand = "";
  slot = { collections: {}, at: null };
  teams = openTeams(folder);
  team = teams.create("boss", "").id;
  teams.join("ali", teams.mine("boss").find(({ id }) => id === team)!.inviteCode);
  const data = customer("of the workshop");
  teams.apply("boss", team, { type: "upsert", collection: "customers", recordId: data.id, data });
  take("first", { customers: [customer("own"), customer("deleted")], ledgerVersion: 3, ...crew });
  await backUp();
});

test("a member's backup keeps his own books while he works in the workshop, and leaving brings them back", async () => {
  take("second");
  await backUp();
  take("first");
  await enter();
  assert.deepEqual(ids(), ["of the workshop"]);
  AppDB.append("customers", customer("made there"));
  // Categories, unlike customers, are not bound to one set of books, so this change made in the
  // workshop must still reach his slot.
  AppDB.put("userCategories", [{ id: "f", name: "" }] as any);
  await work();
  await backUp();
  assert.ok(!hasUnsent());
  assert.deepEqual(
    [inSlot(), ids()],
    [
      ["own", "deleted"],
      ["of the workshop", "made there"],
    ],
  );
  assert.equal((slot.collections.userCategories as Json[]).length, 1, "the rest goes on");

  // his other phone works on in his own books
  take("second");
  await backUp();
  // The second phone leaves out "deleted", adds "new" and changes "own". The first one pulls this
  // while it still shows the workshop's records.
  AppDB.put("customers", [customer("own", { notes: "زنگ دوم" }), customer("new")]);
  await backUp();
  take("first");
  await backUp();
  await leave();
  // Leaving gives the state from before he entered. What the other phone did arrives only with the
  // next backup, which turns own and deleted into own and new.
  assert.deepEqual([ids(), days()], [["own", "deleted"], ["d"]], "at once, without a network");
  await backUp();
  assert.deepEqual(
    [ids(), AppDB.list("customers")[0]!.notes, inSlot()],
    [["own", "new"], "زنگ دوم", ["own", "new"]],
  );
  assert.deepEqual(
    (teams.pull("boss", team, "").collections.customers as Json[]).map(({ id }) => id),
    ["of the workshop", "made there"],
  );
});

/** Ways in which the member's phone loses what it knew of his own books. */
const losses: Record<string, () => void> = {
  "loses the phone": () => take("new"),
  "signs out and in": () => {
    // Signing out empties the store but for the record of what was put aside. The session went as
    // well, so it is written again for the same user.
    replaceStore(new Map(), (key) => key === "pelmaro_team_former");
    phone.setItem("pelmaro_session", JSON.stringify(session.pelmaro_session));
  },
};
for (const [loss, lose] of Object.entries(losses)) {
  test(`a member who ${loss} finds his own books in his backup`, async () => {
    await enter();
    await backUp();
    lose();
    await backUp();
    // Once the slot has brought everything back, nothing is left for a former state to offer, so
    // the list is empty.
    assert.deepEqual([ids(), inSlot(), formerStates()], [["own", "deleted"], ["own", "deleted"], []]);
    assert.deepEqual(days(), ["d"]);
    await enter();
    assert.deepEqual([ids(), days()], [["of the workshop"], []]);
    await leave();
    assert.deepEqual(ids(), ["own", "deleted"]);
  });
}

test("without its copy the phone takes the member's books from his backup, or stays as it is", async () => {
  await enter();
  media.clear();
  // The pull fails and there is no copy, so leaving has to fail before it touches the workshop's
  // records on the phone.
  await assert.rejects(bringOwnBack(true, () => Promise.reject(new Error("قطع"))));
  assert.deepEqual(ids(), ["of the workshop"]);
  await leave();
  await backUp();
  assert.deepEqual(
    [ids(), inSlot()],
    [
      ["own", "deleted"],
      ["own", "deleted"],
    ],
  );
});

test("a full phone neither enters a workshop nor leaves it by halves", async () => {
  // A hundred characters of room are too few to enter. The failed attempt must leave his books in
  // use and the backup running, which the deletion that follows shows by reaching the slot.
  phone.limit = phone.size() + 100;
  await assert.rejects(enter(), /حافظه/);
  assert.deepEqual(ids(), ["own", "deleted"]);
  AppDB.drop("customers", "deleted");
  phone.limit = 5_000_000;
  await backUp();
  assert.deepEqual(inSlot(), ["own"], "the backup goes on");

  AppDB.append("customers", customer("long", { notes: "x".repeat(3000) }));
  await backUp();
  await enter();
  // His own books now hold a note of 3000 characters, so 1000 more do not let them back in. Until
  // there is room he stays in the workshop, and the backup made meanwhile must not put its
  // customers into his slot.
  phone.limit = phone.size() + 1000;
  await assert.rejects(leave(), /حافظه/);
  await backUp();
  assert.deepEqual([ids(), inSlot()], [["of the workshop"], ["own", "long"]]);
  phone.limit = 5_000_000;
  await leave();
  assert.deepEqual(ids(), ["own", "long"]);
});

const prices = { space: "mine", folders: [{ id: "f", name: "سیمکشی" }] } as any;
/**
 * These are the keys under which half-done invoices lie. Some name a customer, who would not be
 * found among the other set of books.
 */
const unfinished = (customerId: string) => ({
  invoice: [{ name: `for ${customerId}`, price: 5 }],
  invoiceDraft: { form: { customerId, items: [] } },
  nostalgicInvoiceDraft: { customerId },
  unfinishedInvoices: { nobody: { rows: [], forms: {} } },
  invoiceEditDrafts: { i: { form: {}, base: "" } },
  nostalgicEditDrafts: { i: { form: {}, base: "" } },
});
const begin = (customerId: string) => {
  for (const [key, value] of Object.entries(unfinished(customerId))) AppDB.putAny(key, value);
  phone.setItem("viewCustomerId", customerId);
};
/**
 * The labels are sorted so that two states compare equal whatever the order in the trash.
 */
const unsaved = () => ({
  invoices: Object.fromEntries(Object.keys(unfinished("")).map((key) => [key, stored(key)])),
  shown: phone.getItem("viewCustomerId"),
  trash: AppTrash.list()
    .map(({ label }) => label)
    .sort(),
  next: loadSettings().nextNum,
});
const nothing = Object.fromEntries(Object.keys(unfinished("")).map((key) => [key, null]));

test("unfinished invoices, the trash and the numbering stay with the books that they belong to", async () => {
  changeSettings({ nextNum: 7 });
  begin("own");
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "deleted"));
  AppTrash.softDeleteWage({ ...prices, label: "his prices" });
  const before = unsaved();
  // the application ends before the workshop's records are in
  await assert.rejects(
    enterWorkshop(team, workshop, () => keepOwn().then(() => Promise.reject(new Error()))),
  );
  assert.deepEqual([unsaved(), formerStates()], [before, []]);

  await enter();
  // The deleted customer stays behind with his books, while the deleted price list comes along, as
  // it belongs to neither set. The numbering starts at 1001 and does not go on from his 7.
  assert.deepEqual(unsaved(), { invoices: nothing, shown: null, trash: ["his prices"], next: 1001 });
  changeSettings({ nextNum: 5002, footer: "سپاس" });
  begin("of the workshop");
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "of the workshop"));
  AppTrash.softDeleteWage({ ...prices, label: "more prices" });
  const there = unsaved();
  await work();
  await backUp();
  // The workshop has reached 5002 by now, yet his slot must keep the number of his own books.
  assert.equal((slot.collections.invoiceSettings as Json).nextNum, 7);

  await leave();
  // His 7, his drafts and his deleted customer are back. The price list deleted in the workshop
  // came with him, and so did the footer, though it is stored beside the number that did not.
  assert.deepEqual(unsaved(), { ...before, trash: [...before.trash, "more prices"] });
  assert.equal(loadSettings().footer, "سپاس");
  await bringBack((await leftIn(team))!);
  assert.deepEqual(unsaved(), there);
  await work();
  await leave();
  losses["signs out and in"]!();
  await backUp();
  assert.equal(await leftIn("another"), null);
  assert.ok(await leftIn(team), "also after signing out");
});

test("an invoice begun before a member entered is there after he has signed out in the workshop", async () => {
  begin("own");
  await enter();
  losses["signs out and in"]!();
  await backUp();
  // The backup has brought the customers, but the drafts are only in what was put aside, so this
  // has to be fetched separately.
  await bringBack(formerStates()[0]!);
  assert.deepEqual([unsaved().invoices, ids()], [unfinished("own"), ["own", "deleted"]]);
});

test("what was put aside before a sign-out brings back nothing that was deleted since", async () => {
  AppDB.put("customerBonuses", [{ id: "b", customerId: "own", amount: 5 }] as any);
  await enter();
  losses["signs out and in"]!();
  await backUp();
  AppTrash.softDeleteCustomer(AppDB.findById("customers", "deleted"));
  AppDB.append("customers", customer("new"));
  await backUp();
  assert.equal(formerStates().length, 1, "the tips are in no slot");
  // The old state still lists "deleted" and knows nothing of "new". Bringing it back may add only
  // the tips, and must not undo what was deleted or added since then.
  await bringBack(formerStates()[0]!);
  await backUp();
  assert.deepEqual(
    [ids(), inSlot()],
    [
      ["own", "new"],
      ["own", "new"],
    ],
  );
  assert.equal(stored<Json[]>("customerBonuses").length, 1);
});

test("a full backup made in the workshop is the workshop's on another phone too", async () => {
  await enter();
  const file = JSON.stringify(buildPayload());
  take("new");
  // The file has to carry the mark of the workshop with it. Without that the next backup would
  // take its customer for one of the member's own and overwrite the slot.
  restoreBackup(checkBackup(JSON.parse(file)));
  await backUp();
  assert.deepEqual([ids(), inSlot()], [["of the workshop"], ["own", "deleted"]]);

  // beside his own books it brings none of the workshop's
  take("third");
  await backUp();
  bringMissing(checkBackup(JSON.parse(file)));
  await backUp();
  assert.deepEqual(
    [ids(), inSlot()],
    [
      ["own", "deleted"],
      ["own", "deleted"],
    ],
  );
});
