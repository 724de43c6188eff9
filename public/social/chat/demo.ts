/*
 * Keeps a practice contact whose messages are made on the phone and put into ChatStore as if
 * received. demoThread sets up the friend, the thread and the greeting; after that, answerAsDemo
 * replies to texts typed in that thread.
 */
import type { ChatThread } from "../../core/social/chat-records.ts";
import { ChatStore } from "../../core/social/chat-store.ts";
import { loadFriends, saveFriends } from "../../core/social/friends.ts";
import { isStillOpen, room } from "./open-room.ts";

/** A contact that answers by itself, to try the chat without a friend. */

const CONTACT = { id: "demo_bot_pelmaro", name: "همکار آزمایشی", key: "demo", avatar: "" };
const GREETING = "سلام! من مخاطب آزمایشیام. هرچی بفرستی جواب میدم تا چت را تست کنی.";

/**
 * The first entry that fits wins, so "hello test" gets the greeting. Words are searched inside the
 * lower-cased text, therefore Latin ones must be written in lower case here.
 */
const ANSWERS: readonly [words: string[], answer: string][] = [
  [["سلام", "درود", "hi", "hello"], "سلام، خوش اومدی 👋 چت درست کار میکنه."],
  [["خوبی", "حالت"], "من ربات تستام؛ همیشه آمادهام!"],
  [["تست", "test"], "تست اوکی بود ✅ پیامها روی همین گوشی ذخیره شدن."],
  [["خداحافظ", "بای", "bye"], "خداحافظ! با دکمه چت آزمایشی هر وقت خواستی برگرد."],
];

/** The conversation with the contact, who greets first. */
export function demoThread(): ChatThread {
  const friends = loadFriends();
  // Either a matching id or a matching key counts as present, so repeated use adds no second
  // entry.
  if (!friends.some(({ id, key }) => id === CONTACT.id || key === CONTACT.key)) {
    saveFriends([{ ...CONTACT, note: "مخاطب تست چت", addedAt: new Date().toISOString() }, ...friends]);
  }
  const thread = ChatStore.getOrCreateThread(CONTACT);
  // Greets only in an empty thread; opening it again adds nothing.
  if (!ChatStore.getMessages(thread.id).length) ChatStore.receive(thread.id, CONTACT, GREETING);
  return thread;
}

export const isDemo = ({ peerId }: ChatThread): boolean => peerId === CONTACT.id;

/** Answers a text that went to the contact; nobody else is answered. */
export function answerAsDemo(thread: ChatThread, text: string): void {
  if (!isDemo(thread)) return;
  setTimeout(
    () => {
      // The answer comes after 0.5 to 1.2 seconds. If the user has left by then, it is dropped.
      if (!isStillOpen(thread)) return;
      ChatStore.receive(thread.id, CONTACT, answerTo(text));
      // The answer is on the screen already, so it must not count as unread.
      ChatStore.markRead(thread.id);
      room.draw();
    },
    500 + Math.random() * 700,
  );
}

function answerTo(text: string): string {
  const lower = text.toLowerCase();
  const fitting = ANSWERS.find(([words]) => words.some((word) => lower.includes(word)));
  const others = [
    `دریافت شد: «${text.slice(0, 40)}»`,
    "پیامت رسید. این پاسخ خودکار تست است.",
    "آها، متوجه شدم. (پاسخ آزمایشی)",
    "خوبه، ادامه بده تا ارسال و نمایش را چک کنی.",
  ];
  // The index runs from 0 to 3, so there is always an answer.
  return fitting?.[1] ?? others[Math.floor(Math.random() * others.length)]!;
}
