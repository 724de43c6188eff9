/*
 * Gathers slides, caption and audience in one Draft and turns it into a stored post. openUpload()
 * and openEdit() build a fresh Draft, the sheet draws from it and its fields write back into it,
 * and publishPost() stores the media first and the post after that. Much of this is asynchronous
 * while the user may close the sheet or open another, so the long-running functions keep their own
 * reference to the Draft and compare it with the current one. The pending counter guards the
 * pictures: they are not released on closing as long as work is under way.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { faDigits } from "../common/money.ts";
import { addPost, editPost, findOwnPost, MAX_SLIDES, type PostContent } from "../core/community/own-posts.ts";
import { visibilityOf } from "../core/community/post-lists.ts";
import { type PortfolioPost, slidesOf } from "../core/community/posts.ts";
import { friendIdentity, loadFriends } from "../core/social/friends.ts";
import { chooseFiles } from "../media/choose-file.ts";
import { friendTicks } from "../sheets/choose-friends.ts";
import { sendPost } from "../sheets/posts/sending.ts";
import { slideMedia } from "../sheets/posts/slide-media.ts";
import { pageAddress } from "../shell/links.ts";
import { addedMark, cancelButton, formSheet, saveButton } from "../ui/drawn-sheet.ts";
import { field, radioField } from "../ui/fields.ts";
import { openSlideEditor } from "./slide-editor.ts";
import {
  dropBodies,
  forget,
  type PendingSlide,
  persistAllPendingMedia,
  pickedSlide,
  preparePendingMedia,
  storedSlide,
} from "./slides.ts";

/** The form in which a work sample is put together, new or to be changed. */

interface Draft {
  /** The post that is being edited; empty for a new one. */
  id: string;
  /**
   * Changed in place by adding, removing and the slide editor, so whoever holds this array sees
   * the current slides.
   */
  slides: PendingSlide[];
  caption: string;
  visibility: PostContent["visibility"];
  /**
   * Identities as friendIdentity() gives them; written to the post only when the visibility is
   * private.
   */
  friends: Set<string>;
  /** Slides that are still being framed, and the post that is being stored. */
  pending: number;
}

const FILES = "image/*,video/*,.jpg,.jpeg,.png,.webp,.mp4,.mov,.webm";
const FULL = "حداکثر ۱۰ اسلاید";

let draft: Draft;
let published = (_post: PortfolioPost) => {};

const sheet = formSheet("uploadModal", () => ({
  title: draft.id ? "ویرایش نمونه کار" : "نمونه کار جدید",
  titleId: "uploadTitle",
  body: html`
    <button id="addMediaBtn" class="btn-neutral wide" type="button" ?disabled=${draft.slides.length >= MAX_SLIDES}
      @click=${addMoreMedia}>＋ افزودن عکس یا ویدیو</button>
    <p id="slideCountHint" class="muted">${draft.slides.length} / ${MAX_SLIDES} اسلاید</p>
    ${addedMark(draft.slides.some(({ file }) => file))}
    <div id="thumbRow">${draft.slides.map(thumb)}</div>
    ${field("توضیح / کپشن", draft, "caption", { id: "capInput", placeholder: "توضیح کار...", lines: 3 })}
    <div class="field"><span class="field-label">نحوه نمایش</span>${radioField(draft, "visibility", CHOICES, "vis")}</div>
    ${draft.visibility === "private" ? audience() : nothing}`,
  actions: html`${saveButton(draft.id ? "ذخیره تغییرات" : "ذخیره", publishPost, draft.pending)}${cancelButton()}`,
}));

const choice = (label: string, note: string) => html`${label}<br><small>${note}</small>`;
const CHOICES = {
  personal: choice("فقط صفحه شخصی", "در دیگران دیده نمیشود"),
  private: choice("انتشار خصوصی", "فقط دوستان انتخابشده"),
  public: choice("انتشار عمومی", "در «نمونه کارهای دیگران»"),
};

const audience = () => html`<div id="privateUsersWrap">
  <p class="row spread">انتخاب از دوستان <a class="support-link" href=${pageAddress("friends")}>مدیریت دوستان</a></p>
  <div id="friendsChecks">${friendTicks(draft.friends, "دوستی ندارید.")}</div></div>`;

function thumb(slide: PendingSlide, at: number): TemplateResult {
  return html`<div class="thumb">
    <button type="button" aria-label="ویرایش اسلاید ${at + 1}" @click=${() => openPendingEditor(at)}>${picture(slide)}</button>
    <button class="thumb-remove" type="button" aria-label="حذف اسلاید ${at + 1}" @click=${() => removePending(at)}>×</button>
  </div>`;
}

/**
 * The order decides: a failed slide shows the warning even if it has an address, a fresh address
 * goes before the stored body, and the spinner stands only while there is neither.
 */
function picture({ type, address, stored, failed }: PendingSlide): unknown {
  if (failed) return "⚠️";
  if (address) return slideMedia({ type, data: address });
  return stored ? slideMedia(stored) : html`<i class="spinner"></i>`;
}

/** `done` is told of the stored post. */
export function openUpload(done: (post: PortfolioPost) => void): void {
  open({ id: "", slides: [], caption: "", visibility: "public", friends: new Set(), pending: 0 }, done);
}

/** `visibility` is what the user has just chosen for the post; it counts once he saves. */
export function openEdit(
  id: string,
  done: (post: PortfolioPost) => void,
  visibility?: PostContent["visibility"],
): void {
  const post = findOwnPost(id);
  if (!post) return;
  const { caption = "", privateUsers = [] } = post;
  // The post may name a friend by key, id or publicId, so any of the three counts as a match.
  // Empty ones are skipped, since they identify nobody. The matches are then brought to the one
  // form that the ticks use.
  const chosen = loadFriends().filter(({ key, id, publicId }) =>
    [key, id, publicId].some((one) => one && privateUsers.includes(one)),
  );
  const friends = new Set(chosen.map(friendIdentity));
  const slides = slidesOf(post).map(storedSlide);
  // A visibility chosen in the post menu goes before the stored one, but lives only in the draft
  // until it is saved.
  open({ id, slides, caption, visibility: visibility ?? visibilityOf(post), friends, pending: 0 }, done);
}

function open(fresh: Draft, done: (post: PortfolioPost) => void): void {
  draft = fresh;
  published = done;
  // The callback runs on closing and uses fresh, not draft, because by then draft may already
  // belong to another form.
  sheet.open(() => {
    // while it is being stored its pictures are needed
    if (!fresh.pending) fresh.slides.forEach(forget);
  });
}

const openPendingEditor = (at: number) => openSlideEditor(draft.slides, at, sheet.draw);

function removePending(at: number): void {
  const [slide] = draft.slides.splice(at, 1);
  if (slide) forget(slide);
}

/**
 * Keeps hold of the draft it began with, since the file chooser may stay open for long. If the
 * form was closed or replaced meanwhile, the chosen files are dropped.
 */
async function addMoreMedia() {
  const mine = draft;
  if (mine.slides.length >= MAX_SLIDES) return alert(FULL);
  const files = await chooseFiles({ accept: FILES });
  // Counted after the wait, as slides may have been removed in the meantime. With room for 3 and 5
  // files chosen, the first 3 are added and skipped becomes 2.
  const room = MAX_SLIDES - mine.slides.length;
  if (!files.length || draft !== mine || !sheet.isOpen()) return;
  const added = files.slice(0, room).map(pickedSlide);
  // push() returns the new length: 2 slides plus 3 added gives 5, and 5 - 3 = 2 is the index of
  // the first new one, which the editor opens.
  const first = mine.slides.push(...added) - added.length;
  sheet.draw();
  openPendingEditor(first);
  // Not awaited, so the user can frame the first slide while the photos are still being prepared.
  void prepare(mine, added);
  const skipped = files.length - room;
  if (skipped > 0) alert(`${skipped} فایل بهخاطر سقف ۱۰ اسلاید اضافه نشد.`);
}

/** One photo after another: a cheap phone has no memory for more. */
async function prepare(mine: Draft, slides: readonly PendingSlide[]): Promise<void> {
  mine.pending++;
  for (const slide of slides) {
    // Checked anew for each slide: one that was removed, or whose form was replaced, needs no more
    // work. The loop goes on rather than returning, so the counter below is still brought back.
    if (draft !== mine || !mine.slides.includes(slide)) continue;
    await preparePendingMedia(slide);
    sheet.draw();
  }
  mine.pending--;
  sheet.draw();
}

/** Stores the post with its pictures, or nothing; what was composed stays until it is stored. */
async function publishPost() {
  const mine = draft;
  const { id, slides } = mine;
  if (id && !findOwnPost(id)) return alert("اجازه ویرایش ندارید");
  // Only a new post needs a slide. An edited one may come with none, and store() then keeps its
  // old media.
  if (!id && !slides.length) return alert("حداقل یک عکس یا ویدیو انتخاب کنید");
  const unreadable = slides.findIndex(({ failed }) => failed);
  if (unreadable >= 0) {
    return alert(`اسلاید ${faDigits(unreadable + 1)} خوانده نشد. آن را حذف یا دوباره انتخاب کنید.`);
  }
  // Raised before the wait, so that closing the sheet during storage does not release the pictures
  // that are still being written.
  mine.pending++;
  sheet.draw();
  const post = await store(mine);
  mine.pending--;
  sheet.draw();
  if (!post) return;
  // Another form may have been opened during the wait; that one must stay open.
  if (draft === mine) sheet.close();
  // Needed for a sheet that was closed during storage, because its closing callback left the
  // pictures alone.
  slides.forEach(forget);
  published(post);
  // Sending comes after the post is stored and shown, and nothing here waits for it.
  void sendPost(post.id);
}

async function store({ id, slides, caption, visibility, friends }: Draft): Promise<PortfolioPost | null> {
  // A failure becomes null, so the user is asked to try again and the draft remains in the form.
  const media = await persistAllPendingMedia(slides).catch((error) => {
    console.warn("portfolio publish media", error);
    return null;
  });
  if (!media) {
    alert("عکسها و ویدیوها ذخیره نشدند؛ فضای آزاد گوشی را بررسی کنید و دوباره «ذخیره» را بزنید.");
    return null;
  }
  const content: PostContent = {
    // a post keeps its slides when none is left in the form
    media: media.length ? media : (findOwnPost(id)?.media ?? []),
    caption: caption.trim(),
    visibility,
    privateUsers: visibility === "private" ? [...friends] : [],
  };
  const post = id ? editPost(id, content) : addPost(content);
  // The media were stored before the post; when the post is refused they belong to nothing and are
  // dropped again.
  if (!post) await dropBodies(media, slides);
  return post;
}
