/*
 * Exercises the record store against an in-memory phone storage whose size a test can shrink.
 * Tests `seed` raw records, act through `anyStore` or `AppDB`, then compare what the store hands
 * out with what `stored` or `phone.getItem` finds underneath. Phone, alerts and cache are shared
 * by the whole run, so a test has to seed before it acts, and calls `invalidate` where a result
 * must not lean on the cache.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { AppDB, DAMAGED_PREFIX } from "../public/core/store/db.ts";
import { alerts, anyStore, phone, seed, stored } from "./store.ts";

const quiet = { refused: "" };

test("a key is parsed once and handed out by reference; indexes follow every change", () => {
  seed({ jobs: [{ id: 7, customerId: "c1" }], nothing: "null" });
  // Arrays are compared by reference here, so both calls have to return one object although each
  // brings a fallback of its own.
  assert.equal(anyStore.get("none", []), anyStore.get("none", ["other"]));
  assert.equal(anyStore.get("nothing", "fallback"), null);
  assert.equal(anyStore.findById("jobs", "7"), anyStore.findById("jobs", 7));
  assert.equal(anyStore.byCustomer("jobs", "c1").length, 1);
  anyStore.setSync("jobs", [
    { id: "a", customerId: "c1" },
    { id: "a", customerId: "c1", title: "later" },
  ]);
  assert.equal(anyStore.byCustomer("jobs", "c1").length, 2);
  assert.equal(anyStore.findById("jobs", "a")?.title, "later");
  assert.deepEqual(anyStore.byCustomer("jobs", ""), []);
});

test("delayed writes end in one write of the last value, and survive a dropped cache", async () => {
  seed();
  for (const value of [1, 2, 3]) anyStore.set("draft", value);
  anyStore.invalidate();
  assert.equal(anyStore.get("draft"), 3);
  anyStore.invalidate();
  anyStore.flush();
  assert.equal(stored("draft"), 3);
  // `seed` zeroes this counter before it stores its records, so the count starts at 0 only because
  // this test seeds none.
  assert.equal(phone.writes, 1);

  anyStore.set("draft", 4);
  anyStore.setSync("draft", 5);
  anyStore.set("gone", 1);
  anyStore.remove("gone");
  // Gives a delayed write that was left over time to run; without the wait, a stale 4 or a revived
  // `gone` would go unnoticed.
  await new Promise((resolve) => setTimeout(resolve, 60));
  assert.equal(stored("draft"), 5);
  assert.equal(phone.getItem("gone"), null);
});

test("a removed key is gone for the page as well, and no delayed write brings it back", async () => {
  seed({ myProfile: { name: "a" } });
  const told: string[] = [];
  assert.ok(AppDB.get("myProfile"));
  AppDB.set("myProfile", { name: "b" });
  AppDB.onChange((key) => told.push(key));
  AppDB.remove("myProfile");
  assert.equal(AppDB.get("myProfile"), null);
  await new Promise((resolve) => setTimeout(resolve, 60));
  assert.equal(phone.getItem("myProfile"), null);
  assert.deepEqual(told, ["myProfile"]);
});

test("a text that cannot be read is kept aside before the first write over it", () => {
  seed({ customers: "[{broken" });
  assert.deepEqual(anyStore.list("customers"), []);
  assert.ok(anyStore.unreadable("customers"));
  anyStore.invalidate();
  assert.ok(anyStore.setSync("customers", [{ id: "new" }]));
  assert.equal(phone.getItem(`${DAMAGED_PREFIX}customers`), "[{broken");
  assert.deepEqual(stored("customers"), [{ id: "new" }]);
  assert.ok(anyStore.unreadable("customers"), "its old records are still missing");

  const long = `[${"x".repeat(3000)}`;
  seed({ customers: long });
  // The old text takes 3010 characters with its key, so a second copy of it cannot fit into 4000.
  // The new list alone would fit in place of the old one, yet the write has to be refused, since
  // it would destroy the only copy.
  phone.limit = 4000;
  const more = [{ id: "new", name: "x".repeat(1000) }];
  assert.equal(anyStore.setSync("customers", more), false, "no room to keep the old text");
  assert.equal(phone.getItem("customers"), long);
});

test("each record is found, changed and deleted by an id of its own, also where older data gave one twice or none", () => {
  seed({
    jobs: [{ id: "j", title: "a" }, { id: "j", title: "b" }, { title: "c" }, { id: "j_2", title: "d" }],
  });
  const titles = () => AppDB.list("jobs").map(({ title }) => title);
  const ids = AppDB.list("jobs").map(({ id }) => id);
  // The second `j` would become `j_2`, but a later record already has that id, so it gets `j_3`;
  // the record without an id gets `job_old_1`.
  assert.deepEqual(ids, ["j", "j_3", "job_old_1", "j_2"]);
  AppDB.invalidate();
  assert.equal(AppDB.change("jobs", ids[1], { title: "B" })?.title, "B");
  AppDB.invalidate();
  assert.deepEqual(titles(), ["a", "B", "c", "d"]);
  AppDB.drop("jobs", ids[0]);
  AppDB.invalidate();
  assert.deepEqual(titles(), ["B", "c", "d"]);
});

test("amounts are whole numbers, whatever digits and separators they were stored with", () => {
  const cases: [unknown, number][] = [
    ["۱۲۰۰", 1200],
    ["1,250,000", 1_250_000],
    ["۱٬۲۵۰٬۰۰۰ تومان", 1_250_000],
    ["۹۹٫۶", 100],
    [99.6, 100],
    ["-5", -5],
    ["گران", 0],
    [{}, 0],
  ];
  for (const [amount, whole] of cases) {
    seed({ payments: [{ id: "p", amount }] });
    assert.equal(AppDB.list("payments")[0]!.amount, whole, String(amount));
  }
});

test("records of another writer get the texts and lists that the screens rely on, and lose nothing", () => {
  seed({
    customers: [null, { id: 7, name: 912, address: { city: "تهران" }, phones: "0912" }],
    jobs: [{ id: "j", title: null, media: null, checklist: [null, { text: 5 }], lat: 35 }],
  });
  assert.deepEqual(anyStore.list("customers"), [
    { id: "7", name: "912", address: '{"city":"تهران"}', phones: ["0912"] },
  ]);
  // Strict deep equality tells a key set to undefined from an absent one, so `media` has to stay
  // as a key, while a null title stays null.
  assert.deepEqual(anyStore.list("jobs"), [
    { id: "j", title: null, media: undefined, checklist: [{ text: "5" }], lat: 35 },
  ]);

  const line = { name: "سیم", price: "1,250", count: "۲٫۵", discount: "" };
  seed({ savedInvoices: [{ id: "i", discount: "1,000", tax: "۹۰", taxPercent: "۹٫۵", items: [line] }] });
  const [invoice] = AppDB.list("savedInvoices");
  // Money is whole, but a percentage or a count keeps its fraction: 9.5 here and 2.5 below are not
  // rounded.
  assert.deepEqual([invoice!.discount, invoice!.tax, invoice!.taxPercent], [1000, 90, 9.5]);
  assert.deepEqual(invoice!.items, [{ name: "سیم", price: 1250, count: 2.5, discount: undefined }]);

  seed({ categories: [5, { id: "f", items: ["کلید", { id: "i" }] }] });
  assert.deepEqual(
    anyStore.list("categories"),
    [{ id: "f", items: [{ id: "i" }] }],
    "the price list opens on what it can show",
  );

  const foreign = '{"7":{"id":7}}';
  seed({ customers: foreign });
  assert.ok(anyStore.unreadable("customers"));
  anyStore.invalidate();
  anyStore.setSync("customers", [{ id: "new" }]);
  assert.equal(phone.getItem(`${DAMAGED_PREFIX}customers`), foreign, "no list, so it is kept aside");
});

test("a full store gives up old pictures, never amounts, and says so once", () => {
  const proof = `data:image/jpeg;base64,${"A".repeat(2000)}`;
  const payments = () => [1, 2, 3, 4, 5].map((id) => ({ id, amount: id * 1000, proofImage: proof }));
  seed({ payments: payments() });
  assert.ok(anyStore.freeSpace() > 5500);
  assert.deepEqual(
    stored<{ proofImage: string | null }[]>("payments").map((payment) => !!payment.proofImage),
    [false, false, false, true, true],
  );

  seed({ payments: [] });
  phone.limit = 3000;
  // The five proofs need over 10,000 characters against a limit of 3000, so the write succeeds
  // only by shedding pictures; the second pass shows that the notice is not repeated.
  for (const _ of [1, 2]) assert.equal(anyStore.setSync("payments", payments()), true);
  assert.deepEqual(
    stored<{ amount: number }[]>("payments").map((payment) => payment.amount),
    [1000, 2000, 3000, 4000, 5000],
  );
  assert.equal(alerts.length, 1);
  assert.match(alerts[0]!, /^واریزی\/داده ذخیره شد\./);

  assert.equal(anyStore.setSync("customers", [{ notes: "x".repeat(4000) }]), false);
  assert.match(alerts[1]!, /^ذخیره کامل نشد/);
  assert.equal(anyStore.put("customers", [{ notes: "x".repeat(4000) }], quiet), false);
  assert.equal(alerts.length, 2);
});

test("a payment costs a full store as many old proofs as it needs, a trifle none, and a refused write nothing", () => {
  const proof = (n: number) => `data:image/jpeg;base64,${n}${"A".repeat(2000)}`;
  // stored in the order of their dates but for the first, which is the newest
  const payments = [6, 1, 2, 3, 4, 5].map((day) => ({
    ...{ id: `p${day}`, amount: 1000, date: `2025-06-0${day}`, proofImage: proof(day) },
  }));
  const ledger = payments.map((payment) => ({ ...payment, id: `led_${payment.id}`, type: "payment" }));
  // Gives the day digits of the payments that still have a proof, in stored order, so `62345`
  // means that only the proof of day 1 went.
  const proofs = (key = "payments") =>
    stored<typeof payments>(key).flatMap(({ date, proofImage }) => (proofImage ? [date.at(-1)] : []));
  // `size` is the free room before the write, and `left` the proofs after it, or null for a
  // refused write. A title of 5000 characters with 10 free needs three proofs of 2024 each, as two
  // give only 4048, so days 1 to 3 go and `645` remains. The photo of 30,000 exceeds what all six
  // could free, so it costs none.
  const cases: [size: number, writes: () => boolean, left: string | null][] = [
    [10, () => AppDB.put("invoiceTitles", ["سیم کشی ساختمان"]), null],
    [10, () => AppDB.put("customers", [{ id: "c", name: "", photo: "x".repeat(30_000) } as any]), null],
    [
      10,
      () => anyStore.append("payments", { id: "n", amount: 5, date: "2025-06-10", note: "x".repeat(200) }),
      "62345",
    ],
    [1500, () => AppDB.append("jobs", { id: "j", title: "x".repeat(3000) } as any), "62345"],
    [10, () => AppDB.append("jobs", { id: "j", title: "x".repeat(5000) } as any), "645"],
    // its own proof is the newest
    [
      10,
      () => anyStore.append("payments", { id: "n", amount: 5, date: "2025-06-07", proofImage: proof(7) }),
      "63457",
    ],
  ];
  for (const [room, write, left] of cases) {
    seed({ payments });
    phone.limit = phone.size() + room;
    const before = phone.getItem("payments");
    assert.equal(write(), left !== null);
    assert.equal(proofs().join(""), left ?? "612345");
    if (left === null) assert.equal(phone.getItem("payments"), before);
    assert.equal(alerts.length, 1);
  }
  seed({ payments, ledger });
  // No character is free, yet the payments keep all six proofs: the ledger holds copies, and
  // losing one of those raises no alert.
  phone.limit = phone.size();
  assert.ok(AppDB.append("jobs", { id: "j", title: "x" } as any));
  assert.deepEqual([proofs().length, proofs("ledger").length, alerts.length], [6, 5, 0], "a copy goes first");
});

test("a step over several keys is stored whole or not at all", () => {
  const payment = { id: "p", amount: 1 };
  seed({ payments: [payment], ledger: [{ id: "l", amount: 1 }] });
  phone.limit = 220;
  // The step pushes into the list that the store handed out, and 300 characters for the ledger
  // exceed the limit of 220. Undoing it therefore has to mend the list in memory as well as the
  // stored text.
  const done = anyStore.atomically(() => {
    const payments = anyStore.list("payments");
    payments.push({ id: 2 });
    return anyStore.put("payments", payments, quiet) && anyStore.put("ledger", ["x".repeat(300)], quiet);
  });
  assert.equal(done, false);
  assert.deepEqual(stored("payments"), [payment]);
  assert.deepEqual(anyStore.list("payments"), [payment]);

  // Both refused writes are ignored and the step returns normally, so the null has to come from
  // the store itself; the two refusals raise one alert together.
  const careless = anyStore.atomically(() => {
    anyStore.setSync("payments", []);
    for (const key of ["ledger", "jobs"]) anyStore.setSync(key, ["x".repeat(300)]);
    return "done";
  });
  assert.equal(careless, null, "a failed write counts even where the step does not look");
  assert.deepEqual(stored("payments"), [payment]);
  assert.equal(alerts.length, 1);

  // With a limit of 0 even the old text could not be written again, so an undo that removes first
  // and rewrites after would lose it.
  phone.limit = 0;
  assert.equal(
    anyStore.atomically(() => anyStore.put("payments", [], quiet)),
    false,
  );
  assert.deepEqual(stored("payments"), [payment], "a store that takes nothing keeps what it has");
});

test("a refused step leaves no copy of a damaged text behind", () => {
  // The write itself goes through and `&& false` then fails the step, so the copy made aside has
  // to be taken back too; one key remains.
  seed({ customers: "[{broken" });
  assert.equal(
    anyStore.atomically(() => anyStore.put("customers", [], quiet) && false),
    false,
  );
  assert.equal(phone.getItem("customers"), "[{broken");
  assert.equal(phone.length, 1);
});
