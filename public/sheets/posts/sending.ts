import { html, nothing } from "lit-html";
import { isPassing, messageOf } from "../../common/errors.ts";
import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { oneRun } from "../../common/one-run.ts";
import { onlineService } from "../../core/community/engage.ts";
import { findOwnPost, linkToServer, noteUpload } from "../../core/community/own-posts.ts";
import type { PortfolioPost, PostSlide } from "../../core/community/posts.ts";
import {
  forgetSending,
  postsToSend,
  rememberDeletion,
  rememberSending,
  sendDeletions,
} from "../../core/community/unsent.ts";
import { getViewer } from "../../core/community/viewer.ts";
import { sessionToken } from "../../core/social/session.ts";

/** Brings the user's posts to the server, in the background: what was made or changed without a network goes later. */

type Online = Awaited<ReturnType<typeof onlineService>>;

/** Set where the posts are on show. */
let tell: (() => void) | null = null;

/** Sends what waits, now and whenever the network comes back. `changed` is told as posts get there or fail to. */
export function startSending(changed: () => void): void {
  tell = changed;
  void sendPosts();
  window.addEventListener("online", sendPosts);
}

/** Sends all that waits. */
export const sendPosts = oneRun(() =>
  Promise.all(postsToSend().map(({ id, refused }) => !refused && sendPost(id))),
);

/** One post after another: each change of a post follows the last, and a cheap phone shrinks one video at a time. */
let queue: Promise<void> = Promise.resolve();

export function sendPost(id: string): Promise<void> {
  queue = queue.then(() => send(id)).catch(reportError);
  return queue;
}

async function send(id: string): Promise<void> {
  const post = findOwnPost(id);
  if (!post || !sessionToken() || !postsToSend().some((one) => one.id === id)) return;
  try {
    const online = await onlineService();
    const media: Json[] = [];
    for (const slide of post.media ?? []) media.push(await uploadPortfolioMedia(online, id, slide));
    const now = findOwnPost(id);
    // changed while its slides went up: the work on that change follows
    if (!now || now.updatedAt !== post.updatedAt) return;
    await publishToServer(online, now, media);
    if (findOwnPost(id)?.updatedAt === post.updatedAt) forgetSending(id);
  } catch (error) {
    console.warn("portfolio publish", error);
    if (!isPassing(error) && findOwnPost(id)) rememberSending(id, reasonOf(messageOf(error)));
  }
  tell?.();
}

async function uploadPortfolioMedia(online: Online, postId: string, slide: PostSlide): Promise<Json> {
  const { remoteMediaId, type = "image", mime = "" } = slide;
  if (remoteMediaId) return { id: remoteMediaId, type, mime };
  const { uploadOf } = await import("./upload.ts");
  const { media } = await online.uploadMedia(await uploadOf(slide));
  const mediaId = isObject(media) ? idText(media.id) : "";
  if (!mediaId) throw new Error("آپلود رسانه ناموفق بود");
  noteUpload(postId, slide, mediaId);
  return media as Json;
}

async function publishToServer(online: Online, post: PortfolioPost, media: Json[]): Promise<void> {
  const { id, remoteId, caption = "", title, visibility = "public", privateUsers = [] } = post;
  const content = { title: title || caption || "نمونه کار", text: caption, visibility, privateUsers, media };
  if (remoteId) {
    await online.updatePost(remoteId, content);
    return;
  }
  const { post: published } = await online.addPost({ ...content, name: getViewer().name });
  const serverId = isObject(published) ? idText(published.id) : "";
  if (!serverId) return;
  if (linkToServer(id, serverId, (published as Json).media)) {
    if (tell) alert("نمونه کار روی سرور ثبت شد");
  } else if (!findOwnPost(id)) {
    // taken away while it was on its way
    rememberDeletion(serverId);
    await sendDeletions(online.deletePost);
  }
}

/** A reason that was written for the user, or what a server's code means. */
function reasonOf(message: string): string {
  if (/[آ-ی]/.test(message)) return message;
  return message === "MEDIA_TOO_LARGE" ? "حجم رسانه برای سرور زیاد است" : "سرور آن را نپذیرفت";
}

/** What there is to say of an own post that the server does not have as it is. */
export function sendingNotice({ id }: PortfolioPost) {
  const waiting = postsToSend().find((one) => one.id === id);
  if (!waiting || !sessionToken()) return nothing;
  if (!waiting.refused) return html`<p class="muted">⏳ در انتظار ارسال به سرور</p>`;
  const again = () => {
    rememberSending(id);
    tell?.();
    void sendPost(id);
  };
  return html`<p class="note-line warn">روی سرور ثبت نشد: ${waiting.refused}
    <button class="text-btn" type="button" @click=${again}>ارسال دوباره</button></p>`;
}
