/*
 * Checks likes, reactions, comments, saved posts and slides, mostly by changing a seeded post
 * through its id and reading the store again.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { commentOn, react, savePost, slidesOf, toggleLike } from "../../public/core/community/posts.ts";
import { seed, stored } from "../store.ts";

const post = () => stored<any[]>("portfolio")[0];

test("a viewer likes a post once and has one reaction on it", () => {
  seed({ portfolio: [{ id: "p", likes: ["x"], reactions: { "🔥": ["me", "x"] } }] });
  toggleLike("p", "me");
  assert.deepEqual(post().likes, ["x", "me"]);
  toggleLike("p", "me");
  assert.deepEqual(post().likes, ["x"]);
  // One person has one reaction: the new one takes "me" out of the fire list, and the same one
  // again takes it back. An emoji left without people loses its entry.
  react("p", "me", "👍");
  assert.deepEqual(post().reactions, { "🔥": ["x"], "👍": ["me"] });
  react("p", "me", "👍");
  assert.deepEqual(post().reactions, { "🔥": ["x"] });
  assert.equal(commentOn("p", { id: "me", name: "رضا" }, "  "), null);
  assert.equal(commentOn("p", { id: "me", name: "رضا" }, " عالی ")?.comments?.[0]?.text, "عالی");
  assert.equal(toggleLike("gone", "me"), null);
  savePost("p");
  savePost("p");
  assert.deepEqual(stored("savedPosts"), ["p"]);
});

test("a post shows its slides, or the one picture of an older record", () => {
  // Entries without a source are skipped, so media of [{}] counts as none and the record's image
  // is shown, before its data.
  for (const [record, shown] of [
    [{ media: [{ data: "" }, { mediaId: "m" }], image: "i" }, ["m"]],
    [{ media: [], slides: [{ src: "s" }, { url: "u" }] }, ["s", "u"]],
    [{ media: [{}], image: "i", data: "d" }, ["i"]],
    [{ data: "d", type: "video" }, ["d"]],
    [{}, []],
  ] as const) {
    const slides = slidesOf({ id: "p", ...record } as any);
    assert.deepEqual(
      slides.map(({ data, src, url, mediaId }) => data || src || url || mediaId),
      shown,
    );
  }
});
