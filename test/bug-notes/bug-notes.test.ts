/*
 * Checks how bug notes are read, added, merged and removed, against a store that is seeded anew
 * before each test. The tests call the note functions and then look at what loadNotes gives or at
 * the raw stored list. A note that is added or merged in comes before the older ones, so the
 * expected lists run backwards.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import {
  addNote,
  type BugNote,
  loadNotes,
  mergeNotes,
  removeNote,
  setNoteDone,
} from "../../public/core/bug-notes/bug-notes.ts";
import { phone, seed, stored } from "../store.ts";

beforeEach(() => seed());

test("notes of older versions are read by any of their names, and keep the id they are given", () => {
  // The text may be under message or inside an object, and blanks around it go. The bare string is
  // dropped here, while the entry with an id and no text stays with a filler text.
  seed({
    bugReports: [
      { message: " دکمه کار نمیکند ", pageName: "کارها", user: "رضا", done: 1 },
      { id: "b", text: { value: "کند" }, time: "2025-01-01" },
      "متن",
      { id: "c" },
    ],
  });
  const [first, second, third, ...more] = loadNotes();
  assert.deepEqual(
    [first!.text, first!.page, first!.author, first!.done, second!.text, third!.text, more],
    ["دکمه کار نمیکند", "کارها", "رضا", true, "کند", "(بدون متن)", []],
  );
  // This note had no id in the store. The one it is given must be the same at the next load, or
  // ticking it off by that id would find nothing.
  assert.equal(loadNotes()[0]!.id, first!.id);
  assert.ok(setNoteDone(first!.id, false));
  assert.equal(stored<BugNote[]>("bugReports")[0]!.done, false);
});

test("a note names its writer's role; an empty one, or one without room, is not taken", () => {
  assert.equal(addNote("  ", "کارها", "jobs.html"), null);
  assert.equal(addNote("الف", "کارها", "jobs.html")?.author, "کاربر");
  phone.setItem("appRole", "admin");
  const note = addNote("ب", "کارها", "jobs.html")!;
  assert.equal(note.author, "مدیر");
  // With the limit at the present size the next write fails, so addNote gives null and the list
  // still has two notes.
  phone.limit = phone.size();
  assert.equal(addNote("پ", "کارها", "jobs.html"), null);
  assert.deepEqual(
    loadNotes().map(({ text }) => text),
    ["ب", "الف"],
  );
  removeNote(note.id);
  assert.equal(loadNotes().length, 1);
});

test("notes from elsewhere come in once, by their id and by their text", () => {
  addNote("الف", "کارها", "jobs.html");
  // Two of five are taken: the first repeats a stored text, null is no note, and the last repeats
  // the id "y".
  assert.equal(
    mergeNotes([{ id: "x", text: "الف" }, "ب", null, { id: "y", text: "پ" }, { id: "y", text: "ت" }]),
    2,
  );
  const [last, plain] = loadNotes();
  assert.deepEqual([last!.text, plain!.text, plain!.page], ["پ", "ب", "نامشخص"]);
  assert.equal(mergeNotes(null), 0);
});
