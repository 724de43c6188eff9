import { type ChatContent, MOST_TEXT, soundContent, text, WITHDRAWN } from "../../common/chat-content.ts";
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { publish } from "../../common/publish.ts";
import { deviceId } from "../../common/role.ts";
import { AppDB } from "../store/db.ts";
import { withinShare } from "../store/others-texts.ts";
import { kindOf } from "./chat-kinds.ts";
import {
  beginningOf,
  type ChatMessage,
  type ChatThread,
  holdsFile,
  isWithdrawn,
  previewText,
  soundTime,
  withoutFile,
} from "./chat-records.ts";
import { findUnsent } from "./chat-unsent.ts";
import { type FriendEntry, loadFriends } from "./friends.ts";
import { myProfile, viewerId } from "./profile.ts";

/** The user's conversations, kept on the phone. Relay and social server only add to what is stored here. */

export interface Viewer {
  id: string;
  name: string;
  avatar: string;
}

/** A person as the various screens and servers name him. */
export interface Peer {
  id?: string;
  peerId?: string;
  key?: string;
  name?: string;
  peerName?: string;
  avatar?: string;
  peerAvatar?: string;
}

export interface KnownPerson {
  id: string;
  name: string;
  avatar: string;
  key: string;
  source: "friend" | "portfolio";
}

const THREADS = "appChatThreads";
const MESSAGES = "appChatMessages";

function me(): Viewer {
  const { displayName, name, avatar } = myProfile();
  return { id: viewerId(), name: displayName || name || "من", avatar: avatar || "" };
}

/** The user's ids: the account's, and the device's from before he had one. */
const isViewer = (id: string): boolean => id === viewerId() || id === deviceId();

export const isOwn = ({ from }: ChatMessage): boolean => isViewer(from);

const threadId = (peerId: string): string => [viewerId(), peerId].sort().join("__");

interface Chats {
  threads: ChatThread[];
  messages: Record<string, ChatMessage[]>;
}

const stored = (): Chats => ({ threads: AppDB.list(THREADS), messages: AppDB.get(MESSAGES) ?? {} });

/** What a step of `together` has come to; null while none runs. */
let gathered: Chats | null = null;

/**
 * A chat never takes the room of the accounts' pictures: what does not fit is not kept. Only files that the social
 * server has as well make room for it. What others write keeps to its share, whatever the user has written himself.
 */
function store({ threads, messages }: Partial<Chats>, isOthers = false): boolean {
  if (gathered) {
    gathered = { threads: threads ?? gathered.threads, messages: messages ?? gathered.messages };
    return true;
  }
  return AppDB.atomically(
    () =>
      (!messages || storeAll(messages, isOthers)) &&
      (!threads || AppDB.put(THREADS, threads, { refused: "", isOthers })),
    "",
  );
}

function storeAll(messages: Chats["messages"], isOthers: boolean): boolean {
  const values = new Map<string, unknown>([[MESSAGES, messages]]);
  return [...(isOthers ? withinShare(values) : values)].every(([key, value]) => {
    const lesser = key === MESSAGES ? { smaller: smaller(value as Chats["messages"]) } : {};
    return AppDB.putAny(key, value, { refused: "", isOthers, ...lesser });
  });
}

/** Undefined when there is no such file. */
function smaller(messages: Chats["messages"]): Chats["messages"] | undefined {
  const isCopy = (message: ChatMessage) => !!message.fileUrl && holdsFile(message);
  const lists = Object.entries(messages);
  if (!lists.some(([, list]) => Array.isArray(list) && list.some(isCopy))) return undefined;
  return Object.fromEntries(
    lists.map(([id, list]) => [
      id,
      Array.isArray(list) ? list.map((message) => (isCopy(message) ? withoutFile(message) : message)) : list,
    ]),
  );
}

/** Writes the many changes of a step at once: all messages lie under one key. False when they do not fit. */
export function together(step: () => void): boolean {
  const before = stored();
  gathered = before;
  let after: Chats;
  try {
    step();
  } finally {
    after = gathered;
    gathered = null;
  }
  return store(
    {
      ...(after.threads !== before.threads && { threads: after.threads }),
      ...(after.messages !== before.messages && { messages: after.messages }),
    },
    true,
  );
}

const threads = (): ChatThread[] => (gathered ?? stored()).threads;
const findThread = (id: string) => threads().find((thread) => thread.id === id);

const changeThread = (id: string, values: Partial<ChatThread>): boolean =>
  store({ threads: threads().map((thread) => (thread.id === id ? { ...thread, ...values } : thread)) });

const touch = (id: string, message: ChatMessage): boolean =>
  changeThread(id, { lastMsg: beginningOf(previewText(message)), lastAt: new Date().toISOString() });

export function threadMessages(id: string): ChatMessage[] {
  const messages = own((gathered ?? stored()).messages, id);
  return Array.isArray(messages) ? messages : [];
}

/** False when they do not fit. Those that the user has not just written himself count as others'. */
export const storeMessages = (id: string, messages: ChatMessage[], isOthers = true): boolean =>
  store({ messages: { ...(gathered ?? stored()).messages, [id]: messages } }, isOthers);

const findMessage = (thread: string, id: string) =>
  threadMessages(thread).find((message) => message.id === id);

/** Puts other values into a stored message; the new message, or null when it is not there or does not fit. */
export function changeMessage(thread: string, id: string, values: Partial<ChatMessage>): ChatMessage | null {
  const old = findMessage(thread, id);
  if (!old) return null;
  const changed = { ...old, ...values };
  const messages = threadMessages(thread).map((message) => (message === old ? changed : message));
  return storeMessages(thread, messages, !isOwn(old)) ? changed : null;
}

/** The conversation with a person, also one from before the user had an account. */
export const threadWith = (peerId: string): ChatThread | undefined =>
  findThread(threadId(peerId)) ?? threads().find((thread) => thread.peerId === peerId);

function getOrCreateThread(peer: Peer): ChatThread {
  const peerId = peer.id || peer.key || peer.peerId || "";
  const known = threadWith(peerId);
  if (known) return known;
  const id = threadId(peerId);
  const thread = {
    id,
    peerId,
    peerName: peer.name || peer.peerName || "کاربر",
    peerAvatar: peer.avatar || peer.peerAvatar || "",
    peerKey: peer.key || "",
    lastMsg: "",
    lastAt: null,
    unread: 0,
  };
  store({ threads: [thread, ...threads()] });
  return thread;
}

function listThreads(): ChatThread[] {
  const time = ({ lastAt }: ChatThread) => lastAt ?? "";
  return [...threads()].sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0));
}

function getMessages(thread: string): ChatMessage[] {
  return threadMessages(thread).filter(
    (message) => isWithdrawn(message) || !message.deletedFor?.some(isViewer),
  );
}

function newId(): string {
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, "0");
  return `m_${Date.now().toString(36)}_${random}`;
}

/** Stores an own message; null when it lacks what its kind needs, or does not fit on the phone. */
function send(thread: string, typed: string, options: Partial<ChatContent> = {}): ChatMessage | null {
  const content = soundContent(options);
  if (content.type === "text") content.text = text(typed).trim();
  if (!kindOf(content).isComplete(content)) return null;
  const { id, name } = me();
  const message: ChatMessage = {
    id: newId(),
    from: id,
    fromName: name,
    ...content,
    at: new Date().toISOString(),
    status: "sent",
    edited: false,
    deletedFor: [],
    deletedForAll: false,
  };
  if (!storeMessages(thread, [...threadMessages(thread), message], false)) return null;
  touch(thread, message);
  return message;
}

/**
 * Stores what somebody else sent. Its options are values of any type. Null when the message is there already, or does
 * not fit.
 */
function receive(thread: string, sender: Peer, sent: string, options: Json = {}): ChatMessage | null {
  const id = text(options.id) || newId();
  if (findMessage(thread, id)) return null;
  const content = soundContent(options);
  if (content.type === "text") content.text = text(sent);
  const message: ChatMessage = {
    id,
    from: sender.id || sender.peerId || "",
    fromName: sender.name || sender.peerName || "طرف مقابل",
    ...content,
    at: soundTime(options.at),
    status: "received",
    edited: !!options.edited,
    deletedFor: [],
    deletedForAll: false,
    ...(options.deletedForAll === true && withdrawn),
  };
  if (!storeMessages(thread, [...threadMessages(thread), message])) return null;
  const known = findThread(thread);
  const unread = (known?.unread ?? 0) + (isWithdrawn(message) ? 0 : 1);
  // whoever had no name at first may have one now
  const named = known?.peerName === known?.peerId && sender.name ? { peerName: sender.name } : {};
  changeThread(thread, { ...named, lastMsg: beginningOf(previewText(message)), lastAt: message.at, unread });
  return message;
}

function markRead(thread: string): void {
  if (findThread(thread)?.unread) changeThread(thread, { unread: 0 });
}

function deleteForMe(thread: string, id: string): boolean {
  const deletedFor = findMessage(thread, id)?.deletedFor ?? [];
  return !!changeMessage(thread, id, {
    deletedFor: [...new Set([...deletedFor, viewerId()])],
    // the other side still waits for it
    ...(!findUnsent(id) && { fileData: "", fileUrl: "", _given: undefined }),
  });
}

/** Changes a message and puts it on top of its conversation. */
function amend(thread: string, id: string, values: Partial<ChatMessage>): boolean {
  const changed = changeMessage(thread, id, values);
  if (changed) touch(thread, changed);
  return !!changed;
}

/** It reads as a text of nothing. */
const withdrawn = { ...WITHDRAWN, type: "text", fileUrl: "", _given: undefined } as const;

function deleteForAll(thread: string, id: string): boolean {
  const message = findMessage(thread, id);
  return !!message && isOwn(message) && amend(thread, id, withdrawn);
}

/** The caller has seen to it that the message is the peer's own. */
const applyRemoteDeleteForAll = (thread: string, id: string): boolean => amend(thread, id, withdrawn);

function editMessage(thread: string, id: string, typed: string): boolean {
  const text = typed.trim();
  const message = findMessage(thread, id);
  if (!text || text.length > MOST_TEXT) return false;
  if (!message || !isOwn(message) || isWithdrawn(message) || message.type !== "text") return false;
  return amend(thread, id, { text, edited: true, editedAt: new Date().toISOString() });
}

/** The caller has seen to it that the message is the peer's own. */
function applyRemoteEdit(thread: string, id: string, sent: unknown, at?: unknown): boolean {
  const message = findMessage(thread, id);
  if (!message || isWithdrawn(message)) return false;
  return amend(thread, id, { text: text(sent), edited: true, editedAt: soundTime(at) });
}

const friendsList = (): FriendEntry[] => loadFriends();

/** Friends and the authors of posts, each once. */
function knownPeople(): KnownPerson[] {
  const people = new Map<string, KnownPerson>();
  for (const { id, key = "", name, avatar } of friendsList()) {
    const known = id || key;
    if (!known) continue;
    people.set(known, { id: known, name: name || "دوست", avatar: avatar || "", key, source: "friend" });
  }
  for (const post of AppDB.list("portfolio")) {
    if (!isObject(post)) continue;
    const id = text(post.authorId);
    if (!id || people.has(id)) continue;
    const name = text(post.authorName) || "کاربر";
    people.set(id, { id, name, avatar: text(post.authorAvatar), key: "", source: "portfolio" });
  }
  people.delete(viewerId());
  return [...people.values()];
}

export const ChatStore = {
  me,
  getOrCreateThread,
  listThreads,
  getMessages,
  getMessageRaw: findMessage,
  send,
  receive,
  markRead,
  deleteForMe,
  deleteForAll,
  applyRemoteDeleteForAll,
  editMessage,
  applyRemoteEdit,
  friendsList,
  knownPeople,
  threadId,
  previewText,
} as const;

publish("ChatStore", ChatStore);
