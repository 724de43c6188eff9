/*
 * Draws the conversation list with its tabs and the relay's card, and wires up the whole chat page
 * at start. Events of the relay come in through hearRelay, which picks what to redraw: the card,
 * the list or the open room. A tap on a row finds or makes a thread in ChatStore and hands its id
 * to openThread. The chosen tab, the typed server address and two flags live at module level, and
 * the drawing functions read them and the stores afresh at each call.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { publish } from "../common/publish.ts";
import { isBlocked } from "../core/social/blocked.ts";
import { beginningOf } from "../core/social/chat-records.ts";
import { sendWaiting } from "../core/social/chat-sending.ts";
import { ChatStore, type Peer } from "../core/social/chat-store.ts";
import { ChatWS, type RelayState } from "../core/social/chat-ws.ts";
import { startSocial } from "../core/social/social-net.ts";
import { AppDB } from "../core/store/db.ts";
import { pageAddress } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId, typedIn } from "../ui/dom.ts";
import { dotted } from "../ui/dotted.ts";
import { face } from "../ui/face.ts";
import { written } from "../ui/written.ts";
import { timeLabel } from "./chat/bubble.ts";
import { demoThread } from "./chat/demo.ts";
import { NOT_KEPT, startInbox } from "./chat/inbox.ts";
import { room, showRelayStatus } from "./chat/open-room.ts";
import { openThread, startRoom } from "./chat/room.ts";

/** The user's conversations, and the people to start one with. */

type Tab = "chats" | "friends" | "people";

const TABS: Record<Tab, string> = { chats: "گفتگوها", friends: "دوستان", people: "افراد" };
/**
 * The three views are function declarations further down. Hoisting makes them usable here; as
 * const arrows they would throw when the page loads.
 */
const VIEWS: Record<Tab, () => unknown> = { chats: chatsView, friends: friendsView, people: peopleView };

let tab: Tab = "chats";

/**
 * Draws the tabs and the chosen view into two separate elements. The buttons follow the key order
 * of TABS. It may be called after any change, since lit-html updates what it drew there before.
 */
function renderList(): void {
  render(
    (Object.keys(TABS) as Tab[]).map(
      (
        one,
      ) => html`<button type="button" class="tab-btn ${one === tab ? "active" : ""}" @click=${() => setTab(one)}
        >${TABS[one]}</button>`,
    ),
    byId("chatTabs"),
  );
  render(VIEWS[tab](), byId("chatList"));
}

function setTab(next: Tab): void {
  tab = next;
  renderList();
  // The stored friends are on the screen by now; the server's answer only refreshes them.
  if (tab === "friends") void synchronise();
}

async function synchronise(): Promise<void> {
  const { takeFriends } = await import("../core/social/friend-queue.ts");
  // without a server the phone's own list stays
  await takeFriends().catch(() => {});
  // The user may have gone to another tab while the request ran; then there is nothing to redraw.
  if (tab === "friends") renderList();
}

/**
 * `name` serves only the picture, with "?" where it is empty. The visible text comes from `title`
 * and `detail`, which may be templates or plain strings.
 */
const row = (
  name: string,
  avatar: string | undefined,
  open: () => void,
  title: unknown,
  detail: unknown,
) => html`
  <button class="card person" type="button" @click=${open}>
    ${face(name || "?", avatar)}
    <span><b>${title}</b><small>${detail}</small></span>
  </button>`;

const nothingYet = (text: string, more: TemplateResult | string) =>
  html`<p class="empty">${text}<br><small>${more}</small></p>`;

function chatsView() {
  const threads = ChatStore.listThreads();
  if (!threads.length)
    return nothingYet("هنوز گفتگویی ندارید", "از سربرگ دوستان یا افراد یک نفر را انتخاب کنید");
  return threads.map((thread) => {
    const name = thread.peerName || "کاربر";
    // A count of zero shows no badge. Others appear in Persian digits, 12 as ۱۲.
    const unread = thread.unread
      ? html` <span class="badge warn">${thread.unread.toLocaleString("fa-IR")}</span>`
      : nothing;
    const time = timeLabel(thread.lastAt);
    const detail = dotted(beginningOf(thread.lastMsg) || "بدون پیام", time);
    return row(
      name,
      thread.peerAvatar,
      () => openThread(thread.id),
      html`<bdi>${written(name)}</bdi>${unread}`,
      detail,
    );
  });
}

const dot = (isThere: boolean, title = "") =>
  html` <i class="dot ${isThere ? "there" : ""}" title=${title || nothing}></i>`;

function friendsView() {
  const friends = ChatStore.friendsList();
  if (!friends.length) {
    return nothingYet("دوستی ثبت نشده", html`<a href=${pageAddress("friends")}>رفتن به صفحه دوستان</a>`);
  }
  return friends.map(({ id, key, name = "", avatar }) => {
    // An empty id falls back to the key, so `||` is used here and not `??`. The thread gets the
    // word for "friend" as its name where the row itself shows a dash.
    const start = () => startWith({ id: id || key, name: name || "دوست", avatar, key });
    return row(
      name,
      avatar,
      start,
      html`<bdi>${written(name || "—")}</bdi>${dot(true, "دوست")}`,
      `${key || "دوست"} · شروع گفتگو`,
    );
  });
}

function peopleView() {
  const people = ChatStore.knownPeople();
  if (!people.length) {
    return nothingYet(
      "هنوز کسی از نمونه کارها یا دوستان شناخته نشده",
      "بعد از آنلاین شدن لیست افراد آنلاین اینجا میآید",
    );
  }
  // Gathered once per drawing, so that each person below costs one lookup and not a walk through
  // the whole online list.
  const there = new Set(ChatWS.getOnlineUsers().map(({ id }) => id));
  return people.map((person) => {
    const isThere = there.has(person.id);
    const source = person.source === "friend" ? "دوست" : "از نمونه کارها";
    const detail = `${source} · ${isThere ? "آنلاین" : "آفلاین"}`;
    return row(
      person.name,
      person.avatar,
      () => startWith(person),
      html`<bdi>${written(person.name)}</bdi>${dot(isThere)}`,
      detail,
    );
  });
}

/**
 * The thread must be in the store first: openThread looks the id up in the store's list and does
 * nothing when it finds none.
 */
const startWith = (peer: Peer): void => openThread(ChatStore.getOrCreateThread(peer).id);

/**
 * The third entry names what a press will do, so it has to agree with toggleRelay: "online" and
 * "connecting" disconnect, the other two connect.
 */
const STATES: Record<RelayState, [label: string, look: string, button: string]> = {
  online: ["آنلاین (زنده)", "good", "قطع"],
  connecting: ["در حال اتصال…", "warn", "قطع"],
  error: ["قطع / خطا — تلاش مجدد", "bad", "وصل"],
  off: ["آفلاین", "plain", "وصل"],
};

/**
 * Holds what is typed in the field. A change of state redraws the card, and without this the
 * redraw would put an older address over the user's typing.
 */
let address = "";

function drawRelay(): void {
  const [label, look, button] = STATES[ChatWS.getState()];
  render(
    html`<div class="card">
      <p class="muted">چت دو نفره زنده با <b>WebSocket</b>. بدون سرور همچنان آفلاین روی گوشی کار میکند.
        برای چت زنده آدرس سرور را وارد و وصل شوید (مثال: <bdi dir="ltr">ws://192.168.1.10:8081</bdi>)</p>
      <span class="badge ${look}" role="status">${label}</span>
      <div class="row">
        <input type="url" dir="ltr" aria-label="آدرس سرور چت" placeholder="ws://IP:8081 یا wss://domain/chat"
          .value=${address} @input=${(event: Event) => void ((address = typedIn(event)))}>
        <button class="btn-primary" type="button" @click=${toggleRelay}>${button}</button>
      </div>
    </div>`,
    byId("chatRelay"),
  );
}

/**
 * An attempt still under way counts as on, so a press can call it off. A blank address ends here
 * before it reaches ChatWS. The card is not redrawn from here but when hearRelay gets a "state"
 * event.
 */
function toggleRelay() {
  if (["online", "connecting"].includes(ChatWS.getState())) return ChatWS.disconnect();
  if (!address.trim()) return alert("آدرس WebSocket را وارد کنید");
  ChatWS.setUrl(address.trim());
  ChatWS.connect();
}

/**
 * Stays set until the page is loaded again, so a full memory brings one alert and not one for each
 * message that is lost.
 */
let toldNotKept = false;
let changesWait = false;

/** Once for all that the relay has told together. */
function drawChanges(): void {
  // When five messages come in one go, the first call queues the drawing and the other four end
  // here; the microtask then draws once for all five.
  if (changesWait) return;
  changesWait = true;
  queueMicrotask(() => {
    changesWait = false;
    // Comes before the list is drawn, so that the conversation on the screen does not show up
    // there with an unread badge.
    if (room.thread) ChatStore.markRead(room.thread.id);
    room.draw();
    if (tab === "chats") renderList();
  });
}

/**
 * A "state" event passes through the first two branches: it changes the card and also who counts
 * as present. The people tab is redrawn for that reason, while the friends tab shows nothing that
 * depends on the relay.
 */
function hearRelay(event: string): void {
  if (event === "state") drawRelay();
  if (event === "state" || event === "presence") {
    if (room.thread) showRelayStatus();
    if (tab === "people") renderList();
  } else if (["msg", "delete", "edit"].includes(event)) {
    drawChanges();
  } else if (event === "not-kept" && !toldNotKept) {
    toldNotKept = true;
    alert(NOT_KEPT);
  }
}

/** Opens the conversation that another page's link names. */
function openLinked() {
  // The query is tried first, then the part after "#". With "?id=7" alone, both id and key become
  // "7" and the name is the general word for a user.
  const query = new URLSearchParams(location.search);
  const id = query.get("peer") || query.get("id") || new URLSearchParams(location.hash.slice(1)).get("peer");
  if (!id) return;
  const key = query.get("key") || id;
  // Asked before startWith, which would otherwise create a thread for a blocked person.
  if (isBlocked(id, key)) return alert("این کاربر مسدود است");
  startWith({ id, key, name: query.get("name") || "کاربر", avatar: query.get("avatar") || "" });
}

startScreen(() => {
  publish("renderList", () => {
    renderList();
    room.draw();
  });
  // Read before drawRelay, which fills the field from it.
  address = ChatWS.getUrl();
  // Bound before autoStart further down, so that the first change of state is not missed.
  ChatWS.on(hearRelay);
  // the marks of what has arrived
  AppDB.onChange((key) => key === "chatUnsent" && drawChanges());
  byId("demoButton").onclick = () => openThread(demoThread().id);
  // Comes before openLinked: a room opened from a link needs its drawing and closing functions
  // bound.
  startRoom(renderList);
  drawRelay();
  renderList();
  openLinked();
  startSocial();
  startInbox();
  ChatWS.autoStart();
  void sendWaiting();
  window.addEventListener("online", () => {
    // a connection from before is dead, and may not know it for long
    if (ChatWS.isOnline()) {
      // Ends the old connection first, so that connect begins a new one in place of relying on a
      // socket from the lost network.
      ChatWS.disconnect();
      ChatWS.connect();
    }
    void sendWaiting();
  });
  // the backup holds the conversations too
  import("../core/online/online.ts").then(({ PelmaroOnline }) => PelmaroOnline.start(), reportError);
});
