/*
 * Tests how users' activity travels between phones: packs are built from the store, imported,
 * shown as a feed and merged into the live lists of posts, comments, price tips, scores and notes.
 * An imported pack is kept in the inbox, from which the feed can be rebuilt, so removals have to
 * outlast a rebuild. The last tests cover the keys that tie comments and tips to catalogue items,
 * and putting a tip's price on an item. Most tests seed the store, import something and read the
 * stored lists back.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import {
  applyPriceTip,
  canonicalItemKey,
  labelForItemKey,
  resolveItemKey,
} from "../../public/core/catalogue/item-keys.ts";
import {
  buildCommunityBroadcast,
  buildUserPack,
  packFileName,
} from "../../public/core/community/activity-pack.ts";
import {
  deleteLivePortfolioPost,
  importCommunityBroadcast,
  importUserPack,
  loadFeed,
  loadInbox,
  rebuildFeedFromInbox,
  removeFeedItem,
} from "../../public/core/community/inbox.ts";
import { phone, seed, stored } from "../store.ts";

/**
 * The dates of comment, tip, post and note are all different, which fixes the order of the feed.
 */
const comment = { id: "a", text: "گران است", author: "رضا", at: "2025-01-02T00:00:00Z" };
const tip = { id: "t", price: 5000, at: "2025-01-03T00:00:00Z" };

/**
 * The lists given come last and so replace a default list of the same name whole; they are not
 * joined to it.
 */
const pack = (deviceId: string, activity: Json = {}) => ({
  type: "user-activity-pack",
  at: "2025-01-05T00:00:00Z",
  user: { deviceId, displayName: "رضا", profile: {} },
  activity: {
    itemComments: { "id||1": [comment] },
    priceTips: { "id||1": [tip] },
    portfolio: [{ id: "pf_1", caption: "تابلو", at: "2025-01-04T00:00:00Z" }],
    bugReports: [{ id: "n", text: "کند است", createdAt: "2025-01-01T00:00:00Z" }],
    ...activity,
  },
});

test("a pack carries what is public and no more", () => {
  const post = (id: string, visibility?: string) => ({
    id,
    visibility,
    likes: ["x"],
    media: [{ data: "y" }],
  });
  // Three posts, and just the one marked public may leave the phone: a post without any mark
  // counts as not public.
  seed({
    myProfile: { firstName: "رضا", lastName: "احمدی", phone: "09121112233", avatar: "data:" },
    portfolio: [post("1", "public"), post("2", "private"), post("3")],
    itemComments: { k: [comment] },
    customers: [{ id: "c" }],
  });
  const built = buildUserPack();
  assert.deepEqual(built.user.profile, { displayName: "رضا احمدی", name: "" });
  // Likes and media are left out, and fields the post lacks come as empty texts.
  assert.deepEqual(built.activity.portfolio, [
    { id: "1", title: "", caption: "", image: "", at: "", author: "" },
  ]);
  assert.deepEqual([built.meta.commentKeys, built.meta.posts], [1, 1]);
  assert.ok(!JSON.stringify(built).includes("09121112233"));
  assert.deepEqual(
    buildCommunityBroadcast().portfolio.map(({ id }) => id),
    ["1"],
  );
  // A run of blanks, slashes and dots turns into one underscore, so a name cannot bring a path
  // into the file name.
  assert.match(packFileName("رضا  احمدی/../x"), /^pelmaro-user-رضا_احمدی_x-\d+\.json$/);
  seed();
  assert.equal(buildUserPack().user.displayName, "کاربر");
});

test("an imported pack is listed and stands in the live lists; a newer one takes its place", () => {
  // Gives the key "id||1" an item to point to; the feed's labels are made from its folder and
  // name.
  seed({ categories: [{ id: "f", name: "کلید", items: [{ id: "1", name: "نصب" }] }] });
  const { detail, merged } = importUserPack(JSON.stringify(pack("d1")));
  assert.deepEqual(merged, { posts: 1, comments: 1, tips: 1 });
  assert.match(detail, /^فعالیت «رضا» دریافت شد\.\nفید: 4 · پست ادغامشده: 1 · کامنت: 1 · پیشنهاد قیمت: 1\n/);
  // Newest first, from the post of the 4th down to the note of the 1st. The ids are the entries'
  // own with a letter for the kind in front.
  assert.deepEqual(
    loadFeed().map(({ id, itemLabel }) => [id, itemLabel]),
    [
      ["p_pf_1", undefined],
      ["t_t", "کلید / نصب"],
      ["c_a", "کلید / نصب"],
      ["b_n", undefined],
    ],
  );
  const [post] = stored<Json[]>("portfolio");
  assert.deepEqual([post!.fromCommunity, post!.authorName, post!.visibility], [true, "رضا", "public"]);

  const again = importUserPack(pack("d1", { itemComments: { "id||1": [comment, { id: "b", text: "نو" }] } }));
  // The same device sends again: its pack is replaced, so the inbox still holds one. Comment "a"
  // and the tip are known by their ids, which leaves one new comment and no tip to count.
  assert.deepEqual([again.merged!.comments, again.merged!.tips, loadInbox().length], [1, 0, 1]);
  assert.deepEqual(
    stored<Record<string, Json[]>>("itemComments")["id||1"]!.map(({ id }) => id),
    ["b", "a"],
  );
});

test("files that are no activity are refused by name, and change nothing", () => {
  seed();
  // The count of writes is taken before the refused files and must be the same after them, which
  // also shows up a write that changes nothing.
  const { writes } = phone;
  for (const [file, detail] of [
    ["{", "JSON نامعتبر"],
    [{ type: "wage-list" }, "این فایل لیست دستمزد است"],
    [{ store: { categories: "[]" } }, "این فایل همگامسازی لیست دستمزد است."],
    [{ type: "x" }, "نوع فایل فعالیت کاربر نیست"],
    [[], "نوع فایل فعالیت کاربر نیست"],
  ] as const) {
    const result = importUserPack(file);
    assert.deepEqual([result.ok, result.detail.startsWith(detail)], [false, true], detail);
  }
  // The two kinds of file are not interchangeable: a single user's pack is no broadcast.
  assert.equal(importCommunityBroadcast(pack("d")).ok, false);
  assert.equal(phone.writes, writes);
  // A bare object with a portfolio passes as a pack even without a type or a user. Its private
  // post is not merged, and the sender is filed as "unknown".
  assert.equal(importUserPack({ portfolio: [{ id: "x", visibility: "private" }] }).merged!.posts, 0);
  assert.equal(loadInbox()[0]!.user!.deviceId, "unknown");
});

test("a file with objects in the place of texts harms neither the list nor the next import", () => {
  seed();
  // Turning such an object into text throws, since neither of its two conversion methods is a
  // function. Any field used as text without checking its type would end the import.
  const forged = { toString: 1, valueOf: 1 };
  const entry = { id: forged, text: forged, author: forged, at: forged, price: 5 };
  const lists = { itemComments: { k: [entry] }, priceTips: { k: [entry] }, portfolio: [entry] };
  const hostile = { ...pack("x", lists), user: { deviceId: "x", displayName: forged } };
  assert.ok(importUserPack(JSON.stringify(hostile)).ok);
  // The second import works over what the first one stored, so a harmful value that was kept would
  // show up here.
  assert.ok(importUserPack(JSON.stringify(pack("d1"))).ok);
  assert.ok(loadFeed().every(({ displayName }) => typeof displayName === "string"));
});

test("a full store is told, and only what it took is counted", () => {
  seed({ customers: "x".repeat(1000) });
  // 100 more is too little for the pack itself, so the whole import is reported as failed.
  phone.limit = phone.size() + 100;
  assert.equal(importUserPack(pack("d1")).ok, false);
  const portfolio = [{ id: "x", caption: "ن".repeat(5000) }];
  // The post's 5,000 letters do not fit into 4,000, but the comment does: each list is stored
  // separately, and the one that failed counts 0.
  phone.limit = phone.size() + 4000;
  const { merged } = importCommunityBroadcast({
    type: "community-broadcast",
    portfolio,
    itemComments: { k: [comment] },
  });
  assert.deepEqual(merged, { posts: 0, comments: 1, tips: 0 });
});

test("the phone's own post comes back from others without losing anything", () => {
  const own = { id: "pf_1", caption: "تابلو", title: "", media: [{ mediaId: "m" }], visibility: "personal" };
  const linked = { id: "pf_2", remoteId: "p_2", caption: "دو" };
  seed({ portfolio: [own, linked] });
  // Own posts are recognised by their id or, for the second one, by remoteId. The caption, media
  // and visibility stay as they are on the phone, and just the empty title is filled in, so no
  // post is added.
  importCommunityBroadcast({
    type: "community-broadcast",
    portfolio: [
      { id: "pf_1", caption: "x", title: "نام" },
      { id: "p_2", remote: true, caption: "x" },
    ],
  });
  assert.deepEqual(stored("portfolio"), [{ ...own, title: "نام" }, linked]);
});

test("a better score of another player takes the place of the old one", () => {
  const entry = (userId: string, score: number) => ({ userId, name: userId, score, at: "x" });
  // Here "a" has 10 and "b" has 5 before the import.
  seed({ pelmaroGameLeaderboard: { snake: [entry("a", 10), entry("b", 5)] } });
  // The score without a userId goes to the pack's device, d1. An equal score leaves the old entry
  // of "a" alone, while b's 7 replaces the 5, and the board is sorted from the best down.
  importUserPack(
    pack("d1", {
      gameLeaderboard: { snake: [entry("a", 10), { score: 20 }, entry("b", 7)], __proto__x: [] },
    }),
  );
  const board = stored<Record<string, Json[]>>("pelmaroGameLeaderboard").snake!;
  assert.deepEqual(
    board.map(({ userId, score, fromCommunity }) => [userId, score, !!fromCommunity]),
    [
      ["d1", 20, true],
      ["a", 10, false],
      ["b", 7, true],
    ],
  );
});

test("what the administrator removed does not come back with the next rebuild", () => {
  seed();
  importUserPack(pack("d1"));
  // The pack itself stays in the inbox, so a rebuild meets these entries again and must know that
  // they were removed.
  for (const id of ["c_a", "b_n"]) removeFeedItem(id);
  deleteLivePortfolioPost("pf_1");
  rebuildFeedFromInbox();
  assert.deepEqual(
    loadFeed().map(({ id }) => id),
    ["t_t"],
  );
  assert.deepEqual(stored("portfolio"), []);
  // Taking the comment out of the feed does not delete it from the item's own list.
  assert.equal(stored<Record<string, Json[]>>("itemComments")["id||1"]!.length, 1);
});

const item = (id: string, name: string, unit = "", price: unknown = 1) => ({ id, name, unit, price });
/**
 * The ids and names overlap on purpose: i1 is in both spaces, three items share a name with
 * differing units, and one has no id.
 */
const CATALOGUE = {
  categories: [
    { id: "f1", name: "کلید", items: [item("i1", "نصب", "عدد"), item("i2", "سیم", "متر")] },
    { id: "f2", name: "پریز", items: [item("i3", "سیم", "کلاف"), item("", "تک")] },
  ],
  userCategories: [{ id: "u1", name: "خودم", items: [item("i1", "نصب"), item("i9", "سیم", "کلاف")] }],
};

test("an item is found by every form of its key", () => {
  seed(CATALOGUE);
  // The result is written as space, folder index and item index. An id in both spaces gives the
  // official item, and a key with a folder id finds nothing in another folder. With names, the
  // unit outweighs the folder: the item of that name in the first folder has another unit, so the
  // one in the second is taken. An unknown folder name does no harm. "constructor" must not hit
  // what plain objects inherit.
  const cases: [key: string, found: string | null][] = [
    ["id||i1", "main 0 0"],
    ["id||i9", "mine 0 1"],
    ["fid||f2||i3", "main 1 0"],
    ["fid||f2||i1", null],
    ["کلید||نصب||عدد", "main 0 0"],
    ["کلید||نصب", "main 0 0"],
    ["کلید||سیم||کلاف", "main 1 0"],
    ["دیگر||سیم||کلاف", "main 1 0"],
    ["تک", "main 1 1"],
    ["id||هیچ", null],
    ["||", null],
    ["", null],
    ["constructor", null],
  ];
  for (const [key, found] of cases) {
    const at = resolveItemKey(key);
    assert.equal(at && `${at.space} ${at.folderIndex} ${at.itemIndex}`, found, key);
  }
  // An id that leads to no item is shortened to its first eight characters; unknown names are
  // shown as the key has them.
  assert.deepEqual(
    ["کلید||نصب", "id||123456789", "الف||ب", "||ب", ""].map((key) => labelForItemKey(key)),
    ["کلید / نصب", "آیتم (12345678…)", "الف / ب", "ب", "—"],
  );
  // A key by names becomes one by id, and the item without an id gets one made up for it.
  assert.deepEqual([canonicalItemKey("کلید||نصب"), canonicalItemKey("تک")], ["id||i1", "id||i_old_1"]);
});

test("only a real price is applied, to the item alone", () => {
  seed(CATALOGUE);
  // Text with a comma is refused here, although "12000" in plain digits is taken below and stored
  // as a number.
  for (const price of [0, -5, "12,000", "", null, Number.POSITIVE_INFINITY]) {
    assert.deepEqual(applyPriceTip("id||i1", price), { ok: false, detail: "قیمت نامعتبر" });
  }
  assert.equal(applyPriceTip("||", 5).ok, false);
  assert.equal(applyPriceTip("id||i9", "12000").detail, "قیمت 12,000 روی «سیم» اعمال شد");
  assert.equal(stored<any>("userCategories")[0].items[1].price, 12_000);
  // The tip went to the user's own item; the official list, which has one of the same name and
  // unit, is untouched.
  assert.deepEqual(stored("categories"), CATALOGUE.categories);
  // With no room at all the price cannot be stored, and the result has to say so even though key
  // and price are good.
  phone.limit = 0;
  assert.equal(applyPriceTip("id||i1", 5_000_000).ok, false);
});
