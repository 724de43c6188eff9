/*
 * Runs the chat client against a real relay on the local machine, with a second person, sara, on a
 * connection of her own. Before each test a relay starts, ali is signed in with its address and
 * sara joins; afterwards all of it is taken down. What the client reports is gathered in one list
 * of events, and tests wait on that list before they look at the stored messages or at the frames
 * sara received. Messages not yet taken by a server wait in chatUnsent, and the later tests check
 * when entries leave it. There a replaced fetch plays the social server.
 */
import assert from "node:assert/strict";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { after, afterEach, beforeEach, test } from "node:test";
import { WebSocket } from "ws";
import type { ChatContent } from "../../public/common/chat-content.ts";
import { sendCopy, sendWaiting } from "../../public/core/social/chat-sending.ts";
import { ChatStore } from "../../public/core/social/chat-store.ts";
import { ChatWS, visitRelay } from "../../public/core/social/chat-ws.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { type Relay, startRelay } from "../../server/relay/relay.ts";
import { seed } from "../store.ts";
import { type Connection, join, KEY, tokenOf } from "./relay-people.ts";

// The client then uses the same class as this import, which is what lets a test below replace send
// on its prototype.
Object.assign(globalThis, { WebSocket });

const folder = mkdtempSync(path(tmpdir(), "chat-"));
let relay: Relay;
let sara: Connection;
let events: [string, any][] = [];
let heard = () => {};
// Registered ahead of the recording listener. If one listener's error stopped the others, no event
// would be recorded and the tests would hang.
ChatWS.on(() => {
  throw new Error("a listener's own fault");
});
ChatWS.on((event, data) => {
  events.push([event, data]);
  heard();
});

/**
 * Port 0 lets the system choose a free port, so the address is known only after the start.
 */
const start = () =>
  startRelay({ port: 0, key: KEY, file: path(folder, "h.json"), maxMessage: 1e6, historyLength: 100 });
/**
 * Reads the port of the present relay and must be called again whenever that is replaced. The
 * spaces around the address are deliberate: the client has to cope with them.
 */
const signIn = () =>
  seed({
    myProfile: { userId: "ali", name: "علی" },
    pelmaro_session: { token: tokenOf("ali") },
    chatWsUrl: ` ws://127.0.0.1:${relay.port} `,
  });

beforeEach(async () => {
  relay = await start();
  signIn();
  events = [];
  sara = await join(relay.port, "sara");
});
afterEach(async () => {
  // Goes first, because a connection that the relay drops would be taken as lost and made again.
  ChatWS.disconnect();
  await relay.close();
  for (const name of readdirSync(folder)) rmSync(path(folder, name));
});
after(() => rmSync(folder, { recursive: true }));

/** Waits for an event; it and those before it are done with. */
async function heardOf(event: string, fits: (data: any) => boolean = () => true): Promise<any> {
  for (;;) {
    const index = events.findIndex(([name, data]) => name === event && fits(data));
    // Removes the match and everything before it, so a later wait for the same name cannot be met
    // by an old event.
    if (index >= 0) return events.splice(0, index + 1).at(-1)![1];
    // Wakes on whatever event comes next and then searches again. Nothing runs between the search
    // and this line, so no event slips through.
    await new Promise<void>((resolve) => (heard = resolve));
  }
}
/**
 * A withdrawn message shows as true instead of its text, so one list proves order, wording and
 * withdrawal.
 */
const texts = () =>
  ChatStore.getMessages("ali__sara").map(({ text, deletedForAll }) => deletedForAll || text);

test("messages go both ways, are changed by their senders only, and stand once after a new hello", async () => {
  ChatWS.autoStart();
  await heardOf("welcome");
  const thread = ChatStore.getOrCreateThread({ id: "sara" }).id;
  const own = ChatWS.sendMessage("sara", "سلام", thread)!;
  assert.equal((await sara.take({ type: "msg" })).text, "سلام");
  for (const [id, text] of [
    ["s1", "یک"],
    ["s2", "دو"],
  ])
    sara.send({ type: "msg", id, to: "ali", text });
  sara.send({ type: "edit", id: "s1", to: "ali", text: "یک بهتر" });
  sara.send({ type: "delete", id: "s2", to: "ali", scope: "all" });
  // The withdrawal was sent last on one connection, so the messages and the edit before it have
  // been handled too.
  await heardOf("delete");
  assert.deepEqual(texts(), ["سلام", "یک بهتر", true]);
  // Two messages came in; neither the edit nor the withdrawal changed the count.
  assert.equal(ChatStore.listThreads()[0]!.unread, 2);

  // a message of hers under the id of his own, withdrawn, touches his not
  sara.send({ type: "msg", id: own.id, to: "ali", text: "دزدیده" });
  sara.send({ type: "delete", id: own.id, to: "ali", scope: "all" });
  await heardOf("delete");
  ChatWS.disconnect();
  sara.send({ type: "msg", id: "s3", to: "ali", text: "وقتی نبودی" });
  sara.send({ type: "msg", id: "s4", to: "ali", text: "راز", msgType: "sticker", sticker: "🔥" });
  sara.send({ type: "delete", id: "s4", to: "ali", scope: "all" });
  sara.send({ type: "edit", id: "s1", to: "ali", text: "یک تازه" });
  sara.send({ type: "ping" });
  // The relay answers in order, so the pong proves that it has taken all of the above before ali
  // comes back.
  await sara.take({ type: "pong" });
  // The second visit gets the history again and must add nothing. The fifth entry is s4, which was
  // sent and withdrawn while ali was away and so arrives already emptied.
  for (let visit = 0; visit < 2; visit++) {
    ChatWS.connect();
    await heardOf("presence");
    assert.deepEqual(texts(), ["سلام", "یک تازه", true, "وقتی نبودی", true]);
    ChatWS.disconnect();
  }
});

test("a message that came over the social server first takes the relay's id, and can be withdrawn by it", async () => {
  const at = new Date().toISOString();
  const thread = ChatStore.getOrCreateThread({ id: "sara" }).id;
  // The same sender, words and time as the relay's s1 below, but under the social server's id.
  const fromServer = { id: "dm_1", remoteId: "dm_1", from: "sara", type: "text", text: "سلام", at };
  seed({
    ...Object.fromEntries(
      ["myProfile", "pelmaro_session", "chatWsUrl", "appChatThreads"].map((key) => [
        key,
        localStorage.getItem(key),
      ]),
    ),
    appChatMessages: { [thread]: [fromServer] },
  });
  sara.send({ type: "msg", id: "s1", to: "ali", text: "سلام", at });
  // The relay must hold the message before the phone connects, or there would be no history to
  // bring it.
  await sara.take({ type: "ack" });
  ChatWS.connect();
  await heardOf("msg");
  assert.deepEqual(texts(), ["سلام"]);
  // Names the message by the relay's id. It succeeds only if the stored entry took s1 in place of
  // dm_1.
  sara.send({ type: "delete", id: "s1", to: "ali", scope: "all" });
  await heardOf("delete");
  assert.deepEqual(texts(), [true]);
});

test("without an address it stays off; a lost connection is made again, a closed one is not", async (t) => {
  // An address of spaces alone counts as none. Starting automatically then stays silent, while an
  // explicit connect reports "off".
  localStorage.setItem("chatWsUrl", "   ");
  ChatWS.autoStart();
  assert.equal(events.length, 0);
  ChatWS.connect();
  assert.deepEqual(events, [["state", "off"]]);
  // A message can be written without a connection. Only the missing receiver below makes it null.
  assert.ok(ChatWS.sendMessage("sara", "می‌ماند", "ali__sara"));
  assert.equal(ChatWS.sendMessage("", "نه", "ali__sara"), null);

  signIn();
  ChatWS.connect();
  await heardOf("welcome");
  // Switched on after the welcome, so the first connection runs on real timers and just the wait
  // before the retry is under control.
  t.mock.timers.enable({ apis: ["setTimeout", "setInterval"] });
  const old = relay;
  // The new relay and its address are in place before the old one closes. The retry must therefore
  // read the address afresh, as the port has changed.
  relay = await start();
  signIn();
  await old.close();
  await heardOf("state", (state) => state === "error");
  t.mock.timers.tick(4000);
  // The retry has been set off by now; the connection itself needs real timers again.
  t.mock.timers.reset();
  await heardOf("welcome");
  ChatWS.disconnect();
  assert.equal(ChatWS.getState(), "off");
  assert.equal(ChatWS.sendRaw({ type: "ping" }), false);
});

test("what was written, edited and withdrawn without a connection reaches the other side, once", async (t) => {
  const { id: thread } = ChatStore.getOrCreateThread({ id: "sara" });
  ChatWS.connect();
  await heardOf("welcome");
  const early = ["الف", "ب"].map((text) => ChatWS.sendMessage("sara", text, thread)!.id);
  await heardOf("ack", ({ id }) => id === early[1]);
  // the network is gone, and the connection takes what it never brings there
  const dead = t.mock.method(WebSocket.prototype, "send", () => {});
  ChatStore.editMessage(thread, early[0]!, "الف بهتر");
  assert.equal(ChatWS.sendEdit("sara", early[0]!, "الف بهتر"), true);
  dead.mock.restore();
  ChatWS.disconnect();

  const [, taken] = ["بی‌آنتن", "پشیمان"].map((text) => ChatWS.sendMessage("sara", text, thread)!.id);
  // One of these had reached the relay, the other was never sent. The first needs a withdrawal
  // there, the second must not be delivered at all.
  for (const id of [early[1]!, taken!]) {
    ChatStore.deleteForAll(thread, id);
    ChatWS.sendDeleteForAll("sara", id);
  }
  const waiting = localStorage.getItem("chatUnsent")!;
  // The list is put back after the first visit, so the second repeats everything. Neither the
  // relay nor sara may end up with doubles.
  for (let visit = 0; visit < 2; visit++) {
    await visitRelay();
    assert.equal(ChatWS.getState(), "off");
    assert.deepEqual(JSON.parse(localStorage.getItem("chatUnsent")!), []);
    // as if no ack had come
    localStorage.setItem("chatUnsent", waiting);
    // The value was written past AppDB, which would otherwise go on with the one it holds in
    // memory.
    AppDB.invalidate("chatUnsent");
  }
  sara.send({ type: "ping" });
  await sara.take({ type: "pong" });
  const heard = sara.frames.filter(({ type }) => type === "msg").map(({ text }) => text);
  // Three of the four messages written, each once: the one withdrawn before it was sent is absent.
  assert.deepEqual(heard, ["الف", "ب", "بی‌آنتن"]);
  // A fresh connection gets what the relay has kept, which shows the edit and the withdrawal
  // applied there and not just passed on.
  const again = await join(relay.port, "sara");
  await again.take({ type: "presence" });
  const kept = again.frames.map(({ text, deletedForAll }) => deletedForAll ?? text);
  assert.deepEqual(kept, ["الف بهتر", true, "بی‌آنتن"]);

  // the relay keeps a hundred, and changes an older one all the same
  ChatWS.connect();
  await heardOf("welcome");
  // A hundred newer messages push the first one out of the kept history before it is edited again.
  const newer = Array.from({ length: 100 }, (_, i) => ChatWS.sendMessage("sara", `${i}`, thread)!.id);
  await heardOf("ack", ({ id }) => id === newer[99]);
  ChatStore.editMessage(thread, early[0]!, "الف دیگر");
  ChatWS.sendEdit("sara", early[0]!, "الف دیگر");
  await again.take({ type: "edit", text: "الف دیگر" });
});

test("what somebody else wrote on this phone does not go out in the next user's name", async () => {
  const { id: thread } = ChatStore.getOrCreateThread({ id: "sara" });
  // There is no connection yet, so this waits in chatUnsent while the user changes.
  ChatWS.sendMessage("sara", "از علی", thread);
  localStorage.setItem("myProfile", JSON.stringify({ userId: "mina" }));
  localStorage.setItem("pelmaro_session", JSON.stringify({ token: tokenOf("mina") }));
  // Profile and session were changed directly in the storage, so the cached values have to go
  // before the client connects as mina.
  AppDB.invalidate();
  ChatWS.connect();
  await heardOf("welcome");
  ChatWS.sendMessage("sara", "از مینا", thread);
  await heardOf("ack");
  // The first message sara gets is mina's, so ali's did not go out ahead of it under her name.
  assert.equal((await sara.take({ type: "msg" })).text, "از مینا");
  assert.equal(AppDB.list("chatUnsent").length, 1, "it waits for its author");
});

test("what is too large for the relay is sent once the social server has it, with all that it says", async (t) => {
  const rows: any[] = [];
  let isThere = false;
  t.mock.method(globalThis, "fetch", async (_url: string, { body }: RequestInit = {}) => {
    // Throws as fetch does without a network, which is a different case from a server that answers
    // and refuses.
    if (!isThere) throw new TypeError("offline");
    const sent = JSON.parse(String(body ?? "{}"));
    if (sent.fileData) rows.push(sent);
    return Response.json({ ok: true, publicId: "PM-1", messages: [] });
  });
  // Replaced by a relay with a limit of 65,536. The port changes and sara's connection ends with
  // the old one, so both sign in anew.
  await relay.close();
  relay = await startRelay({
    port: 0,
    key: KEY,
    file: path(folder, "h.json"),
    maxMessage: 65_536,
    historyLength: 100,
  });
  signIn();
  sara = await join(relay.port, "sara");
  ChatWS.connect();
  await heardOf("welcome");
  const { id: thread } = ChatStore.getOrCreateThread({ id: "sara" });
  // the one is beyond what the phone sends this way, the other beyond what this relay takes
  const voice = (size: number) => ({
    type: "voice" as const,
    fileData: `data:audio/webm;base64,${"A".repeat(size)}`,
    duration: size / 1000,
  });
  // The sizes give durations of 600 and 100, so the rows below show that each voice kept its own
  // details.
  const sent = [600_000, 100_000].map((size) => ChatWS.sendMessage("sara", "", thread, voice(size))!);
  for (const { id } of sent) {
    const { fileData, text } = await sara.take({ type: "msg", id });
    assert.deepEqual([fileData, text], ["", "[رسانه بزرگ — همگامسازی کامل بعداً]"]);
    await heardOf("ack", (ack) => ack.id === id);
  }
  await sendWaiting();
  // The relay's acks did not clear the entries, because what it took was only the placeholder and
  // not the sound.
  assert.equal(AppDB.list("chatUnsent").length, 2, "no server has the voices yet");
  isThere = true;
  // Two runs at once must not post a voice twice; the comparison below allows one row for each.
  await Promise.all([sendWaiting(), sendWaiting()]);
  assert.deepEqual(
    rows.map(({ messageId, type, duration }) => [messageId, type, duration]),
    sent.map(({ id, duration }) => [id, "voice", duration]),
  );
  assert.deepEqual(AppDB.list("chatUnsent"), []);
});

test("whichever server takes a message first, each gets it once, as it then reads", async (t) => {
  const copies: any[] = [];
  let answer: object | null = null;
  t.mock.method(globalThis, "fetch", async (url: string, { body }: RequestInit = {}) => {
    if (!answer) throw new TypeError("offline");
    // A post has its content in the body, a query in the address. Only what has a messageId counts
    // as a copy of a message.
    const sent = body ? JSON.parse(String(body)) : Object.fromEntries(new URL(url).searchParams);
    if (sent.messageId) copies.push(sent);
    return Response.json({ publicId: "PM-1", messages: [], ...(sent.messageId && answer) });
  });
  const thread = ChatStore.getOrCreateThread({ id: "sara" });
  const token = localStorage.getItem("pelmaro_session")!;
  let content: Partial<ChatContent>;
  let id = "";
  // The social server can be reached only while this runs. At other times fetch throws, so the
  // steps decide exactly when a copy can get through.
  const askSocial = async (said: object) => {
    answer = said;
    await sendWaiting();
    answer = null;
  };
  const steps: Record<string, () => unknown> = {
    // Takes both ways at once, as neither server can be reached at this point: the relay is not
    // connected and fetch throws. Later steps must deliver from the waiting list.
    write() {
      const message = ChatWS.sendMessage("sara", "سلام", thread.id, content)!;
      id = message.id;
      return sendCopy(thread, message);
    },
    edit() {
      ChatStore.editMessage(thread.id, id, "بهتر");
      ChatWS.sendEdit("sara", id, "بهتر");
    },
    withdraw() {
      ChatStore.deleteForAll(thread.id, id);
      ChatWS.sendDeleteForAll("sara", id);
    },
    relay: visitRelay,
    social: () => askSocial({ ok: true }),
    // A refusal is an answer. The entry leaves the list and is not offered again.
    refusal: () => askSocial({ ok: false, message: "NOT_FRIENDS" }),
    signOut: () => localStorage.removeItem("pelmaro_session"),
    signIn: () => localStorage.setItem("pelmaro_session", token),
  };
  const picture = { type: "image", fileData: "data:image/png;base64,AA==" } as const;
  // Each row has the order of steps, the texts the social server must get, and the content. In
  // "write relay edit social relay social" one copy arrives with the edited words; if social comes
  // before the edit, it keeps the first words and gets no second copy. A message withdrawn
  // beforehand and a location give no copy at all.
  for (const [order, copied, said = {}] of [
    ["write relay social relay social", ["سلام"]],
    ["write social relay social", ["سلام"]],
    ["signOut write signIn relay social", ["سلام"]],
    ["write edit relay social", ["بهتر"]],
    ["write relay edit relay social", ["بهتر"]],
    ["write relay edit social relay social", ["بهتر"]],
    ["write social edit relay social", ["سلام"]],
    ["write relay withdraw social relay social", []],
    ["write relay refusal", ["سلام"]],
    ["write refusal relay", ["سلام"]],
    ["write relay social", ["sticker"], { type: "sticker", sticker: "🔥" }],
    ["write relay social", [undefined], picture],
    ["write relay social", [], { type: "location", lat: 1, lng: 1 }],
  ] as [string, unknown[], Partial<ChatContent>?][]) {
    content = said;
    // Emptied in place, because the replaced fetch goes on filling this same array.
    copies.length = 0;
    for (const step of order.split(" ")) await steps[step]!();
    assert.deepEqual(
      copies.map(({ messageId, text }) => [messageId, text]),
      copied.map((text) => [id, text]),
      order,
    );
    await sara.take({ type: "msg", id });
    // With nothing left waiting, one row cannot spill into the next.
    assert.deepEqual(AppDB.list("chatUnsent"), [], order);
  }
  // Each row took its one message out of the frames, so a message still there would be a second
  // delivery.
  assert.ok(!sara.frames.some(({ type }) => type === "msg"), "none came twice");
});
