/*
 * Server answers go through mergeFeed into an in-memory phone store, and the tests read back the
 * lists it leaves there. Each test seeds the store, builds an answer from the server helper and
 * merges it, so a later step depends on what earlier merges stored. The phone object is shared by
 * the whole file: its write counter shows when a merge changed nothing, and its size and limit
 * show how much room others' texts take. Posts, remarks and prices of the user are followed
 * separately from those of other people, because only the latter may be cut.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import type { PortfolioPost } from "../../public/core/community/posts.ts";
import { mergeFeed } from "../../public/core/online/feed.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { phone, seed, stored } from "../store.ts";

/**
 * Entries whose sender is "me", or whose device is "d_1", count as the user's own in these merges.
 */
const VIEWER = { account: "me", device: "d_1" };
/**
 * The day is padded to two digits, so that comparing the texts also compares the times.
 */
const at = (day: number) => `2025-01-${String(day).padStart(2, "0")}T00:00:00.000Z`;

const merge = (answer: Json) => mergeFeed(answer, VIEWER, (id) => `https://server/media/${id}`);
const posts = () => stored<PortfolioPost[]>("portfolio");
/**
 * The extra fields are spread last and win over the defaults, so server(1, { text: "" }) has an
 * empty text instead of the numbered one.
 */
const server = (n: number, more: Json = {}) => ({
  id: `p_${n}`,
  from: "u2",
  name: "سارا",
  text: `کار ${n}`,
  at: at(n),
  ...more,
});

// The remark comes in a separate list and is joined to its post through postId. The later post is
// read first, since the stored list runs from newest to oldest. Its empty text and blank name are
// replaced by the stand-by title and author.
test("a post of the feed stands once, with its pictures, likes and remarks, however often it comes", () => {
  seed();
  const answer = {
    posts: [
      server(1, { media: [{ id: "m1", type: "video" }], likes: ["u3"] }),
      server(2, { text: "", name: " " }),
    ],
    comments: [{ id: "c_1", postId: "p_1", text: "تمیز", from: "u3", name: "رضا", at: at(3) }],
  };
  merge(answer);
  merge(answer);
  const [second, first] = posts();
  assert.deepEqual([second!.title, second!.authorName], ["نمونه کار", "کاربر"]);
  assert.deepEqual([first!.likes, first!.comments!.length, first!.remote], [["u3"], 1, true]);
  assert.deepEqual(first!.media, [
    { type: "video", mime: "", remoteMediaId: "m1", data: "https://server/media/m1" },
  ]);
  // The counter is taken once the answer is already stored. A third merge of the same answer must
  // then cost no write at all.
  const { writes } = phone;
  merge(answer);
  assert.equal(phone.writes, writes);
});

// Both rounds send a text equal to the caption of the local post. From "me" it is the same post,
// so pf_1 receives remoteId p_1 and one post remains. From "u2" it is a different post, so pf_1
// stays unlinked and there are two.
test("a published post meets its copy; nobody else's takes over an equal text", () => {
  const own = {
    id: "pf_1",
    caption: "تابلو برق",
    authorId: "me",
    media: [{ mediaId: "m" }],
    visibility: "personal",
  };
  for (const [from, id] of [
    ["me", "p_1"],
    ["u2", undefined],
  ]) {
    seed({ portfolio: [own] });
    merge({ posts: [server(1, { text: own.caption, from, media: [{ id: "s1" }] })] });
    const kept = posts().find((post) => post.id === own.id)!;
    // The visibility chosen on the phone stays "personal" after the match, although the server's
    // copy carries none.
    assert.deepEqual([kept.remoteId, kept.visibility, posts().length], [id, "personal", id ? 1 : 2]);
    assert.equal(kept.media![0]!.mediaId, "m");
    // On a match the local slide keeps its mediaId and also gets the server address. Without one,
    // id is undefined and so is the expected data.
    assert.equal(kept.media![0]!.data, id && "https://server/media/s1");
  }
});

// With an empty caption there is no text to compare. The link is the slide: its remoteMediaId s1
// equals the media id in the answer.
test("a post without words meets its copy by the slides that went up", () => {
  const slide = { mediaId: "m", remoteMediaId: "s1" };
  seed({ portfolio: [{ id: "pf_1", caption: "", authorId: "me", media: [slide] }] });
  merge({ posts: [server(1, { text: "", title: "نمونه کار", from: "me", media: [{ id: "s1" }] })] });
  assert.deepEqual(
    posts().map(({ id, remoteId }) => [id, remoteId]),
    [["pf_1", "p_1"]],
  );
});

test("the user's own posts are never dropped for others'", () => {
  // The own posts are all older than the others', so a plain cut by date would remove them first.
  const own = Array.from({ length: 150 }, (_, n) => ({ id: `pf_${n}`, caption: `${n}`, createdAt: at(1) }));
  seed({ portfolio: own });
  merge({
    posts: Array.from({ length: 200 }, (_, n) =>
      server(n, { at: new Date(Date.UTC(2025, 2, n)).toISOString() }),
    ),
  });
  // The list ends at 200 posts. The 150 own ones leave 50 places, and these go to the newest of
  // the others: p_199 down to p_150.
  const remote = posts().filter((post) => post.remote);
  assert.deepEqual(
    [posts().length, remote.length, remote[0]!.id, remote[49]!.id],
    [200, 50, "p_199", "p_150"],
  );
});

// Local entries carry ids made on the phone, and the server returns them under its own ids. Each
// must be replaced by its returned form, not stand beside it: id_1 becomes c_1, id_2 becomes q_1
// and pf_9 becomes c_3.
test("what was said here comes back as the same remark", () => {
  const mine = { id: "id_1", text: "گران است", deviceId: "d_1", author: "من", at: at(1), reactions: {} };
  const tip = { id: "id_2", price: 5000, note: "", deviceId: "d_1", votes: {} };
  seed({
    itemComments: { "id||1": [mine] },
    priceTips: { "id||1": [tip] },
    portfolio: [
      { id: "p_1", remoteId: "p_1", remote: true, comments: [{ id: "pf_9", text: "آفرین", authorId: "me" }] },
    ],
  });
  const said = (id: string, more: Json) => ({ id, from: "me", name: "من", at: at(2), ...more });
  // c_3 arrives twice, inside its post and in the common list, and must still be stored once. The
  // quote q_2 has no price and is left out.
  merge({
    posts: [server(1, { comments: [said("c_3", { text: "آفرین" })] })],
    comments: [
      said("c_1", { postId: "id||1", text: mine.text }),
      said("c_2", { postId: "__proto__", text: "x" }),
      said("c_3", { postId: "p_1", text: "آفرین" }),
    ],
    quotes: [
      said("q_1", { itemId: "id||1", price: 5000, note: "" }),
      said("q_2", { itemId: "id||1", price: null }),
    ],
  });
  const ids = (key: string, name: string) => {
    // The entries go into a Map because one of the names is "__proto__"; indexing a plain object
    // with it could reach the prototype and not the stored list.
    const lists = new Map(Object.entries(stored<Record<string, { id: string }[]>>(key)));
    return lists.get(name)?.map(({ id }) => id);
  };
  assert.deepEqual([ids("itemComments", "id||1"), ids("itemComments", "__proto__")], [["c_1"], ["c_2"]]);
  assert.deepEqual(ids("priceTips", "id||1"), ["q_1"]);
  assert.deepEqual(
    posts()[0]!.comments!.map(({ id }) => id),
    ["c_3"],
  );
});

// 190 posts and as many remarks of 3000 characters come to over 1.1 million, far more than is
// kept. The single post and remark of u3 are older than all of them, yet must stay: the cut falls
// on the person who wrote the most.
test("one person's flood leaves the older words of others", () => {
  const long = "x".repeat(3000);
  const flood = Array.from({ length: 190 }, (_, n) => server(n + 10, { text: long, at: at(9) }));
  const comments = flood.map((_, n) => ({ id: `c_${n}`, itemId: "i", text: long, from: "u2", at: at(9) }));
  seed({ deviceUserId: "d_1", myProfile: { userId: "me" } });
  merge({
    posts: [server(1, { from: "u3", at: at(1) }), ...flood],
    comments: [{ id: "c_old", itemId: "i", text: "خوب بود", from: "u3", at: at(1) }, ...comments],
  });
  assert.ok(posts().some(({ id }) => id === "p_1"));
  assert.ok(stored<Record<string, { id: string }[]>>("itemComments").i!.some(({ id }) => id === "c_old"));
});

test("others' texts keep to their share, the newest of them; the user's own stay", () => {
  const long = "x".repeat(3000);
  const mine = { id: "id_1", text: "مال من", deviceId: "d_1", at: at(1), reactions: {} };
  // Another person's post, older than the rest, but with a remark by the user. That remark is what
  // keeps it from being cut.
  const commented = {
    id: "p_0",
    remote: true,
    at: at(1),
    comments: [{ id: "c", authorId: "me", text: "آفرین" }],
  };
  const ownPost = { id: "pf", remoteId: "p_9999", authorId: "me", createdAt: at(1) };
  seed({
    deviceUserId: "d_1",
    myProfile: { userId: "me" },
    itemComments: { i: [mine] },
    portfolio: [commented, ownPost],
  });
  // Times are minutes after the start of February, so a higher n is newer, and everything dated in
  // January is older than all of them.
  const time = (n: number) => new Date(Date.UTC(2025, 1, 1, 0, n)).toISOString();
  const many = (of: (n: number) => Json) => Array.from({ length: 300 }, (_, n) => of(n));
  const answer = (more: Json[] = []) => ({
    posts: many((n) => server(n + 1, { text: long, at: time(n) })),
    comments: [
      ...many((n) => ({ id: `c_${n}`, itemId: "i", text: long, from: "u2", at: time(n) })),
      ...many((n) => ({ id: `c_${n + 1000}`, postId: "p_9999", text: long, from: "u2", at: time(n) })),
      ...more,
    ],
    quotes: many((n) => ({ id: `q_${n}`, itemId: "i", price: 5, note: long, from: "u2", at: time(n) })),
  });
  // The answer holds about 3.6 million characters of long texts, and the store must stay below
  // 700,000. The post p_9999 is the server's side of the local post pf, so remarks sent for it
  // land there.
  merge({ ...answer(), posts: [...answer().posts, server(9999, { from: "me" })] });
  assert.ok(phone.size() < 700_000, `${phone.size()}`);
  const comments = () => stored<Record<string, { id: string }[]>>("itemComments").i!.map(({ id }) => id);
  // Item remarks run from newest to oldest: c_299 leads, the user's own January remark closes the
  // list, and c_0 was cut although it is newer than that one.
  assert.deepEqual([comments()[0], comments().at(-1), comments().includes("c_0")], ["c_299", "id_1", false]);
  assert.deepEqual([posts()[0]!.id, posts().some(({ id }) => id === "p_0")], ["p_300", true]);
  // Remarks inside a post run the other way, so the newest is the last.
  assert.equal(
    posts()
      .find(({ id }) => id === "pf")!
      .comments!.at(-1)!.id,
    "c_1299",
  );

  const { writes } = phone;
  // The added remark is older than those already cut. If it were let in and then cut again, each
  // pull would write the store for nothing.
  merge(answer([{ id: "c_5000", itemId: "i", text: "کهنه", from: "u2", at: at(1) }]));
  assert.equal(phone.writes, writes, "what is too old does not come in");
});

// The user's own records go before others' posts when space runs out, and the next pull must not
// take that space back.
test("a payment is saved on a store full of others' texts, which do not come back over it", () => {
  const proofImage = `data:image/jpeg;base64,${"A".repeat(3000)}`;
  const answer = {
    posts: Array.from({ length: 100 }, (_, n) =>
      server((n % 28) + 1, { id: `p_${n}`, text: "x".repeat(900) }),
    ),
  };
  seed({ payments: [{ id: "p1", amount: 1, proofImage }] });
  merge(answer);
  const count = () => posts().filter(({ remote }) => remote).length;
  assert.equal(count(), 100);
  // The limit is set to exactly what is in use, so the next payment fits only if something else is
  // removed.
  phone.limit = phone.size();
  const pay = (id: string) => AppDB.append("payments", { id, customerId: "", amount: 1, date: "" });
  assert.ok(pay("p2"));
  const left = count();
  // Some posts were given up for the payment, but more than half are still there.
  assert.ok(left > 50 && left < 100, `${left}`);
  merge({ ...answer, comments: [] });
  const after = count();
  // After another merge of the same posts, at least 9 percent of the limit is free. That is why
  // payment p3 goes in without costing a further post.
  assert.ok(phone.size() < phone.limit * 0.91, "the next pull leaves room");
  assert.ok(pay("p3"));
  assert.equal(count(), after);
  assert.deepEqual([stored<any>("payments").length, stored<any>("payments")[0].proofImage], [3, proofImage]);
  phone.limit = 5_000_000;
  // Both the limit and this stored key are reset before the last merge brings back all 100 posts.
  phone.removeItem("pelmaro_full_at");
  merge(answer);
  assert.equal(count(), 100, "with room they are all there again");
});
