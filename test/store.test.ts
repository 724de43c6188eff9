import assert from "node:assert/strict";
import { test } from "node:test";
import { AppDB, DAMAGED_PREFIX } from "../public/core/db.ts";
import { alerts, phone, seed, stored } from "./store.ts";

test("a key is parsed once and handed out by reference; indexes follow every change", () => {
  seed({ jobs: [{ id: 7, customerId: "c1" }], nothing: "null" });
  assert.equal(AppDB.get("none", []), AppDB.get("none", ["other"]));
  assert.equal(AppDB.get("nothing", "fallback"), null);
  assert.equal(AppDB.findById("jobs", "7"), AppDB.findById("jobs", 7));
  assert.equal(AppDB.byCustomer("jobs", "c1").length, 1);
  AppDB.setSync("jobs", [
    { id: "a", customerId: "c1" },
    { id: "a", customerId: "c1", title: "later" },
  ]);
  assert.equal(AppDB.byCustomer("jobs", "c1").length, 2);
  assert.equal(AppDB.findById<{ title: string }>("jobs", "a")?.title, "later");
  assert.deepEqual(AppDB.byCustomer("jobs", ""), []);
});

test("delayed writes end in one write of the last value, and survive a dropped cache", async () => {
  seed();
  for (const value of [1, 2, 3]) AppDB.set("draft", value);
  AppDB.invalidate();
  assert.equal(AppDB.get("draft"), 3);
  AppDB.invalidate();
  AppDB.flush();
  assert.equal(stored("draft"), 3);
  assert.equal(phone.writes, 1);

  AppDB.set("draft", 4);
  AppDB.setSync("draft", 5);
  AppDB.set("gone", 1);
  AppDB.remove("gone");
  await new Promise((resolve) => setTimeout(resolve, 60));
  assert.equal(stored("draft"), 5);
  assert.equal(phone.getItem("gone"), null);
});

test("a text that cannot be read is kept aside before the first write over it", () => {
  seed({ customers: "[{broken" });
  assert.deepEqual(AppDB.list("customers"), []);
  assert.ok(AppDB.unreadable("customers"));
  AppDB.invalidate();
  assert.ok(AppDB.setSync("customers", [{ id: "new" }]));
  assert.equal(phone.getItem(`${DAMAGED_PREFIX}customers`), "[{broken");
  assert.deepEqual(stored("customers"), [{ id: "new" }]);
  assert.ok(AppDB.unreadable("customers"), "its old records are still missing");

  const long = `[${"x".repeat(3000)}`;
  seed({ customers: long });
  phone.limit = 4000;
  assert.equal(AppDB.setSync("customers", []), false, "no room to keep the old text");
  assert.equal(phone.getItem("customers"), long);
});

test("records of another writer get the texts and lists that the screens rely on, and lose nothing", () => {
  seed({
    customers: [null, { id: 7, name: 912, address: { city: "تهران" }, phones: "0912" }],
    jobs: [{ id: "j", title: null, media: null, checklist: [null, { text: 5 }], lat: 35 }],
  });
  assert.deepEqual(AppDB.list("customers"), [
    { id: 7, name: "912", address: '{"city":"تهران"}', phones: ["0912"] },
  ]);
  assert.deepEqual(AppDB.list("jobs"), [
    { id: "j", title: null, media: undefined, checklist: [{ text: "5" }], lat: 35 },
  ]);

  const foreign = '{"7":{"id":7}}';
  seed({ customers: foreign });
  assert.ok(AppDB.unreadable("customers"));
  AppDB.invalidate();
  AppDB.setSync("customers", [{ id: "new" }]);
  assert.equal(phone.getItem(`${DAMAGED_PREFIX}customers`), foreign, "no list, so it is kept aside");
});

test("a full store gives up old pictures, never amounts, and says so once", () => {
  const proof = `data:image/jpeg;base64,${"A".repeat(2000)}`;
  const payments = () => [1, 2, 3, 4, 5].map((id) => ({ id, amount: id * 1000, proofImage: proof }));
  seed({ payments: payments() });
  assert.ok(AppDB.freeSpace() > 6000);
  assert.deepEqual(
    stored<{ proofImage: string | null }[]>("payments").map((payment) => !!payment.proofImage),
    [false, false, false, true, true],
  );

  seed({ payments: [] });
  phone.limit = 3000;
  for (const _ of [1, 2]) assert.equal(AppDB.setSync("payments", payments()), true);
  assert.deepEqual(
    stored<{ amount: number }[]>("payments").map((payment) => payment.amount),
    [1000, 2000, 3000, 4000, 5000],
  );
  assert.equal(alerts.length, 1);
  assert.match(alerts[0]!, /^واریزی\/داده ذخیره شد\./);

  assert.equal(AppDB.setSync("customers", [{ notes: "x".repeat(4000) }]), false);
  assert.match(alerts[1]!, /^ذخیره کامل نشد/);
  assert.equal(AppDB.setQuiet("customers", [{ notes: "x".repeat(4000) }]), false);
  assert.equal(alerts.length, 2);
});

test("a step over several keys is stored whole or not at all", () => {
  seed({ payments: [{ id: 1 }], ledger: [{ id: 1 }] });
  phone.limit = 200;
  const done = AppDB.atomically(() => {
    const payments = AppDB.list<object>("payments");
    payments.push({ id: 2 });
    return AppDB.setQuiet("payments", payments) && AppDB.setQuiet("ledger", ["x".repeat(300)]);
  });
  assert.equal(done, false);
  assert.deepEqual(stored("payments"), [{ id: 1 }]);
  assert.deepEqual(AppDB.list("payments"), [{ id: 1 }]);

  const careless = AppDB.atomically(() => {
    AppDB.setSync("payments", []);
    for (const key of ["ledger", "jobs"]) AppDB.setSync(key, ["x".repeat(300)]);
    return "done";
  });
  assert.equal(careless, null, "a failed write counts even where the step does not look");
  assert.deepEqual(stored("payments"), [{ id: 1 }]);
  assert.equal(alerts.length, 1);

  phone.limit = 0;
  assert.equal(
    AppDB.atomically(() => AppDB.setQuiet("payments", [])),
    false,
  );
  assert.deepEqual(stored("payments"), [{ id: 1 }], "a store that takes nothing keeps what it has");
});

test("a refused step leaves no copy of a damaged text behind", () => {
  seed({ customers: "[{broken" });
  assert.equal(
    AppDB.atomically(() => AppDB.setQuiet("customers", []) && false),
    false,
  );
  assert.equal(phone.getItem("customers"), "[{broken");
  assert.equal(phone.length, 1);
});
