/*
 * Offers the actions on one post in a menu sheet, and a second sheet for reporting it.
 * openPostMenu() records the post's id and the caller's callbacks in module state, and both sheets
 * and all actions work from these. Changes are made to the local store first and told to the
 * caller, and only then sent to the server without making the user wait.
 */
import { html, nothing } from "lit-html";
import { isAdmin } from "../common/role.ts";
import { onlineService } from "../core/community/engage.ts";
import { deletePost, findPost, setVisibility } from "../core/community/own-posts.ts";
import { reportPost } from "../core/community/post-reports.ts";
import { isSaved, type PortfolioPost, unsavePost } from "../core/community/posts.ts";
import { sendDeletions } from "../core/community/unsent.ts";
import { isOwner } from "../core/community/viewer.ts";
import { sendPost } from "../sheets/posts/sending.ts";
import { cancelButton, formSheet, listSheet } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { openEdit } from "./composer.ts";

/** What can be done with a post besides liking it. */

let chosen = "";
let told: Told;

interface Told {
  changed(): void;
  /** The post was saved in the composer. */
  edited(post: PortfolioPost): void;
}

const menu = listSheet("postMenu", () => {
  const post = findPost(chosen);
  // The post may have been deleted since the menu was asked for; there is nothing to offer then.
  if (!post) return null;
  const mine = isOwner(post);
  const entry = (label: string, act: (post: PortfolioPost) => void, look = "btn-neutral") =>
    html`<button class=${look} type="button" @click=${() => {
      menu.close();
      act(post);
    }}>${label}</button>`;
  return {
    title: "گزینههای پست",
    body: html`<div class="action-list">
      ${
        mine
          ? html`
            ${entry("✏️ ویرایش پست", ({ id }) => openEdit(id, told.edited))}
            ${entry("🔒 فقط شخصی", (one) => menuSetVis(one, "personal"))}
            ${entry("👥 خصوصی (دوستان)", (one) => menuSetVis(one, "private"))}
            ${entry("🌐 عمومی", (one) => menuSetVis(one, "public"))}
            ${entry("🗑 حذف پست", delItem, "btn-danger")}`
          : nothing
      }
      ${!mine && isAdmin() ? entry("🗑 حذف پست (مدیر)", delItem, "btn-danger") : nothing}
      ${entry("🚩 ارسال گزارش", menuReport)}
      ${isSaved(post.id) ? entry("🔖 حذف از لیست ذخیره", menuUnsave) : nothing}
    </div>`,
    actions: cancelButton(),
  };
});

export function openPostMenu(id: string, by: Told): void {
  chosen = id;
  told = by;
  menu.open();
}

function menuSetVis({ id, privateUsers }: PortfolioPost, visibility: "personal" | "private" | "public") {
  // for whom is chosen first; until then the post stays as it is
  if (visibility === "private" && !privateUsers?.length) return openEdit(id, told.edited, "private");
  // When the change could not be stored, the caller is not told and nothing is sent.
  if (!setVisibility(id, visibility)) return;
  told.changed();
  void sendPost(id);
}

/**
 * The post leaves the screen as soon as it is deleted locally. The server is asked afterwards, and
 * a failure there is not shown.
 */
async function delItem(post: PortfolioPost): Promise<void> {
  if (!confirm("حذف این نمونه کار؟") || !deletePost(post)) return;
  told.changed();
  await onlineService()
    .then((online) => sendDeletions(online.deletePost))
    .catch(() => {});
}

function menuUnsave({ id }: PortfolioPost): void {
  unsavePost(id);
  told.changed();
}

/**
 * Replaced by a new object for each report, so text from an earlier one does not reappear. The
 * sheet reads the variable on drawing and thus binds its field to the new object.
 */
let report = { text: "" };

const reportSheet = formSheet("postReport", () => ({
  title: "گزارش پست",
  body: field("", report, "text", { placeholder: "توضیح گزارش...", lines: 4 }),
  actions: html`<button class="btn-primary" type="button" @click=${submitPostReport}>ارسال</button>${cancelButton()}`,
}));

function menuReport(): void {
  report = { text: "" };
  reportSheet.open();
}

function submitPostReport() {
  const text = report.text.trim();
  if (!text) return alert("توضیح گزارش را بنویسید");
  // When the report cannot be stored, the sheet stays open and the text is kept.
  if (!reportPost(chosen, text)) return alert("گزارش ثبت نشد؛ حافظه گوشی پر است.");
  reportSheet.close();
  alert("گزارش ارسال شد");
}
