/*
 * These tests run the phone's side of the social features against a `fetch` that is replaced, so
 * no request leaves the process. A test seeds the phone's store, sets `answer` to what the server
 * shall say, calls the code, and then looks at the store and at `asked`, where the requests stand
 * in the order in which they were made. Setup before each test renews the store, the address, the
 * list and the answer, so a test can change them freely. The later tests need no server: they hand
 * lists or an account straight to the code that merges them into the store.
 */
import assert from "node:assert/strict";
import { afterEach, beforeEach, mock, test } from "node:test";
import { NO_ANSWER } from "../../public/common/errors.ts";
import { sendRecord } from "../../public/core/exchange/workshop/team-send.ts";
import { isUsable, PelmaroAPIConfig, readConfig } from "../../public/core/social/api-config.ts";
import { PelmaroAuth } from "../../public/core/social/auth-service.ts";
import { isBlocked } from "../../public/core/social/blocked.ts";
import { applyFriends, loadFriends, receivedRequests } from "../../public/core/social/friends.ts";
import { adoptAccount } from "../../public/core/social/sign-in.ts";
import { makeId, PelmaroSocial } from "../../public/core/social/social-net.ts";
import { seed, stored } from "../store.ts";

const SERVER = "https://desk.example";
/**
 * The id comes in small letters and with a space on purpose: the registration test expects it to
 * be stored as PM-12AB34CD.
 */
const ANSWERS = { ok: true, publicId: "pm-12ab 34cd" };

/** What was asked of the server, and how it answers. */
let asked: { url: string; headers: Headers; body?: any }[];
/**
 * It is called anew for each request, so a test can swap it between two calls, or let it change
 * the store while a request is under way.
 */
let answer: (url: string) => { status?: number; body?: unknown };

beforeEach(() => {
  seed();
  PelmaroAPIConfig.set({ baseUrl: SERVER, apiPrefix: "/api/v1" });
  asked = [];
  answer = () => ({ body: ANSWERS });
  // A string goes out as it is, which lets a test answer with an HTML page; anything else is
  // turned into JSON. A request's body is parsed on the way in, so one that is not JSON fails
  // here.
  mock.method(globalThis, "fetch", async (url: string, { headers, body }: RequestInit = {}) => {
    asked.push({ url, headers: new Headers(headers), body: body && JSON.parse(String(body)) });
    const { status = 200, body: given } = answer(url);
    return new Response(typeof given === "string" ? given : JSON.stringify(given), { status });
  });
});
afterEach(() => mock.restoreAll());

const signIn = (token = "t1") => seed({ pelmaro_session: { token, user: { id: "u1", phone: "0912 000" } } });

test("only an address that leads a phone to a server is kept, the whole record with it", () => {
  for (const [address, usable] of [
    ["", false],
    ["http://LocalHost:80", false],
    ["https://x.example/127.0.0.1", false],
    ["FILE:///a", false],
    ["https://x.example/file:", true],
    [PelmaroAPIConfig.defaultUrl, true],
  ] as const) {
    assert.equal(isUsable(address), usable, address);
    // An address that is refused takes its prefix with it: `/x` is kept beside a usable address,
    // but beside an unusable one both fields fall back to the defaults.
    const { baseUrl, apiPrefix } = readConfig(JSON.stringify({ baseUrl: address, apiPrefix: "/x" }));
    assert.deepEqual(
      [baseUrl, apiPrefix],
      usable ? [address, "/x"] : [PelmaroAPIConfig.defaultUrl, "/api/v1"],
    );
  }
  assert.equal(PelmaroAPIConfig.set({ baseUrl: "" }).baseUrl, PelmaroAPIConfig.defaultUrl);
  // An empty prefix becomes `/api/v1`. Two slashes at the end of the address leave two before
  // `api`, not three.
  PelmaroAPIConfig.set({ baseUrl: "https://x.example//", apiPrefix: "" });
  assert.equal(PelmaroAPIConfig.url("/health"), "https://x.example//api/v1/health");
});

test("a login keeps the server's token, whatever its field, and a refused one leaves the last", async () => {
  // The first answer has an empty `token`, which must be passed over for `jwt`, and its `offline:
  // true` must not reach the session, which is stored with false.
  for (const body of [
    { token: "", jwt: "key", offline: true },
    { data: { accessToken: "key" } },
    { access_token: "key" },
  ]) {
    answer = () => ({ body });
    await PelmaroAuth.login("a", "b");
    const { token, offline } = stored<any>("pelmaro_session");
    assert.deepEqual([token, offline], ["key", false]);
  }
  answer = () => ({ status: 400, body: { message: "نه" } });
  await assert.rejects(PelmaroAuth.verifyOTP("0912", "1"), { message: "نه" });
  // With no JSON to take a message from, the error is named after the status. After both refusals
  // the session still holds the token of the last login that worked.
  answer = () => ({ status: 502, body: "<html>" });
  await assert.rejects(PelmaroAuth.login("a", "b"), { message: "HTTP_502" });
  assert.equal(PelmaroAuth.getSession()?.token, "key");
});

test("a page in the place of an answer signs nobody in, and takes nothing for the workshop", async () => {
  signIn();
  const asks = [
    () => PelmaroAuth.login("a", "b"),
    () => PelmaroAuth.requestOTP("0912"),
    () => sendRecord("t", "customers", { type: "upsert", recordId: "c", data: { id: "c" } }),
  ];
  // The status is 200 here, so only the body can show that this is not the server's answer. The
  // empty object further down is proper JSON, yet without a token it counts as no answer either.
  answer = () => ({ body: "\n<html>به شبکه هتل خوش آمدید" });
  for (const ask of asks) await assert.rejects(ask(), { message: NO_ANSWER });
  answer = () => ({ body: {} });
  await assert.rejects(PelmaroAuth.verifyOTP("0912", "1"), { message: NO_ANSWER });
  assert.equal(PelmaroAuth.getSession()?.token, "t1");
});

test("a refused token is signed out, one that has replaced it meanwhile is not", async () => {
  signIn("old");
  // The store gets its new token after the request has gone out with the old one. The 401
  // therefore speaks of "old", and ending the session on it would throw out "new".
  answer = () => {
    signIn("new");
    return { status: 401, body: {} };
  };
  await PelmaroAuth.apiFetch("teams/mine");
  assert.equal(asked[0]!.headers.get("Authorization"), "Bearer old");
  assert.equal(PelmaroAuth.getSession()?.token, "new");

  answer = () => ({ status: 403, body: {} });
  await PelmaroAuth.apiFetch("teams/mine");
  assert.ok(PelmaroAuth.isLoggedIn());
  answer = () => ({ status: 401, body: "<html>اول وارد شبکه شوید" });
  await PelmaroAuth.apiFetch("teams/mine");
  assert.ok(PelmaroAuth.isLoggedIn(), "a network that wants a login of its own ends no session");
  answer = () => ({ status: 401, body: {} });
  // The loop covers a plain call and one through `PelmaroSocial`. The user is signed in again in
  // each round because the round before ended the session, and a rejection is swallowed since only
  // the session counts here.
  for (const ask of [() => PelmaroAuth.apiFetch("teams/mine"), () => PelmaroSocial.reject("fr_1")]) {
    signIn();
    await ask().catch(() => {});
    assert.ok(!PelmaroAuth.isLoggedIn());
  }
});

test("the phone makes an id of its own until the server gives one", async () => {
  // The id follows from the text alone. Without a session `register` returns the one made from
  // "user", which is why PM-785EF0 comes back below, and it asks the server nothing.
  assert.deepEqual(["abc", "user"].map(makeId), ["PM-47E90C", "PM-785EF0"]);
  assert.deepEqual(await PelmaroSocial.register(), {
    publicId: "PM-785EF0",
    offline: true,
    registered: false,
  });
  assert.equal(asked.length, 0);

  signIn();
  assert.deepEqual(await PelmaroSocial.register(), { publicId: "PM-12AB34CD", registered: true });
  assert.deepEqual(stored("myProfile"), { publicId: "PM-12AB34CD", phone: "0912000" });
  // An answer that says ok but brings no id is an error for a user who is signed in; the phone
  // does not fall back to an id of its own.
  answer = () => ({ body: { ok: true } });
  await assert.rejects(PelmaroSocial.register(), { message: "SERVER_ID_MISSING" });
});

test("what is asked of the server names nobody but the other side", async () => {
  signIn("t2");
  await PelmaroSocial.dm("PM-1", "سلام & خوبی؟");
  await PelmaroSocial.lookup(" pm 12 ab ");
  // The first message makes the phone register beforehand, so two calls lead to three requests.
  // The order in which they are taken apart here relies on that.
  const [registration, message, lookup] = asked;
  assert.equal(registration!.url, `${SERVER}/api/v1/online/social/register`);
  const { pathname, searchParams } = new URL(message!.url);
  assert.equal(pathname, "/api/v1/online/social/dm/send");
  assert.deepEqual(Object.fromEntries(searchParams), {
    to: "PM-1",
    text: "سلام & خوبی؟",
    name: "",
    type: "text",
    sticker: "",
  });
  // The typed id loses its spaces and goes up in capitals, and the request carries no token, so it
  // does not tell who is looking.
  assert.equal(lookup!.url, `${SERVER}/api/v1/online/social/lookup?q=PM12AB`);
  assert.equal(lookup!.headers.get("Authorization"), null);
});

test("the server's lists replace the phone's, but for aliases, own requests and those of blocked people", () => {
  const friend = (publicId: string) => ({ id: publicId, key: publicId, publicId, name: publicId });
  seed({
    myProfile: { publicId: "PM-ME", userId: "u1" },
    appFriends: [{ ...friend("A"), alias: "داداش" }, friend("GONE")],
    blockedUsers: ["PM-BAD"],
    friendRequestsOut: [{ id: "1" }],
  });
  const from = (fromId: string) => ({ id: fromId, fromId, status: "pending" });
  // The list has a friend twice, one who is blocked and one with an empty id. A is kept once with
  // his alias, GONE goes because the server does not name him, PM-BAD stays a friend although
  // blocked, and the empty id is dropped. Of the requests, two are the user's own, one under his
  // public id and one under his user id.
  applyFriends({
    friends: [friend("A"), friend("A"), friend("PM-BAD"), { id: "" }],
    incoming: [from("PM-ME"), from("u1"), from("PM-BAD"), from("PM-OK")],
  });
  assert.deepEqual(
    loadFriends().map(({ id, alias }) => [id, alias]),
    [
      ["A", "داداش"],
      ["PM-BAD", undefined],
    ],
  );
  assert.deepEqual(
    receivedRequests().map(({ id }) => id),
    ["PM-OK"],
  );
  assert.ok(isBlocked("u9", "PM-BAD"), "one of somebody's ids is enough");
  assert.equal(stored<unknown[]>("friendRequestsOut").length, 1, "a missing list changes nothing");
});

test("signing in keeps the user's earlier posts, likes and comments his own", () => {
  const post = (id: string, authorId: string, me: string) => ({
    id,
    authorId,
    likes: [me, "x"],
    reactions: { "👍": [me] },
    comments: [{ id: "c", authorId: me, text: "خوب" }],
  });
  const played = (userId: string, score: number) => ({ userId, name: "رضا", score, at: "2025" });
  // Before the sign-in the user is known by the device's id d_1. His 100 points there and the 90
  // under u1 become one entry with the better score, so the board shrinks from three rows to two.
  seed({
    deviceUserId: "d_1",
    myProfile: { bio: "برقکار", displayName: "رضا" },
    portfolio: [post("1", "d_1", "d_1"), post("2", "x", "d_1")],
    pelmaroGameLeaderboard: { snake: [played("u1", 90), played("x", 70), played("d_1", 100)] },
  });
  assert.ok(adoptAccount({ user: { id: "u1", phone: "0912", name: "" } }));
  assert.deepEqual(stored("portfolio"), [post("1", "u1", "u1"), post("2", "x", "u1")]);
  assert.deepEqual(stored("pelmaroGameLeaderboard"), { snake: [played("u1", 100), played("x", 70)] });
  // The bio was written on the phone and stays, while the name is the account's, even though that
  // is empty here.
  const { userId, bio, displayName, phones, loggedIn } = stored<any>("myProfile");
  assert.deepEqual([userId, bio, displayName, phones, loggedIn], ["u1", "برقکار", "", ["0912"], true]);
});

test("signing in anew keeps what the user has told the phone; somebody else's profile is not taken over", () => {
  // This profile already belongs to u1, so its longer display name outlives the account's shorter
  // one, which goes to `name`. The number 0912 is in the list already and is not added again.
  seed({ myProfile: { userId: "u1", displayName: "رضا برقکار", phones: ["021", "0912"], avatar: "data:" } });
  adoptAccount({ user: { id: "u1", phone: "0912", name: "رضا" } });
  const own = stored<any>("myProfile");
  assert.deepEqual([own.displayName, own.phones.length, own.name], ["رضا برقکار", 2, "رضا"]);
  // Another user id starts afresh: neither the phone numbers nor the picture of u1 may show up
  // under u2.
  adoptAccount({ user: { id: "u2", name: "سارا" } });
  const other = stored<any>("myProfile");
  assert.deepEqual([other.displayName, other.phones, other.avatar], ["سارا", [], undefined]);
});
