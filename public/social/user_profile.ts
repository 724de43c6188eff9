/*
 * Shows another user, found by the id in the page's address, with his public posts and the buttons
 * that fit how the two stand. `person` is set once at the start, and everything else reads it, so
 * nothing may draw before that. `relation` works out the standing from the stored blocks, friends
 * and requests at each call. The actions change that store and then call `draw`, which brings
 * figures and buttons in line. Reports are also put in the friend queue, which is sent when the
 * page starts.
 */
import { html, nothing, render } from "lit-html";
import { pictureAddress } from "../common/picture-address.ts";
import { inOrder } from "../common/texts.ts";
import { type PortfolioPost, slidesOf } from "../core/community/posts.ts";
import { block, isBlocked, unblock } from "../core/social/blocked.ts";
import {
  hasPendingRequest,
  queueAction,
  requestFriend,
  sendQueued,
  withdrawRequest,
} from "../core/social/friend-queue.ts";
import { findFriend, friendIdentity, loadFriends, saveFriends } from "../core/social/friends.ts";
import {
  idsOf,
  isMe,
  type Person,
  personOf,
  phoneOf,
  publicPostsOf,
  rememberPerson,
  solverPoints,
} from "../core/social/people.ts";
import { postGrid } from "../sheets/posts/grid.ts";
import { BackNav } from "../shell/back-nav.ts";
import { openPage, replacePage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { listSheet } from "../ui/drawn-sheet.ts";
import { face } from "../ui/face.ts";
import { written } from "../ui/written.ts";
import { openFeed } from "./post-feed.ts";
import { reportForm } from "./report-sheet.ts";

/** Another user: who he is, what he shows of his work, and how the two stand. */

let person: Person;

type Relation = "blocked" | "friend" | "pending" | "none";

/**
 * What the page shows for each standing, and what a press on the main button does. The actions are
 * function declarations further down, which can be named here because they are hoisted.
 */
const RELATIONS: Record<Relation, { figure: string; label: string; look: string; act(): void }> = {
  blocked: { figure: "مسدود", label: "رفع مسدودی", look: "btn-neutral", act: unblockPerson },
  friend: {
    figure: "دوست",
    label: "دوست هستید",
    look: "btn-primary",
    // Nothing is removed here; the press only points to the friends page.
    act: () => alert("این کاربر در لیست دوستان است. برای حذف از صفحه دوستان استفاده کنید."),
  },
  pending: { figure: "در انتظار", label: "لغو درخواست", look: "btn-primary", act: cancelRequest },
  none: { figure: "—", label: "درخواست دوستی", look: "btn-primary", act: sendRequest },
};

/**
 * The first match wins: somebody blocked who also has a request pending counts as blocked. It
 * returns the entry itself, so `draw` can compare it with `RELATIONS.friend` by identity.
 */
function relation(): (typeof RELATIONS)[Relation] {
  if (isBlocked(...idsOf(person))) return RELATIONS.blocked;
  if (findFriend(...idsOf(person))) return RELATIONS.friend;
  return hasPendingRequest(person) ? RELATIONS.pending : RELATIONS.none;
}

function draw(): void {
  // The grid and the feed get this same array, so the position of a tapped post means the same
  // post in both.
  const posts = publicPostsOf(person.id);
  const { figure, label, look, act } = relation();
  const phone = phoneOf(person);
  const points = solverPoints(person.id);
  const count = (value: unknown, name: string) => html`<div><dd>${value}</dd><dt>${name}</dt></div>`;
  // The heading lies outside what is rendered below, so it is set by itself, as plain text.
  byId("userName").textContent = inOrder(person.name);
  render(
    html`
      <section class="card">
        <div class="user-head">
          ${pictureAddress(person.avatar) ? face(person.name, person.avatar) : html`<span class="face">👤</span>`}
          <dl>
            ${count(posts.length.toLocaleString("fa-IR"), "پست")}
            ${count(relation() === RELATIONS.friend ? "✓" : "—", "دوست")}
            ${count(figure, "وضعیت")}
          </dl>
        </div>
        <div class="user-bio">
          <b><bdi>${written(person.name)}</bdi></b>
          ${person.tagline ? html`<p><bdi>${written(person.tagline)}</bdi></p>` : nothing}
          ${phone ? html`<p dir="ltr">${phone}</p>` : nothing}
          <small dir="ltr">${person.id}</small>
          <span class="badge warn">🏆 مشکلگشا · ${points > 0 ? `${points} پاسخ درست` : "۰"}</span>
        </div>
        <div class="buttons">
          <button class=${look} type="button" @click=${act}>${label}</button>
          <button class="btn-neutral" type="button" @click=${openChat}>پیام</button>
          <button class="btn-neutral" type="button" title="بیشتر" @click=${options.open}>⋯</button>
        </div>
      </section>
      <div class="tabs"><button class="tab-btn active" type="button" title="نمونه کارها">▦</button></div>
      ${
        posts.length
          ? postGrid(posts, (at) => openFeed(person, posts, at), slideMark)
          : html`<p class="empty">هنوز نمونه کار عمومی ندارد</p>`
      }`,
    byId("mainContent"),
  );
}

/**
 * Several slides come before the kind of the first: three slides beginning with a video get "⧉", a
 * single video "▶". A single picture, or a post without slides, gets no mark.
 */
function slideMark(post: PortfolioPost) {
  const slides = slidesOf(post);
  const mark = slides.length > 1 ? "⧉" : slides[0]?.type === "video" ? "▶" : "";
  return mark ? html`<b>${mark}</b>` : nothing;
}

/**
 * Each entry closes the sheet before it acts, so a question, another sheet or a new page does not
 * come up over it.
 */
const options = listSheet("userOptions", () => {
  const entry = (label: string, act: () => void, look = "btn-neutral") =>
    html`<button class=${look} type="button" @click=${() => {
      options.close();
      act();
    }}>${label}</button>`;
  // Read as the sheet is drawn, so this entry offers the same action as the button on the page.
  const { label, act } = relation();
  return {
    title: "گزینهها",
    body: html`<div class="action-list">
      ${entry("💬 ارسال پیام", openChat)}
      ${entry(`👥 ${label}`, act)}
      ${entry("🚩 گزارش به مدیر", () => openReport(person), "btn-danger")}
      ${entry("🚫 مسدود کردن", blockPerson, "btn-danger")}
      ${entry("انصراف", () => {})}
    </div>`,
  };
});

/**
 * The callback runs only for a report that was stored, and queues it for sending.
 */
const openReport = reportForm(
  {
    title: "گزارش تخلف",
    line: "توضیح بده چه اتفاقی افتاده. در صورت امکان مدرک (عکس) پیوست کن.",
    placeholder: "توضیح گزارش...",
    empty: "توضیح گزارش را بنویسید",
    done: "گزارش ثبت شد و برای مدیر قابل مشاهده است.",
  },
  (report) => queueAction({ type: "user_report", report }),
);

function sendRequest(): void {
  // A request that was not taken changes nothing on the page and is not announced as sent.
  if (!requestFriend(person)) return;
  draw();
  alert("درخواست دوستی ارسال شد.\nبعد از تأیید طرف مقابل، به لیست دوستان اضافه میشود.");
}

function cancelRequest(): void {
  if (!confirm("درخواست دوستی لغو شود؟")) return;
  withdrawRequest(person);
  draw();
}

function blockPerson(): void {
  if (!confirm(`مسدود کردن «${person.name}»؟`)) return;
  // The block comes first: if it is refused, the friend stays in the list.
  if (!block(person.publicId ?? person.id, person.name)) return;
  const friend = findFriend(...idsOf(person));
  // Compared by identity and not by object, so each entry that stands for this friend goes.
  if (friend) saveFriends(loadFriends().filter((one) => friendIdentity(one) !== friendIdentity(friend)));
  draw();
  alert("کاربر مسدود شد");
}

function unblockPerson(): void {
  // A block may lie under one or another of his ids, so they are lifted in turn. The first refusal
  // ends it, without a redraw or a message.
  if (!idsOf(person).every(unblock)) return;
  draw();
  alert("رفع مسدودی انجام شد");
}

function openChat() {
  // Checked at the press, since both the page and the options sheet lead here whatever the
  // standing is.
  if (isBlocked(...idsOf(person))) return alert("این کاربر مسدود است. ابتدا رفع مسدودی کنید.");
  const { id, name, avatar, publicId } = person;
  // a picture held in the phone is no address to hand on
  const picture = /^https?:/i.test(avatar) ? avatar : undefined;
  // Someone without a public id is keyed by his plain id.
  openPage("chat", { peer: id, name, key: publicId ?? id, avatar: picture });
}

startScreen(() => {
  byId("backButton").onclick = () => BackNav.goBack();
  const query = new URLSearchParams(location.search);
  // An empty parameter falls through to the next: `?id=&peer=7` gives "7".
  const id = (query.get("id") || query.get("key") || query.get("peer") || "").trim();
  // Without an id `person` stays unset, so this returns before anything draws, and the button for
  // the options, which need a person, is hidden.
  if (!id) {
    byId("userName").textContent = "کاربر یافت نشد";
    byId("moreButton").hidden = true;
    return;
  }
  // The user's own id leads to his own page; replacing this one keeps the way back from landing
  // here again.
  if (isMe(id)) return replacePage("profile");
  person = personOf(id, { name: query.get("name") ?? "", avatar: query.get("avatar") ?? "" });
  rememberPerson(person);
  byId("moreButton").onclick = () => options.open();
  draw();
  // Comes after the drawing and is not awaited, so the page does not wait for the network.
  void sendQueued();
});
