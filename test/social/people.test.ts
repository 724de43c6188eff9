/*
 * Checks how a person is put together from several stored lists, and how friend requests, answers
 * and removals wait in a queue until the server has taken them. Seeding replaces the whole store,
 * so a test states in one place what is known. The network tests put a fake in place of the global
 * fetch and steer it by a flag: they act while it fails, turn it on, send the queue and compare
 * what arrived with what is left.
 */
import assert from "node:assert/strict";
import { afterEach, mock, test } from "node:test";
import {
  answerRequest,
  endFriendship,
  hasPendingRequest,
  requestFriend,
  sendQueued,
  takeFriends,
  withdrawRequest,
} from "../../public/core/social/friend-queue.ts";
import { loadFriends } from "../../public/core/social/friends.ts";
import { personOf, publicPostsOf, suggestions } from "../../public/core/social/people.ts";
import { seed, stored } from "../store.ts";

afterEach(() => mock.restoreAll());

test("somebody is called as the user calls him, else as he was met first", () => {
  const packs = [
    { user: { deviceId: "u", displayName: "بسته", profile: { phone: "0912", tagline: "برقکار" } } },
  ];
  const sources = {
    communityUsers: { u: { name: "دفتر" } },
    appFriends: [{ id: "f", key: "u", name: "دوست", avatar: "a.jpg" }],
    portfolio: [{ id: "p", authorId: "u", authorName: "پست" }],
    adminUserInbox: packs,
  };
  seed(sources);
  // The parts come from whichever record has them: the name from communityUsers, the picture from
  // appFriends, the tagline and phone from the pack.
  const { name, avatar, tagline, profile } = personOf("u", { name: "نشانی" });
  assert.deepEqual([name, avatar, tagline, profile.phone], ["دفتر", "a.jpg", "برقکار", "0912"]);
  // An alias the user gave goes before the name in communityUsers, which is still seeded here.
  seed({ ...sources, appFriends: [{ id: "f", key: "u", name: "دوست", alias: "داداش" }] });
  assert.equal(personOf("u").name, "داداش");
  seed({ adminUserInbox: packs });
  assert.equal(personOf("u").name, "بسته");
  seed();
  // The hint counts only when nothing is stored. A plain object lookup of __proto__ would find the
  // prototype, so that key must end at the fallback name like an unknown one.
  assert.deepEqual([personOf("u", { name: "نشانی" }).name, personOf("__proto__").name], ["نشانی", "کاربر"]);
});

test("others see the public posts alone, newest first, and their authors are suggested", () => {
  const post = (id: string, authorId: string, more = {}) => ({ id, authorId, visibility: "public", ...more });
  seed({
    myProfile: { userId: "me" },
    appFriends: [{ id: "f", key: "friend" }],
    portfolio: [
      post("old", "u", { createdAt: "2025-01-01" }),
      post("none", "u"),
      post("own", "u", { visibility: "personal" }),
      post("pack", "u", { visibility: "private", fromCommunity: true, createdAt: "2025-02-01" }),
      post("a", "me"),
      post("b", "friend"),
    ],
    communityUsers: { v: { name: "علی" }, u: {} },
  });
  // "pack" is private but fromCommunity, so it counts as public; "own" is personal and stays out.
  // A post without a date sorts last.
  assert.deepEqual(
    publicPostsOf("u").map(({ id }) => id),
    ["pack", "old", "none"],
  );
  // The user himself and his friend are left out although both have posts. "u" comes once for his
  // several posts, and "v" is suggested without having one.
  assert.deepEqual(suggestions(), [
    { key: "u", name: "کاربر" },
    { key: "v", name: "علی" },
  ]);
});

test("a friend request goes out as soon as there is a server to take it", async () => {
  seed({ pelmaro_session: { token: "t" } });
  const person = personOf("u_7", { name: "علی" });
  let online = false;
  const requested: string[] = [];
  mock.method(globalThis, "fetch", async (url: string, { body }: RequestInit = {}) => {
    if (!online) throw new TypeError("offline");
    if (url.endsWith("friends/request")) requested.push(JSON.parse(String(body)).toPublicId);
    return Response.json({ ok: true, publicId: "PM-ME", user: { publicId: "PM-ALI" } });
  });
  assert.ok(requestFriend(person));
  await sendQueued();
  assert.deepEqual([stored<unknown[]>("friendSyncQueue").length, hasPendingRequest(person)], [1, true]);

  online = true;
  await sendQueued();
  // The second run must find an empty queue; an entry left behind would put PM-ALI into the list
  // twice.
  await sendQueued();
  assert.deepEqual([requested, stored("friendSyncQueue")], [["PM-ALI"], []]);
  assert.equal(personOf("u_7").publicId, "PM-ALI", "the server's lists name him so");
});

test("an answer to a request, and a request taken back, wait for the server too", async () => {
  seed({ pelmaro_session: { token: "t" } });
  let online = false;
  const sent: string[] = [];
  mock.method(globalThis, "fetch", async (url: string, { body }: RequestInit = {}) => {
    if (!online) throw new TypeError("offline");
    // A withdrawal goes out as a reject that needs the server's own id: fr_9, found in the
    // outgoing list by the PM-ALI it is addressed to.
    if (/(accept|reject)$/.test(url)) sent.push(`${url.split("/").at(-1)} ${JSON.parse(String(body)).id}`);
    const outgoing = [{ id: "fr_9", toId: "PM-ALI" }];
    return Response.json({ ok: true, publicId: "PM-ME", user: { publicId: "PM-ALI" }, outgoing });
  });
  requestFriend(personOf("PM-ALI"));
  withdrawRequest(personOf("PM-ALI"));
  await answerRequest("fr_1", "accept");
  await answerRequest("fr_2", "reject");
  assert.equal(hasPendingRequest(personOf("PM-ALI")), false);
  online = true;
  await sendQueued();
  assert.deepEqual([sent, stored("friendSyncQueue")], [["reject fr_9", "accept fr_1", "reject fr_2"], []]);
});

test("the server's lists do not bring back what waits to be sent", async () => {
  const friend = (id: string) => ({ id, key: id, publicId: id, name: id });
  seed({ pelmaro_session: { token: "t" }, appFriends: [friend("PM-SARA")] });
  const atServer = new Set(["PM-ALI", "PM-SARA"]);
  let isWell = false;
  mock.method(globalThis, "fetch", async (address: string) => {
    const url = new URL(address);
    // With no account found for u_7 his request cannot go out, and must outlast both rounds.
    if (url.pathname.endsWith("lookup")) return Response.json({ ok: false }, { status: 404 });
    if (url.pathname.endsWith("remove")) {
      if (!isWell) return Response.json({ ok: false, message: "HTTP_500" }, { status: 500 });
      atServer.delete(url.searchParams.get("peer")!);
    }
    return Response.json({
      publicId: "PM-ME",
      friends: [...atServer].map(friend),
      incoming: [],
      outgoing: [],
    });
  });
  const nobodyYet = personOf("u_7", { name: "مینا" });
  requestFriend(nobodyYet);
  // just removed on this phone
  await endFriendship("PM-ALI");
  // The loop assigns the flag the fake reads. In the first round the removal gets a 500 and the
  // server still lists PM-ALI, who must stay hidden; in the second it goes through.
  for (isWell of [false, true]) {
    await takeFriends();
    assert.deepEqual(
      loadFriends().map(({ id }) => id),
      ["PM-SARA"],
    );
    assert.ok(hasPendingRequest(nobodyYet), "he has no account yet");
  }
  assert.deepEqual([...atServer], ["PM-SARA"]);
});
