/*
 * Runs the online pack as a real server on a data file and speaks to it over HTTP, as callers that
 * differ in the claims of their tokens. Many tests restart the server on the same path, which
 * shows that an answer came from the files and not from memory. Others write the data file or its
 * change log by hand before the start, or disturb the writing while the server runs. Servers are
 * started through start and restart, which keep the shared list that is emptied after each test.
 */
import assert from "node:assert/strict";
import {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import promises from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { dirname } from "node:path";
import { afterEach, test } from "node:test";
import { SLOT_KEYS } from "../../public/common/backup-keys.ts";
import { attachOnlinePack } from "../../server/online-pack/index.ts";
import { MOST_KEPT } from "../../server/takes.ts";
import { dataPath, type Pack, startPack, tokenFor } from "./server.ts";

const running: Pack[] = [];
afterEach(async () => {
  // splice(0) empties the list and hands over what was in it, so no server is closed again after a
  // later test.
  for (const pack of running.splice(0)) await pack.close();
});

/**
 * A path is given when a test has prepared the data file itself.
 */
async function start(path?: string): Promise<Pack> {
  const pack = await startPack(path);
  running.push(pack);
  return pack;
}

/** Ends the server, as a crash would, and starts it on the same data. */
async function restart(pack: Pack): Promise<Pack> {
  // The old server is closed before the new one opens the same files. It also leaves the list, so
  // that it is not closed twice; the caller must go on with the returned pack.
  await pack.close();
  running.splice(running.indexOf(pack), 1);
  return start(pack.path);
}

/**
 * The sub is the account id under which the server stores things: a like by this caller reads
 * "u1".
 */
const reza = { sub: "u1", phone: "09121110001", name: "رضا" };
const sara = { sub: "u2", phone: "09121110002", name: "سارا" };
/**
 * The role, not the name "boss", is what allows publishing the price list and deleting others'
 * posts.
 */
const admin = { sub: "boss", role: "manager" };

test("mounting needs an application and the key of the tokens", () => {
  assert.throws(() => attachOnlinePack(undefined as never), /HTTP application/);
  // The variable belongs to the whole process and the later tests sign with it, so it is put back
  // at the end.
  const key = process.env.PELMARO_JWT_SECRET;
  delete process.env.PELMARO_JWT_SECRET;
  assert.throws(() => attachOnlinePack((() => {}) as never), /HTTP application|PELMARO_JWT_SECRET/);
  process.env.PELMARO_JWT_SECRET = key;
});

test("only a sound, live token of this service identifies a caller", async () => {
  const { ask, base } = await start();
  const good = tokenFor(reza);
  // In order: no header, another scheme, a fourth part, the signature cut off, a signature by
  // another key, no expiry, and an expiry one second after the start of 1970.
  const refused = [
    undefined,
    `Basic ${good}`,
    `Bearer ${good}.x`,
    `Bearer ${good.slice(0, good.lastIndexOf("."))}`,
    `Bearer ${tokenFor(reza, "another key")}`,
    `Bearer ${tokenFor({ ...reza, exp: undefined })}`,
    `Bearer ${tokenFor({ ...reza, exp: 1 })}`,
  ];
  for (const header of refused) {
    const { status, body } = await ask(
      "GET",
      "backup/pull",
      undefined,
      header ? { Authorization: header } : {},
    );
    assert.deepEqual([status, body], [401, { ok: false, message: "UNAUTHORIZED" }], header);
  }
  const nameless = tokenFor({});
  const headers = { Authorization: `Bearer ${nameless}` };
  const { body } = await ask("POST", "feed/comments", { itemId: "id||1", text: "سلام" }, headers);
  // A token without a sub still gets an identity, made from the first 12 characters of its
  // signature. The same token is thus the same caller each time.
  assert.equal(body.comment.from, `tok_${nameless.split(".")[2]!.slice(0, 12)}`);

  // The path doesn't exist, yet the browser's advance question is answered, and for any origin.
  const preflight = await fetch(`${base}anything`, { method: "OPTIONS" });
  assert.deepEqual([preflight.status, preflight.headers.get("access-control-allow-origin")], [204, "*"]);
  // The body breaks off after its first brace; even then the answer is JSON with ok set to false.
  const broken = await fetch(`${base}feed/posts`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: "{",
  });
  assert.equal(((await broken.json()) as any).ok, false);
});

test("a push replaces the keys it holds; only an administrator publishes the price list", async () => {
  let pack = await start();
  // Starting alone creates no data file; the first stored change does.
  assert.equal(existsSync(pack.path), false);
  const phone = pack.as(reza);
  const empty = { ok: true, collections: {}, officialCategories: [], officialAt: null, at: null };
  const first = (await phone.get("backup/pull")).body;
  assert.deepEqual(first, empty);

  // Quotes, a backslash and a line break in a name must survive the restart below, since the data
  // file is made of lines.
  const customers = [{ id: "c1", name: 'بهار "نو" \\ \n' }];
  // The price list from an ordinary user and the unknown key are both ignored; neither shows up in
  // the later pull.
  await phone.post("backup/push", { collections: { customers, jobs: [1], categories: [1], secret: 1 } });
  // This push has only jobs, so customers stays. Null is stored as a value and does not delete the
  // key.
  await phone.post("backup/push", { collections: { jobs: null } });
  // the slot takes all that a phone sends
  const each = Object.fromEntries(SLOT_KEYS.map((key) => [key, [key]]));
  await pack.as(sara).post("backup/push", { collections: each });
  assert.deepEqual((await pack.as(sara).get("backup/pull")).body.collections, each);
  // An administrator's categories go to everyone: the next pull by reza returns them apart from
  // his own collections.
  await pack.as(admin).post("backup/push", { collections: { categories: [{ id: "f1" }] } });
  assert.ok(existsSync(pack.path));

  pack = await restart(pack);
  const { body } = await pack.as(reza).get("backup/pull");
  assert.deepEqual([body.collections, body.officialCategories], [{ customers, jobs: null }, [{ id: "f1" }]]);
  // An empty list is a real publication and replaces the former one.
  await pack.as(admin).post("backup/push", { collections: { categories: [] } });
  assert.deepEqual((await pack.as(sara).get("backup/pull")).body.officialCategories, []);
});

// The phone sends as since the time of the state it last saw. Null means it saw none, which is
// right for the first push and wrong for the second, as the slot has changed by then.
test("a phone does not write over what another has sent, nor fetch what it has", async () => {
  const pack = await start();
  const phone = pack.as(reza);
  const push = async (since: unknown, jobs: number[]) =>
    (await phone.post("backup/push", { since, collections: { jobs } })).body;
  const { at } = await push(null, [1]);
  assert.equal((await push(null, [2])).message, "SLOT_CHANGED");
  const pull = async (since: string) => (await phone.get(`backup/pull?since=${since}`)).body;
  // Asking since the current time returns all the other fields, but no collections.
  assert.deepEqual(await pull(at), { ...(await pull("")), collections: {} });
  const next = (await push(at, [3])).at;
  assert.ok(next > at);
  // The 3 is there and the refused 2 never was.
  assert.deepEqual((await pull(at)).collections, { jobs: [3] });
});

test("a large backup is taken, and then every change reaches the files without rewriting it", async (t) => {
  let pack = await start();
  // Six characters repeated 2.3 million times make 13.8 million, or about 25 MB in UTF-8, where
  // each Persian letter takes two bytes.
  const text = "نمونه ".repeat(2_300_000);
  const push = (collections: object) => pack.as(reza).post("backup/push", { collections });
  assert.equal((await push({ jobs: [text] })).status, 200);
  // The answer may come before the file work is finished, so the bytes are read only after it has
  // settled.
  await pack.pack.settled();
  const before = readFileSync(pack.path);
  await push({ customers: [1] });
  const { body } = await pack.as(sara).post("feed/posts", { text: "کار نو" });
  await pack.as(reza).post("feed/engage", { postId: body.post.id, kind: "like" });
  // A backup, a post and a like have been stored since, but the data file is byte for byte the
  // same: they went to the log beside it.
  assert.ok(readFileSync(pack.path).equals(before));
  // the process ended in the middle of a change
  appendFileSync(`${pack.path}.log`, '\n[["users","u1",{"collections":{"customers":["نا');

  pack = await restart(pack);
  await pack.pack.settled();
  const { collections } = (await pack.as(reza).get("backup/pull")).body;
  // The broken last line of the log is passed over and customers keeps its last whole value. The
  // long text is compared to a boolean first, so that a mismatch doesn't print millions of
  // characters.
  assert.deepEqual([collections.jobs[0] === text, collections.customers], [true, [1]]);
  assert.deepEqual((await pack.ask("GET", "feed")).body.posts[0].likes, ["u1"]);

  // enough changes for the whole file to be written anew; another arrives before that takes the old one's place
  const { rename } = promises;
  const replaced = t.mock.method(promises, "rename", async (from: string, to: string) => {
    assert.equal((await push({ workers: ["late"] })).status, 200);
    await rename(from, to);
  });
  // Named imports of a built-in module keep the old function until this call, so the server would
  // miss the replaced rename without it. The same holds when it is restored.
  syncBuiltinESMExports();
  t.after(() => {
    replaced.mock.restore();
    syncBuiltinESMExports();
  });
  await push({ payments: [text.slice(0, 8_000_000)] });
  await pack.pack.settled();
  // One rename means one rewrite; the late change does not set off a second.
  assert.equal(replaced.mock.callCount(), 1);
  // The payments are now in the data file itself and no longer only in the log.
  assert.ok(JSON.parse(readFileSync(pack.path, "utf8")).users.u1.collections.payments);
  pack = await restart(pack);
  const after = (await pack.as(reza).get("backup/pull")).body.collections;
  // The late change was too late for the new file, so it survives only if the log keeps it through
  // the exchange.
  assert.deepEqual([after.workers, after.payments[0].length, after.customers], [["late"], 8_000_000, [1]]);
});

test("a data file that cannot be read is set aside, never written over", async () => {
  // Broken in the middle, empty, and sound JSON followed by a stray letter: all three count as
  // unreadable as a whole.
  for (const text of ['{"users":{"u1":{"collections":{"jobs":[1}}}}', "", "[]x"]) {
    const path = dataPath();
    writeFileSync(path, text);
    const pack = await start(path);
    await pack.as(reza).post("backup/push", { collections: { jobs: [2] } });
    const aside = readdirSync(dirname(path)).find((name) => name.includes("unreadable"));
    // The old text is kept unchanged under another name, while the server goes on with an empty
    // store and takes new pushes.
    assert.equal(readFileSync(`${dirname(path)}/${aside}`, "utf8"), text);
    assert.deepEqual((await (await restart(pack)).as(reza).get("backup/pull")).body.collections.jobs, [2]);
  }
});

test("rows that cannot be read are set aside one by one, and once", async () => {
  const path = dataPath();
  // The file has one record to a line, so one bad line costs only itself. Here u1 has a misspelt
  // null, u2 is a number, p_2 has an object where a list belongs, and the last post is a bare
  // text. Only u3 and p_1 can be used.
  const rows = [
    '{"users":{',
    '"u1":{"collections":{"jobs":[1]},"at":nul},',
    '"u2":7,',
    '"u3":{"collections":{"jobs":[3]}}',
    "},",
    '"feed":{',
    '"posts":[',
    '{"id":"p_2","privateUsers":{"length":1}},',
    '{"id":"p_1","from":"u1","text":"کا"},',
    '"x"',
    "]",
    "}",
    "}",
  ];
  // as an editor leaves it
  writeFileSync(path, `\ufeff${rows.join("\n")}\n`);
  // Two of these changes are for records that were set aside, p_2 and u1, and have nothing to be
  // applied to. The other two must take effect.
  const changes = [
    ["feed.posts", "p_2", { likes: ["u3"] }],
    ["users", "u1", { at: "2025" }],
    ["feed.posts", "p_1", { text: "کار" }],
    ["feed.comments", "c_1", { id: "c_1", from: "u3", postId: "p_1", text: "خوب" }],
  ];
  // Each line of the log is a list of changes, here with one in each.
  writeFileSync(`${path}.log`, changes.map((change) => `\n${JSON.stringify([change])}\n`).join(""));
  let pack = await start(path);
  // The second round runs after a restart. It must show the same data, and must not set the same
  // rows aside again.
  for (let n = 0; n < 2; n++) {
    const { posts, comments } = (await pack.ask("GET", "feed")).body;
    assert.deepEqual([posts.length, posts[0].text, comments.length], [1, "کار", 1]);
    assert.deepEqual((await pack.as({ sub: "u3" }).get("backup/pull")).body.collections, { jobs: [3] });
    pack = await restart(pack);
  }
  const aside = readFileSync(`${path}.unreadable`, "utf8").trim().split("\n");
  // Four entries come from the data file and the last two from the log. After two restarts there
  // are still six.
  assert.deepEqual(
    aside.map((line) => JSON.parse(line)[0]),
    ["users u1", "users u2", "feed.posts", "feed.posts", "feed.posts p_2", "users u1"],
  );
  // The set-aside line holds the text of the row, so the jobs of u1 can still be recovered by
  // hand.
  assert.match(aside[0]!, /jobs/);
});

test("a full disk is a trouble of the server, and what it refused is nowhere", async () => {
  const path = dataPath();
  let pack = await start(path);
  const phone = pack.as(reza);
  const { id } = (await phone.post("feed/posts", { text: "کار" })).body.post;
  // With two remarks on the post, a refused deletion has to bring back both, in their order.
  for (const text of ["یک", "دو"]) await phone.post("feed/engage", { postId: id, kind: "comment", text });
  await phone.post("backup/push", { collections: { jobs: [1] } });
  // The state is what callers can see: the public feed and the backup of this account.
  const state = async () => [
    (await pack.ask("GET", "feed")).body,
    (await pack.as(reza).get("backup/pull")).body,
  ];
  const before = await state();
  const refused: [string, () => Promise<{ status: number; body: any }>][] = [
    ["post", () => phone.post("feed/posts", { text: "نو" })],
    ["edit", () => phone.put(`feed/posts/${id}`, { text: "نو" })],
    ["comment", () => phone.post("feed/engage", { postId: id, kind: "comment", text: "نو" })],
    ["deletion", () => phone.delete(`feed/posts/${id}`)],
    ["backup", () => phone.post("backup/push", { collections: { jobs: [2], customers: [] } })],
    ["name", () => phone.post("social/register", { name: "نو" })],
  ];
  for (const [what, send] of refused) {
    renameSync(`${path}.log`, `${path}.log.aside`);
    // Every write to /dev/full fails as if the disk had no room. The link takes the place of the
    // log only while one request runs.
    symlinkSync("/dev/full", `${path}.log`);
    const { status, body } = await send();
    // Renaming over the link replaces the link itself, so the true log is back before anything is
    // compared.
    renameSync(`${path}.log.aside`, `${path}.log`);
    assert.deepEqual([status, body], [500, { ok: false, message: "HTTP_500" }], what);
    // What is held in memory must be as it was before the request, or callers would see a change
    // that no file has.
    assert.deepEqual(await state(), before, what);
  }
  // A write that succeeds follows the refused ones. The restart then shows that none of them
  // slipped into the log along with it.
  await phone.post("chat", { text: "سلام" });
  assert.deepEqual(await state(), before);
  pack = await restart(pack);
  assert.deepEqual(await state(), before);
});

test("an account that is full reads why, keeps what it has, and may shrink", async (t) => {
  const usual = { ...MOST_KEPT };
  // The limits are one shared object that the server reads while running. They are changed in
  // place, and put back so that later tests have the usual ones.
  t.after(() => Object.assign(MOST_KEPT, usual));
  Object.assign(MOST_KEPT, { backup: 1000, media: 1000 });
  const pack = await start();
  const phone = pack.as(reza);
  const push = (length: number) => phone.post("backup/push", { collections: { jobs: ["x".repeat(length)] } });
  // The upload is padded to 600 characters: one fits within the limit of 1000, a second does not.
  const upload = () => phone.post("media", { data: "data:image/png;base64,".padEnd(600, "A") });
  assert.equal((await push(900)).status, 200);
  assert.equal((await upload()).status, 200);
  for (const { status, body } of [await push(1000), await upload()]) {
    // Three Persian letters in a row mean that the message is a sentence for the user and not a
    // code.
    assert.deepEqual([status, /[آ-ی]{3}/.test(body.message)], [413, true]);
  }
  assert.equal((await phone.get("backup/pull")).body.collections.jobs[0].length, 900);
  // The limit now lies below the 900 characters already kept. A push of 800 is still over it, but
  // it makes the backup smaller, so it is taken.
  Object.assign(MOST_KEPT, { backup: 500 });
  assert.equal((await push(800)).status, 200);
  assert.equal((await pack.as(sara).post("backup/push", { collections: { jobs: [1] } })).status, 200);
});

test("a file from another hand is read, on one line or on many, and nothing in it is lost", async () => {
  const row = (text: string) => ({ id: "c_1", postId: "id||1", text });
  // The sections come in another order, chat is null, and two remarks share the id c_1. The first
  // of these is served and the second is set aside.
  const data = {
    social: { links: [{ a: "PM-1", b: "PM-2" }] },
    chat: null,
    feed: { comments: [row("a"), row("b")] },
    users: { u1: { collections: { jobs: [1] }, publicId: "PM-1" } },
    official: { categories: [{ id: "f1" }], at: "2026" },
  };
  // Zero gives the whole JSON on one line, two spreads it over many.
  for (const indent of [0, 2]) {
    const path = dataPath();
    writeFileSync(path, JSON.stringify(data, null, indent));
    let pack = await start(path);
    // the second time from the file as it is written here
    for (let n = 0; n < 2; n++) {
      const { collections, officialCategories } = (await pack.as(reza).get("backup/pull")).body;
      assert.deepEqual([collections, officialCategories], [{ jobs: [1] }, [{ id: "f1" }]]);
      assert.equal((await pack.ask("GET", "feed")).body.comments[0].text, "a");
      // The link joins PM-1, the public id of u1, with PM-2, so the friend of this caller is PM-2.
      assert.equal((await pack.as(reza).get("social/friends")).body.friends[0].id, "PM-2");
      pack = await restart(pack);
    }
    // By now the server has written the file in its own form, in which each user's record begins a
    // line.
    assert.match(readFileSync(path, "utf8"), /^"u1":.*\n/m);
    // two of one id
    assert.match(readFileSync(`${path}.unreadable`, "utf8"), /^\["feed\.comments".*"b"/);
  }
});

test("a post is seen by whom it is for, and its remarks with it", async () => {
  const pack = await start();
  const [author, friend, stranger] = [reza, sara, { sub: "u3" }].map((who) => pack.as(who));
  const { publicId } = (await friend!.post("social/register")).body;
  await stranger!.post("social/register");
  const add = async (post: object) => (await author!.post("feed/posts", post)).body.post;
  const open = await add({ text: "open" });
  // The id is given in lower case and must still match the friend's public id.
  const shared = await add({ text: "shared", visibility: "private", privateUsers: [publicId.toLowerCase()] });
  const own = await add({ text: "own", visibility: "personal" });
  for (const { id } of [open, shared, own]) {
    await author!.post("feed/engage", { postId: id, kind: "comment", text: `on ${id}` });
  }
  const seen = async (who?: typeof author) => {
    const { body } = who ? await who.get("feed") : await pack.ask("GET", "feed");
    // Each post has one remark, so the two lists must agree one to one. A remark on a hidden post
    // would show here even if the post itself did not.
    assert.deepEqual(
      body.comments.map((comment: any) => comment.postId),
      body.posts.map((post: any) => post.id),
    );
    return body.posts.map((post: any) => post.text);
  };
  assert.deepEqual(await seen(), ["open"]);
  assert.deepEqual(await seen(stranger), ["open"]);
  assert.deepEqual(await seen(friend), ["open", "shared"]);
  assert.deepEqual(await seen(author), ["open", "shared", "own"]);

  const refused = await friend!.post("feed/engage", { postId: own.id, kind: "like" });
  // For a post the caller may not see, the answer is that there is none, which doesn't reveal that
  // it exists. A visible post of another person gives 403 instead.
  assert.deepEqual([refused.status, refused.body.message], [400, "NOT_FOUND"]);
  assert.equal((await friend!.put(`feed/posts/${open.id}`, { text: "x" })).status, 403);
  assert.equal((await friend!.delete(`feed/posts/${open.id}`)).status, 403);
  const changed = await author!.put(`feed/posts/${open.id}`, { title: "نو", visibility: "else" });
  // Only the title was sent with a usable value, so the text stays as it was.
  assert.deepEqual([changed.body.post.title, changed.body.post.text], ["نو", "open"]);
  await pack.as(admin).delete(`feed/posts/${open.id}`);
  // The remark went with its post, otherwise the comparison inside seen would fail.
  assert.deepEqual(await seen(), []);
});

test("each user has one like and one reaction, whatever text the reaction is", async () => {
  let pack = await start();
  const { id } = (await pack.as(reza).post("feed/posts", { title: "کار" })).body.post;
  const engage = async (who: object, kind: string, more = {}) =>
    (await pack.as(who as any).post("feed/engage", { postId: id, kind, ...more })).body.post;
  await engage(reza, "like");
  assert.deepEqual((await engage(reza, "like")).likes, ["u1"]);
  // These names also exist on every plain JavaScript object. They must be stored as ordinary keys
  // and survive the restart that follows.
  await engage(sara, "react", { emoji: "__proto__" });
  await engage(reza, "react", { emoji: "constructor" });
  pack = await restart(pack);
  const { reactions } = await engage(reza, "react", { emoji: "❤️" });
  // The new reaction takes u1 out of "constructor". The key stays with an empty list.
  assert.deepEqual(Object.entries(reactions), [
    ["__proto__", ["u2"]],
    ["constructor", []],
    ["❤️", ["u1"]],
  ]);
  // A reaction without an emoji withdraws the one that sara had.
  assert.deepEqual(Object.values((await engage(sara, "react")).reactions), [[], [], ["u1"]]);
  assert.deepEqual((await engage(reza, "unlike")).likes, []);
});

test("the feed keeps the newest 300 of more than 400 posts, and no remarks on the others", async () => {
  const path = dataPath();
  const posts = Array.from({ length: 400 }, (_, n) => ({ id: `p_${n}`, from: "u1", text: String(n) }));
  // The three remarks belong to the oldest post, to an item that is no post, and to the newest
  // post.
  const comments = ["p_0", "id||1", "p_399"].map((postId, n) => ({ id: `c_${n}`, postId, text: postId }));
  writeFileSync(path, JSON.stringify({ feed: { posts, comments } }));
  const pack = await start(path);
  const remarks = async () => {
    const { body } = await pack.ask("GET", "feed");
    return [body.posts.length, body.posts[199].text, ...body.comments.map((comment: any) => comment.text)];
  };
  // An answer carries the last 200 posts, ending with "399". Nothing has been cut from the store
  // yet, so the remark on p_0 is still sent although its post is not.
  assert.deepEqual(await remarks(), [200, "399", "p_0", "id||1", "p_399"]);
  await pack.as(reza).post("feed/posts", { text: "400" });
  // The 401st post sets off the cut to 300, leaving 101 to 400. The remark on p_0 goes with its
  // post; the one on the item stays.
  assert.deepEqual(await remarks(), [200, "400", "id||1", "p_399"]);
});

test("uploads are checked, served in ranges, and run nowhere", async () => {
  const pack = await start();
  const author = pack.as(reza);
  const upload = (data: string, type?: string) => author.post("media", { data, type, mime: "image/png" });
  const long = (length: number) => "data:image/png;base64,".padEnd(length, "A");
  // The limit is on the length of the whole data text: 780,000 characters pass and one more does
  // not.
  assert.equal((await upload(long(780_000))).status, 200);
  assert.equal((await upload(long(780_001))).body.message, "MEDIA_TOO_LARGE");
  assert.equal((await upload("data:audio/mp3;base64,AA")).body.message, "INVALID_MEDIA");

  // Values repeat every 251 bytes, so a range that is off by a few bytes gives different content.
  const bytes = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251));
  const { media } = (await upload(`DATA:Image/svg+xml;base64,${bytes.toString("base64")}`, "video")).body;
  assert.equal(media.type, "video");
  const get = (range?: string, id = media.id) =>
    fetch(`${pack.base}media/${id}`, { headers: range ? { Range: range } : {} });
  const whole = await get();
  // An SVG can hold scripts; the sandbox policy keeps them from running when the file is opened by
  // its address.
  assert.match(whole.headers.get("content-security-policy") ?? "", /sandbox/);
  // The type is taken from the data text, whose capitals are accepted, and not from the mime sent
  // beside it.
  assert.equal(whole.headers.get("content-type"), "Image/svg+xml");
  // The last byte has number 999. A range may reach past it but not begin past it; "-10" means the
  // last ten bytes. Two ranges at once are not split up, so the whole file comes with status 200.
  // First 0 and last -1 stand for an empty body.
  const ranges: [range: string, status: number, first: number, last: number][] = [
    ["bytes=0-", 206, 0, 999],
    ["bytes=990-2000", 206, 990, 999],
    ["bytes=-10", 206, 990, 999],
    ["bytes=1000-", 416, 0, -1],
    ["bytes=5-3", 416, 0, -1],
    ["bytes=-0", 416, 0, -1],
    ["bytes=0-1,5-6", 200, 0, 999],
  ];
  for (const [range, status, first, last] of ranges) {
    const answer = await get(range);
    const body = Buffer.from(await answer.arrayBuffer());
    assert.deepEqual([answer.status, body], [status, bytes.subarray(first, last + 1)], range);
    if (status === 416) assert.equal(answer.headers.get("content-range"), "bytes */1000");
  }
  const foul = (await upload("data:image/png,text/html;base64,AA==")).body.media;
  // A type with a comma in it is not passed on; the file is served as plain bytes.
  assert.equal((await get(undefined, foul.id)).headers.get("content-type"), "application/octet-stream");
  assert.equal((await get(undefined, "__proto__")).status, 404);

  const own = { id: media.id };
  const { post } = (await author.post("feed/posts", { media: [null, own] })).body;
  // The post sent only the id. Type and mime are filled in from the stored upload, and the null
  // entry is dropped.
  assert.deepEqual(post.media, [{ id: media.id, type: "video", mime: "image/png" }]);
  // An upload can be used only by the account that made it, so sara's post ends up without media.
  assert.deepEqual((await pack.as(sara).post("feed/posts", { media: [own] })).body.post.media, []);
});

test("people are found by id and number before names, and keep their public id", async () => {
  const pack = await start();
  const register = async (who: Record<string, unknown>, body = {}) =>
    (await pack.as(who).post("social/register", body)).body;
  const found = async (query: string) =>
    (await pack.ask("GET", `social/lookup?q=${encodeURIComponent(query)}`)).body;
  const { publicId } = await register(reza, { publicId: "PM-AAAAAA", name: " رضا احمدی " });
  // The id that the caller proposed is not taken; the server gives one of its own with eight
  // hexadecimal digits.
  assert.match(publicId, /^PM-[0-9A-F]{8}$/);
  assert.equal((await register(reza)).publicId, publicId);
  // This user takes sara's number as a name and registers before her. Looking up the number must
  // still lead to sara.
  await register({ sub: "u9" }, { name: sara.phone });
  const saras = (await register(sara)).publicId;
  // Persian digits, spaces and the country code are brought to one form, so both spellings find
  // 09121110002.
  for (const [query, id] of [
    [publicId.toLowerCase(), publicId],
    ["u1", publicId],
    ["رضا احمدی", publicId],
    ["۰۹۱۲ ۱۱۱ ۰۰۰۲", saras],
    ["+98 912 111 0002", saras],
  ]) {
    assert.equal((await found(query)).user?.publicId, id, query);
  }
  // A blank query must not match everybody, nor somebody without a name.
  for (const query of ["", "  ", "nobody", "__proto__"])
    assert.equal((await found(query)).message, "USER_NOT_FOUND");
});

test("a friendship needs a request and its acceptance; messages need the friendship", async () => {
  const pack = await start();
  const [from, to] = [pack.as(reza), pack.as(sara)];
  const ask = async (toPublicId: string) => (await from.post("social/friends/request", { toPublicId })).body;
  // known only by the profile that she has backed up
  await to.post("backup/push", { collections: { myProfile: { publicId: "PM-ABC123", phone: sara.phone } } });
  // The one who asks needs a public id first, even when the other person can be found.
  assert.equal((await ask("PM-ABC123")).message, "NO_PUBLIC_ID");
  const me = (await from.post("social/register")).body.publicId;
  assert.equal((await ask(me)).message, "SELF");
  assert.equal((await ask("PM-000000")).message, "USER_NOT_FOUND");
  const { request } = await ask("PM-abc123");
  // Asking again by phone number finds the same person and returns the open request; no second one
  // is made.
  assert.equal((await ask(sara.phone)).request.id, request.id);
  const her = (await to.post("social/register")).body.publicId;

  const incoming = (await to.get("social/friends")).body.incoming;
  assert.deepEqual(
    incoming.map((one: any) => [one.id, one.fromId, one.fromName]),
    [[request.id, me, "رضا"]],
  );
  const accept = async (who: typeof from, id: string) =>
    (await who.post("social/friends/accept", { id })).body;
  const write = async () => (await from.post("social/dm", { toPublicId: her, text: " سلام " })).body;
  // Only the person who was asked can accept; for the sender the request counts as not found.
  assert.equal((await accept(from, request.id)).message, "NOT_FOUND");
  assert.equal((await write()).message, "NOT_FRIENDS");
  await to.post("social/friends/reject", { id: request.id });
  // A rejected request is gone and can't be accepted later. A new one with another id is needed.
  assert.equal((await accept(to, request.id)).message, "NOT_FOUND");

  const again = (await ask(her)).request;
  assert.notEqual(again.id, request.id);
  assert.equal((await accept(to, again.id)).ok, true);
  // Accepting twice is harmless, so a repeated tap or a repeated request gives no error.
  assert.equal((await accept(to, again.id)).ok, true);
  const { friends, outgoing } = (await from.get("social/friends")).body;
  assert.deepEqual([friends, outgoing], [[{ id: her, key: her, publicId: her, name: "سارا" }], []]);
  assert.equal((await ask(her)).already, true);
  assert.equal((await write()).message.text, "سلام");
  assert.equal((await to.get(`social/dm?peer=${me}`)).body.messages[0].name, "رضا");
  assert.deepEqual((await pack.as({ sub: "u3" }).get("social/dm")).body.messages, []);
  // The ids are in the opposite order to the request, and the friendship still ends for the
  // sender.
  pack.pack.endFriendship(her, me);
  assert.equal((await write()).message, "NOT_FRIENDS");
});

// This caller's token has a phone number but no name. Everything the caller writes must carry the
// public id, so that the number doesn't reach other people.
test("who has no name is shown by public id, never by number", async () => {
  const pack = await start();
  const caller = pack.as({ sub: "u5", phone: "09125550000" });
  const { publicId } = (await caller.post("social/register")).body;
  const { post } = (await caller.post("feed/posts", { text: "کار" })).body;
  const { comment } = (await caller.post("feed/comments", { itemId: "id||1", text: "خوب" })).body;
  const { quote } = (await caller.post("feed/quotes", { itemId: "id||1", price: "5000" })).body;
  const { message } = (await caller.post("chat", { text: "سلام" })).body;
  assert.deepEqual([post.name, comment.name, quote.name, message.name], Array(4).fill(publicId));
  // The price was sent as text and is stored as a number.
  assert.equal(quote.price, 5000);
  assert.equal((await caller.post("chat", { text: "  " })).body.message, "empty");
  await caller.post("social/register", { name: "رضا" });
  // A name registered later is used for what is written from then on.
  assert.equal((await caller.post("chat", { text: "سلام" })).body.message.name, "رضا");
  // Even the one who wrote a quote may not delete it; an administrator may.
  assert.equal((await caller.delete(`feed/quotes/${quote.id}`)).status, 403);
  assert.equal((await pack.as(admin).delete(`feed/quotes/${quote.id}`)).body.ok, true);
  assert.deepEqual((await pack.ask("GET", "feed")).body.quotes, []);
});
