/*
 * Checks how the wage list and users' feedback travel between an administrator's copy and a user's
 * through files in a shared folder. The folder is a Map behind a published AndroidShare, so push
 * writes into it and pull reads from it without a phone. Both roles play on the same store: a test
 * seeds one side, pushes, seeds the other side and pulls. beforeEach empties folder and store and
 * publishes the bridge anew, which lets a test replace the bridge without harm to the next.
 */
import assert from "node:assert/strict";
import { beforeEach, mock, test } from "node:test";
import { publish } from "../../public/common/publish.ts";
import { BridgeSync, startBridgeSync } from "../../public/media/bridge-sync.ts";
import { anyStore, phone, seed, stored } from "../store.ts";

/** The phone's shared folder. */
const folder = new Map<string, string>();
const list = [{ id: "f1", name: "کلید", items: [{ id: "i1", name: "نصب", price: "10,000" }] }];

beforeEach(() => {
  folder.clear();
  seed();
  publish("APP_BUILD", { lockedRole: "user", versionName: "1.2.7" });
  publish("AndroidShare", {
    // Overwrites under the name alone and answers with a path, as a successful save does; the
    // folder argument plays no part here.
    saveToAppFolderOverwrite: (_folder: string, name: string, text: string) => {
      folder.set(name, text);
      return `Download/Pelmaro/Shared/${name}`;
    },
    // A missing file is answered with a text that begins with ERROR, not with null or an
    // exception.
    readFromAppFolder: (_folder: string, name: string) => folder.get(name) ?? "ERROR: no such file",
  });
});

const shared = (name: string) => JSON.parse(folder.get(name) ?? "null");

/** What happens a moment after a page has opened. */
function openPage(): void {
  // The timers are mocked before startBridgeSync so that the wait it sets is caught; tick then
  // passes 1200 ms at once. The reset at the end is needed because openPage runs twice in a test
  // and enabling mocked timers a second time throws.
  mock.timers.enable({ apis: ["setTimeout"] });
  startBridgeSync();
  mock.timers.tick(1200);
  mock.timers.reset();
}

test("the administrator's list reaches a user's copy once, and leaves the user's own list alone", () => {
  seed({ categories: list });
  const sent = BridgeSync.pushFull();
  assert.deepEqual([sent.ok, sent.folders, sent.items], [true, 1, 1]);
  assert.match(sent.detail, /^لیست کامل ارسال شد: 1 پوشه، 1 آیتم\n.*\nنام فایل: pelmaro-bridge-store\.json$/);
  // The same list is written in two shapes: as an array in the wage file, and as JSON text under
  // its key in the store of the other file.
  assert.deepEqual(shared(BridgeSync.WAGE_FILE).categories, list);
  assert.deepEqual(shared(BridgeSync.FILE).store, { categories: JSON.stringify(list) });

  // From here the store is the user's. The view stands in the user's own space, so the test can
  // see that an arriving list moves it to the main one and closes the open folder.
  seed({
    categories: [{ id: "old" }],
    userCategories: [{ id: "mine" }],
    wageSpace: "mine",
    openFolder: "mine",
  });
  openPage();
  assert.deepEqual(stored("categories"), list);
  assert.deepEqual(stored("userCategories"), [{ id: "mine" }]);
  assert.deepEqual([phone.getItem("wageSpace"), phone.getItem("openFolder")], ["main", null]);

  // The files in the folder are unchanged at the second opening. If the same list were applied
  // again, this later change would be overwritten.
  anyStore.setSync("categories", [{ id: "changed since" }]);
  openPage();
  assert.deepEqual(stored("categories"), [{ id: "changed since" }]);
});

test("an unchanged list is sent again only on demand", () => {
  seed({ categories: list });
  BridgeSync.push();
  // Emptying the folder shows what the second push writes by itself: the main file with an empty
  // store but the list still in categories, and no wage file.
  folder.clear();
  BridgeSync.push("admin", { forceFull: false });
  const { meta, store, categories } = shared(BridgeSync.FILE);
  assert.deepEqual([meta.kind, meta.categoriesIncluded, store], ["unchanged-wage", false, {}]);
  assert.deepEqual(categories, list);
  assert.equal(folder.has(BridgeSync.WAGE_FILE), false);
});

test("an empty or unreadable list is refused and replaces nothing", () => {
  // The stored list and the chosen space are both checked, because a refused file must not switch
  // the view either. [null] shows that a list with an entry is not enough; the entry has to be
  // usable.
  for (const categories of [[], "", "[{", {}, [null], null]) {
    seed({ categories: list, wageSpace: "mine" });
    folder.set("wage-list.json", JSON.stringify({ type: "wage-list", categories }));
    assert.equal(BridgeSync.pull("user").ok, false);
    assert.deepEqual(stored("categories"), list);
    assert.equal(phone.getItem("wageSpace"), "mine");
  }
  folder.set("wage-list.json", "{");
  assert.equal(BridgeSync.pull("user").detail, "خواندن فایل ناموفق");
});

test("a list that does not fit takes no payment's proof picture for its room", () => {
  const payments = [1, 2, 3, 4].map((id) => ({ id: `p${id}`, amount: id, proofImage: "x".repeat(9000) }));
  seed({ categories: list, payments });
  // There is room for 1000 more, while the new list brings a picture of 3000 characters. Dropping
  // one proof of 9000 would make it fit, and just that must not happen: the pull fails and
  // payments stay whole.
  phone.limit = phone.size() + 1000;
  const categories = [{ ...list[0], image: "y".repeat(3000) }];
  folder.set("wage-list.json", JSON.stringify({ type: "wage-list", categories }));
  const { ok, detail } = BridgeSync.pull("user");
  assert.deepEqual([ok, detail], [false, "لیست دستمزد وارد نشد: حافظه دستگاه پر است."]);
  assert.deepEqual([stored("payments"), stored("categories")], [payments, list]);
});

test("an administrator takes in a user's feedback beside the device's own", () => {
  const own = {
    itemComments: { "id||1": [{ id: "a", text: "mine" }] },
    priceTips: { "id||1": [{ id: "t" }] },
    bugReports: [{ id: "n1" }],
    portfolio: [{ id: "p1", title: "mine" }],
    pelmaroGameScores: { high: { snake: 9 } },
    customers: [{ id: "c1" }],
  };
  seed(own);
  // Each key tries another rule. Comments, reports and portfolio are merged; priceTips has the
  // wrong shape, and scores, customers and the bridge's own mark are not taken over. That leaves
  // the 3 keys named in the message.
  const texts = {
    itemComments: { "id||1": [{ id: "b" }, { id: "a", text: "other" }], "id||2": [{ id: "c" }] },
    priceTips: [1],
    bugReports: [{ id: "n2" }],
    portfolio: [{ id: "p1", title: "other" }, { id: "p2" }],
    pelmaroGameScores: { high: { snake: 1 } },
    customers: [],
    _bridge_last_push: "x",
  };
  // In the shared file a store maps each key to JSON text, so the values are turned into text one
  // by one before the whole file is.
  const store = Object.fromEntries(Object.entries(texts).map(([key, value]) => [key, JSON.stringify(value)]));
  folder.set(BridgeSync.FILE, JSON.stringify({ role: "user", store }));
  const { ok, detail } = BridgeSync.pull("admin");
  assert.deepEqual([ok, detail], [true, "اعمال شد: 3 کلید — نمونه کار جامعه هم آمد"]);
  const comments = Object.entries(stored<Record<string, { id: string; text?: string }[]>>("itemComments"));
  // For "id||1" the new comment b comes first, and a, which both sides have, keeps the device's
  // text "mine" instead of "other".
  assert.deepEqual(
    comments.map(([key, list]) => [key, ...list.map(({ id, text }) => [id, text])]),
    [
      ["id||1", ["b", undefined], ["a", "mine"]],
      ["id||2", ["c", undefined]],
    ],
  );
  assert.deepEqual(stored("priceTips"), own.priceTips);
  assert.deepEqual(stored("bugReports"), [{ id: "n2" }, { id: "n1" }]);
  const posts = stored<{ id: string; title?: string; fromCommunity?: true }[]>("portfolio");
  // Only the post that is new here, p2, gets the fromCommunity mark; p1 is known by its id and
  // stays as it was.
  assert.deepEqual(
    posts.map(({ id, title, fromCommunity }) => [id, title, fromCommunity]),
    [
      ["p2", undefined, true],
      ["p1", "mine", undefined],
    ],
  );
  assert.deepEqual(stored("pelmaroGameScores"), own.pelmaroGameScores);
  assert.deepEqual(stored("customers"), own.customers);
  assert.equal(phone.getItem("_bridge_last_push"), null);
});

test("a user's activity file goes to the administrator's inbox, a broadcast into the lists", () => {
  const activity = { portfolio: [{ id: "p1", caption: "تابلو" }] };
  // The same post arrives in both files and reaches the portfolio each time. Only the pack that
  // names its user also leaves one entry in the inbox.
  for (const [file, inbox] of [
    [{ type: "user-activity-pack", user: { deviceId: "d" }, activity }, 1],
    [{ type: "community-broadcast", ...activity }, 0],
  ] as const) {
    seed();
    folder.set(BridgeSync.FILE, JSON.stringify(file));
    assert.equal(BridgeSync.pull().ok, true);
    assert.deepEqual(
      [stored<unknown[]>("portfolio").length, stored<unknown[]>("adminUserInbox")?.length ?? 0],
      [1, inbox],
    );
  }
});

test("a push that nobody could store says so; without the phone it stays in this copy", () => {
  // This bridge has neither of the app folder's functions, so the push has to try the two ways
  // left. Both reasons end up in the message, joined by a bar.
  publish("AndroidShare", {
    saveToDownloads: () => "ERROR: full",
    shareJsonFile: () => {
      throw new Error("no share");
    },
  });
  const { ok, detail } = BridgeSync.push();
  assert.deepEqual([ok, detail], [false, "ذخیره ناموفق: ERROR: full | no share"]);
  // A failed push must leave no note of a sent list behind.
  assert.equal(phone.getItem("_bridge_cats_hash_sent"), null);
  publish("AndroidShare", undefined);
  seed({ categories: list });
  assert.equal(BridgeSync.push().path, "web-memory");
  // With no bridge the pull has to find what the push before it kept in memory.
  assert.equal(BridgeSync.pull().ok, true);
});
