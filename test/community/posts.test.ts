/*
 * Checks the post functions against a seeded store, without a page or a server. Posts are made,
 * changed and deleted through the own-posts functions, while mergeFeed plays the server's side by
 * bringing in a feed written out in the test. The tests share one phone store, so each begins by
 * seeding what it needs. Much turns on order: a local change holds against the feed until
 * forgetSending, and a deleted post stays away until its deletion has been answered.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  addPost,
  deletePost,
  editPost,
  findOwnPost,
  linkToServer,
  setVisibility,
} from "../../public/core/community/own-posts.ts";
import { myItems, othersItems, savedItems } from "../../public/core/community/post-lists.ts";
import { isPortfolioVideoMedia, toggleLike } from "../../public/core/community/posts.ts";
import { forgetSending, sendDeletions } from "../../public/core/community/unsent.ts";
import { getViewer } from "../../public/core/community/viewer.ts";
import { mergeFeed } from "../../public/core/online/feed.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const content = {
  media: [{ mediaId: "m1" }],
  caption: "  ",
  visibility: "public",
  privateUsers: [],
} as const;
/**
 * Makes fresh arrays for each post, so that no two drafts share a media or privateUsers list with
 * each other or with content.
 */
const draft = (caption = "تابلو برق") => ({
  ...content,
  media: [...content.media],
  privateUsers: [],
  caption,
});
const ids = (posts: { id: string }[]) => posts.map(({ id }) => id);

test("the tabs show whose posts they say", () => {
  const post = (id: string, authorId: string, more: object = {}) => ({ id, authorId, ...more });
  // One post for each rule, with times that fix the order. "gone" is saved but has no post, and
  // one saved entry is an object instead of a bare id.
  seed({
    myProfile: { userId: "me", displayName: "رضا" },
    savedPosts: ["far", "gone", { id: "open" }],
    portfolio: [
      post("own", "me", { createdAt: "1" }),
      post("own-sent", "me", { remoteId: "p_1", createdAt: "5" }),
      post("open", "x", { visibility: "public", createdAt: "2" }),
      post("by-id", "x", { visibility: "private", privateUsers: ["me"], createdAt: "3" }),
      post("by-name", "x", { visibility: "private", privateUsers: ["رضا"], createdAt: "4" }),
      post("not-mine", "x", { visibility: "private", privateUsers: ["علی"] }),
      post("far", "x", { visibility: "personal", remote: true, at: "9" }),
    ],
  });
  assert.deepEqual(ids(myItems()), ["own", "own-sent"]);
  // Newest first, by at or createdAt: 9, 5, 4, 3, 2. One's own post is listed here once it has a
  // remoteId, a private one if the viewer is named by id or by name, and a remote one even when
  // marked personal.
  assert.deepEqual(ids(othersItems()), ["far", "own-sent", "by-name", "by-id", "open"]);
  assert.deepEqual(ids(savedItems()), ["far", "open"]);
});

test("a first look gives the phone's user an id, which stays; a profile that cannot be read is left alone", () => {
  seed();
  const { id, name } = getViewer();
  assert.deepEqual([getViewer().id, name], [id, "کاربر مهمان"]);
  assert.deepEqual([stored<any>("myProfile").userId, phone.getItem("deviceUserId")], [id, id]);
  // Writing a new profile over text that cannot be parsed would destroy whatever is still in it.
  seed({ myProfile: "{broken" });
  getViewer();
  assert.equal(phone.getItem("myProfile"), "{broken");
});

test("a change meets the post as it is stored by then, and leaves the others", () => {
  seed({ myProfile: { userId: "me" } });
  const { id, title } = addPost(draft("x".repeat(50)))!;
  assert.equal(title, "x".repeat(40));
  // The like comes after addPost returned. If editPost wrote back an older copy of the post, it
  // would be lost.
  toggleLike(id, "sara");
  addPost(draft());
  editPost(id, draft("نو"));
  setVisibility(id, "personal");
  const { likes, caption, visibility, media } = findOwnPost(id)!;
  assert.deepEqual([likes, caption, visibility, media], [["sara"], "نو", "personal", [{ mediaId: "m1" }]]);
  assert.equal(stored<unknown[]>("portfolio").length, 2);
});

test("a full store takes no half of a post, and gives up copies of pictures before anything else", () => {
  // The first slide has a mediaId beside its data, so the data is a spare copy. The second has
  // nothing but its data, and dropping that would lose the picture.
  const copy = `data:image/jpeg;base64,${"a".repeat(9000)}`;
  seed({
    myProfile: { userId: "me" },
    portfolio: [{ id: "old", authorId: "me", media: [{ mediaId: "m", data: copy }, { data: copy }] }],
  });
  phone.limit = phone.size() + 200;
  assert.ok(addPost(draft()), "the copy has made room");
  const old = findOwnPost("old")!;
  // The emptied field may be missing or an empty string; both count as given up.
  assert.deepEqual([old.media![0]!.data || "", old.media![1]!.data], ["", copy]);
  // Now there is no spare copy left to drop, so the post is refused and the stored text must be
  // the same to the letter.
  phone.limit = phone.size() + 50;
  const before = phone.getItem("portfolio");
  assert.equal(addPost(draft()), null);
  assert.equal(phone.getItem("portfolio"), before);
  assert.match(alerts.at(-1)!, /^حافظه متنی پر است/);
});

test("what is deleted without a network stays away until the server has let it go", async () => {
  const feed = {
    posts: [
      { id: "p_1", from: "me", text: "الف" },
      { id: "p_2", from: "x", text: "ب" },
    ],
  };
  const merge = () => mergeFeed(feed, { account: "me", device: "d" }, (id) => id);
  seed({ myProfile: { userId: "me" }, pelmaro_session: { token: "t" } });
  const { id } = addPost(draft())!;
  // The feed brings p_1 before the phone knows that it is its own post, so for a moment it is
  // stored twice. linkToServer joins the two, which leaves p_1 and p_2.
  merge();
  assert.ok(linkToServer(id, "p_1", []), "its copy from the feed gives way");
  assert.deepEqual(
    stored<any[]>("portfolio")
      .map((post) => post.remoteId)
      .sort(),
    ["p_1", "p_2"],
  );
  for (const post of [...myItems(), ...othersItems().filter((one) => one.id === "p_2")]) deletePost(post);
  // A network failure settles nothing: both deletions stay noted, and the merge that follows may
  // not bring the posts back.
  await sendDeletions(() => Promise.reject(new TypeError("Failed to fetch")));
  merge();
  assert.deepEqual(stored("portfolio"), []);
  const asked: string[] = [];
  // This time there are answers. p_1 is accepted and stays hidden though the feed still lists it;
  // p_2 is refused, so its deletion is given up and the next merge restores it.
  await sendDeletions(async (one) => {
    asked.push(one);
    if (one === "p_2") throw new Error("FORBIDDEN");
  });
  assert.deepEqual(asked.sort(), ["p_1", "p_2"]);
  merge();
  assert.deepEqual(ids(stored("portfolio")), ["p_2"], "somebody else's post comes back, one's own does not");
});

test("the feed brings others' changes, and leaves the user's own until they are sent", () => {
  seed({
    myProfile: { userId: "me" },
    portfolio: [{ id: "p_2", remoteId: "p_2", remote: true, caption: "ب", at: "1" }],
  });
  const { id } = addPost(draft())!;
  linkToServer(id, "p_1", []);
  const merge = () =>
    mergeFeed(
      {
        posts: [
          { id: "p_1", from: "me", text: "کهنه", media: [{ id: "old" }] },
          { id: "p_2", from: "x", text: "نو" },
        ],
      },
      { account: "me", device: "d" },
      (media) => media,
    );
  merge();
  // The post is linked but still counts as unsent, so the feed's older text and picture are passed
  // over, while the other author's post is brought up to date.
  assert.deepEqual([findOwnPost(id)!.media, findOwnPost(id)!.caption], [[{ mediaId: "m1" }], "تابلو برق"]);
  assert.equal(stored<any[]>("portfolio").find((post) => post.id === "p_2").caption, "نو");
  forgetSending(id);
  merge();
  assert.equal(findOwnPost(id)!.media![0]!.remoteMediaId, "old");

  // on his other phone his own post came by the feed too
  seed({ myProfile: { userId: "me" } });
  merge();
  editPost("p_1", { ...draft("تازه"), visibility: "personal" });
  merge();
  assert.deepEqual([findOwnPost("p_1")!.caption, findOwnPost("p_1")!.visibility], ["تازه", "personal"]);
  forgetSending("p_1");
  merge();
  // With the edit no longer marked as unsent, the feed wins again, even with its old text. So
  // forgetSending may come only after the server has the change.
  assert.equal(findOwnPost("p_1")!.caption, "کهنه");
});

test("a slide is a video by its type, else by its address", () => {
  // The first row shows that a mime type outweighs type, and the second that a stated type
  // outweighs the address. With neither, a video ending counts in any case and before a query, and
  // so does a blob address, but only if there is a slide.
  for (const [slide, source, isVideo] of [
    [{ type: "video", mime: "image/png" }, "", false],
    [{ type: "image" }, "a.mp4", false],
    [{}, "https://x/a.MP4?t=1", true],
    [{}, "blob:x", true],
    [{ mime: "video/webm" }, "", true],
    [{}, "https://x/a.jpg", false],
    [null, "blob:x", false],
  ] as const) {
    assert.equal(isPortfolioVideoMedia(slide, source), isVideo, JSON.stringify([slide, source]));
  }
});
