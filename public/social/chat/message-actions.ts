/*
 * Offers the actions for one message in a sheet, with a second sheet for editing. `chosen` keeps
 * the message's id while either is open, and `edited` the text being changed. Changes for both
 * sides go to ChatStore first and to the relay after, then the room is redrawn.
 */
import { html, nothing } from "lit-html";
import { isWithdrawn } from "../../core/social/chat-records.ts";
import { ChatStore, isOwn } from "../../core/social/chat-store.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { cancelButton, closeButton, formSheet, listSheet } from "../../ui/drawn-sheet.ts";
import { field } from "../../ui/fields.ts";
import { room } from "./open-room.ts";

/** What can be done with one message: editing it, removing it here, withdrawing it on both sides. */

let chosen = "";
const edited = { text: "" };

/**
 * Looked up at each use, so the sheets work with the message as it is stored now, and get
 * undefined when it or the room is gone.
 */
const message = () => (room.thread ? ChatStore.getMessageRaw(room.thread.id, chosen) : undefined);

export function openMessageActions(id: string): void {
  chosen = id;
  const found = message();
  if (found && !isWithdrawn(found)) actions.open();
}

const actions = listSheet("messageActions", () => {
  const found = message();
  if (!found) return null;
  const own = isOwn(found);
  const entry = (label: string, act: () => void, danger = false) =>
    html`<button type="button" class="wide ${danger ? "btn-danger" : "btn-neutral"}" @click=${act}>${label}</button>`;
  // Only the user's own messages can be withdrawn for both sides, and of those only texts can be
  // edited.
  return {
    title: "پیام",
    body: html`<div class="stack">
      ${own && found.type === "text" ? entry("✏️ ویرایش", startEdit) : nothing}
      ${entry("🗑️ حذف فقط برای من", deleteForMe)}
      ${own ? entry("🗑️ حذف برای هر دو طرف", deleteForAll, true) : nothing}
      ${closeButton()}
    </div>`,
  };
});

function deleteForMe(): void {
  actions.close();
  if (room.thread) ChatStore.deleteForMe(room.thread.id, chosen);
  room.draw();
}

function deleteForAll(): void {
  const { thread } = room;
  if (!thread || !confirm("این پیام برای هر دو طرف حذف شود؟")) return;
  actions.close();
  // The relay hears of it only if the store made the change, so the peer doesn't lose a message
  // that stays here.
  if (ChatStore.deleteForAll(thread.id, chosen)) {
    ChatWS.sendDeleteForAll(thread.peerId, chosen, thread.id);
  }
  room.draw();
}

const editor = formSheet("messageEditor", () => ({
  title: "ویرایش پیام",
  body: field("", edited, "text", { lines: 4, placeholder: "پیام" }),
  actions: html`<button class="btn-primary" type="button" @click=${saveEdit}>ذخیره</button>${cancelButton()}`,
}));

function startEdit(): void {
  // Filled before the editor opens, because its field shows `edited`.
  edited.text = message()?.text ?? "";
  actions.close();
  editor.open();
}

function saveEdit() {
  const { thread } = room;
  // A refused change leaves the editor open with the typed text, and nothing goes to the peer.
  if (!thread || !ChatStore.editMessage(thread.id, chosen, edited.text)) return alert("ویرایش ممکن نشد");
  ChatWS.sendEdit(thread.peerId, chosen, edited.text.trim());
  editor.close();
  room.draw();
}
