/*
 * Draws the friends screen in two places: the row of tabs, and below it the view of the tab that
 * is open. The views read the phone's own lists afresh at each drawing, so an action changes a
 * list first and then calls `draw`. Opening a list tab shows what the phone has at once, and
 * `synchronise` draws again when the server has answered. A long press on a friend's card notes
 * him in `chosen`, which the menu, the alias sheet and the actions behind them share. Adding by
 * public id looks the person up, asks the user, and then sends the request.
 */
import { html, render } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { block, isBlocked } from "../core/social/blocked.ts";
import { answerRequest, endFriendship, takeFriends, withdrawRequest } from "../core/social/friend-queue.ts";
import {
  addFriend,
  type FriendEntry,
  type FriendRequest,
  findFriend,
  friendIdentity,
  friendLabel,
  isPending,
  loadFriends,
  markRequest,
  receivedRequests,
  saveFriends,
  saveSentRequests,
  sentRequests,
} from "../core/social/friends.ts";
import { personOf, suggestions } from "../core/social/people.ts";
import { PelmaroSocial, startSocial } from "../core/social/social-net.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { cancelButton, formSheet, listSheet } from "../ui/drawn-sheet.ts";
import { face } from "../ui/face.ts";
import { field } from "../ui/fields.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { onLongPress } from "../ui/long-press.ts";
import { written } from "../ui/written.ts";
import { reportForm } from "./report-sheet.ts";

/** The user's friends, the requests between people, and the way to new ones. */

type Tab = "friends" | "received" | "sent" | "add";

const TABS: Record<Tab, string> = { friends: "لیست", received: "دریافتی", sent: "ارسالی", add: "افزودن" };
/**
 * The views are function declarations, which exist before this line runs; as `const` arrows
 * further down they could not be named here yet.
 */
const VIEWS: Record<Tab, () => unknown> = {
  friends: friendsView,
  received: receivedView,
  sent: sentView,
  add: addView,
};

/**
 * Set by `openTab` alone, which also draws, so the marked tab and the view below it can't
 * disagree.
 */
let tab: Tab = "friends";
/** What is typed on the tab that adds a friend. The name shown later is the server's. */
const added = { name: "", id: "", note: "" };

/**
 * Draws the tabs and the open view together, because an answered request changes both: the count
 * on the received tab and the list itself. With no requests the tab has no number; with three it
 * shows (۳).
 */
function draw(): void {
  const waiting = receivedRequests().length;
  render(
    (Object.keys(TABS) as Tab[]).map(
      (
        one,
      ) => html`<button type="button" class="tab-btn ${one === tab ? "active" : ""}" @click=${() => openTab(one)}
        >${TABS[one]}${one === "received" && waiting ? ` (${waiting.toLocaleString("fa-IR")})` : ""}</button>`,
    ),
    byId("friendsTabs"),
  );
  render(VIEWS[tab](), byId("friendsView"));
}

function openTab(next: Tab): void {
  tab = next;
  draw();
  // The tab for adding shows none of the three lists, so opening it asks the server for nothing.
  // The others don't wait for the answer: the phone's lists are on the screen already.
  if (tab !== "add") void synchronise();
}

/** Brings the phone's lists to what the server has; without one they stay. */
async function synchronise(): Promise<void> {
  try {
    await takeFriends();
    // Draws whichever tab is open by now, as the user may have changed it while the server was
    // answering.
    draw();
  } catch {
    // the phone's own lists are shown
  }
}

function friendsView() {
  const friends = loadFriends();
  if (!friends.length) {
    return html`<p class="empty">هنوز دوستی ندارید<br><small>از پروفایل درخواست بفرستید</small></p>`;
  }
  // Only `true` counts as online; a friend whose state is unknown stands with those who are
  // offline. Both groups keep the order of the stored list: A offline, B online and C unknown come
  // out as B, A, C.
  const present = friends.filter(({ online }) => online === true);
  return [...present, ...friends.filter(({ online }) => online !== true)].map(friendCard);
}

const friendCard = (friend: FriendEntry) => {
  const label = friendLabel(friend);
  const present = friend.online === true;
  // `data-key` is what the long press reads to find the friend again, so it has to be the same
  // `friendIdentity` that is compared there.
  return html`<article class="card person" data-key=${friendIdentity(friend)}>
    ${face(label, friend.avatar, present)}
    <button type="button" @click=${() => openProfile(friend)}><b><bdi>${written(label)}</bdi></b>
      <small>${present ? "آنلاین" : "آفلاین"}${dot}<span class="unbroken" dir="ltr">${friend.key}</span></small></button>
    <button class="btn-primary" type="button" @click=${() => openChat(friend)}>چت</button>
  </article>`;
};

function openProfile(friend: FriendEntry): void {
  const id = friend.key || friend.id;
  // A friend with neither key nor id has no profile to open, and the tap does nothing.
  if (id) openPage("user_profile", { id, name: friendLabel(friend), key: friend.key });
}

function openChat(friend: FriendEntry) {
  // Both the id and the key are tested, since `blockFriend` blocks by the key and takes the id
  // only where there is no key.
  if (isBlocked(friend.id, friend.key)) return alert("این کاربر مسدود است");
  const { id, key } = friend;
  // Each of the two stands in for the other when it is empty: a friend with id 7 and no key opens
  // with 7 as both `peer` and `key`.
  openPage("chat", { peer: id || key, name: friendLabel(friend), key: key || id });
}

/** The friend that the menu, or the sheet for his alias, is open for. */
let chosen: FriendEntry = { id: "" };
const alias = { text: "" };

/**
 * The content is a function, so the title and the entries are made from `chosen` when the sheet is
 * drawn, not when the module loads.
 */
const menu = listSheet("friendMenu", () => {
  // The menu closes before the action runs, since the action may open a sheet, a question or
  // another page. The action gets `chosen`, which stays set after closing.
  const entry = (label: string, act: (friend: FriendEntry) => void, danger = false) =>
    html`<button type="button" class=${danger ? "btn-danger" : "btn-neutral"} @click=${() => {
      menu.close();
      act(chosen);
    }}>${label}</button>`;
  return {
    title: friendLabel(chosen),
    body: html`<div class="action-list">
      ${entry("✏️ نام مستعار", openAlias)}
      ${entry("💬 ارسال پیام", openChat)}
      ${entry("👤 مشاهده پروفایل", openProfile)}
      ${entry("حذف از لیست دوستان", removeFriend, true)}
      ${entry("🚫 بلاک کردن", blockFriend, true)}
      ${entry("🚩 ارسال گزارش", reportFriend, true)}
      ${entry("بستن", () => {})}
    </div>`,
  };
});

const aliasSheet = formSheet("aliasSheet", () => ({
  title: "نام مستعار (فقط برای شما)",
  body: field("", alias, "text", { placeholder: "نامی که میخواهید ببینید" }),
  actions: html`<button class="btn-primary" type="button" @click=${saveAlias}>ذخیره</button>${cancelButton()}`,
}));

function openAlias(friend: FriendEntry): void {
  // Starts from the present alias, or from the name where there is none, so the user edits what he
  // sees and not an empty field.
  alias.text = friend.alias || friend.name || "";
  aliasSheet.open();
}

/**
 * Compares by identity and not by object: `loadFriends` is called anew for each change, and
 * `chosen` was taken from an earlier call.
 */
const isChosen = (friend: FriendEntry) => friendIdentity(friend) === friendIdentity(chosen);

function saveAlias(): void {
  const text = alias.text.trim();
  // An emptied field is stored as an empty alias, and `openAlias` then offers the name again.
  const named = loadFriends().map((friend) => (isChosen(friend) ? { ...friend, alias: text } : friend));
  // When the list could not be saved the sheet stays open with the typed text.
  if (!saveFriends(named)) return;
  aliasSheet.close();
  draw();
}

function removeFriend(friend: FriendEntry): void {
  if (!confirm(`«${friendLabel(friend)}» از دوستان حذف شود؟`)) return;
  // `isChosen` looks at `chosen` and not at the argument. They are the same here because the menu
  // passes `chosen`; a call from elsewhere would have to set it first.
  if (!saveFriends(loadFriends().filter((one) => !isChosen(one)))) return;
  draw();
  // The server's lists are taken only after the ending has been dealt with; taken earlier, they
  // could still hold this friend and bring him back.
  void endFriendship(friendIdentity(friend)).then(synchronise);
}

function blockFriend(friend: FriendEntry): void {
  const label = friendLabel(friend);
  if (!confirm(`بلاک «${label}»؟ دیگر نمیتواند پیام بدهد.`)) return;
  // Blocking comes first: if it fails, the friend stays in the list and nothing is reported as
  // done.
  if (!block(friend.key || friend.id, label)) return;
  saveFriends(loadFriends().filter((one) => !isChosen(one)));
  draw();
  alert("بلاک شد");
}

const openReport = reportForm({
  title: "ارسال گزارش",
  placeholder: "توضیح تخلف...",
  empty: "توضیح را بنویسید",
  done: "گزارش ثبت شد",
});

const reportFriend = (friend: FriendEntry) =>
  openReport({ id: friend.key || friend.id, name: friendLabel(friend) });

function receivedView() {
  // Shows the same list that `draw` counts for the tab, so the number and the cards agree.
  const requests = receivedRequests();
  if (!requests.length) return html`<p class="empty">درخواست دریافتی نیست</p>`;
  return requests.map(
    (request) => html`<article class="card">
      <div class="person">
        ${face(request.fromName || "کاربر", request.fromAvatar)}
        <div><b><bdi>${written(request.fromName || "کاربر")}</bdi></b><small dir="ltr">${request.fromId}</small></div>
      </div>
      <div class="buttons">
        <button class="btn-primary" type="button" @click=${() => accept(request)}>تأیید</button>
        <button class="btn-danger" type="button" @click=${() => reject(request)}>رد</button>
      </div>
    </article>`,
  );
}

/**
 * Marks the request and adds the friend on the phone first, so the screen changes before the
 * server has answered. Then the answer goes out and the server's lists are taken, which may remove
 * the friend again. When they can't be reached, `synchronise` leaves the phone's lists alone, the
 * friend is still found and the user gets the confirmation.
 */
async function accept({ id }: FriendRequest): Promise<void> {
  const request = markRequest(id, "accepted");
  const publicId = request?.fromId ?? "";
  if (publicId) addFriend(publicId, request?.fromName || "کاربر");
  draw();
  // Without a marked request there is nothing to answer; the drawing above has still refreshed the
  // list.
  if (!request) return;
  await answerRequest(id, "accept");
  await synchronise();
  // the sender may have taken it back meanwhile
  if (publicId && !findFriend(publicId)) return;
  alert("درخواست تأیید شد و به لیست دوستان اضافه شد");
  openTab("friends");
}

async function reject({ id }: FriendRequest): Promise<void> {
  markRequest(id, "rejected");
  draw();
  await answerRequest(id, "reject");
  await synchronise();
}

function sentView() {
  // Requests that are no longer pending stay in the stored list but get no card, as only a pending
  // one can be cancelled.
  const requests = sentRequests().filter(isPending);
  if (!requests.length) return html`<p class="empty">درخواست ارسالی بازی نیست</p>`;
  return requests.map(
    (request) => html`<article class="card person">
      ${face(request.toName || "کاربر", request.toAvatar)}
      <div><b><bdi>${written(request.toName || "کاربر")}</bdi></b><small>در انتظار تأیید${dot}<span class="unbroken" dir="ltr">${request.toId}</span></small></div>
      <button class="btn-neutral" type="button" @click=${() => cancel(request)}>لغو</button>
    </article>`,
  );
}

function cancel({ toId = "" }: FriendRequest): void {
  if (withdrawRequest(personOf(toId))) draw();
}

function addView() {
  const found = suggestions();
  return html`
    <p class="muted">شناسه دوست را وارد کنید (مثل PM-AB12CD). از پروفایل خودش کپی میشود.</p>
    <div class="card">
      ${field("نام", added, "name", { placeholder: "نام نمایشی" })}
      ${field("شناسه اختصاصی", added, "id", { placeholder: "PM-XXXXXX", latin: true })}
      ${field("یادداشت (اختیاری)", added, "note", { placeholder: "مثلاً همکار" })}
      <button class="btn-primary wide" type="button" @click=${addById}>افزودن به دوستان</button>
    </div>
    ${found.length ? html`<h3>پیشنهاد</h3>` : ""}
    ${found.map(
      ({ key, name }) => html`<article class="card person">
        ${face(name)}
        <div><b><bdi>${written(name)}</bdi></b><small dir="ltr">${key}</small></div>
        <button class="btn-neutral" type="button" @click=${() => openPage("user_profile", { id: key, name })}>پروفایل</button>
      </article>`,
    )}`;
}

/** A typed public id in its full form: whole, for the phone's own ids have six digits and the server's eight. */
function publicIdIn(typed: string): string {
  // Spaces go and letters become capitals first, so that the test for the prefix also finds `pm-`
  // in small letters.
  const id = typed.replace(/\s/g, "").toUpperCase();
  // Only an id without `PM-` is rebuilt: `pm3c5e1a` loses its bare PM and becomes `PM-3C5E1A`, and
  // `ab-12cd` becomes `PM-AB12CD`. Empty input stays empty, which `addById` relies on to ask for
  // an id.
  return !id || id.startsWith("PM-") ? id : `PM-${id.replace(/[^A-Z0-9]/g, "").replace(/^PM/, "")}`;
}

async function addById(): Promise<void> {
  const id = publicIdIn(added.id);
  if (!id) return alert("شناسه را وارد کنید مثل PM-3C5E1A");
  try {
    const { user } = await PelmaroSocial.lookup(id);
    // The server's form of the id is preferred to the typed one, and the capitals let it match
    // entries stored from here.
    const publicId = (user?.publicId || id).toUpperCase();
    const name = user?.name || publicId;
    if (!confirm(`پروفایل پیدا شد: ${name}\nدرخواست دوستی ارسال شود؟`)) return;
    const { already } = await PelmaroSocial.request(publicId);
    // Emptied only once the request has gone through; after a refusal or a "no" the typed id is
    // still there.
    added.id = "";
    if (already) {
      addFriend(publicId, name);
      alert("قبلاً دوست بودید. به لیست اضافه شد.");
      return openTab("friends");
    }
    // An earlier entry for the same person is dropped, so asking twice leaves one card, the new
    // one on top.
    const others = sentRequests().filter(({ toId }) => toId !== publicId);
    saveSentRequests([
      { id: `out_${Date.now()}`, toId: publicId, toName: name, status: "pending" },
      ...others,
    ]);
    alert("درخواست دوستی ارسال شد");
    openTab("sent");
  } catch (error) {
    alert(refusal(messageOf(error)));
  }
}

const REFUSALS = {
  USER_NOT_FOUND: "این شناسه روی سرور نیست.\nدر اپ اصلی همان حساب، پروفایل را باز کن تا شناسه ثبت شود.",
  UNAUTHORIZED: "اول در همین کروم وارد حساب شو.",
  SELF: "نمیتوانی خودت را اضافه کنی.",
};

/**
 * The code may stand anywhere in the message, and the first match in the order of the table wins.
 * A message with no known code is shown as it came.
 */
const refusal = (message: string): string =>
  Object.entries(REFUSALS).find(([code]) => message.includes(code))?.[1] ?? message;

startScreen(() => {
  void startSocial();
  onLongPress(
    byId("friendsView"),
    "[data-key]",
    ({ dataset }) => {
      // Looked up again at the press, because the list may have changed since the card was drawn;
      // a friend who is gone opens no menu.
      const friend = loadFriends().find((one) => friendIdentity(one) === dataset.key);
      if (!friend) return;
      chosen = friend;
      menu.open();
    },
    { after: 480 },
  );
  // Returns to the tab kept from before, or to the list of friends if none was kept. `openTab`
  // also makes the first drawing.
  openTab(keepPlace("tab", () => tab) ?? "friends");
});
