/*
 * Tests AppMode against a store held by the test helpers: who may write which catalogue, how items
 * and folders are copied from the official one to the personal one, and how comments, votes and
 * price tips are kept. A test seeds the store, calls AppMode and compares what it returns with
 * what was stored. The build record and the online feed are globals that outlive a test, so the
 * tests that set them clear them again.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { CatalogFolder, ItemComment } from "../../public/common/records.ts";
import { AppMode } from "../../public/shell/app-mode.ts";
import { alerts, phone, seed, stored } from "../store.ts";

/**
 * Called without a record it clears the one set before.
 */
const build = (record?: object) => Object.assign(globalThis, { APP_BUILD: record });
const folder = (id: string, more: Partial<CatalogFolder> = {}): CatalogFolder => ({
  id,
  name: id,
  items: [],
  ...more,
});
const item = (id: string, name: string, unit = "") => ({ id, name, unit, price: "1,000" });

test("the build decides the role before the device does", () => {
  // Each row holds the build record, the role stored on the device and the role expected. A locked
  // role or the user variant wins over the device. The admin variant lets the device choose user,
  // and any other stored value, such as boss, counts as admin.
  const cases: [object | undefined, string, string][] = [
    [{ lockedRole: "user", variant: "user" }, "admin", "user"],
    [{ lockedRole: "", variant: "user" }, "admin", "user"],
    [{ lockedRole: "", variant: "admin" }, "user", "user"],
    [{ lockedRole: "", variant: "admin" }, "boss", "admin"],
    [undefined, "", "admin"],
  ];
  for (const [record, appRole, role] of cases) {
    build(record);
    seed({ appRole });
    assert.equal(AppMode.getRole(), role);
  }
  build({ lockedRole: "user" });
  seed({ appRole: "user" });
  // With a role locked by the build, setting another leaves the stored one alone.
  AppMode.setRole("admin");
  assert.equal(phone.getItem("appRole"), "user");
  build();
  AppMode.setRole("anything");
  assert.equal(phone.getItem("appRole"), "admin");
  assert.match(AppMode.deviceId(), /^d_\d+_\d+$/);
  // The id is made once and then kept, so votes and reactions can be tied to the device.
  assert.equal(AppMode.deviceId(), AppMode.deviceId());
});

test("a user writes the personal catalogue only", (t) => {
  const warn = t.mock.method(console, "warn", () => {});
  // An unknown space is read as main, which a user may look at but not write.
  seed({ appRole: "user", wageSpace: "odd", categories: [folder("a")] });
  assert.equal(AppMode.getSpace(), "main");
  assert.equal(AppMode.canEditStructure(), false);
  // Both calls would empty the official catalogue if they went through; the folder must still be
  // there, with a warning for each.
  AppMode.saveActiveCategories([]);
  AppMode.saveMainCategories([]);
  assert.equal(stored<unknown[]>("categories").length, 1);
  assert.deepEqual(
    warn.mock.calls.map((call) => call.arguments[0]),
    [
      "[AppMode] blocked saveActiveCategories on main for user",
      "[AppMode] blocked saveMainCategories for user",
    ],
  );
  AppMode.setSpace("mine");
  AppMode.saveActiveCategories([folder("b")]);
  assert.equal(stored<CatalogFolder[]>("userCategories")[0]!.id, "b");
});

test("a tip becomes the item's price in the open space", () => {
  // Made anew at each call, so the two spaces share no objects and a change in one cannot show in
  // the other.
  const cats = () => [folder("a", { items: [item("i", "کلید")] })];
  seed({ appRole: "admin", wageSpace: "mine", categories: cats(), userCategories: cats() });
  assert.equal(AppMode.applyTopTipAsSuggested(AppMode.loadActiveCategories(), 0, 0, 250_000), true);
  // The folder has one item, at position 0, so position 1 finds nothing and nothing is written.
  assert.equal(AppMode.applyTopTipAsSuggested(AppMode.loadActiveCategories(), 0, 1, 1), false);
  assert.equal(stored<CatalogFolder[]>("userCategories")[0]!.items![0]!.price, 250_000);
  assert.deepEqual(stored("categories"), cats());
});

test("a folder is found by id in either space, or by its old position", () => {
  seed({
    wageSpace: "main",
    categories: [folder("a"), folder("b"), folder("c")],
    userCategories: [folder("m")],
  });
  // Puts the space, the position and the id in one text, and passes null on when nothing is found.
  const where = (id: unknown) => {
    const found = AppMode.findFolderAnywhere(id);
    return found && `${found.space} ${found.index} ${found.folder.id}`;
  };
  assert.equal(where("m"), "mine 0 m");
  // No folder has the id 2, so it is taken as a position in the main catalogue, where the third
  // folder is c. Position 9 is past the end and finds nothing.
  assert.equal(where(2), "main 2 c");
  for (const none of ["", null, "__favorites__", "z", "9"]) assert.equal(where(none), null);
});

test("official items and folders are copied once, with ids of their own", () => {
  // The parents form a ring: a lies in c, c in b, and b in a. Following them without noting what
  // was already copied would never end.
  const official = [
    folder("a", { parentId: "c", items: [item("1", "کلید"), item("2", "پریز")] }),
    folder("b", { parentId: "a", items: [item("3", "لوستر")] }),
    folder("c", { parentId: "b" }),
  ];
  seed({ categories: official });
  const [first, second] = [1, 2].map(() => AppMode.copyItemToPersonal(official[0]!.items![0]))!;
  assert.notEqual(first!.id, second!.id);
  // The second copy has an id of its own but is not stored beside the first, as the same item is
  // already there.
  assert.deepEqual(stored<CatalogFolder[]>("userCategories")[0]!.items, [first]);

  assert.equal(AppMode.copyFolderToPersonal(official[0])?.name, "a");
  // The first personal folder is the one that was made for the single item above.
  const personal = stored<CatalogFolder[]>("userCategories").slice(1);
  assert.deepEqual(
    personal.map(({ name, parentId }) => [name, personal.find((one) => one.id === parentId)?.name]),
    [
      ["a", undefined],
      ["b", "a"],
      ["c", "b"],
    ],
    "parents that form a ring are copied once",
  );
  // Three folders and their three items make six ids, none of them shared.
  const ids = personal.flatMap((one) => [one.id, ...one.items!.map((each) => each.id)]);
  assert.equal(new Set(ids).size, 6);
  // An item is known again by its name and unit. The first is already in the folder, the second
  // has another unit and is added, so two items become three.
  AppMode.copyFolderToPersonal(folder("a", { items: [item("1", "کلید"), item("9", "کلید", "متر")] }));
  assert.equal(stored<CatalogFolder[]>("userCategories")[1]!.items!.length, 3);
});

test("an item's comments are gathered from all its keys", () => {
  seed({ appRole: "user", myProfile: { name: "رضا" } });
  const place = folder("f", { name: "برق" });
  const lamp = item("i", "لوستر", "عدد");
  // The keys run from ids to names. The older forms are kept in the list so that comments filed
  // under them are still found.
  assert.deepEqual(AppMode.keysForItem(place, lamp), [
    "id||i",
    "fid||f||i",
    "برق||لوستر||عدد",
    "برق||لوستر||",
    "برق||لوستر",
  ]);
  // Without a unit the third and fourth keys are the same text, and it is listed once.
  assert.equal(AppMode.keysForItem(place, item("i", "لوستر")).length, 4);

  const key = AppMode.itemKeyFrom(place, lamp);
  // Filed under a key of names, while the next goes under the item's present key; both must be
  // gathered for the item.
  const old = AppMode.addComment("برق||لوستر", " گران است ")!;
  AppMode.addComment(key, "خوب");
  assert.equal(AppMode.addComment(key, "  "), null);
  assert.equal(old.text, "گران است");
  assert.equal(old.author, "رضا");
  assert.equal(AppMode.getCommentsForItem(place, lamp).length, 2);
  assert.equal(AppMode.reactComment(key, old.id, "👍"), null, "reactions go by the comment's own key");

  // The same comment without an id, filed under two keys, must be shown once.
  const twin = { at: "2020", text: "قدیمی", author: "م", reactions: {} };
  seed({ itemComments: { "id||i": [twin], "برق||لوستر": [twin] } });
  assert.equal(AppMode.getCommentsForItem(place, lamp).length, 1);
});

test("a device has one reaction and one vote, taken back by the same again", () => {
  seed();
  const { id } = AppMode.addComment("k", "متن")!;
  // Reacts and returns the new counts. Another reaction replaces the first, and the same one again
  // takes it back.
  const react = (reaction: string) => AppMode.reactionCounts(AppMode.reactComment("k", id, reaction)!);
  assert.equal(react("👍")["👍"], 1);
  const heart = react("❤️");
  assert.deepEqual([heart["👍"], heart["❤️"], heart.mine], [0, 1, "❤️"]);
  assert.equal(react("❤️").mine, null);

  // With no votes recorded, the stored count of 3 likes is shown. After the first vote the counts
  // come from the votes themselves, so the likes drop to 0.
  const tip = { id: "t", price: 5, votes: {}, likes: 3 };
  seed({ priceTips: { k: [tip] } });
  assert.equal(AppMode.tipVoteCounts(AppMode.getPriceTips("k")[0]!).likes, 3);
  assert.deepEqual(AppMode.tipVoteCounts(AppMode.votePriceTip("k", "t", "down")!), {
    likes: 0,
    dislikes: 1,
    mine: "down",
  });
  assert.equal(AppMode.votePriceTip("k", "t", "sideways"), null);
});

test("a tip is stored as a plain number and told to the online feed", async () => {
  seed();
  const told: unknown[] = [];
  // Notes what it was told and then fails, since a failing feed must not undo the tip already
  // stored.
  const addQuote = (...given: unknown[]) => {
    told.push(given);
    throw new Error("no network");
  };
  Object.assign(globalThis, { PelmaroOnline: { addQuote } });
  assert.equal(AppMode.addPriceTip("k", "1,250,000", " با سیم ")?.price, 1_250_000);
  for (const typed of ["  ", "گران", "۱۲۰۰"]) assert.equal(AppMode.addPriceTip("k", typed), null);
  // The feed is told after the call returns, so pending work gets its turn before the list is
  // looked at.
  await new Promise(setImmediate);
  assert.deepEqual(told, [["k", 1_250_000, "با سیم"]]);
  assert.equal(stored<Record<string, unknown[]>>("priceTips").k!.length, 1);

  // The note of 200 letters no longer fits, so the user is alerted and the feed hears nothing.
  phone.limit = 250;
  assert.equal(AppMode.addPriceTip("k", 5, "x".repeat(200)), null);
  assert.equal(alerts.length, 1);
  await new Promise(setImmediate);
  assert.equal(told.length, 1, "a tip that was not stored is not sent");
  Object.assign(globalThis, { PelmaroOnline: undefined });
});

test("keys of other devices are texts like any other, and never reach what objects inherit", () => {
  // Given as JSON text on purpose: parsing makes __proto__ an ordinary key, while in an object
  // literal it would set the prototype.
  seed({
    itemComments: '{"__proto__":[{"id":"x","text":"t"}],"k":[{"id":"y","reactions":{"__proto__":"up"}}]}',
  });
  for (const key of ["constructor", "toString"]) assert.deepEqual(AppMode.getComments(key), []);
  assert.ok(AppMode.addComment("__proto__", "متن"));
  assert.deepEqual(
    AppMode.getComments("__proto__").map(({ text }) => text),
    ["متن", "t"],
  );
  assert.equal(AppMode.reactionCounts({ reactions: { a: "constructor" } } as unknown as ItemComment).up, 0);
  assert.ok(AppMode.reactComment("k", "y", "👍"));
  // Had the reaction been written through __proto__, every object would now have an up.
  assert.equal(({} as { up?: unknown }).up, undefined);
});
