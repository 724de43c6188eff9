/*
 * Builds the card of one post from what is stored at the moment of drawing: likes, reactions, the
 * last comments and a field for a new one. A tap goes to the store by the post's id, then, for
 * likes and reactions, to the server in the background, and ends in the place's `changed`. The
 * card never alters itself: without that call the old state stays on screen. Half-written comments
 * are kept outside the template, so they outlast a redraw.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { timeAgo } from "../../common/time-ago.ts";
import { syncEngage } from "../../core/community/engage.ts";
import {
  commentsOf,
  isSaved,
  likesOf,
  type PortfolioPost,
  REACTIONS,
  react,
  reactorsOf,
  savePost,
  toggleLike,
} from "../../core/community/posts.ts";
import { getViewer } from "../../core/community/viewer.ts";
import { face } from "../../ui/face.ts";
import { field } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { carouselHtml } from "./carousel.ts";
import { type Draft, openComments, sendComment } from "./comments.ts";
import { openShare } from "./share.ts";

/** A work sample wherever it is shown: to be liked, commented on, kept and passed on. */

export interface CardPlace {
  /** The post has changed: the place draws what is stored now. */
  changed(): void;
  /** Where the author's picture and name lead. */
  openAuthor?(post: PortfolioPost): void;
  /** What stands beside the author's name. */
  mark?(post: PortfolioPost): unknown;
  /**
   * Without it the head has no ⋯ button.
   */
  openMenu?(post: PortfolioPost): void;
  /** What there is to say below the head. */
  notice?(post: PortfolioPost): unknown;
}

/** What is being written under each post. */
const drafts = new Map<string, Draft>();

/**
 * Hands out the same object for an id on every drawing. The field writes into it and `sendComment`
 * empties it in place, so a fresh object each time would lose what was typed when a like redraws
 * the card.
 */
function draftOf(id: string): Draft {
  const draft = drafts.get(id) ?? { text: "" };
  drafts.set(id, draft);
  return draft;
}

/**
 * Handlers close over the post as drawn but pass only its `id` to the store, so a tap on an old
 * drawing still works on the stored post.
 */
export function postHtml(post: PortfolioPost, place: CardPlace): TemplateResult {
  const { id, caption } = post;
  const { id: me } = getViewer();
  const { changed } = place;
  const likes = likesOf(post);
  const isLiked = likes.includes(me);
  const said = commentsOf(post);
  const name = post.authorName || "کاربر";
  const draft = draftOf(id);
  // Whether it was a like or an unlike is read from the post that `toggleLike` returns, not from
  // `isLiked`, which only tells how things stood when the card was drawn.
  const like = () => {
    const liked = toggleLike(id, me);
    if (liked) void syncEngage(liked, likesOf(liked).includes(me) ? "like" : "unlike");
    changed();
  };
  // If the viewer is no longer among the reactors of this sign after `react`, an empty emoji goes
  // to the server in place of the sign.
  const chooseReaction = (sign: string) => {
    const reacted = react(id, me, sign);
    if (reacted)
      void syncEngage(reacted, "react", { emoji: reactorsOf(reacted, sign).includes(me) ? sign : "" });
    changed();
  };
  // Redraws even when nothing was saved, so that the icon follows `isSaved`; only the message
  // depends on the result.
  const save = () => {
    if (savePost(id)) alert("پست ذخیره شد");
    changed();
  };
  // A double tap on the slides likes but never takes a like back, hence the `!isLiked` guard that
  // the heart button lacks. Of the comments just the last two are shown: with five, the fourth and
  // fifth stand here while the button below counts all 5.
  return html`<article class="post" id="post_${id}">
    ${head(post, name, place)}
    ${place.notice?.(post) ?? nothing}
    ${carouselHtml(post, () => !isLiked && like())}
    <div class="row">
      <button class="icon-btn" type="button" aria-label="پسندیدن" aria-pressed=${isLiked} @click=${like}>${isLiked ? "❤️" : "🤍"}</button>
      <button class="icon-btn" type="button" aria-label="نظرات" @click=${() => openComments(id, changed)}>💬</button>
      <button class="icon-btn" type="button" title="ذخیره" @click=${save}>${isSaved(id) ? "🔖" : "📑"}</button>
      <button class="icon-btn" type="button" title="اشتراک" @click=${() => openShare(post)}>↗️</button>
    </div>
    ${likes.length ? html`<p>${likes.length} پسند</p>` : nothing}
    ${caption ? html`<p class="caption"><b><bdi>${written(name)}</bdi></b> <bdi>${written(caption)}</bdi></p>` : nothing}
    <div class="chips">
      ${REACTIONS.map((sign) => {
        const reactors = reactorsOf(post, sign);
        return html`<button class="chip ${reactors.includes(me) ? "active" : ""}" type="button"
          @click=${() => chooseReaction(sign)}>${sign}${reactors.length ? ` ${reactors.length}` : ""}</button>`;
      })}
    </div>
    ${said.slice(-2).map((comment) => html`<p><b><bdi>${written(comment.authorName || "کاربر")}</bdi></b> <bdi>${written(comment.text)}</bdi></p>`)}
    <button class="text-btn" type="button" @click=${() => openComments(id, changed)}>${said.length ? `مشاهده همه ${said.length} نظر` : "افزودن نظر..."}</button>
    <div class="row">${field("", draft, "text", { id: `quick_${id}`, placeholder: "نظر..." })}
      <button class="btn-neutral" type="button" @click=${() => sendComment(id, draft, changed)}>ارسال</button></div>
  </article>`;
}

/**
 * Takes the name with its fallback already applied, while the picture falls back to a question
 * mark on its own. Picture and name become buttons only if the place says where they lead.
 */
function head(post: PortfolioPost, name: string, { openAuthor, mark, openMenu }: CardPlace): TemplateResult {
  const picture = face(post.authorName || "؟", post.authorAvatar);
  const who = html`<b><bdi>${written(name)}</bdi></b> ${mark?.(post) ?? nothing}<small>${timeAgo(post.createdAt)}</small>`;
  return html`<div class="person">
    ${
      openAuthor
        ? html`<button class="face-btn" type="button" title="مشاهده پروفایل" @click=${() => openAuthor(post)}>${picture}</button>
          <button type="button" @click=${() => openAuthor(post)}>${who}</button>`
        : html`${picture}<div>${who}</div>`
    }
    ${openMenu ? html`<button class="icon-btn" type="button" aria-label="گزینهها" @click=${() => openMenu(post)}>⋯</button>` : nothing}
  </div>`;
}
