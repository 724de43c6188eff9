/*
 * Tests the functions that work on a catalogue held in memory, without a page or a store. A
 * catalogue is a flat list of folders that point to their parents by parentId and hold their items
 * themselves. Most tests build a small tree, change it by a paste or a copy, and compare its
 * outline by names, because ids may be new afterwards. The rest check the path, the sorted view
 * and the search for one wanted item.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { CatalogFolder, CatalogItem } from "../../public/common/records.ts";
import { withItem } from "../../public/core/catalogue/changes.ts";
import { type ClipMode, paste, snapshot } from "../../public/core/catalogue/clipboard.ts";
import { currentEntries, FAVORITES } from "../../public/core/catalogue/entries.ts";
import { copyFolderToMine, copyItemToMine } from "../../public/core/catalogue/personal.ts";
import { breadcrumbPath, childrenOf, findFolder } from "../../public/core/catalogue/tree.ts";
import { findWanted } from "../../public/core/catalogue/wanted-item.ts";

/**
 * The name starts out as the id, so a thing can still be recognised by name once a move or copy
 * has given it another id.
 */
const item = (id: string, fields: Partial<CatalogItem> = {}): CatalogItem => ({ id, name: id, ...fields });
const folder = (id: string, parentId: string | null = null, items: CatalogItem[] = []): CatalogFolder => ({
  id,
  parentId,
  name: id,
  items,
});

/** The tree as indented names, items in brackets. */
function outline(cats: CatalogFolder[], parentId: string | null = null, indent = ""): string[] {
  // A folder's own line comes before those of its subfolders, which are two blanks deeper. This
  // ends only because childrenOf breaks rings of parents, as the next test checks.
  return childrenOf(cats, parentId).flatMap((one) => [
    `${indent}${one.name} [${one.items!.map((each) => each.name)}]`,
    ...outline(cats, one.id, `${indent}  `),
  ]);
}

/**
 * A function and not a constant: every call gives a fresh tree, so a test may change its own, as
 * the one that pushes "fuse" does.
 */
const house = () => [
  folder("wiring", null, [item("cable"), item("switch")]),
  folder("kitchen", "wiring", [item("hood")]),
  folder("corner", "kitchen"),
  folder("garden", null, [item("lamp")]),
];

test("nothing is out of reach", () => {
  // One folder names a parent that does not exist, and two name each other. The orphan comes out
  // at the top, and the ring is opened at its first folder, so that all four are shown once.
  const cats = [folder("a"), folder("orphan", "gone"), folder("ring", "ring2"), folder("ring2", "ring")];
  assert.deepEqual(outline(cats), ["a []", "orphan []", "ring []", "  ring2 []"]);
});

/** No two folders and no two items share an id. */
function assertOwnIds(cats: CatalogFolder[]): void {
  // A set drops repeats, so the sizes match only if no id comes twice, for items across all
  // folders together.
  const folders = cats.map((one) => one.id);
  const items = cats.flatMap((one) => one.items!.map(({ id }) => id));
  assert.deepEqual([new Set(folders).size, new Set(items).size], [folders.length, items.length]);
}

test("a deep folder shows the nearest forty of its path", () => {
  // Folder n lies in folder n - 1, so the path to "44" has 45 steps. The five farthest from it, 0
  // to 4, are cut off and the path begins at "5".
  const deep = Array.from({ length: 45 }, (_, level) =>
    folder(String(level), level ? String(level - 1) : null),
  );
  const path = breadcrumbPath(deep, "44");
  assert.deepEqual([path.length, path[0]!.id, path.at(-1)!.id], [40, "5", "44"]);
  assert.deepEqual(breadcrumbPath(deep, FAVORITES), []);
});

test("a folder's entries, a search through the space, and the favourites, each sorted", () => {
  // Prices come as text with a comma, as a number, empty, and as a word, the forms that sorting by
  // price has to put up with.
  const cats = [
    folder("ب", null, [
      item("1", { name: "کابل ۲٫۵", price: "1,200", desc: "افشان" }),
      item("2", { name: "پریز", price: 900, desc: "توکار", note: "روکار" }),
      item("3", { name: "لوستر", price: "", favorite: true }),
    ]),
    folder("آ"),
    folder("پ", "ب", [item("4", { name: "آیفون", price: "گران" })]),
  ];
  const shown = (folderId: string | null, search = "", sortMode = "name-asc") => {
    const found = currentEntries(cats, { folderId, search, sortMode }, (one) => !!one.favorite);
    return [found.folders.map((one) => one.id).join(), found.items.map((one) => one.item.id).join()];
  };
  // Each row holds the expected folder ids and item ids, then the view. Folders stay in name order
  // when sorting by price, and an item without a price counts as the lowest. A search trims
  // blanks, reads 2.5 and ۲٫۵ as the same, and looks beyond the open folder. Item 2 is not found
  // by its desc, since its note goes before that. Among the favourites the search text is ignored.
  for (const [expected, ...view] of [
    [["آ,ب", ""], null],
    [["ب,آ", ""], null, "", "name-desc"],
    [["آ,ب", ""], null, "", "price-desc"],
    [["پ", "2,1,3"], "ب"],
    [["پ", "3,2,1"], "ب", "", "price-asc"],
    [["پ", "1,2,3"], "ب", "", "price-desc"],
    [["", "1"], "آ", " 2.5 "],
    [["پ", "2"], null, "پ"],
    [["", "1"], null, "افشان"],
    [["", ""], null, "توکار"],
    [["", "3"], FAVORITES, "کابل"],
  ] as [string[], ...Parameters<typeof shown>][]) {
    assert.deepEqual(shown(...view), expected, view.join(" / "));
  }
});

/**
 * The entries are taken from one tree and pasted into another, now, which is the same one unless a
 * test wants changes in between. Every key must exist in the first tree; whether it means a folder
 * or an item is found out there.
 */
const carry = (mode: ClipMode, from: CatalogFolder[], keys: string[], to: string | null, now = from) => {
  const entries = keys.map((key) => snapshot(from, mode, findFolder(from, key) ? "folder" : "item", key)!);
  const pasted = paste(now, { mode, space: "mine", entries }, to);
  assertOwnIds(pasted.cats);
  return { ...pasted, tree: outline(pasted.cats) };
};

test("a cut moves, a copy adds, and neither goes astray", () => {
  const kitchen = ["wiring [cable,switch]", "  kitchen [hood]", "    corner []"];
  // A folder does not go into its own subfolder, nor an item into the folder it is in; both count
  // 0. Of kitchen, corner and hood only kitchen counts, because the other two lie inside it and go
  // along. Garden, cut to the top where it already is, counts 1, while cable cannot stand there.
  // The copy of kitchen into its own corner holds the tree as it was before the paste, so it does
  // not nest without end.
  for (const [mode, keys, to, count, expected] of [
    [
      "cut",
      ["kitchen"],
      "garden",
      1,
      ["wiring [cable,switch]", "garden [lamp]", "  kitchen [hood]", "    corner []"],
    ],
    ["cut", ["wiring"], "corner", 0, [...kitchen, "garden [lamp]"]],
    ["cut", ["cable"], "wiring", 0, [...kitchen, "garden [lamp]"]],
    [
      "cut",
      ["cable", "switch"],
      "garden",
      2,
      ["wiring []", "  kitchen [hood]", "    corner []", "garden [lamp,cable,switch]"],
    ],
    [
      "cut",
      ["kitchen", "corner", "hood"],
      null,
      1,
      ["wiring [cable,switch]", "garden [lamp]", "kitchen [hood]", "  corner []"],
    ],
    ["cut", ["garden", "cable"], null, 1, [...kitchen, "garden [lamp]"]],
    [
      "copy",
      ["kitchen", "lamp"],
      "corner",
      2,
      [
        ...kitchen.slice(0, 2),
        "    corner [lamp]",
        "      kitchen [hood]",
        "        corner []",
        "garden [lamp]",
      ],
    ],
  ] as [ClipMode, string[], string | null, number, string[]][]) {
    const pasted = carry(mode, house(), keys, to);
    assert.deepEqual([pasted.count, pasted.tree], [count, expected], `${mode} ${keys} to ${to}`);
  }
  // An item needs a folder around it, so at the top nothing is pasted and wantsFolder tells the
  // caller why.
  const atTop = carry("cut", house(), ["cable"], null);
  assert.deepEqual([atTop.count, atTop.wantsFolder], [0, true]);
  const moved = carry("cut", house(), ["kitchen"], "garden").cats;
  assert.equal(findFolder(moved, "kitchen"), null, "a moved folder has a new id");
  assert.equal(moved.find((one) => one.name === "kitchen")!.items![0]!.id, "hood", "its items keep theirs");
});

test("what changed between the cut and the paste goes along; a copy stays as it was copied", () => {
  // The price and the shelf are added after the cut, in the tree that is pasted into, so the
  // snapshot knows neither.
  const priced = withItem(house(), "hood", { price: 500 })!;
  const now = [...priced, folder("shelf", "kitchen", [item("bulb")])];
  const cut = carry("cut", house(), ["kitchen", "lamp"], null, now);
  // The first two lines, wiring and garden, are passed over. The lamp cannot go to the top and
  // stays in the garden.
  assert.deepEqual(cut.tree.slice(2), ["kitchen [hood]", "  corner []", "  shelf [bulb]"]);
  const hood = (cats: CatalogFolder[]) => cats.at(-1)!.items!.concat(cats.flatMap((one) => one.items!));
  assert.equal(hood(cut.cats).find((one) => one.name === "hood")!.price, 500);
  assert.equal(carry("copy", house(), ["lamp"], "corner", now).cats[2]!.items![0]!.price, undefined);
  // What was deleted after the cut does not come back by pasting: neither the folder nor the lamp
  // that went with it.
  const deleted = house().filter((one) => one.id !== "garden");
  assert.equal(carry("cut", house(), ["lamp", "garden"], "wiring", deleted).count, 0);
});

test("official folders and items are copied into the user's own list", () => {
  const official = house();
  const once = copyFolderToMine([], official, "wiring")!;
  assert.deepEqual(outline(once), ["wiring [cable,switch]", "  kitchen [hood]", "    corner []"]);
  assert.ok(once.every((one) => one.fromOfficial && one.id.startsWith("uf_")));
  // The second copy must bring in what the official folder has gained since the first.
  official[0]!.items!.push(item("fuse"));
  const twice = copyFolderToMine(once, official, "wiring")!;
  assertOwnIds(twice);
  assert.deepEqual(outline(twice).slice(0, 2), ["wiring [cable,switch,fuse]", "  kitchen [hood]"]);
  // The top folder is used again and gains just the fuse, while kitchen and corner are added once
  // more: 3 + 2 = 5.
  assert.equal(twice.length, 5, "its folders come a second time");
  const items = copyItemToMine(copyItemToMine([], official, "lamp")!, official, "lamp")!;
  // A single item has no folder of its own to bring, so both copies land in one folder for
  // imports, and here the same item may stand twice.
  assert.deepEqual(outline(items), ["وارد شده از لیست رسمی [lamp,lamp]"]);
  assert.equal(copyItemToMine([], official, "gone"), null);
});

test("an item is found by its id; a place counts only where no id was told", () => {
  const cats = [folder("a", null, [item("1")]), folder("b", null, [item("2")])];
  const none = { id: "", folderId: "", index: "", folderAt: "", itemAt: "" };
  // An id wins over any place, and an unknown id finds nothing even beside a valid place, so that
  // no other item is opened by mistake. Next comes the index within a named folder, then the two
  // bare positions. Empty positions must not pass for 0, which is what Number("") gives.
  for (const [wanted, expected] of [
    [{ id: "2", folderId: "a", index: "0" }, "2"],
    [{ folderId: "a", index: "0", folderAt: "1", itemAt: "0" }, "1"],
    [{ id: "9", folderId: "a", index: "0", folderAt: "1", itemAt: "0" }, undefined],
    [{ folderAt: "1", itemAt: "0" }, "2"],
    [{ folderAt: "", itemAt: "" }, undefined],
  ] as const) {
    assert.equal(findWanted(cats, { ...none, ...wanted })?.item.name, expected, JSON.stringify(wanted));
  }
});
