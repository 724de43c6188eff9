import { appBuild } from "../../common/app-build.ts";
import { type ChatContent, soundContent, text } from "../../common/chat-content.ts";
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { publish } from "../../common/publish.ts";
import { getText, setText } from "../../common/texts.ts";
import { AppDB } from "../store/db.ts";
import { isGivenUpMessage } from "../store/others-texts.ts";
import { isBlocked } from "./blocked.ts";
import { copyOf, LARGE_FILE } from "./chat-copies.ts";
import { kindOf } from "./chat-kinds.ts";
import { type ChatMessage, holdsFile, isWithdrawn, soundTime } from "./chat-records.ts";
import { ChatStore, changeMessage, isOwn, threadMessages, threadWith, together } from "./chat-store.ts";
import { changeUnsent, findUnsent, forgetUnsent, noteUnsent, type Unsent, unsent } from "./chat-unsent.ts";
import { displayNameOf, myProfile } from "./profile.ts";
import { sessionToken } from "./session.ts";

/** The one connection to the chat relay. Without a relay's address it stays off, and the store goes on alone. */

export type RelayState = "off" | "connecting" | "online" | "error";

export interface OnlineUser {
  id: string;
  name?: string;
  online?: boolean;
}

type Listener = (event: string, data?: unknown) => void;

const PING_MS = 25_000;
const RECONNECT_MS = 4000;
/** A file beyond this many characters does not travel over the relay. */
const MOST_FILE = 500_000;
/** A relay may take less than that. */
const TOO_LARGE = ["message too large", "file payload too large"];

let socket: WebSocket | null = null;
let state: RelayState = "off";
let users: OnlineUser[] = [];
let reconnect: ReturnType<typeof setTimeout> | undefined;
let ping: ReturnType<typeof setInterval> | undefined;
const listeners: Listener[] = [];
/** Frames on their way to the relay, which answers them in turn: a change with nothing, but then its ping. */
let flying: { type: unknown; id: string }[] = [];
/** The relay has let the user in: what is sent arrives. */
let welcomed = false;

function tell(event: string, data?: unknown): void {
  for (const listener of [...listeners]) {
    try {
      listener(event, data);
    } catch {
      // the others still hear of it
    }
  }
}

function enter(next: RelayState): void {
  state = next;
  tell("state", next);
}

const getUrl = (): string => getText("chatWsUrl").trim() || appBuild()?.chatWsUrl || "";

function connect(): void {
  // the relay lets in nobody who is not signed in, however often he tries
  const url = sessionToken() ? getUrl() : "";
  if (!url) enter("off");
  if (!url || (socket && socket.readyState <= WebSocket.OPEN)) return;
  clearTimeout(reconnect);
  enter("connecting");
  try {
    listen(new WebSocket(url));
  } catch {
    connectLater();
  }
}

function connectLater(): void {
  enter("error");
  clearTimeout(reconnect);
  if (getUrl()) reconnect = setTimeout(connect, RECONNECT_MS);
}

/** Makes the socket the current one. What an earlier one still has to say counts for nothing. */
function listen(opened: WebSocket): void {
  socket = opened;
  const current = (act: () => void) => () => void (socket === opened && act());
  opened.onopen = current(() => {
    flying = [];
    welcomed = false;
    enter("online");
    const { id, avatar } = ChatStore.me();
    // "من" would be somebody else's name on the other phone
    const name = displayNameOf(myProfile());
    sendRaw({ type: "hello", userId: id, name, avatar, token: sessionToken() });
    clearInterval(ping);
    ping = setInterval(() => sendRaw({ type: "ping" }), PING_MS);
    tell("open");
  });
  opened.onmessage = ({ data }) => {
    if (socket === opened) receive(data);
  };
  opened.onerror = current(() => tell("error"));
  opened.onclose = current(() => {
    clearInterval(ping);
    socket = null;
    connectLater();
    tell("close");
  });
}

function disconnect(): void {
  if (waiting.length) applyWaiting();
  clearTimeout(reconnect);
  clearInterval(ping);
  const left = socket;
  socket = null;
  left?.close();
  enter("off");
  if (left) tell("close");
}

function sendRaw(frame: Json): boolean {
  if (socket?.readyState !== WebSocket.OPEN) return false;
  try {
    socket.send(JSON.stringify(frame));
    if (frame.type !== "hello") flying.push({ type: frame.type, id: text(frame.id) });
    return true;
  } catch {
    return false;
  }
}

/** After a hello the messages come in a crowd, and storing each by itself would hold up a slow phone. */
const GATHER_MS = 40;
let waiting: Json[] = [];
let gathering: ReturnType<typeof setTimeout> | undefined;

function applyWaiting(): void {
  clearTimeout(gathering);
  const frames = waiting;
  waiting = [];
  const applyAll = () => {
    for (const frame of frames) applyMessage(frame);
  };
  // what does not fit together may fit in part
  if (!together(applyAll)) applyAll();
  for (const frame of frames) tell("msg", frame);
}

function receive(data: unknown): void {
  let frame: unknown;
  try {
    frame = JSON.parse(String(data));
  } catch {
    return;
  }
  if (!isObject(frame) || typeof frame.type !== "string") return;
  if (frame.type === "msg") {
    if (!waiting.length) gathering = setTimeout(applyWaiting, GATHER_MS);
    waiting.push(frame);
    return;
  }
  if (waiting.length) applyWaiting();
  own(HANDLERS, frame.type)?.(frame);
  if (welcomed && !flying.length) tell("answered");
}

/** What each kind of frame does before the listeners hear of it. */
const HANDLERS: Record<string, (frame: Json) => void> = {
  welcome(frame) {
    welcomed = true;
    sendUnsent();
    tell("welcome", frame);
  },
  ack(frame) {
    const id = text(frame.id);
    flying = flying.filter((one) => one.type !== "msg" || one.id !== id);
    // a change of it that has not arrived goes on waiting
    if (findUnsent(id)?.kind === "new") {
      if (flies(id)) changeUnsent(id, { kind: "edit", arrived: true });
      else changeUnsent(id, isWithoutFile(id) ? { relayed: true } : { arrived: true });
    }
    tell("ack", frame);
  },
  pong() {
    const answered = flying.splice(0, flying.findIndex(({ type }) => type === "ping") + 1);
    for (const { type, id } of answered) {
      if (type === "ping" || flies(id)) continue;
      const kind = findUnsent(id)?.kind;
      if (kind === "delete") forgetUnsent(id);
      // its copy may still have to go
      else if (kind === "edit") changeUnsent(id, { kind: "new", arrived: true });
    }
  },
  presence(frame) {
    users = Array.isArray(frame.users) ? frame.users.filter(isObject).map(onlineUser) : [];
    tell("presence", users);
  },
  delete(frame) {
    if (frame.scope !== "all") return;
    amend(frame, ChatStore.applyRemoteDeleteForAll);
    tell("delete", frame);
  },
  edit(frame) {
    amend(frame, (thread, id) => ChatStore.applyRemoteEdit(thread, id, frame.text, frame.at));
    tell("edit", frame);
  },
  error(frame) {
    const message = text(frame.message);
    const refused = flying.shift();
    if (refused?.type === "msg" && TOO_LARGE.includes(message)) passSmaller(refused.id);
    tell("server-error", message);
  },
};

const flies = (id: string): boolean => flying.some((one) => one.id === id);

const onlineUser = ({ id, name, online }: Json): OnlineUser => ({
  id: text(id),
  name: text(name),
  online: online === true,
});

/** Own messages come back too, and so does what this phone has: after every hello the relay tells the latest anew. */
function applyMessage(frame: Json): void {
  const from = text(frame.from);
  const id = text(frame.id);
  if (!from || !id || from === ChatStore.me().id || isBlocked(from)) return;
  const peer = { id: from, name: text(frame.fromName) || from, avatar: text(frame.fromAvatar) };
  const thread = ChatStore.getOrCreateThread(peer).id;
  const options = { ...frame, type: frame.msgType || frame.mediaType };
  const known = ChatStore.getMessageRaw(thread, id) ?? joinCopy(thread, options, id, from);
  if (!known) {
    if (isGivenUpMessage(thread, frame.at)) return;
    if (!ChatStore.receive(thread, peer, text(frame.text), options)) tell("not-kept");
  } else if (known.from !== from || isWithdrawn(known)) return;
  else if (frame.deletedForAll === true) ChatStore.applyRemoteDeleteForAll(thread, id);
  else if (frame.edited === true && known.text !== text(frame.text)) {
    ChatStore.applyRemoteEdit(thread, id, frame.text);
  }
}

/** Gives the relay's id to a message that has come over the social server before: its sender changes it by that id. */
function joinCopy(thread: string, options: Json, id: string, from: string): ChatMessage | null {
  const fromServer = threadMessages(thread).filter((one) => one.remoteId === one.id && !isOwn(one));
  if (!fromServer.length) return null;
  const message = {
    ...soundContent(options),
    id,
    from,
    at: soundTime(options.at),
    edited: options.edited === true,
    deletedForAll: options.deletedForAll === true,
  };
  const copy = copyOf(message, fromServer);
  return copy ? changeMessage(thread, copy.id, { id, from }) : null;
}

/** Applies a peer's change to one of his own messages. */
function amend(frame: Json, change: (thread: string, id: string) => void): void {
  const from = text(frame.from);
  const thread = threadWith(from)?.id ?? "";
  const message = ChatStore.getMessageRaw(thread, text(frame.id));
  if (message && message.from === from) change(thread, message.id);
}

/** Stores an own message and sends it; null when the store did not take it, and then nothing is sent. */
function sendMessage(
  peerId: string,
  typed: string,
  thread: string,
  options: Partial<ChatContent> = {},
): ChatMessage | null {
  if (!peerId || !thread) return null;
  const message = AppDB.atomically(() => {
    const stored = ChatStore.send(thread, typed, options);
    return stored && noteUnsent({ id: stored.id, thread, to: peerId, kind: "new" }) ? stored : null;
  }, "");
  if (message) pass(message, peerId);
  return message;
}

const isLarge = ({ fileData = "" }: ChatMessage, entry?: Unsent): boolean =>
  holdsFile({ fileData }) && (fileData.length > MOST_FILE || !!entry?.large);

/** What an unsent entry is about, as it now reads; null for what is not to be sent now. */
export function waitingMessage({ id, thread, kind, arrived }: Unsent): ChatMessage | null {
  const message = ChatStore.getMessageRaw(thread, id);
  if (!message || isWithdrawn(message) !== (kind === "delete")) forgetUnsent(id);
  // its file has made room for something else
  else if (kind === "new" && arrived && !isWhole(message)) forgetUnsent(id);
  // somebody else was signed in when it was written
  else if (isOwn(message)) return message;
  return null;
}

/** False for one whose file the phone has given up before it could be sent. */
export const isWhole = (message: ChatMessage): boolean =>
  kindOf(message).isComplete(soundContent({ ...message }));

/** Whether the relay brings the whole of a message there, and does so now. */
export function isCarried(message: ChatMessage): boolean {
  const entry = findUnsent(message.id);
  return welcomed && state === "online" && !entry?.relayed && !isLarge(message, entry);
}

function isWithoutFile(id: string): boolean {
  const entry = findUnsent(id);
  const message = entry && ChatStore.getMessageRaw(entry.thread, id);
  return !!message && isLarge(message, entry);
}

function pass(message: ChatMessage, to: string): void {
  const { id, at } = message;
  const { type: msgType, ...said } = soundContent({ ...message });
  const large = isLarge(message, findUnsent(id)) && { fileData: "", text: said.text || LARGE_FILE };
  sendRaw({ type: "msg", id, to, msgType, ...said, ...large, at });
}

/** What the relay has refused for its size goes once more without its file. */
function passSmaller(id: string): void {
  const entry = findUnsent(id);
  const message = entry && waitingMessage(entry);
  if (!message) return;
  if (entry.large || !holdsFile(message)) changeUnsent(id, { relayed: true });
  else {
    changeUnsent(id, { large: true });
    pass(message, entry.to);
  }
}

/** Sends what was written, edited or withdrawn while the relay could not be reached. */
function sendUnsent(): void {
  for (const entry of [...unsent()]) {
    const { id, to, kind, relayed, copied, arrived } = entry;
    const message = waitingMessage(entry);
    if (!message || ((relayed || arrived) && kind === "new")) continue;
    if (kind === "new") {
      if (!isWhole(message)) continue;
      pass(message, to);
      // the relay may have the first text, and only its ack was lost
      if (message.edited) passChange("edit", to, id, message.text);
      continue;
    }
    // the relay changes only what it holds: not what came over the social server alone, nor what it has dropped
    if (copied || arrived) pass(message, to);
    passChange(kind, to, id, message.text);
  }
}

type Change = Exclude<Unsent["kind"], "new">;

/** The relay answers no change, but the ping that follows it. */
function passChange(type: Change, to: string, id: string, text = ""): boolean {
  const said = type === "edit" ? { text, at: new Date().toISOString() } : { scope: "all" };
  return sendRaw({ type, id, to, ...said }) && sendRaw({ type: "ping" });
}

/** Tells the peer of a change, again at the next connection unless the relay surely has it; false without one. */
function sendChange(kind: Change, to: string, id: string, text?: string): boolean {
  const thread = threadWith(to)?.id ?? "";
  const entry = findUnsent(id);
  const message = (entry?.kind !== "new" || entry.arrived) && ChatStore.getMessageRaw(thread, id);
  if (getUrl()) noteUnsent({ id, thread, to, kind, ...(message && { arrived: true }) });
  if (message) pass(message, to);
  return passChange(kind, to, id, text);
}

const VISIT_MS = 20_000;

/** For a page without conversations: is on the relay until that has answered all that waits for it. */
export function visitRelay(): Promise<void> {
  if (state !== "off" || !unsent().length || !getUrl() || !sessionToken()) return Promise.resolve();
  return new Promise((resolve) => {
    const leave = () => {
      clearTimeout(patience);
      stop();
      disconnect();
      resolve();
    };
    const patience = setTimeout(leave, VISIT_MS);
    const stop = ChatWS.on((event) => (event === "close" || event === "answered") && leave());
    connect();
  });
}

export const ChatWS = {
  connect,
  disconnect,
  sendMessage,
  sendDeleteForAll: (peerId: string, id: string, _thread?: string): boolean =>
    sendChange("delete", peerId, id),
  sendEdit: (peerId: string, id: string, text: string): boolean => sendChange("edit", peerId, id, text),
  sendRaw,
  getUrl,
  setUrl: (url: string): void => void setText("chatWsUrl", url || ""),
  isOnline: (): boolean => state === "online",
  getState: (): RelayState => state,
  getOnlineUsers: (): OnlineUser[] => [...users],
  on(listener: Listener): () => void {
    if (typeof listener === "function") listeners.push(listener);
    return () => void (listeners.includes(listener) && listeners.splice(listeners.indexOf(listener), 1));
  },
  autoStart: (): void => void (getUrl() && connect()),
} as const;

publish("ChatWS", ChatWS);
