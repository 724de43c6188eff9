/*
 * Tests the catalogue functions that write to the store: changes to the official and the user's
 * own list, favourites, deletion into the trash, and rows for the next invoice. The limit of the
 * store is lowered in places to make a write fail. Either the whole change is kept then or the
 * lists stay as they were.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { CatalogFolder } from "../../public/common/records.ts";
import { deleteEntries } from "../../public/core/catalogue/deletion.ts";
import { favoritesIn, toggleFavorite } from "../../public/core/catalogue/favorites.ts";
import { invoiceRow } from "../../public/core/catalogue/invoice-rows.ts";
import { changeSpace, loadSpace } from "../../public/core/catalogue/spaces.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { pushInvoiceDraft } from "../../public/shell/links.ts";
import { phone, seed, stored } from "../store.ts";

/**
 * The second folder lies in the first, so deleting "a" takes the item "2" with it.
 */
const cats = (): CatalogFolder[] => [
  { id: "a", parentId: null, name: "برق", items: [{ id: "1", name: "کلید", price: "1,250,000" }] },
  { id: "b", parentId: "a", name: "لوستر", items: [{ id: "2", name: "نصب" }] },
];

test("a user never changes the official list", () => {
  seed({ appRole: "user", categories: cats(), userCategories: cats() });
  // The change given would empty the list, so a false alone is not enough; the stored list is
  // compared further down.
  assert.equal(
    changeSpace("main", () => []),
    false,
  );
  assert.equal(deleteEntries("main", ["a"], [], "برق"), false);
  // The toggle returns the new state. A mark on an official item is kept apart from the list,
  // while in the user's own list it is written on the item itself.
  assert.equal(toggleFavorite("main", "item", "1"), true);
  assert.deepEqual(stored("categories"), cats());
  assert.equal(phone.getItem("appTrash"), null);
  const item = loadSpace("main")[0]!.items![0]!;
  assert.equal(favoritesIn("main")("item", item), true);
  assert.equal(toggleFavorite("main", "item", "1"), false);
  assert.equal(toggleFavorite("mine", "item", "1"), true);
  assert.equal(stored<CatalogFolder[]>("userCategories")[0]!.items![0]!.favorite, true);
});

test("what is deleted waits in the trash, and nothing goes that the trash cannot take", () => {
  seed({ userCategories: cats() });
  // Room for 50 more is too little for the trash entry, so the folders must stay where they are.
  phone.limit = phone.size() + 50;
  assert.equal(deleteEntries("mine", ["a"], ["2"], "۲ مورد"), false);
  assert.deepEqual(stored("userCategories"), cats());
  phone.limit = 100_000;
  // Item "2" is chosen along with the folder that holds it, yet it all makes one entry, and
  // restoring that brings back the same list without repeats.
  assert.equal(deleteEntries("mine", ["a"], ["2"], "۲ مورد"), true);
  assert.deepEqual(stored("userCategories"), []);
  const [entry] = AppTrash.list();
  assert.deepEqual([entry!.type, entry!.label], ["wage_batch", "۲ مورد"]);
  assert.equal(AppTrash.restore(entry!.id), true);
  assert.deepEqual(stored("userCategories"), cats());
  assert.equal(deleteEntries("mine", ["gone"], [], ""), false);
});

test("items go to the next invoice whole or not at all", () => {
  // A draft that cannot be parsed counts as an empty one and does not stop the push.
  seed({ invoice: "{broken", userCategories: cats() });
  const rows = loadSpace("mine").map((folder) => invoiceRow(folder.items![0]!));
  assert.equal(pushInvoiceDraft(...rows), true);
  assert.deepEqual(
    stored<typeof rows>("invoice").map(({ name, price, unit, count, itemId }) => [
      name,
      price,
      unit,
      count,
      itemId,
    ]),
    [
      ["کلید", 1_250_000, "عدد", 1, "1"],
      ["نصب", 0, "عدد", 1, "2"],
    ],
  );
  // Besides the draft, the last row pushed is stored by itself.
  assert.deepEqual(stored("pendingInvoiceItem"), rows[1]);
  // The room left does not hold two more rows, so neither of them may be added.
  phone.limit = phone.size() + 100;
  assert.equal(pushInvoiceDraft(...rows), false);
  assert.deepEqual(stored("invoice"), rows);
});
