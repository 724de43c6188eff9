import assert from "node:assert/strict";
import { test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import type { PortfolioPost } from "../../public/core/community/posts.ts";
import { mergeFeed } from "../../public/core/online/feed.ts";
import { phone, seed, stored } from "../store.ts";

const VIEWER = { account: "me", device: "d_1" };
const at = (day: number) => `2025-01-${String(day).padStart(2, "0")}T00:00:00.000Z`;

const merge = (answer: Json) => mergeFeed(answer, VIEWER, (id) => `https://server/media/${id}`);
const posts = () => stored<PortfolioPost[]>("portfolio");
const server = (n: number, more: Json = {}) => ({
  id: `p_${n}`,
  from: "u2",
  name: "سارا",
  text: `کار ${n}`,
  at: at(n),
  ...more,
});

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
  const { writes } = phone;
  merge(answer);
  assert.equal(phone.writes, writes);
});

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
    assert.deepEqual([kept.remoteId, kept.visibility, posts().length], [id, "personal", id ? 1 : 2]);
    assert.equal(kept.media![0]!.mediaId, "m");
    assert.equal(kept.media![0]!.data, id && "https://server/media/s1");
  }
});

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
  const own = Array.from({ length: 150 }, (_, n) => ({ id: `pf_${n}`, caption: `${n}`, createdAt: at(1) }));
  seed({ portfolio: own });
  merge({
    posts: Array.from({ length: 200 }, (_, n) =>
      server(n, { at: new Date(Date.UTC(2025, 2, n)).toISOString() }),
    ),
  });
  const remote = posts().filter((post) => post.remote);
  assert.deepEqual(
    [posts().length, remote.length, remote[0]!.id, remote[49]!.id],
    [200, 50, "p_199", "p_150"],
  );
});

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
