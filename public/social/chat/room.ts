import { html, nothing, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { getText, setText, takeText } from "../../common/texts.ts";
import { ChatStore } from "../../core/social/chat-store.ts";
import { byId, typedIn } from "../../ui/dom.ts";
import { face } from "../../ui/face.ts";
import { onLongPress } from "../../ui/long-press.ts";
import { mayClose } from "../../ui/sheets.ts";
import { dropRecording, recordingBar, toolButtons } from "./attachments.ts";
import { bubble } from "./bubble.ts";
import { answerAsDemo } from "./demo.ts";
import { openMessageActions } from "./message-actions.ts";
import { room, showRelayStatus } from "./open-room.ts";
import { NO_ROOM, sendInto, sendText } from "./sending.ts";

/** One conversation, over the whole screen. */

const STICKERS = "😀 😂 😍 🤩 😎 🤔 👍 👎 👏 🔥 ❤️ 💯 🙏 😅 😢 😡 🎉 ⚡ 🛠️ 🔌 💡 📐 🧰 ✅ ❌ ⭐ 🤝 💪".split(
  " ",
);
/** So many of the latest messages are drawn; the earlier ones join as the user reads back. */
const PORTION = 60;
const NEAR_TOP = 600;
const NEAR_END = 60;

/** How many of the earliest messages are not drawn yet. */
let earlier = 0;
/** The end is in view, and stays so when something is added or the keyboard opens. */
let atEnd = true;
/** The conversation's height when its place was last seen to. */
let height = 0;
let stickersOpen = false;
let closed = () => {};

let draft = "";
/** What is typed and not sent lies in the store too: it outlives the conversation, the page and the process. */
const draftKey = () => `chatDraft_${room.thread?.id}`;

export function openThread(id: string): void {
  const thread = ChatStore.listThreads().find((one) => one.id === id);
  if (!thread) return;
  if (room.thread?.id !== id) dropRecording();
  room.thread = thread;
  draft = getText(draftKey());
  ChatStore.markRead(id);
  earlier = Math.max(0, ChatStore.getMessages(id).length - PORTION);
  stickersOpen = false;
  byId("chatRoom").hidden = false;
  room.status = "";
  showRelayStatus();
  drawEnd();
}

export function closeRoom(): void {
  dropRecording();
  room.thread = null;
  byId("chatRoom").hidden = true;
  closed();
}

/** Binds the room once. `whenClosed` shows the list again. */
export function startRoom(whenClosed: () => void): void {
  closed = whenClosed;
  room.draw = draw;
  room.drawEnd = drawEnd;
  onLongPress(byId("chatRoom"), ".bubble", ({ dataset }) => openMessageActions(dataset.id!));
}

function draw(): void {
  const { thread, status } = room;
  if (!thread) return;
  const messages = ChatStore.getMessages(thread.id).slice(earlier);
  render(
    html`
      <header>
        <button class="icon-btn" type="button" aria-label="بازگشت" @click=${() => mayClose(byId("chatRoom")) && closeRoom()}>→</button>
        ${face(thread.peerName || "کاربر", thread.peerAvatar)}
        <div><b>${thread.peerName || "کاربر"}</b><small role="status">${status}</small></div>
      </header>
      <div id="roomMessages" @scroll=${scrolled}><div>
        ${messages.length ? repeat(messages, ({ id }) => id, bubble) : html`<p class="empty">اولین پیام را بنویسید</p>`}
      </div></div>
      <footer>
        ${stickersOpen ? stickerPanel() : nothing}
        ${recordingBar()}
        <div class="row">
          <button class="icon-btn" type="button" title="استیکر" aria-expanded=${stickersOpen} @click=${toggleStickers}>😀</button>
          ${toolButtons()}
        </div>
        <div class="row">
          <textarea id="messageText" rows="1" placeholder="پیام بنویسید..." aria-label="پیام" enterkeyhint="send"
            .value=${live(draft)} @input=${typed} @keydown=${enter}></textarea>
          <button class="btn-primary" type="button" @click=${sendTyped}>ارسال</button>
        </div>
      </footer>`,
    byId("chatRoom"),
  );
  holdPlace();
}

function drawEnd(): void {
  atEnd = true;
  draw();
}

function holdPlace(): void {
  const area = byId("roomMessages");
  if (atEnd) area.scrollTop = area.scrollHeight;
  // pictures that arrive and the keyboard change the heights later
  resized.observe(area);
  resized.observe(area.firstElementChild!);
}

const resized = new ResizeObserver(() => {
  const area = byId("roomMessages");
  height = area.scrollHeight;
  if (atEnd) area.scrollTop = area.scrollHeight;
});

function scrolled(): void {
  const area = byId("roomMessages");
  // a picture that has just arrived moved the end, not the reader
  if (area.scrollHeight === height) atEnd = area.scrollHeight - area.scrollTop - area.clientHeight < NEAR_END;
  if (!earlier || area.scrollTop > NEAR_TOP) return;
  earlier = Math.max(0, earlier - PORTION);
  const below = area.scrollHeight - area.scrollTop;
  draw();
  area.scrollTop = area.scrollHeight - below;
}

const stickerPanel = () =>
  html`<div class="stickers">${STICKERS.map(
    (sticker) => html`<button type="button" @click=${() => sendSticker(sticker)}>${sticker}</button>`,
  )}</div>`;

function toggleStickers(): void {
  stickersOpen = !stickersOpen;
  draw();
}

function sendSticker(sticker: string) {
  const { thread } = room;
  stickersOpen = false;
  if (!thread) return;
  if (!sendInto(thread, "", { type: "sticker", sticker })) alert(NO_ROOM);
}

function keepDraft(text: string): void {
  draft = text;
  if (text) setText(draftKey(), text);
  else takeText(draftKey());
}

function typed(event: Event): void {
  keepDraft(typedIn(event));
}

function enter(event: KeyboardEvent): void {
  if (event.key !== "Enter" || event.isComposing) return;
  event.preventDefault();
  sendTyped();
}

function sendTyped() {
  const { thread } = room;
  const text = byId<HTMLTextAreaElement>("messageText").value.trim();
  if (!thread || !text) return;
  keepDraft("");
  stickersOpen = false;
  const left = sendText(thread, text);
  if (left) {
    keepDraft(left);
    draw();
    return alert(NO_ROOM);
  }
  answerAsDemo(thread, text);
}
