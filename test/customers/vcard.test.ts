/*
 * Checks both directions of the contact exchange: customers written as vCards, and cards from this
 * program or other address books read back and added to a list. The middle test joins the three
 * steps, so a slip in escaping shows up as a changed name or a missed duplicate.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { addContacts, buildVCard, readVCards } from "../../public/core/customers/vcard.ts";

test("a card holds only what the customer has, with its signs escaped", () => {
  assert.equal(
    buildVCard({ name: "رضا" }),
    ["BEGIN:VCARD", "VERSION:3.0", "FN:رضا", "N:رضا;;;;", "END:VCARD"].join("\r\n"),
  );
  // The slice leaves out the first two lines and the end, so the escaped lines stand alone.
  assert.deepEqual(
    buildVCard({ name: "شرکت a,b;c", phone: "0912", address: "x", notes: "یک\\دو\nسه" })
      .split("\r\n")
      .slice(2, 7),
    [
      "FN:شرکت a\\,b\\;c",
      "N:شرکت a\\,b\\;c;;;;",
      "TEL;TYPE=CELL:0912",
      "ADR;TYPE=HOME:;;x;;;;",
      "NOTE:یک\\\\دو\\nسه",
    ],
  );
});

test("an exported file is read as itself and finds its duplicates", () => {
  // The name ends in a backslash and the letter n, the address holds a real line break. Escapes
  // must be undone in one pass from the left, or the two would be confused.
  const customers = [
    { id: "c_1", name: "شرکت a, b; c\\n", phone: "0912 000 1111", address: "خیابان ۱; پلاک ۲, واحد\n۳" },
    { id: "c_2", name: "مریم", phone: "" },
  ];
  const contacts = readVCards(customers.map(buildVCard).join("\r\n"));
  assert.deepEqual(contacts, [
    { name: customers[0]!.name, phone: "0912 000 1111", address: customers[0]!.address },
    { name: "مریم", phone: "", address: "" },
  ]);
  // The second customer has no phone, so only the name can show that she is known.
  const { added, skipped } = addContacts(customers, contacts);
  assert.deepEqual({ added, skipped }, { added: 0, skipped: 2 });
});

test("cards of other address books", () => {
  // On a repeat the later FN but the first TEL counts; a card with just N and a note gives no
  // contact.
  for (const [lines, contact] of [
    [["fn:یک", "FN:دو", "TEL;CELL:1", "TEL:2"], { name: "دو", phone: "1", address: "" }],
    [["FN:الف", "ADR;HOME:;;بهار ۳;تهران;;;"], { name: "الف", phone: "", address: "بهار ۳ تهران" }],
    [["N:احمدی;رضا;;;", "item1.TEL:1"], { name: "رضا احمدی", phone: "1", address: "" }],
    [
      ["FN;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:=D8=B1=\n=D8=B6=D8=A7", "TEL;CELL:1"],
      { name: "رضا", phone: "1", address: "" },
    ],
    [["N:پ;;;;", "NOTE:هیچ"], null],
  ] as const) {
    assert.deepEqual(
      readVCards(`x\nbegin:vcard\n${lines.join("\n")}\nEND:VCARD\n`),
      contact ? [contact] : [],
    );
  }
});

test("a long import gives every customer an id of its own, and each contact one record", () => {
  const contacts = Array.from({ length: 3000 }, (_, i) => ({
    name: "",
    phone: `09 ${i % 2900}`,
    address: " x ",
  }));
  // i % 2900 repeats the first 100 phones, hence 2900 added and 100 skipped. The names are all
  // empty, so a shared name must not make different phones one customer.
  const { customers, added, skipped } = addContacts([], contacts);
  assert.deepEqual([added, skipped, new Set(customers.map(({ id }) => id)).size], [2900, 100, 2900]);
  const { id, ...first } = customers[0]!;
  assert.deepEqual(first, {
    name: "بدون نام",
    phone: "090",
    address: "x",
    notes: "",
    image: null,
    favorite: false,
  });
});
