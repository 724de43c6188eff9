/*
 * Drives ChatStore, AppDB and mergeInbox against a small simulated phone storage and checks both
 * what the methods return and what is left stored. A hook seeds one device user before each test,
 * and tests that need friends, payments or a nearly full phone seed again over it. Messages go in
 * through send and receive, and come back through the thread list, the message list or the raw
 * stored text. The storage tests depend on order: data first, then the limit, then the write that
 * must not fit. The merge tests at the end work on plain arrays and also watch whether the same
 * array comes back.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { mergeInbox } from "../../public/core/social/chat-copies.ts";
import type { ChatMessage } from "../../public/core/social/chat-records.ts";
import { ChatStore, isOwn } from "../../public/core/social/chat-store.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { isGivenUpMessage } from "../../public/core/store/others-texts.ts";
import { phone, seed, stored } from "../store.ts";

const ME = "dev_k3x9";
const PEER = { id: "PM-3C5E1A", name: "سارا" };
/**
 * Two ids joined by a double underscore. The peer stands first here although the viewer is the
 * other one, so the order does not depend on who looks.
 */
const THREAD = "PM-3C5E1A__dev_k3x9";

beforeEach(() => seed({ deviceUserId: ME, myProfile: { name: "علی" } }));

/**
 * Finds the thread again after the first call, so tests use it both to create the conversation and
 * to read its present state.
 */
const thread = () => ChatStore.getOrCreateThread(PEER);
/**
 * Reads the topmost thread, so it speaks of the conversation under test only while that one was
 * the last to be active.
 */
const preview = () => ChatStore.listThreads()[0]!.lastMsg;

test("both sides know a conversation by one id, and it is made once", () => {
  assert.equal(thread().id, THREAD);
  ChatStore.getOrCreateThread({ id: "other" });
  assert.equal(thread().peerName, "سارا");
  // Newest first. Asking for the existing thread again just above did not move it up; the message
  // sent below does.
  assert.deepEqual(
    stored<any[]>("appChatThreads").map(({ peerId }) => peerId),
    ["other", PEER.id],
  );
  ChatStore.send(THREAD, "سلام");
  assert.equal(ChatStore.listThreads()[0]!.peerId, PEER.id);
  // the account that the user makes later goes on with it
  seed({
    ...JSON.parse(JSON.stringify({ appChatThreads: [thread()] })),
    deviceUserId: ME,
    myProfile: { userId: "u1" },
  });
  // The profile now has the user id u1, yet the thread keeps the id made from the device id. A new
  // id here would split the conversation in two.
  assert.equal(thread().id, THREAD);
});

test("a message is stored when it has what its kind needs", () => {
  thread();
  // One refusal for each kind of lack: blank text, a sticker without its sign, an image with a
  // name but no data, and a position with one coordinate.
  const refused = [
    ["   ", {}],
    ["", { type: "sticker" }],
    ["", { type: "image", fileName: "a.jpg" }],
    ["", { type: "location", lat: 1 }],
  ] as const;
  for (const [text, options] of refused) assert.equal(ChatStore.send(THREAD, text, options), null);
  // The third entry is the expected preview: trimmed text, the sticker itself, or a label for the
  // kind. Position 0, 0 must pass, so a coordinate counts as present by being a number, not by
  // being truthy.
  const sent = [
    ["  سلام ", {}, "سلام"],
    ["", { type: "sticker", sticker: "🔥" }, "🔥"],
    ["", { type: "image", fileData: "data:image/png;base64,AA==" }, "تصویر"],
    ["", { type: "voice", fileData: "data:audio/webm;base64,AA==", fileName: "voice.webm" }, "پیام صوتی"],
    ["", { type: "location", lat: 0, lng: 0 }, "موقعیت مکانی"],
  ] as const;
  for (const [text, options, shown] of sent) {
    const message = ChatStore.send(THREAD, text, options)!;
    assert.match(message.id, /^m_[\da-z]+_[\da-z]{5}$/);
    assert.equal(preview(), shown);
  }
  // Five accepted messages and nothing more, so the four refused ones left no trace.
  assert.equal(ChatStore.getMessages(THREAD).length, sent.length);
});

test("what others send is stored once, as texts, finite positions and times", () => {
  thread();
  // Each field has a wrong type or an unusable value, as content from another device may have.
  const odd = {
    id: 5,
    type: "location",
    text: { a: 1 },
    lat: "35.7",
    lng: Number.POSITIVE_INFINITY,
    fileSize: "x",
    at: {},
  };
  const message = ChatStore.receive(THREAD, PEER, "", odd)!;
  // The first id was the number 5 and this one is the string "5". Ids are compared after
  // conversion, so this is a duplicate and gives null.
  assert.equal(ChatStore.receive(THREAD, PEER, "", { id: "5" }), null);
  const { id, text, lat, lng, fileSize, at } = message;
  assert.deepEqual(
    { id, text, lat, lng, fileSize },
    { id: "5", text: "", lat: 35.7, lng: null, fileSize: 0 },
  );
  // An unparsable date would give NaN and fail here, so the object sent as a time was replaced by
  // a readable one.
  assert.ok(Date.parse(at));
  // One, not two: the refused duplicate does not count as unread.
  assert.equal(ChatStore.listThreads()[0]!.unread, 1);
  ChatStore.markRead(THREAD);
  assert.equal(ChatStore.listThreads()[0]!.unread, 0);
});

test("who may change a message, and what is left of a withdrawn one", () => {
  thread();
  const received = ChatStore.receive(THREAD, PEER, "مال او")!.id;
  const own = ChatStore.send(THREAD, "مال من")!.id;
  // The image also has a text, so that the withdrawal below has both a file and words to wipe.
  const image = ChatStore.send(THREAD, "", { type: "image", fileData: "data:image/png,x", text: "راز" })!.id;
  assert.equal(ChatStore.deleteForAll(THREAD, received), false);
  assert.equal(ChatStore.editMessage(THREAD, received, "دیگر"), false);
  // The image is his own, and is still refused: ownership is not enough, the kind must allow
  // editing.
  assert.equal(ChatStore.editMessage(THREAD, image, "دیگر"), false);
  assert.equal(ChatStore.editMessage(THREAD, own, " "), false);
  assert.equal(ChatStore.editMessage(THREAD, own, " بهتر "), true);
  assert.equal(preview(), "بهتر");
  assert.equal(ChatStore.deleteForAll(THREAD, image), true);
  assert.equal(preview(), "پیام حذف شد");
  // Looks at the raw stored string, because a method that merely hides the content would pass a
  // check through getMessages.
  assert.doesNotMatch(phone.getItem("appChatMessages")!, /راز|data:image/);
  assert.equal(ChatStore.editMessage(THREAD, image, "برگشت"), false);
  // An edit from the other side may arrive after the withdrawal. It must be refused as well, or it
  // would put words back into an emptied message.
  assert.equal(ChatStore.applyRemoteEdit(THREAD, image, "برگشت"), false);

  for (const id of [received, image]) assert.equal(ChatStore.deleteForMe(THREAD, id), true);
  assert.deepEqual(
    ChatStore.getMessages(THREAD).map(({ id }) => id),
    [own, image],
  );
  // Deleting for oneself only hides the message from the list. The raw lookup still finds it with
  // its text.
  assert.equal(ChatStore.getMessageRaw(THREAD, received)?.text, "مال او");
});

test("a full phone refuses the message and leaves the accounts' pictures alone", () => {
  const payments = [1, 2, 3].map((id) => ({ id, proofImage: `data:image/jpeg,${"x".repeat(1000)}` }));
  seed({ deviceUserId: ME, payments });
  thread();
  const before = ChatStore.send(THREAD, "جا شد")!.id;
  // Set after the first message is stored. It leaves 1,000 of room, which a file of over 5,000
  // cannot fit into.
  phone.limit = phone.size() + 1000;
  const options = { type: "video", fileData: `data:video/mp4,${"x".repeat(5000)}` } as const;
  assert.equal(ChatStore.send(THREAD, "", options), null);
  assert.equal(ChatStore.receive(THREAD, PEER, "", options), null);
  assert.deepEqual(
    ChatStore.getMessages(THREAD).map(({ id }) => id),
    [before],
  );
  assert.deepEqual(stored("payments"), payments);
});

test("chat files make room for a payment, the oldest first, and before them what the server has too", () => {
  const file = `data:image/jpeg;base64,${"A".repeat(10_000)}`;
  // Each file takes about 10,000 characters. Of the four, m4 also has a server address and m1 is
  // listed as unsent, which puts them at opposite ends of the order of sacrifice.
  const photo = (n: number, more = {}) =>
    message(`m${n}`, "peer", "", n, { type: "image", fileData: file, ...more });
  const payments = [{ id: "p", amount: 5, proofImage: file }];
  seed({
    deviceUserId: ME,
    payments,
    appChatMessages: {
      b: [photo(2), photo(4, { fileUrl: "https://desk.example/4" })],
      a: [photo(1), photo(3)],
    },
    chatUnsent: [{ id: "m1", thread: "a", to: "peer", kind: "new" }],
  });
  phone.limit = phone.size() + 10;
  const left = () =>
    Object.values(stored<Record<string, ChatMessage[]>>("appChatMessages"))
      .flat()
      .filter(({ fileData }) => fileData === file)
      .map(({ id }) => id);
  // The small write fails with false rather than costing somebody a picture.
  assert.equal(AppDB.put("invoiceTitles", ["کولر"]), false);
  assert.equal(left().length, 4, "a trifle is worth none of them");
  // Dropping m4 frees about 10,000 for the 5,000 and leaves some 5,000. The 9,000 then costs m2,
  // since the older m1 is unsent, and leaves 6,000. For the 20,000 even m3 brings just 16,000, so
  // the payment's picture goes too.
  for (const [size, kept] of [
    [5000, ["m2", "m1", "m3"]],
    [9000, ["m1", "m3"]],
    [20_000, ["m1"]],
  ] as const) {
    assert.ok(AppDB.append("customers", { id: `c${size}`, name: "x".repeat(size), phone: "" }));
    assert.deepEqual(left(), kept);
  }
  assert.equal(stored<any>("payments")[0].proofImage, null, "after all files but the one still to be sent");
  // A file that the server has is replaced by its address and can still be shown; one without an
  // address is marked as gone.
  assert.equal(ChatStore.getMessageRaw("b", "m4")?.fileData, "https://desk.example/4");
  assert.equal(ChatStore.getMessageRaw("b", "m2")?.fileGone, true);
});

test("a stranger's flood of texts pushes out his own oldest, not a friend's, and no server brings them again", () => {
  seed({ deviceUserId: ME, appFriends: [{ id: "peer", name: "سارا" }] });
  const friend = ChatStore.getOrCreateThread({ id: "peer" }).id;
  const stranger = ChatStore.getOrCreateThread({ id: "stranger" }).id;
  const time = (n: number) => new Date(Date.UTC(2025, 0, 1, 0, n)).toISOString();
  ChatStore.receive(friend, { id: "peer" }, "آدرس", { id: "f", at: time(0) });
  ChatStore.send(stranger, "مال من");
  // Sixty texts of 15,000 make 900,000 characters, far more than a stranger's thread may hold.
  for (let n = 0; n < 60; n++)
    ChatStore.receive(stranger, { id: "stranger" }, "x".repeat(15_000), { id: `s${n}`, at: time(n) });
  const left = ChatStore.getMessages(stranger).map(({ id }) => id);
  // Below 600,000 fewer than 40 such texts fit, so at least s0 to s20 are gone; the lower bound
  // catches a purge that takes too much.
  assert.ok(phone.size() < 600_000 && left.length > 25, `${phone.size()} ${left.length}`);
  assert.deepEqual([left.at(-1), ChatStore.getMessages(stranger)[0]!.text], ["s59", "مال من"]);
  assert.equal(ChatStore.getMessages(friend).length, 1);
  // What was given up is remembered by thread and time: minute 5 was dropped, minute 59 is still
  // held. Without this a server's copy would come back as new.
  assert.deepEqual(
    [isGivenUpMessage(stranger, time(5)), isGivenUpMessage(stranger, time(59))],
    [true, false],
  );
  assert.equal(isGivenUpMessage(friend, time(0)), false);
});

test("photos of others leave room for the next message, and one that never fits costs nothing", () => {
  seed({
    deviceUserId: ME,
    appFriends: [{ id: "peer", name: "سارا" }],
    jobs: [{ id: "j", note: "x".repeat(3_800_000) }],
  });
  const friend = ChatStore.getOrCreateThread({ id: "peer" }).id;
  const stranger = ChatStore.getOrCreateThread({ id: "stranger" }).id;
  // The prefix is padded, so the whole data address has exactly the given length.
  const picture = (length: number) => ({ type: "image", fileData: "data:image/png,".padEnd(length, "A") });
  ChatStore.receive(friend, { id: "peer" }, "", { id: "f", ...picture(100_000) });
  for (let n = 0; n < 9; n++)
    ChatStore.receive(stranger, { id: "stranger" }, "", { id: `s${n}`, ...picture(250_000) });
  // Too large even if other pictures went. It must lose its own file without pushing out s7 and
  // s8.
  ChatStore.receive(stranger, { id: "stranger" }, "", { id: "huge", ...picture(900_000) });
  assert.ok(ChatStore.receive(friend, { id: "peer" }, "کجایی؟", { id: "f2" }));
  const held = (thread: string) =>
    ChatStore.getMessages(thread)
      .filter(({ fileData }) => fileData)
      .map(({ id }) => id);
  // Ten messages remain, s0 to s8 and the huge one, so just the files were dropped. The friend's
  // picture stays although it is older than the stranger's.
  assert.deepEqual(
    [held(friend), held(stranger), ChatStore.getMessages(stranger).length],
    [["f"], ["s7", "s8"], 10],
  );
  // however full the books have made the store, a short message arrives
  seed({ deviceUserId: ME, jobs: [{ id: "j", note: "x".repeat(4_980_000) }] });
  ChatStore.receive(thread().id, PEER, "کجایی؟", { id: "f3" });
  assert.equal(ChatStore.getMessages(THREAD).length, 1);
  ChatStore.receive(THREAD, PEER, "x".repeat(9000), { id: "f4" });
  // The preview of a long text is cut to 101 characters. The length also shows that f4 replaced
  // the six characters of f3.
  assert.equal(preview().length, 101);
});

test("a message deleted for oneself gives its file's room back", () => {
  thread();
  const sent = ChatStore.send(THREAD, "", { type: "image", fileData: `data:image/png,${"A".repeat(5000)}` })!;
  ChatStore.deleteForMe(THREAD, sent.id);
  // The file alone had 5,000 characters, so it is really gone and not just hidden with its
  // message.
  assert.ok(phone.size() < 2000);
});

test("friends and authors of posts are known once each, without the viewer", () => {
  seed({
    deviceUserId: ME,
    appFriends: [{ id: "a", name: "دوست من", key: "PM-A" }, {}, { key: "PM-B" }],
    portfolio: [{ authorId: "a", authorName: "x" }, { authorId: ME }, null, { authorId: "c" }],
  });
  // The person "a" is friend and author but appears once, under the friend's name. The empty
  // friend, the null post and the viewer's own post are skipped; a key serves where the id is
  // lacking, and default names fill the gaps.
  assert.deepEqual(
    ChatStore.knownPeople().map(({ id, name, source }) => [id, name, source]),
    [
      ["a", "دوست من", "friend"],
      ["PM-B", "دوست", "friend"],
      ["c", "کاربر", "portfolio"],
    ],
  );
});

const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 12, minute)).toISOString();
/**
 * The extra fields come last, so they can replace the type as well as add to it.
 */
const message = (id: string, from: string, text: string, minute: number, more = {}): ChatMessage => ({
  id,
  from,
  type: "text",
  text,
  at: at(minute),
  ...more,
});
/**
 * The rows below write this id in small letters, so the comparison must ignore case.
 */
const reader = { publicId: "PM-ME", isOwn, fileAddress: (path: string) => `https://desk.example${path}` };
const merge = (messages: ChatMessage[], rows: unknown) => mergeInbox(messages, rows, reader);

test("the server's marks go to the own messages one each, the oldest first, and are taken up later", () => {
  const own = [message("m1", ME, "سلام", 0), message("m2", ME, "سلام", 1), message("m3", ME, "نرسیده", 2)];
  const row = (id: string, seen: boolean) => ({
    id,
    from: "pm-me",
    text: "سلام",
    at: at(5),
    delivered: true,
    seen,
  });
  // Three rows with the same words meet two such messages: d1 goes to m1, d2 to m2, and d3 is
  // dropped rather than added. Four or five minutes between the two clocks do not prevent the
  // match.
  const first = merge(own, [row("d1", true), row("d2", false), row("d3", true)]);
  const marks = (messages: ChatMessage[]) => messages.map(({ remoteId, seen }) => [remoteId, seen]);
  assert.deepEqual(marks(first), [
    ["d1", true],
    ["d2", false],
    [undefined, undefined],
  ]);
  // The same array comes back when nothing changed, so a caller can compare identity to see
  // whether there is anything to store.
  assert.equal(merge(first, [row("d1", true), row("d2", false)]), first);
  // Now m2 is found by the remote id it took before, and its seen mark moves from false to true.
  assert.deepEqual(marks(merge(first, [row("d2", true)]))[1], ["d2", true]);
  const lastYears = { ...row("d0", true), at: "2025-01-01T12:00:00.000Z" };
  assert.equal(merge(own, [lastYears]), own, "the same words of another day are another message");
});

test("a message that came over the relay as well stands once, with the file that only the server had", () => {
  const large = { type: "image", fileName: "a.jpg", fileData: "" };
  // The relay's sender id u2 differs from the server's PM-2, so the pairs must be found by other
  // signs. For m3 and m4 the words differ too, and the time is what they share with their rows.
  const known = [
    message("m1", "u2", "سلام", 0),
    message("m2", "u2", "[رسانه بزرگ — همگامسازی کامل بعداً]", 1, large),
    message("m3", "u2", "", 2, { deletedForAll: true }),
    message("m4", "u2", "بهتر", 4, { edited: true }),
  ];
  const rows = [
    { id: "d1", from: "PM-2", text: "سلام", at: at(0) },
    { id: "d2", from: "PM-2", type: "image", fileName: "a.jpg", fileUrl: "/f/1", at: at(1) },
    { id: "d3", from: "PM-2", text: "پس گرفته", at: at(2) },
    { id: "d4", from: "PM-2", text: "بد", at: at(4) },
    { id: "d5", from: "PM-2", text: "سلام", at: at(9) },
    { id: "d6", from: "PM-2", text: { odd: true }, at: 7 },
    null,
    { from: "PM-2", text: "بی‌نشان" },
  ];
  const merged = merge(known, rows);
  // d5 repeats the words of m1 nine minutes later and stands as a message of its own. d6 is kept
  // despite its odd text and time, while null and the row without an id are skipped.
  assert.deepEqual(
    merged.map(({ id, remoteId }) => [id, remoteId]),
    [
      ["m1", "d1"],
      ["m2", "d2"],
      ["m3", "d3"],
      ["m4", "d4"],
      ["d5", "d5"],
      ["d6", "d6"],
    ],
  );
  // The address fills the missing file, and the placeholder text goes with it.
  assert.deepEqual([merged[1]!.fileData, merged[1]!.text], ["https://desk.example/f/1", ""]);
  // The server's older words must not undo a withdrawal or an edit known here.
  assert.deepEqual([merged[2]!.text, merged[3]!.text], ["", "بهتر"]);
  assert.equal(merge(merged, rows), merged);
  assert.equal(merge(merged, "nothing"), merged);
});
