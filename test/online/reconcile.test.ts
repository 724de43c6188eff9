/*
 * Checks how a phone's values and the server's are joined after a pull, without a network or a
 * browser. Both sides go through rowsOf, the last exchange becomes marks, reconcile decides what
 * holds, and fromRows turns the result back into what is stored. The table holds the plain rules
 * in a short notation; the tests below it take up the cases that need a flag, a callback or
 * another form.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { reconcile, type Sides } from "../../public/core/online/reconcile.ts";
import { type Form, fromRows, marksOf, marksText, readMarks, rowsOf } from "../../public/core/online/rows.ts";

/** Rows as "id" or "id:content"; a bare text stands for a record that nobody has changed. */
const list = (text: string | null) =>
  text?.split(" ").flatMap((row) => {
    // An empty text splits into one empty part, which is dropped, so "" is an empty list, while
    // null yields undefined, a key that is not there. "a:mine b" gives a with the content mine and
    // b with empty content.
    const [id, says = ""] = row.split(":");
    return id ? [{ id, says }] : [];
  });

const marks = (value: unknown, form: Form) => {
  const rows = rowsOf(value, form);
  return rows && readMarks(marksText(marksOf(rows)));
};

/** What a phone holds after a pull; the values are as stored. */
function after({ form = "list", device, last, slot, ...more }: Values) {
  const isRecord = form === "record";
  const theirs = rowsOf(slot, form)!;
  const { rows, kept } = reconcile({
    device: rowsOf(device, form),
    slot: theirs,
    last: marks(last, form),
    isRecord,
    ...more,
  });
  return { value: fromRows(rows, form), kept };
}

interface Values extends Partial<Omit<Sides, "device" | "last" | "slot">> {
  form?: Form;
  device?: unknown;
  last?: unknown;
  slot: unknown;
}

/**
 * The second and third columns tell a deletion from a new row: b missing in the slot goes if the
 * last exchange had it, and c, which it did not have, stays as unsent.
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
    const { value: result } = after({ device: list(device), last: list(last), slot: list(slot) });
    assert.deepEqual(result, list(value));
  });
}

test("a server that has lost its last days deletes and reverts nothing", () => {
  // Without isOlder, b and c would count as deleted elsewhere and a would fall back to 1. d was
  // deleted here and stays away, e is unknown and comes in.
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
  assert.deepEqual(after({ form: "record", device, slot }).value, { ...device, ...slot });
  const changed = { ...slot, bio: "استادکار" };
  const answer = { ...slot, displayName: "رضا احمدی" };
  // Each side changed another field, so the name comes from the server and the bio from the phone.
  assert.deepEqual(after({ form: "record", device: changed, last: slot, slot: answer }).value, {
    ...answer,
    bio: "استادکار",
  });
});

test("what two phones added below one record is all there", () => {
  const job = (...days: string[]) => [{ id: "j", title: days.join(), workDays: days.map((id) => ({ id })) }];
  const { value } = after({ device: job("d1", "d2"), last: job("d1"), slot: job("d1", "d3") });
  assert.deepEqual(value, [{ ...job("d1", "d2")[0]!, workDays: [{ id: "d1" }, { id: "d2" }, { id: "d3" }] }]);
});

test("messages join in the order in which they were written, under any name", () => {
  const message = (id: string) => ({ id, at: `2025-01-0${id}T00:00:00Z` });
  // JSON.parse makes __proto__ an ordinary key of its own; in an object literal it would set the
  // prototype.
  const chats = (...ids: string[]) => JSON.parse(`{"__proto__":${JSON.stringify(ids.map(message))}}`);
  const { value } = after({ form: "lists", device: chats("1", "3"), slot: chats("1", "2") });
  assert.deepEqual(Object.entries(value as object), [["__proto__", ["1", "2", "3"].map(message)]]);
});

test("a worker deleted elsewhere stays with his days, and rows apart stay as they are", () => {
  const sides = { device: list("w1 w2"), last: list("w1 w2"), slot: list("w3") };
  // w1 and w2 are both missing in the slot; keeps holds w1 back and reports it in kept, and w2
  // goes.
  const { value, kept } = after({ ...sides, keeps: (id) => id === "w1" });
  assert.deepEqual([value, [...kept]], [list("w1 w3"), ["w1"]]);
  const isApart = (id: string) => id === "w1";
  const later = { device: list("w1 w3"), last: list("w1 w3"), isApart };
  assert.deepEqual(after({ ...later, slot: list("w3:new") }).value, list("w3:new w1"));
  assert.deepEqual(after({ ...later, slot: list("w3 w1:back") }).value, list("w3 w1:back"));
});
