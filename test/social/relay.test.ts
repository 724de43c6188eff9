/*
 * Runs real relays on local ports and talks to them through WebSocket clients, checking sign-in,
 * delivery, replay, changes, limits and what lies on disk. A test starts a relay, joins people,
 * sends frames and takes the answers; take waits for a matching frame, so an answer that stays out
 * hangs the test. The relay writes to the path in file, and stored opens that path afresh. A ping
 * is the usual barrier: once its pong is here, the sender's earlier frames have been dealt with.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { after, afterEach, test } from "node:test";
import { WebSocket } from "ws";
import { openHistory } from "../../server/relay/history.ts";
import { type Relay, startRelay } from "../../server/relay/relay.ts";
import { MOST_KEPT } from "../../server/takes.ts";
import { signToken } from "../../server/tokens.ts";
import { connect, type Frame, join, KEY, tokenOf } from "./relay-people.ts";

const folder = mkdtempSync(path(tmpdir(), "relay-"));
let file = "";
let files = 0;
const running: Relay[] = [];

/** On a history file of its own, unless the test goes on with the one before. */
async function start({ maxMessage = 2000, historyLength = 1000, sameFile = false } = {}): Promise<number> {
  if (!sameFile) file = path(folder, `history-${++files}.json`);
  const relay = await startRelay({ port: 0, key: KEY, file, maxMessage, historyLength });
  running.push(relay);
  return relay.port;
}
const stop = async () => {
  // splice empties the list before the first close is awaited, so a test may stop its relays
  // itself and the hook after it finds nothing to close twice.
  for (const relay of running.splice(0)) await relay.close();
};
afterEach(stop);
after(() => rmSync(folder, { recursive: true }));

/** What a relay that starts now would find of his messages. */
const stored = () =>
  openHistory(file, 1000)
    .of("ali")
    .map(({ message }) => message);
const ids = (frames: readonly Frame[]) => frames.filter(({ type }) => type === "msg").map(({ id }) => id);

test("a message reaches the other person as it is stored, and the sender gets its ack", async () => {
  const port = await start();
  const ali = await join(port, "ali", { avatar: "https://a.example/1.jpg" });
  const sara = await join(port, "sara");
  // The id becomes text and fileSize a number, lat 0 survives as a real coordinate, and lng, which
  // was not sent, does not appear in the result.
  ali.send({
    type: "msg",
    id: 7,
    to: "sara",
    text: "سلام",
    lat: 0,
    fileSize: "12",
    at: "2026-01-01T00:00:00Z",
  });
  assert.deepEqual(await ali.take({ type: "ack" }), { type: "ack", id: "7" });
  const received = await sara.take({ type: "msg" });
  assert.deepEqual(received, {
    type: "msg",
    id: "7",
    from: "ali",
    fromName: "name of ali",
    fromAvatar: "https://a.example/1.jpg",
    to: "sara",
    msgType: "text",
    text: "سلام",
    sticker: "",
    fileName: "",
    fileData: "",
    fileMime: "",
    fileSize: 12,
    lat: 0,
    locLabel: "",
    duration: 0,
    at: "2026-01-01T00:00:00Z",
  });
  assert.deepEqual(stored(), [received]);

  ali.send({ type: "msg", to: "sara" });
  const { id } = await ali.take({ type: "ack" });
  assert.match(id, /^[\da-f]{8}-[\da-f]{4}-4/);
  assert.ok(Date.parse((await sara.take({ id })).at));
});

test("only a live token of the account server lets somebody in", async () => {
  const port = await start();
  const [header, payload] = tokenOf("ali").split(".");
  // Wrong one way at a time: no text, parts missing, a bad signature, another key, a time that is
  // past or no number, no usable sub. The 43 é are 43 characters but 86 bytes in UTF-8, so lengths
  // counted in characters and in bytes disagree on them.
  const refused: unknown[] = [
    undefined,
    7,
    { split: 1 },
    "",
    `${header}.${payload}`,
    `${header}.${payload}.${"é".repeat(43)}`,
    signToken({ sub: "ali", exp: 1e12 }, "another key"),
    tokenOf("ali", Date.now() / 1000 - 1),
    tokenOf("ali", "9999999999"),
    tokenOf("ali", null),
    tokenOf(""),
    tokenOf(undefined),
  ];
  for (const token of refused) {
    const guest = await connect(port);
    guest.send({ type: "hello", token });
    assert.equal((await guest.take({ type: "error" })).message, "unauthorized", String(token));
    assert.deepEqual(await guest.closed, { code: 1008, reason: "unauthorized" });
  }
  const other = await connect(port);
  // The token is valid for ali while the frame claims sara, so the connection is closed instead of
  // being let in under either name.
  other.send({ type: "hello", userId: "sara", token: tokenOf("ali") });
  other.send({ type: "msg", to: "sara" });
  assert.deepEqual(await other.closed, { code: 1008, reason: "identity mismatch" });
  const nameless = await connect(port);
  nameless.send({ type: "hello", token: tokenOf("ali") });
  await nameless.take({ type: "welcome", userId: "ali" });
  assert.deepEqual((await nameless.take({ type: "presence" })).users, [
    { id: "ali", name: "ali", online: true },
  ]);
});

test("frames of any shape are answered or dropped, and nobody's connection suffers", async () => {
  const port = await start();
  const sara = await join(port, "sara");
  const ali = await connect(port);
  // Brackets 900 deep make 1,800 characters, which still fits under the 2,000 of maxMessage, so
  // the nesting itself is what gets tested.
  const deep = `${"[".repeat(900)}${"]".repeat(900)}`;
  // A case without a second value must draw no error. An object whose toString is no function
  // throws when turned into text, and that must not reach the connection, be it in a name or a
  // recipient.
  const cases: [frame: unknown, error?: string][] = [
    [{ type: "ping" }, "hello first"],
    ["{", "invalid message"],
    ["null"],
    ["[]"],
    ['"hello"'],
    [{ type: 5 }],
    [{ type: "hello", name: { toString: 1 }, avatar: [[]], token: tokenOf("ali") }],
    [{ type: "nothing" }],
    [{ type: "msg", text: "to nobody" }, "recipient required"],
    [{ type: "msg", to: { toString: null }, text: "to nobody" }, "recipient required"],
    [{ type: "msg", to: "sara", text: "x".repeat(2000) }, "message too large"],
    [{ type: "delete" }],
    [{ type: "edit", id: ["x"], to: {} }],
    [{ type: "msg", id: "odd", to: "sara", text: { a: 1 }, fileSize: {}, duration: [[]], at: { at: 1 } }],
    [`{"type":"msg","id":"deep","to":"sara","lat":${deep}}`],
    [{ type: "msg", id: "__proto__", to: "__proto__", text: ["a", "b"] }],
  ];
  for (const [frame, error] of cases) {
    ali.send(frame);
    if (error) assert.equal((await ali.take({ type: "error" })).message, error);
  }
  ali.send({ type: "ping" });
  await ali.take({ type: "pong" });
  // The expected errors were taken out above, so what is left here would be one nobody expected.
  assert.deepEqual(
    ali.frames.filter(({ type }) => type === "error"),
    [],
  );
  assert.equal((await sara.take({ id: "odd" })).text, "[object Object]");
  await sara.take({ id: "deep" });
  // a frame beyond the library's own limit, and one that is no text, cost their sender the connection and no other
  const rude = await connect(port);
  // An error event without a listener is thrown by Node and would end the test.
  rude.socket.on("error", () => {});
  rude.send("x".repeat(3_000_000));
  assert.equal((await rude.closed).code, 1009);
  sara.send({ type: "ping" });
  await sara.take({ type: "pong" });
});

test("a newer connection replaces the older one in silence; leaving is told to everyone left", async () => {
  const port = await start();
  // Presence frames with another count are dropped until the wanted number is online.
  const users = async (who: { take(values: Frame): Promise<Frame> }, count: number) => {
    for (;;) {
      const { users } = await who.take({ type: "presence" });
      if (users.length === count) return users.map(({ id }: Frame) => id);
    }
  };
  const ali = await join(port, "ali");
  const sara = await join(port, "sara");
  assert.deepEqual(await users(ali, 2), ["ali", "sara"]);
  const again = await join(port, "ali");
  assert.deepEqual(await ali.closed, { code: 4000, reason: "replaced" });
  assert.deepEqual(await users(again, 2), ["ali", "sara"]);
  // one connection that signs in as somebody else leaves nobody behind
  again.send({ type: "hello", token: tokenOf("reza") });
  // Ali must be gone with this step: were he still listed, the count after sara's leaving would be
  // two and the wait below would not end.
  await again.take({ type: "welcome", userId: "reza" });
  sara.socket.close();
  assert.deepEqual(await users(again, 1), ["reza"]);
});

test("who was away gets the latest hundred messages, withdrawn ones without their content", async () => {
  let port = await start();
  const ali = await join(port, "ali");
  // With "gone" there are 103 messages for sara, so the latest hundred are m3 to m101, which are
  // 99, and "gone". The one to reza takes no place among hers.
  for (let n = 0; n < 102; n++) ali.send({ type: "msg", id: `m${n}`, to: "sara", text: `text ${n}` });
  ali.send({ type: "msg", id: "other", to: "reza", text: "not hers" });
  const content = {
    text: "secret",
    sticker: "🔥",
    fileData: "secret",
    fileName: "secret",
    locLabel: "secret",
  };
  ali.send({ type: "msg", id: "gone", to: "sara", ...content, lat: 35.7, lng: 51.4 });
  ali.send({ type: "delete", id: "gone", to: "sara", scope: "all" });
  ali.send({ type: "edit", id: "gone", to: "sara", text: "secret" });
  ali.send({ type: "edit", id: "m101", to: "sara", text: "x".repeat(20_001) });
  ali.send({ type: "edit", id: "m100", to: "sara", text: "better" });
  ali.send({ type: "ping" });
  await ali.take({ type: "pong" });
  await stop();

  port = await start({ sameFile: true });
  const sara = await join(port, "sara");
  // The stored messages come ahead of the presence frame, so once it is here the replay is
  // complete.
  await sara.take({ type: "presence" });
  assert.deepEqual(ids(sara.frames), [...Array.from({ length: 99 }, (_, n) => `m${n + 3}`), "gone"]);
  const gone = await sara.take({ id: "gone" });
  assert.equal(gone.deletedForAll, true);
  assert.doesNotMatch(JSON.stringify(gone), /secret|🔥|35\.7|51\.4/);
  const { text, edited } = await sara.take({ id: "m100" });
  assert.deepEqual({ text, edited }, { text: "better", edited: true });
});

test("a withdrawn message leaves the disk once the log has gone into the file", async () => {
  const ali = await join(await start({ maxMessage: 50_000 }), "ali");
  ali.send({ type: "msg", id: "gone", to: "sara", text: "secret" });
  ali.send({ type: "delete", id: "gone", to: "sara" });
  ali.send({ type: "msg", id: "m", to: "sara" });
  // Thirty edits of 20,000 characters bring about 600,000 into the log, enough to have it folded
  // into the file. The number in front makes each text differ, since an edit that changes nothing
  // is not written.
  for (let n = 0; n < 30; n++) ali.send({ type: "edit", id: "m", to: "sara", text: `${n}`.padEnd(20_000) });
  ali.send({ type: "ping" });
  await ali.take({ type: "pong" });
  await stop();
  const own = readdirSync(folder).filter((name) => path(folder, name).startsWith(file));
  for (const name of own) assert.doesNotMatch(readFileSync(path(folder, name), "utf8"), /secret/, name);
  assert.equal(stored()[0]!.deletedForAll, true);
});

test("only the sender changes a message, and the other side is told with his name", async () => {
  const port = await start({ maxMessage: 50_000 });
  const [ali, sara] = [await join(port, "ali"), await join(port, "sara")];
  ali.send({ type: "msg", id: "m", to: "sara", text: "mine" });
  await sara.take({ id: "m" });
  // These name a message of ali's, so they are ignored; the ping shows that they were handled
  // before the disk is read.
  for (const type of ["delete", "edit"]) sara.send({ type, id: "m", to: "ali", text: "hers", scope: "all" });
  sara.send({ type: "ping" });
  await sara.take({ type: "pong" });
  assert.equal(stored()[0]!.text, "mine");
  // One character over what is stored: the other side gets all 20,001 at once, while the history
  // keeps 20,000. The "from" in the frame is overwritten with the id he signed in with.
  const text = "x".repeat(20_001);
  ali.send({ type: "edit", id: "m", to: "sara", text, at: "now", from: "somebody" });
  assert.deepEqual(await sara.take({ type: "edit" }), {
    type: "edit",
    id: "m",
    to: "sara",
    text,
    at: "now",
    from: "ali",
  });
  const reader = await join(port, "sara");
  assert.equal((await reader.take({ id: "m" })).text.length, 20_000);
  ali.send({ type: "delete", id: "m", to: "sara", scope: "all" });
  assert.equal((await reader.take({ type: "delete" })).from, "ali");
  assert.deepEqual(ids(ali.frames), []);
});

test("the latest messages are stored after every one of them, and the files stay in proportion", async () => {
  const port = await start({ historyLength: 3, maxMessage: 20_000 });
  const ali = await join(port, "ali");
  for (let n = 0; n < 400; n++) {
    ali.send({ type: "msg", id: `پیام ${n}`, to: "sara", text: "x".repeat(n * 25) });
    await ali.take({ type: "ack" });
    if (n % 20 < 17) continue;
    assert.deepEqual(
      ids(stored()),
      [n - 2, n - 1, n].map((n) => `پیام ${n}`),
    );
  }
  await stop();
  const own = readdirSync(folder)
    .map((name) => path(folder, name))
    .filter((name) => name.startsWith(file));
  const size = own.reduce((sum, name) => sum + statSync(name).size, 0);
  // The texts add up to 1,995,000 characters (25 times the sum of 0 to 399), while the last three
  // hold about 30,000. Staying under the limit thus needs old ones to be dropped from the disk on
  // the way.
  assert.ok(size < 1_200_000, `${size} bytes`);
});

test("whoever sends a thousand frames at once holds up nobody, and what changes nothing is not written", async () => {
  const port = await start();
  const [ali, sara] = [await join(port, "ali"), await join(port, "sara")];
  for (let n = 0; n < 1000; n++) ali.send({ type: "msg", id: `m${n}`, to: "reza" });
  sara.send({ type: "ping" });
  await sara.take({ type: "pong" });
  // Read right after her pong: fewer than half of ali's thousand may have been stored by then, so
  // her ping did not wait behind his queue.
  const { length } = stored();
  assert.ok(length < 500, `${length} messages came before her ping`);
  // The rest must be written first, or the log would still grow while its length is compared
  // below.
  await ali.take({ type: "ack", id: "m999" });

  const change = async (count: number, frame: Frame) => {
    for (let n = 0; n < count; n++) ali.send({ ...frame, id: "m5", to: "sara" });
    ali.send({ type: "ping" });
    await ali.take({ type: "pong" });
    return readFileSync(`${file}.log`).length;
  };
  const edited = await change(1, { type: "edit", text: "better" });
  assert.equal(await change(100, { type: "edit", text: "better" }), edited);
  const gone = await change(1, { type: "delete" });
  assert.ok(gone > edited);
  assert.equal(await change(100, { type: "delete" }), gone);
});

test("what cannot be read of a history is set aside, and what is whole in it goes on", async () => {
  const whole = '{"type":"msg","id":"a","from":"ali","to":"sara"}';
  const torn = '{"id":"b","from":"ali","to":"sa';
  // Each row is the file's text, what must be set aside and the ids that go on. A file cut off in
  // its second record loses just that one, kept with the name of its list; text that is no JSON,
  // or JSON that is no object, is set aside whole.
  for (const [text, aside, left] of [
    [`{"messages":[\n${whole},\n${torn}`, JSON.stringify(["messages", torn]), ["a"]],
    ["not json", "not json", []],
    ["[1]", "[1]", []],
  ] as const) {
    file = path(folder, `damaged-${++files}.json`);
    writeFileSync(file, text);
    const sara = await join(await start({ sameFile: true }), "sara");
    sara.send({ type: "msg", id: "new", to: "ali" });
    await sara.take({ type: "ack" });
    await stop();
    assert.deepEqual(ids(stored()), [...left, "new"]);
    const [name] = readdirSync(folder).filter((name) => path(folder, name).startsWith(`${file}.unreadable`));
    assert.equal(readFileSync(path(folder, name!), "utf8").trim(), aside);
  }
  // a file of another hand
  file = path(folder, "other.json");
  writeFileSync(file, '{"kept":{"a":1},"messages":[null,{"id":"old","from":"ali","to":"sara"}]}');
  const sara = await join(await start({ sameFile: true }), "sara");
  await sara.take({ id: "old" });
});

test("who reads nothing costs no memory, and gets everything once he reads", async () => {
  const port = await start({ maxMessage: 1_000_000, historyLength: 20 });
  const [ali, sara] = [await join(port, "ali"), await join(port, "sara")];
  // Pausing stops the reading, so frames for her pile up on the way while ali goes on getting acks
  // for 20 times 900,000 characters, 18 million in all.
  sara.socket.pause();
  const fileData = "x".repeat(900_000);
  for (let n = 0; n < 20; n++) {
    ali.send({ type: "msg", id: `m${n}`, to: "sara", fileData });
    await ali.take({ type: "ack" });
  }
  sara.socket.resume();
  await sara.take({ id: "m19" });
  assert.equal(ids(sara.frames).length, 19);

  // a further hello changes the name and replays nothing
  for (let n = 0; n < 3; n++) sara.send({ type: "hello", name: `سارا ${n}`, token: tokenOf("sara") });
  sara.send({ type: "ping" });
  await sara.take({ type: "pong" });
  assert.equal(ids(sara.frames).length, 19);

  // a change of a message is not kept for later, as the message is
  const [reza, lazy] = [await join(port, "reza"), await join(port, "lazy")];
  lazy.socket.on("error", () => {});
  lazy.socket.pause();
  reza.send({ type: "msg", id: "m", to: "lazy" });
  for (let n = 0; n < 100; n++) reza.send({ type: "edit", id: "m", to: "lazy", text: fileData });
  reza.send({ type: "ping" });
  await reza.take({ type: "pong" });
  lazy.socket.resume();
  // 1006 stands for a connection that ended without a close frame: a hundred edits of 900,000
  // characters are too much to hold for somebody who does not read.
  assert.equal((await lazy.closed).code, 1006);

  ali.send({ type: "edit", id: "m19", to: "sara", text: "better" });
  ali.send({ type: "delete", id: "m18", to: "sara" });
  await sara.take({ type: "delete" });
  await stop();
  const again = await join(await start({ sameFile: true }), "sara");
  assert.equal((await again.take({ id: "m18" })).fileData, "");
  assert.equal((await again.take({ id: "m19" })).text, "better");
});

test("who has filled his share of the history with files goes on without them", async (t) => {
  const { relayedFiles } = MOST_KEPT;
  t.after(() => Object.assign(MOST_KEPT, { relayedFiles }));
  // The limit lives on an object shared by the whole process, hence the restoring above. Room for
  // 1,500 takes one file of 1,000 and not a second, as 2,000 would be over.
  Object.assign(MOST_KEPT, { relayedFiles: 1500 });
  const port = await start({ historyLength: 3 });
  const [ali, sara] = [await join(port, "ali"), await join(port, "sara")];
  const send = async (who: typeof ali, id: string, length: number, answer: string) => {
    who.send({ type: "msg", id, to: "reza", fileData: "x".repeat(length) });
    await who.take({ type: answer });
  };
  await send(ali, "a", 1000, "ack");
  await send(ali, "b", 1000, "error");
  await send(ali, "b", 0, "ack");
  await send(sara, "c", 1000, "ack");
  // Withdrawing "a" frees its 1,000, so "d" fits and "e" again does not.
  ali.send({ type: "delete", id: "a", to: "reza" });
  await send(ali, "d", 1000, "ack");
  await send(ali, "e", 1000, "error");
  // Three more messages push "d" out of a history of three, which gives ali his share back.
  for (const id of ["f", "g", "h"]) await send(sara, id, 0, "ack");
  await send(ali, "i", 1000, "ack");
});

test("a relay for this machine alone listens on no other address", async () => {
  file = path(folder, "own.json");
  const choice = { port: 0, key: KEY, file, maxMessage: 2000, historyLength: 10 };
  running.push(await startRelay({ ...choice, address: "127.0.0.1" }));
  await join(running[0]!.port, "ali");
  const other = new WebSocket(`ws://127.0.0.2:${running[0]!.port}`);
  const [error] = await once(other, "error");
  assert.equal(error.code, "ECONNREFUSED");
});

test("a message that cannot be written is neither acknowledged nor passed on", async () => {
  const port = await start();
  const [ali, sara] = [await join(port, "ali"), await join(port, "sara")];
  const send = async (id: string, answer: string) => {
    ali.send({ type: "msg", id, to: "sara" });
    await ali.take({ type: answer });
  };
  await send("first", "ack");
  // With the folder moved and a plain file under its name, no path below it can be opened, so
  // writing fails whoever runs the test.
  renameSync(folder, `${folder}-gone`);
  writeFileSync(folder, "in the way");
  await send("lost", "error");
  rmSync(folder);
  renameSync(`${folder}-gone`, folder);
  await send("last", "ack");
  await sara.take({ id: "last" });
  // "last" was taken out above; "lost" would stand here had it been passed on.
  assert.deepEqual(ids(sara.frames), ["first"]);
  assert.deepEqual(ids(stored()), ["first", "last"]);
});

test("without a key it does not start, and says which setting is missing", () => {
  // In a process of its own, because the exit code is what is checked. spawnSync waits for the
  // end, so a server that did start would hold the test here.
  const { status, stderr } = spawnSync(process.execPath, ["--import", "tsx", "server/chat-server.ts"], {
    env: { ...process.env, PELMARO_JWT_SECRET: "", CHAT_PORT: "1" },
    encoding: "utf8",
  });
  assert.equal(status, 1);
  assert.match(stderr, /PELMARO_JWT_SECRET/);
});
