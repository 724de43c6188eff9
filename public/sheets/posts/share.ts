/*
 * Offers a sheet of friends to whom a post can be sent as a chat message, and a button that hands
 * its text to other applications. `openShare` sets the post and clears the search, both shared by
 * the whole module, before the sheet draws from them. A chosen friend gets the message through the
 * chat store, and the share is then noted in a stored list. Only text travels: author and caption,
 * not the pictures.
 */
import { html } from "lit-html";
import { copyText } from "../../common/clipboard.ts";
import { newId, takenIn } from "../../common/ids.ts";
import { finderOf } from "../../common/search.ts";
import { findPost } from "../../core/community/own-posts.ts";
import type { PortfolioPost } from "../../core/community/posts.ts";
import { getViewer } from "../../core/community/viewer.ts";
import { sendCopy } from "../../core/social/chat-sending.ts";
import { ChatStore } from "../../core/social/chat-store.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { type FriendEntry, friendLabel, loadFriends } from "../../core/social/friends.ts";
import { AppDB } from "../../core/store/db.ts";
import { cancelButton, listSheet } from "../../ui/drawn-sheet.ts";
import { face } from "../../ui/face.ts";
import { field } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";

/** Passes a post on: to a friend's conversation, or to another application. */

export interface PostShare {
  id: string;
  postId: string;
  /**
   * The friend's `key`, or the `id` where there is none.
   */
  toKey: string;
  toName: string;
  fromId: string;
  fromName: string;
  caption: string;
  authorName: string;
  /**
   * ISO text in UTC.
   */
  at: string;
}

/**
 * Adds the list's name and entry type to the store's own typing, so that `AppDB` calls with this
 * key are checked.
 */
declare module "../../core/store/stored-keys.ts" {
  interface UserLists {
    postShareQueue: PostShare;
  }
}

/**
 * The list is newest first, so the 101st share pushes out the oldest.
 */
const MOST_SHARES = 100;

/**
 * A placeholder until `openShare` sets the real one.
 */
let post: PortfolioPost = { id: "" };
const search = { text: "" };

const sheet = listSheet("sharePost", () => {
  // With no finder every friend is listed. It also picks the empty text: nothing found, or no
  // friends yet.
  const holds = finderOf(search.text);
  const found = loadFriends().filter((friend) => !holds || holds(friendLabel(friend), keyOf(friend)));
  return {
    title: "اشتراکگذاری",
    head: field("", search, "text", { placeholder: "جستجوی دوست..." }),
    body: found.length
      ? found.map(
          (friend) => html`<article class="card person">
            ${face(friendLabel(friend), friend.avatar)}
            <button type="button" @click=${() => shareWith(friend)}><b><bdi>${written(friendLabel(friend))}</bdi></b><small dir="ltr">${keyOf(friend)}</small></button>
          </article>`,
        )
      : html`<p class="empty">${holds ? "نتیجهای یافت نشد" : "هنوز دوستی ندارید"}</p>`,
    actions: html`
      <button class="btn-primary" type="button" @click=${shareOutside}>📤 اشتراک به برنامههای دیگر</button>
      ${cancelButton()}`,
  };
});

export function openShare(shared: PortfolioPost): void {
  post = shared;
  search.text = "";
  sheet.open();
}

const keyOf = ({ key, id }: FriendEntry): string => key || id;

const captionOf = ({ caption }: PortfolioPost): string => (caption ? `: ${caption}` : "");

function shareWith(friend: FriendEntry) {
  // The sheet holds the post as it was on opening, and it may have been deleted since.
  if (!findPost(post.id)) return alert("پست پیدا نشد");
  const key = keyOf(friend);
  const name = friendLabel(friend);
  const text = `📎 پست از ${post.authorName || "کاربر"}${captionOf(post)}`;
  const thread = ChatStore.getOrCreateThread({ id: key, key, name });
  const message = ChatWS.sendMessage(thread.peerId, text, thread.id);
  // Leaves the sheet open and notes no share, so the user can try again.
  if (!message) return alert("حافظه گوشی پر است؛ پست ارسال نشد.");
  // without a network it waits with the other messages
  void sendCopy(thread, message);
  // Comes after the message is known to exist; the list would otherwise name shares that were
  // never made.
  noteShare(key, name);
  sheet.close();
  alert(`پست برای «${name}» ارسال شد`);
}

/**
 * Copies names and caption into the entry, so it stays readable if the post or the friend changes
 * later.
 */
function noteShare(toKey: string, toName: string): void {
  const viewer = getViewer();
  const shares = AppDB.list("postShareQueue");
  const share: PostShare = {
    id: newId("ps", takenIn(shares)),
    postId: post.id,
    toKey,
    toName,
    fromId: viewer.id,
    fromName: viewer.name,
    caption: post.caption ?? "",
    authorName: post.authorName ?? "",
    at: new Date().toISOString(),
  };
  AppDB.put("postShareQueue", [share, ...shares].slice(0, MOST_SHARES), { refused: "" });
}

/**
 * Tries the system's share dialog first, then the clipboard, and last a prompt from which the text
 * can be copied by hand.
 */
async function shareOutside(): Promise<void> {
  const text = `${post.authorName || "کاربر"}${captionOf(post)}\n— از اپ پلمارو`;
  sheet.close();
  try {
    // The `await` keeps a rejection inside this `try`; returning the bare promise would skip the
    // fallback. Nothing is awaited earlier, because browsers allow sharing only shortly after a
    // tap.
    return await navigator.share({ title: "پلمارو", text });
  } catch {
    // not there, or left: the text is on the clipboard instead
  }
  if (await copyText(text)) alert("متن پست کپی شد. میتوانید در تلگرام، واتساپ و… بچسبانید.");
  else prompt("کپی کنید:", text);
}
