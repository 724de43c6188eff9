import { html, nothing, type TemplateResult } from "lit-html";
import { sameId } from "../common/ids.ts";
import {
  type Author,
  commentOn,
  commentsOf,
  isSaved,
  likesOf,
  loadPosts,
  type PortfolioPost,
  type PostComment,
  REACTIONS,
  react,
  reactorsOf,
  savePost,
  slidesOf,
  toggleLike,
} from "../core/community/posts.ts";
import type { Person } from "../core/social/people.ts";
import { displayNameOf, myProfile, viewerId } from "../core/social/profile.ts";
import { formSheet, listSheet } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { face } from "./face.ts";
import { slideMedia } from "./post-slides.ts";
import { openShare } from "./share-post.ts";

/** The posts of one person below each other, to be liked, commented on and passed on. */

let owner = "";
let shown: PortfolioPost[] = [];
/** The slide that each post's carousel stands at, by the post's id. */
const places = new Map<string, number>();
/** What is being written under each post. */
const drafts = new Map<string, { text: string }>();

const viewer = (): Author => ({ id: viewerId(), name: displayNameOf(myProfile()) || "کاربر" });

const feed = listSheet(
  "postFeed",
  () => ({ title: `پستهای ${owner}`, body: shown.map((post) => card(post)) }),
  { full: true },
);

export function openFeed(person: Person, posts: PortfolioPost[], at: number): void {
  if (!posts.length) return;
  owner = person.name;
  shown = posts;
  places.clear();
  feed.open(() => {
    shown = [];
  });
  // the tapped post comes to the top
  document.querySelectorAll("#postFeed .post")[at]?.scrollIntoView();
}

/** The posts may have been changed by a screen beside this one: what is stored now is drawn. */
function redraw(): void {
  const stored = loadPosts();
  shown = shown.map((post) => stored.find(({ id }) => sameId(id, post.id)) ?? post);
  feed.draw();
  comments.draw();
}

const act = (change: () => unknown) => () => {
  change();
  redraw();
};

function card(post: PortfolioPost): TemplateResult {
  const { id, caption } = post;
  const me = viewerId();
  const likes = likesOf(post);
  const said = commentsOf(post);
  const name = post.authorName || "کاربر";
  const draft = draftOf(id);
  return html`<article class="post">
    <div class="person">${face(name, post.authorAvatar)}<div><b>${name}</b><small>${age(post.createdAt)}</small></div></div>
    ${slides(post)}
    <div class="row">
      <button class="icon-btn" type="button" aria-label="پسندیدن" @click=${act(() => toggleLike(id, me))}>${likes.includes(me) ? "❤️" : "🤍"}</button>
      <button class="icon-btn" type="button" aria-label="نظرات" @click=${() => openComments(post)}>💬</button>
      <button class="icon-btn" type="button" title="ذخیره" @click=${act(() => savePost(id) && alert("پست ذخیره شد"))}>${isSaved(id) ? "🔖" : "📑"}</button>
      <button class="icon-btn" type="button" title="اشتراک" @click=${() => openShare(post)}>↗️</button>
    </div>
    ${likes.length ? html`<p>${likes.length} پسند</p>` : nothing}
    ${caption ? html`<p><b>${name}</b> ${caption}</p>` : nothing}
    <div class="chips">
      ${REACTIONS.map((sign) => {
        const reactors = reactorsOf(post, sign);
        return html`<button class="chip ${reactors.includes(me) ? "active" : ""}" type="button"
          @click=${act(() => react(id, me, sign))}>${sign}${reactors.length ? ` ${reactors.length}` : ""}</button>`;
      })}
    </div>
    ${said.slice(-2).map((comment) => html`<p><b>${comment.authorName || "کاربر"}</b> ${comment.text}</p>`)}
    <button class="text-btn" type="button" @click=${() => openComments(post)}>${said.length ? `مشاهده همه ${said.length} نظر` : "افزودن نظر..."}</button>
    <div class="row">${field("", draft, "text", { placeholder: "نظر..." })}
      <button class="btn-neutral" type="button" @click=${() => comment(id, draft)}>ارسال</button></div>
  </article>`;
}

function slides(post: PortfolioPost): TemplateResult {
  const all = slidesOf(post);
  if (!all.length) return html`<div class="slides"><span>بدون رسانه</span></div>`;
  const place = places.get(post.id) ?? 0;
  const turned = ({ currentTarget }: Event) => {
    const { scrollLeft, clientWidth } = currentTarget as Element;
    const at = Math.min(all.length - 1, Math.round(Math.abs(scrollLeft) / (clientWidth || 1)));
    if (at === (places.get(post.id) ?? 0)) return;
    places.set(post.id, at);
    feed.draw();
  };
  return html`<div class="slide-box">
    <div class="slides" @scroll=${turned}>${all.map((slide) => html`<div>${slideMedia(slide, true)}</div>`)}</div>
    ${
      all.length > 1
        ? html`<span class="slide-count">${place + 1}/${all.length}</span>
          <div class="dots">${all.map((_, i) => html`<i class=${i === place ? "on" : ""}></i>`)}</div>`
        : nothing
    }
  </div>`;
}

function draftOf(id: string): { text: string } {
  const draft = drafts.get(id) ?? { text: "" };
  drafts.set(id, draft);
  return draft;
}

function comment(id: string, draft: { text: string }): void {
  if (!commentOn(id, viewer(), draft.text)) return;
  draft.text = "";
  redraw();
}

let discussed = "";
const written = { text: "" };

const comments = formSheet("postComments", () => {
  const post = shown.find(({ id }) => id === discussed);
  const said = post ? commentsOf(post) : [];
  return {
    title: "نظرات",
    body: said.length ? said.map(commentLine) : html`<p class="empty">هنوز نظری نیست</p>`,
    actions: html`<div class="row">${field("", written, "text", { placeholder: "نظر بنویسید..." })}
      <button class="btn-primary" type="button" @click=${() => comment(discussed, written)}>ارسال</button></div>`,
  };
});

const commentLine = ({ authorName, text, at }: PostComment) =>
  html`<div class="comment"><b>${authorName || "کاربر"}</b> ${text}<br><small>${age(at)}</small></div>`;

function openComments(post: PortfolioPost): void {
  discussed = post.id;
  written.text = "";
  comments.open();
}

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was, or its date when that is more than a week. */
function age(time?: string): string {
  const at = Date.parse(time ?? "");
  if (Number.isNaN(at)) return "";
  const seconds = (Date.now() - at) / 1000;
  if (seconds < MINUTE) return "همین الان";
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)} دقیقه پیش`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)} ساعت پیش`;
  if (seconds < 7 * DAY) return `${Math.floor(seconds / DAY)} روز پیش`;
  return new Date(at).toLocaleDateString("fa-IR");
}
