/*
 * Plays through what a phone holds after it pulls from the server. Stored values are turned into
 * rows, the last exchanged state is reduced to marks, and reconcile joins the two sides; the
 * outcome is turned back into a stored value and compared. The first tables work on whole rows,
 * the later ones on fields and nested lists inside one record. Options such as isOlder, keeps and
 * isApart are passed straight through.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import { exchangedIn, marksOf, marksText, readMarks } from "../../public/core/exchange/marks.ts";
import { reconcile, type Sides } from "../../public/core/exchange/reconcile.ts";
import { type Form, fromRows, rowsOf } from "../../public/core/exchange/rows.ts";

/** Rows as "id" or "id:content"; a bare text stands for a record that nobody has changed. */
const list = (text: string | null) =>
  text?.split(" ").flatMap((row) => {
    // "a:new b" gives a with content new and b with empty content. An empty text yields no rows,
    // while null yields undefined: an empty list and a missing key are different cases below.
    const [id, says = ""] = row.split(":");
    return id ? [{ id, says }] : [];
  });

const marks = (key: string, value: unknown, form: Form) => {
  // Without a last value there are no rows and so no marks, which stands for a phone that has not
  // yet exchanged this key.
  const rows = rowsOf(value, form);
  // The marks are written to text and read again, so a mark that did not survive storage would
  // fail these tests too.
  return rows && exchangedIn(readMarks(marksText(marksOf(key, rows))));
};

/** What a phone holds after a pull; the values are as stored. */
function after({ key = "customers", form = "list", device, last, slot, ...more }: Values) {
  const isRecord = form === "record";
  // The slot is the one side that must be there; the device and the last state may be missing.
  const theirs = rowsOf(slot, form)!;
  const { rows, kept } = reconcile({
    device: rowsOf(device, form),
    key,
    other: theirs,
    last: marks(key, last, form),
    isRecord,
    ...more,
  });
  return { value: fromRows(rows, form), kept };
}

/**
 * These three sides of Sides are replaced, since tests give them as stored values and after makes
 * the rows and marks.
 */
interface Values extends Partial<Omit<Sides, "device" | "last" | "other">> {
  form?: Form;
  device?: unknown;
  last?: unknown;
  slot: unknown;
}

/**
 * The last state tells a deletion from an addition. With device "a", last "a b" and slot "a b", b
 * was known and is unchanged in the slot, so its absence is a deletion here and "a" remains. With
 * no last state, b in the slot would count as new and be taken. A change outweighs a deletion on
 * the other side, and if both changed a row, the phone's holds.
 */
const cases: [
  what: string,
  device: string | null,
  last: string | null,
  slot: string | null,
  value: string | null,
][] = [
  ["a new phone gets all", null, null, "a b", "a b"],
  ["an empty list of a new phone empties nothing", "", null, "a b", "a b"],
  ["a phone that has lost the key gets it back", null, "a b", "a b", "a b"],
  ["an empty slot of another new phone takes nothing", "a", null, "", "a"],
  ["the first exchange joins both, the phone's own row holds", "a:mine b", null, "a c", "a:mine b c"],
  ["what came in from elsewhere is taken", "a b", "a b", "a:new b c", "a:new b c"],
  ["an unsent change and an unsent record stay", "a:mine b c", "a b", "a b", "a:mine b c"],
  ["deleted here stays deleted", "a", "a b", "a b", "a"],
  ["deleted here to the last one stays deleted", "", "a b", "a b", ""],
  ["deleted elsewhere goes here too", "a b", "a b", "a", "a"],
  ["deleted elsewhere to the last one goes here too", "a", "a", "", ""],
  ["changed on both sides: the phone's holds", "a:mine", "a", "a:theirs", "a:mine"],
  ["deleted here and changed elsewhere is not lost", "b", "a b", "a:new b", "b a:new"],
  ["changed here and deleted elsewhere is not lost", "a:mine b", "a b", "b", "a:mine b"],
];

for (const [what, device, last, slot, value] of cases) {
  test(what, () => {
    // Order counts in the comparison: the phone's rows come first, and rows it lacked follow, as
    // in "b a:new".
    const { value: result } = after({ device: list(device), last: list(last), slot: list(slot) });
    assert.deepEqual(result, list(value));
  });
}

test("a server that has lost its last days deletes and reverts nothing", () => {
  // Without isOlder, the missing b and c would look deleted and a:1 like a newer change. Here a:2,
  // b and c stay, d remains deleted on the phone, and e comes in because it was not known before.
  const sides = {
    device: list("a:2 b c"),
    last: list("a:2 b c d"),
    slot: list("a:1 d e"),
    isOlder: true,
  };
  assert.deepEqual(after(sides).value, list("a:2 b c e"));
});

test("the fuller profile holds over the one that a sign-in has just written", () => {
  const device = { displayName: "", phone: "0912", loggedIn: true };
  const slot = { displayName: "رضا", phone: "0912", bio: "برقکار", phones: [] };
  // With no last state, the phone's empty name does not win over the filled one, and loggedIn,
  // which the slot lacks, stays.
  assert.deepEqual(after({ form: "record", device, slot }).value, { ...device, ...slot });
  const changed = { ...slot, bio: "استادکار" };
  // The name changed in the slot and the trade on the phone, so the last state lets both changes
  // stand.
  const answer = { ...slot, displayName: "رضا احمدی" };
  assert.deepEqual(after({ form: "record", device: changed, last: slot, slot: answer }).value, {
    ...answer,
    bio: "استادکار",
  });
});

/** What both phones had in common, what each made of it, and what stands in the end. */
const joins: Record<string, [key: string, last: Json, mine: Json, theirs: Json, both: Json]> = {
  "two fields": [
    "customers",
    { phone: "1", phones: ["1"], address: "تهران", notes: "" },
    { phone: "1", phones: ["1", "2"], address: "کرج", notes: "" },
    { phone: "1", phones: ["1", "3"], address: "تهران", notes: "زنگ دوم" },
    { phone: "1", phones: ["1", "2", "3"], address: "کرج", notes: "زنگ دوم" },
  ],
  "a form that also stores what is empty": [
    "customers",
    { name: "رضا" },
    { name: "رضا", address: "کرج", notes: "", favorite: false },
    { name: "رضا", address: "", notes: "زنگ دوم", favorite: true },
    { name: "رضا", address: "کرج", notes: "زنگ دوم", favorite: true },
  ],
  "the same field": ["customers", { notes: "" }, { notes: "من" }, { notes: "او" }, { notes: "من" }],
  "a field that was taken away": [
    "jobs",
    { color: "#fff", title: "" },
    { title: "" },
    { color: "#fff", title: "ب" },
    { title: "ب" },
  ],
  "days and the workers on them": [
    "jobs",
    { workDays: [day("1", "a"), day("2", "a")] },
    { workDays: [day("1", "a", "b"), day("2", "a"), day("3", "a")] },
    { workDays: [day("1", "c"), day("4", "a")] },
    { workDays: [day("1", "b", "c"), day("3", "a"), day("4", "a")] },
  ],
  "the amounts of an invoice, which add up": [
    "savedInvoices",
    { items: [{ name: "سیم", qty: 1 }], discount: 0, total: 100, currency: "تومان", note: "" },
    { items: [{ name: "سیم", qty: 2 }], discount: 0, total: 200, currency: "تومان", note: "" },
    { items: [{ name: "سیم", qty: 1 }], discount: 10, total: 990, currency: "ریال", note: "نقد" },
    { items: [{ name: "سیم", qty: 2 }], discount: 0, total: 200, currency: "تومان", note: "نقد" },
  ],
  "a receipt that goes to another customer, and its sum": [
    "payments",
    { customerId: "c1", amount: 400, tipAmount: 0 },
    { customerId: "c2", amount: 400, tipAmount: 0 },
    { customerId: "c1", amount: 500, tipAmount: 100 },
    { customerId: "c2", amount: 500, tipAmount: 100 },
  ],
  "a number that stands alone": [
    "workers",
    { sortOrder: 1, note: "" },
    { sortOrder: 2, note: "" },
    { sortOrder: 1, note: "صبحها" },
    { sortOrder: 2, note: "صبحها" },
  ],
  "pictures in a new order": [
    "jobs",
    { media: [photo("1"), photo("2")] },
    { media: [photo("2"), photo("1")] },
    { media: [photo("1"), photo("2"), photo("3")] },
    { media: [photo("2"), photo("1"), photo("3")] },
  ],
};

/**
 * The same workers appear in two fields, which must still agree after a join. On day 1, a was
 * common, the phone added b and the other side swapped a for c, which leaves b and c. Day 2 goes
 * because only the other side dropped it.
 */
function day(date: string, ...workers: string[]) {
  return {
    id: `wd${date}`,
    date,
    assignments: workers.map((workerId) => ({ workerId })),
    workerIds: workers,
  };
}
/**
 * There is no id here, so pictures have to be told apart by mediaId; a new order on one side and
 * an added picture on the other can then both stay.
 */
function photo(mediaId: string) {
  return { kind: "image", mediaId };
}

// Fields that depend on each other are taken from one side together. Both sides changed the
// invoice's sums, so the phone's total of 200 stands with its own discount and currency, while the
// note comes from the other side. The receipt's 500 and tip of 100 changed on one side only and go
// in beside the new customer.
for (const [what, [key, last, mine, theirs, both]] of Object.entries(joins)) {
  test(`of one record that two phones changed, both changes stay: ${what}`, () => {
    // The same id makes the four values states of one record; the table's order is last, mine,
    // theirs, both.
    const [device, before, slot, expected] = [mine, last, theirs, both].map((one) => [{ id: "r", ...one }]);
    assert.deepEqual(after({ key, device, last: before, slot }).value, expected);
  });
}

test("what two phones added below one record is all there, though nothing is known of its parts", () => {
  const job = (...days: string[]) => [{ id: "j", title: days.join(), media: days.map(photo) }];
  // Both titles differ and nothing shows which is newer, so the phone's holds, while the media
  // lists are united to 1, 2, 3.
  const { value } = after({ key: "jobs", device: job("1", "2"), last: null, slot: job("1", "3") });
  assert.deepEqual(value, [{ ...job("1", "2")[0]!, media: ["1", "2", "3"].map(photo) }]);
});

test("messages join in the order in which they were written, under any name", () => {
  const message = (id: string) => ({ id, at: `2025-01-0${id}T00:00:00Z` });
  // JSON.parse makes __proto__ an ordinary property, where an object literal would set the
  // prototype.
  const chats = (...ids: string[]) => JSON.parse(`{"__proto__":${JSON.stringify(ids.map(message))}}`);
  const { value } = after({ form: "lists", device: chats("1", "3"), slot: chats("1", "2") });
  // Entries lists own properties only, so a join that assigned this name plainly would lose the
  // chat. Message 2 belongs between 1 and 3 by its time, not at the end.
  assert.deepEqual(Object.entries(value as object), [["__proto__", ["1", "2", "3"].map(message)]]);
});

test("a job deleted elsewhere goes with what the accounts noted on it, and stays where a picture was taken out", () => {
  const job = { id: "j", title: "سیمکشی", payStatus: "unpaid", media: [{ id: "a" }, { id: "b" }] };
  // Payment fields alone do not count as a change to the job, so the deletion goes through and 0
  // are left. A picture taken out does count and keeps the job.
  for (const [change, left] of [
    [{ payStatus: "open", paidAmount: 0 }, 0],
    [{ media: [{ id: "b" }] }, 1],
  ] as const) {
    const { value } = after({ key: "jobs", device: [{ ...job, ...change }], last: [job], slot: [] });
    assert.equal((value as Json[]).length, left);
  }
});

test("a worker deleted elsewhere stays with his days, and rows apart stay as they are", () => {
  const sides = { device: list("w1 w2"), last: list("w1 w2"), slot: list("w3") };
  // Both workers are gone from the slot, but keeps holds w1 back and reports it in kept; w2 is
  // deleted and w3 is new.
  const { value, kept } = after({ ...sides, keeps: (id) => id === "w1" });
  assert.deepEqual([value, [...kept]], [list("w1 w3"), ["w1"]]);
  const isApart = (id: string) => id === "w1";
  const later = { device: list("w1 w3"), last: list("w1 w3"), isApart };
  // A row apart is not deleted for being absent from the slot, and comes last. Once the slot has
  // it again, as in the next check, the slot's content is taken as usual.
  assert.deepEqual(after({ ...later, slot: list("w3:new") }).value, list("w3:new w1"));
  assert.deepEqual(after({ ...later, slot: list("w3 w1:back") }).value, list("w3 w1:back"));
});
