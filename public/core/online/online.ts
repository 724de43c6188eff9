import type { Json } from "../../common/json.ts";
import { publish, published } from "../../common/publish.ts";
import { deviceId, isAdmin } from "../../common/role.ts";
import { setText } from "../../common/texts.ts";
import { sendDeletions } from "../community/unsent.ts";
import {
  type BackupServer,
  hasUnsent,
  pullBackup,
  pushBackup,
  waitsForRoom,
} from "../exchange/slot/backup.ts";
import { noteRefusal } from "../exchange/slot/incomplete.ts";
import { PelmaroAPIConfig } from "../social/api-config.ts";
import { PelmaroAuth, refusalOf } from "../social/auth-service.ts";
import { accountId, sessionToken } from "../social/session.ts";
import { mergeFeed } from "./feed.ts";

/**
 * The phone's side of the online service: the user's backup and the public feed, exchanged when a page starts and then
 * every 20 seconds, and the calls by which screens publish, comment and react.
 */

const EVERY_MS = 20_000;

async function send(path: string, options: RequestInit): Promise<Json> {
  const response = await PelmaroAuth.apiFetch(`online/${path}`, options);
  const answer: Json = await response.json();
  if (!response.ok) throw new Error(refusalOf(answer, response.status));
  return answer;
}

async function api(path: string, method = "GET", body?: Json): Promise<Json> {
  if (!sessionToken()) throw new Error("NO_SESSION");
  return send(path, { method, ...(body && { body: JSON.stringify(body) }) });
}

const server: BackupServer = {
  pull: (known) => api(`backup/pull?${new URLSearchParams(known)}`),
  push: (body) => api("backup/push", "POST", body),
};

/** One exchange of the backup at a time: each builds on what the last one noted. */
let running: Promise<unknown> = Promise.resolve();

function inTurn<T>(exchange: () => Promise<T>): Promise<T> {
  const next = running.then(exchange, exchange);
  running = next;
  return next;
}

const pull = () => inTurn(() => pullBackup(server));
const takeOfficialList = () => inTurn(() => pullBackup(server, { replacesList: true }));
const push = () =>
  inTurn(async () => {
    try {
      const answer = await pushBackup(server);
      noteRefusal();
      return answer;
    } catch (error) {
      noteRefusal(error);
      throw error;
    }
  });

/** What the last pull of this page answered: the same again holds no news. */
let lastAnswer = "";

function takeFeed(answer: Json): Json {
  const text = JSON.stringify(answer);
  if (text !== lastAnswer) {
    mergeFeed(answer, { account: accountId(), device: deviceId() }, (id) =>
      PelmaroAPIConfig.url(`online/media/${encodeURIComponent(id)}`),
    );
    // only the administrator's activity screen reads it
    if (isAdmin()) setText("pelmaro_online_feed", text);
    lastAnswer = text;
    globalThis.dispatchEvent?.(new Event("pelmaro-feed-changed"));
  }
  const count = Array.isArray(answer.posts) ? answer.posts.length : 0;
  setText("pelmaro_feed_meta", JSON.stringify({ at: Date.now(), n: count }));
  return answer;
}

/** Also without a session; then it holds what everybody may see. */
async function pullFeed(): Promise<Json> {
  await sendDeletions(PelmaroOnline.deletePost);
  // an unchanged one is not sent again
  const answer = await send("feed", { cache: "no-cache" }).catch(() => api("feed"));
  return takeFeed(answer);
}

/** What else the user has made without a network; each sender holds back by itself while it is at work. */
const senders = new Set<() => Promise<unknown>>();

export const sendWithExchange = (send: () => Promise<unknown>): void => void senders.add(send);

/** The server can be reached: nobody has to wait for what goes out beside the records. */
function sendOthers(): void {
  for (const send of senders) void send().catch(reportError);
}

async function firstCycle(): Promise<void> {
  await pullFeed();
  if (!sessionToken()) return;
  sendOthers();
  await pull();
  await push();
  await pullFeed();
}

async function cycle(): Promise<void> {
  await pullFeed();
  if (!sessionToken()) return;
  sendOthers();
  await push();
}

let timer: ReturnType<typeof setInterval> | undefined;

/** Begins the exchange of a signed-in user. Without a network it goes on at a later turn. */
function start(): void {
  if (!sessionToken()) return;
  const social = published<{ ensurePublicId(): string; register(): Promise<unknown> }>("PelmaroSocial");
  if (social) {
    social.ensurePublicId();
    social.register().catch(() => {});
  }
  let busy = true;
  const done = () => {
    busy = false;
  };
  firstCycle().then(done, done);
  clearInterval(timer);
  timer = setInterval(() => {
    if (busy) return;
    busy = true;
    cycle().then(done, done);
  }, EVERY_MS);
}

const id = encodeURIComponent;

export const PelmaroOnline = {
  start,
  push,
  pull,
  pullFeed,
  takeOfficialList,
  sendChat: (text: string) => api("chat", "POST", { text }),
  uploadMedia: (media: Json) => api("media", "POST", media),
  addPost: (post: Json) => api("feed/posts", "POST", post),
  updatePost: (postId: string, post: Json) => api(`feed/posts/${id(postId)}`, "PUT", post),
  deletePost: (postId: string) => api(`feed/posts/${id(postId)}`, "DELETE"),
  addComment: (itemId: string, text: string) =>
    api("feed/comments", "POST", { itemId, postId: itemId, text }),
  addQuote: (itemId: string, price: number, note = "") => api("feed/quotes", "POST", { itemId, price, note }),
  deleteComment: (commentId: string) => api(`feed/comments/${id(commentId)}`, "DELETE"),
  deleteQuote: (quoteId: string) => api(`feed/quotes/${id(quoteId)}`, "DELETE"),
  engage: (body: Json) => api("feed/engage", "POST", body),
} as const;

publish("PelmaroOnline", PelmaroOnline);

/** Sends all that this phone alone holds of the user's backup; false when something could not be sent. */
export async function sendUnsent(): Promise<boolean> {
  if (!sessionToken()) return true;
  try {
    // there may be room by now
    if (waitsForRoom()) await pull();
    await push();
    return !hasUnsent();
  } catch {
    return false;
  }
}
