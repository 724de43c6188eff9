/*
 * Floods a real host and a real relay from one account and checks what is left of the others'
 * data. The first test tries the rule of fair shares on plain rows, and the later ones see it at
 * work over HTTP and sockets. The host is shared by the tests and restarted by one of them on the
 * same folder, so the helpers read its address at each call.
 */
import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { after, test } from "node:test";
import { type Host, startHost } from "../../host/server.ts";
import { startRelay } from "../../server/relay/relay.ts";
import { newestFairly, openShares } from "../../server/shares.ts";
import { MOST_KEPT } from "../../server/takes.ts";
import { join, KEY } from "../social/relay-people.ts";

/** However much one account sends, the others keep their place. */

const folder = await mkdtemp(path(tmpdir(), "shares-"));
/**
 * Port 0 lets the system choose a free port. The data folder stays the same from one start to the
 * next, which is what makes a restart meaningful.
 */
const start = (): Promise<Host> =>
  startHost({ web: folder, files: folder, data: folder, bridge: false, port: 0 });
let host = await start();
after(async () => {
  await host.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * A body turns the request into a POST. A string is sent as it stands, so a test can write huge
 * JSON by hand, and an answer that is not JSON yields only its status.
 */
async function ask(route: string, token = "", body?: object | string): Promise<any> {
  const answer = await fetch(`${host.address}/api/v1${route}`, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
    body: typeof body === "object" ? JSON.stringify(body) : body,
  });
  const text = await answer.text();
  return {
    status: answer.status,
    ...(answer.headers.get("content-type")?.includes("json") && JSON.parse(text)),
  };
}

let phones = 0;
async function person(name: string): Promise<{ token: string; publicId: string }> {
  // Counting up gives each person a number of their own, beginning with 09120000001.
  const phone = `0912${String(++phones).padStart(7, "0")}`;
  const { token } = await ask("/auth/register", "", { phone, password: "secret1", name });
  const { publicId } = await ask("/online/social/register", token, { name });
  return { token, publicId };
}

test("who has more than his share gives way first, then the oldest", () => {
  // Each letter is a row sent by the account of that name, with the oldest on the left.
  const rows = (text: string) => [...text].map((from, at) => ({ from, at }));
  const from = (row: { from: string }) => row.from;
  const kept = (text: string, most: number) =>
    newestFairly(rows(text), most, from)
      .map((row) => row.from)
      .join("");
  // Of one "s" and sixty "a", the "s" stays wherever it stands and the 39 newest "a" fill the rest
  // of the 40. Where all have one row each, age alone decides, so "abcdefgh" cut to 3 leaves
  // "fgh".
  const cases: [string, number, string][] = [
    [`s${"a".repeat(60)}`, 40, `s${"a".repeat(39)}`],
    [`${"a".repeat(60)}s`, 40, `${"a".repeat(39)}s`],
    ["a".repeat(60), 40, "a".repeat(40)],
    ["abcdefgh", 3, "fgh"],
    ["ab", 3, "ab"],
  ];
  for (const [text, most, expected] of cases) assert.equal(kept(text, most), expected, text);
  // of a full list that gets one more of somebody's; undefined stands for the oldest of all
  const full: [string, string, number | undefined][] = [
    [`s${"a".repeat(39)}`, "a", 1],
    [`s${"a".repeat(39)}`, "s", 1],
    ["saabbccddeeffgghhiijjkkllmmnnooppqqrrttu", "a", 1],
    ["saabbccddeeffgghhiijjkkllmmnnooppqqrrttu", "u", undefined],
  ];
  for (const [text, newcomer, expected] of full) {
    const shares = openShares<{ number: number }>(40);
    // One extra "a" is put in front as number -1 and taken out again, so the answers also show
    // that remove leaves the order and the counts right.
    for (const { from, at } of rows(`a${text}`)) shares.add(from, { number: at - 1 });
    shares.remove("a", { number: -1 });
    assert.equal(shares.firstToGo(newcomer)?.number, expected, `${text} ${newcomer}`);
  }
});

test("a flood of posts and remarks leaves what the others wrote", async () => {
  const [sara, reza, foe] = [await person("سارا"), await person("رضا"), await person("مزاحم")];
  const text = "کار سارا";
  const { post } = await ask("/online/feed/posts", sara.token, { text });
  await ask("/online/feed/engage", reza.token, { postId: post.id, kind: "comment", text });
  await ask("/online/feed/comments", sara.token, { itemId: "id||1", text });
  await ask("/online/feed/quotes", sara.token, { itemId: "id||1", price: 5 });

  const long = "ی".repeat(4000);
  // Fifteen senders work side by side, so count should be a multiple of 15 to be met exactly. Each
  // request must succeed: the flood is accepted, and the limit lies in what is kept.
  const flood = async (count: number, route: string, body: object) => {
    const some = Array.from({ length: 15 }, async () => {
      for (let i = 0; i < count / 15; i++) assert.equal((await ask(route, foe.token, body)).status, 200);
    });
    await Promise.all(some);
  };
  await flood(420, "/online/feed/posts", { text: long, privateUsers: Array(100).fill(long) });
  await flood(450, "/online/feed/engage", { postId: post.id, kind: "comment", text: long });
  await flood(450, "/online/feed/quotes", { itemId: long.slice(0, 2000), note: long });

  const { status, ...feed } = await ask("/online/feed");
  const saras = feed.posts.find((one: any) => one.id === post.id);
  assert.equal(saras?.comments[0].text, text);
  assert.ok(feed.comments.some((one: any) => one.text === text && one.postId === "id||1"));
  assert.ok(feed.quotes.some((one: any) => one.price === 5));
  // One of the flood's posts holds 101 texts of 4000 letters, about 404,000 characters, so four of
  // them kept whole would already break this limit.
  assert.ok(JSON.stringify(feed).length < 1_500_000, "every phone fetches it every 20 seconds");
});

test("a backup of countless tiny rows holds up nobody", async () => {
  const { token } = await person("مزاحم");
  // Written as text at two characters a row; 5,000,000 rows make about 10 MB, which is answered
  // with 400.
  const equal = (count: number) => `{"collections":{"appChatMessages":{"a":[${"1,".repeat(count)}1]}}}`;
  // a reading whose cost grew with the square of the rows would never end
  for (const count of [49_000, 49_001, 900_000, 900_001]) {
    assert.equal((await ask("/online/backup/push", token, equal(count))).status, 200);
  }
  assert.equal((await ask("/online/backup/push", token, equal(5_000_000))).status, 400);
});

test("the oldest files that were seen make room for new ones, and the others stay", async (t) => {
  const { files } = MOST_KEPT;
  // The limits are one object shared by the whole process, so the old value has to come back after
  // the test.
  t.after(() => Object.assign(MOST_KEPT, { files }));
  // The 4000 base64 letters are 3000 bytes, and 4096 more are allowed for each file, so exactly
  // three fit.
  Object.assign(MOST_KEPT, { files: 3 * (4096 + 3000) });
  const [ali, sara] = [await person("علی"), await person("سارا")];
  const { request } = await ask("/online/social/friends/request", ali.token, { toPublicId: sara.publicId });
  await ask("/online/social/friends/accept", sara.token, { id: request.id });
  const fileData = `data:image/png;base64,${"A".repeat(4000)}`;
  const send = () => ask("/online/social/file", ali.token, { to: sara.publicId, fileData });
  const there = async () => {
    const { messages } = await ask("/online/social/dm", sara.token);
    const found = messages.map((one: any) => fetch(host.address + one.fileUrl));
    return (await Promise.all(found)).map((answer) => answer.status);
  };
  for (let i = 0; i < 3; i++) assert.equal((await send()).status, 200);
  // Nothing has been seen yet, so no file may be dropped and the new one is refused.
  const refused = await send();
  assert.deepEqual([refused.status, await there()], [413, [200, 200, 200]]);
  assert.match(refused.message, /^جای فایلهایی/);

  // Once seen, the files may give way, and that mark has to survive the restart. Only the oldest
  // goes, since one place is enough; its message stays and its address answers 404.
  await ask(`/online/social/dm/ack?peer=${ali.publicId}`, sara.token);
  await host.close();
  host = await start();
  assert.equal((await send()).status, 200);
  assert.deepEqual(await there(), [404, 200, 200, 200]);
});

test("a stranger's flood over the relay leaves the message that waits for somebody", async () => {
  const open = () =>
    startRelay({
      port: 0,
      key: KEY,
      file: path(folder, "relay.json"),
      maxMessage: 65_536,
      historyLength: 200,
    });
  const relay = await open();
  const [ali, foe] = [await join(relay.port, "ali"), await join(relay.port, "foe")];
  ali.send({ type: "msg", id: "first", to: "sara", text: "سلام" });
  // The flood starts only after this ack, so "first" is certainly the oldest message waiting.
  await ali.take({ type: "ack", id: "first" });
  for (let i = 0; i < 500; i++) foe.send({ type: "msg", id: `f${i}`, to: "sara", text: "." });
  await foe.take({ type: "ack", id: "f499" });
  const waiting = async (port: number) => {
    const sara = await join(port, "sara");
    await sara.take({ id: "f499" });
    return sara.frames.filter(({ type }) => type === "msg").map(({ id }) => id);
  };
  const got = await waiting(relay.port);
  // Of the 501 messages sent, 99 wait for her: "first" and 98 of the flood. The oldest one
  // survives because its sender has only that one.
  assert.deepEqual([got[0], got.length], ["first", 99]);
  await relay.close();
  const again = await open();
  // The same list comes again from the file after a restart, so having been delivered once does
  // not remove it.
  assert.deepEqual(await waiting(again.port), got);
  await again.close();
});
