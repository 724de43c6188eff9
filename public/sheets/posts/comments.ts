import { html } from "lit-html";
import { timeAgo } from "../../common/time-ago.ts";
import { syncEngage } from "../../core/community/engage.ts";
import { findPost } from "../../core/community/own-posts.ts";
import { commentOn, commentsOf, type PostComment } from "../../core/community/posts.ts";
import { getViewer } from "../../core/community/viewer.ts";
import { formSheet } from "../../ui/drawn-sheet.ts";
import { field } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";

/** What people say of a post. */

/** A comment that is being written. */
export interface Draft {
  text: string;
}

/** Puts the viewer's comment under a post. What he wrote stays in its field until it is stored. */
export function sendComment(id: string, draft: Draft, changed: () => void): void {
  const text = draft.text.trim();
  const post = commentOn(id, getViewer(), text);
  if (!post) return;
  draft.text = "";
  void syncEngage(post, "comment", { text });
  changed();
}

let discussed = "";
let tell = () => {};
const draft: Draft = { text: "" };

const sheet = formSheet("postComments", () => {
  const post = findPost(discussed);
  const said = post ? commentsOf(post) : [];
  return {
    title: "نظرات",
    body: said.length ? said.map(line) : html`<p class="empty">هنوز نظری نیست</p>`,
    actions: html`<div class="row">${field("", draft, "text", { placeholder: "نظر..." })}
      <button class="btn-primary" type="button" @click=${() => sendComment(discussed, draft, tell)}>ارسال</button></div>`,
  };
});

const line = ({ authorName, text, at }: PostComment) =>
  html`<div class="comment"><b><bdi>${written(authorName || "کاربر")}</bdi></b> <bdi>${written(text)}</bdi><br><small>${timeAgo(at)}</small></div>`;

/** `changed` is told of each new comment. */
export function openComments(id: string, changed: () => void): void {
  discussed = id;
  tell = changed;
  draft.text = "";
  sheet.open();
}
