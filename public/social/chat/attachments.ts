/*
 * Turns a chosen file, the phone's position or a recording into a message for sendInto. Each tool
 * remembers the open thread at the tap and asks isStillOpen after its waits, so a late result is
 * dropped if the user has moved to another conversation. A running recording is the one thing kept
 * between taps: `voice` holds it, the tool button and the bar are drawn from it, and stopVoice
 * ends it whether it is sent or thrown away.
 */
import { html, nothing } from "lit-html";
import { currentPosition, positionLabel } from "../../common/position.ts";
import { type Recording, startRecording } from "../../common/recorder.ts";
import { sizeLabel } from "../../common/sizes.ts";
import { kindOfFile } from "../../core/social/chat-kinds.ts";
import type { ChatThread } from "../../core/social/chat-records.ts";
import { chooseFile } from "../../media/choose-file.ts";
import { isHeic } from "../../media/heic.ts";
import { NativeIO } from "../../media/native-io.ts";
import { encodeJpeg, loadElement, MIB, readAsDataUrl, release, scaled } from "../../media/picture.ts";
import { lengthLabel } from "./bubble.ts";
import { isStillOpen, room, showRelayStatus, showStatus } from "./open-room.ts";
import { sendInto } from "./sending.ts";

/** Files, positions and voice notes. */

const ASKED_ABOVE = 12 * MIB;
/**
 * In bytes. A picture up to this size keeps its original data, unless it is HEIC.
 */
const REDRAWN_ABOVE = 280_000;
const LONGEST_SIDE = 1280;
const QUALITY = 0.58;
const SOUND_FILES = "audio/*,.m4a,.mp3,.aac,.wav,.3gp";

/**
 * sendFile is wrapped in an arrow because the click event would otherwise arrive as `sound` and
 * count as true. The voice button's sign follows `voice`, so it changes only when the room is
 * redrawn.
 */
export const toolButtons = () => html`
  <button class="icon-btn" type="button" title="فایل / عکس / ویدیو" @click=${() => sendFile()}>📎</button>
  <button class="icon-btn" type="button" title="موقعیت" @click=${sendLocation}>📍</button>
  <button class="icon-btn" type="button" title="پیام صوتی" @click=${toggleVoice}>${voice ? "⏹" : "🎤"}</button>`;

/**
 * `sound` is set when toggleVoice could not use the microphone and offers a sound file in its
 * place.
 */
async function sendFile(sound = false): Promise<void> {
  const { thread } = room;
  if (!thread) return;
  const file = await chooseFile(sound ? { accept: SOUND_FILES, microphone: true } : { accept: "*/*" });
  if (!file || !isStillOpen(thread)) return;
  const question = `فایل حدود ${sizeLabel(file.size)} است و ممکن است روی حافظه مرورگر جا نشود. ادامه؟`;
  if (file.size > ASKED_ABOVE && !confirm(question)) return;
  // Browsers leave the type empty for files they don't know. The kind of message is derived from
  // this value, so it must not stay empty.
  const fileMime = file.type || (isHeic(file) ? "image/heic" : "application/octet-stream");
  const type = kindOfFile(fileMime);
  // Only images try the smaller version. When that gives null, and for all other kinds, the file
  // is read as it is.
  const fileData = (type === "image" && (await smallPicture(file))) || (await readAsDataUrl(file));
  if (!fileData) return alert("خواندن فایل ناموفق بود");
  if (!isStillOpen(thread)) return;
  const isStored = sendInto(thread, "", {
    type,
    fileName: file.name,
    fileMime,
    fileData,
    fileSize: file.size,
  });
  if (!isStored) alert("ذخیره فایل ممکن نشد (حجم زیاد). فایل کوچکتری امتحان کنید.");
}

/** A large photo, or one that only some phones can show, as a smaller JPEG; null for one that goes as it is. */
async function smallPicture(file: File): Promise<string | null> {
  // A JPEG of 200,000 bytes goes unchanged, a HEIC of the same size is redrawn, and so is a JPEG
  // of 300,000.
  if (file.size <= REDRAWN_ABOVE && !isHeic(file)) return null;
  try {
    const loaded = await loadElement(file);
    try {
      return encodeJpeg(scaled(loaded.img, LONGEST_SIDE), QUALITY);
    } finally {
      // Runs after the drawing is encoded, and also when that fails, so the loaded picture is let
      // go either way.
      release(loaded);
    }
  } catch {
    // A picture that can't be loaded or drawn is no failure of sending: the caller then takes the
    // original file.
    return null;
  }
}

async function sendLocation(): Promise<void> {
  const { thread } = room;
  if (!thread) return;
  NativeIO.requestLocationPermission();
  showStatus("در حال دریافت موقعیت…");
  try {
    const { latitude: lat, longitude: lng } = await currentPosition();
    if (!isStillOpen(thread)) return;
    const place = { lat, lng, locLabel: positionLabel({ lat, lng }), text: "موقعیت مکانی" };
    if (!sendInto(thread, "", { type: "location", ...place })) alert("ارسال موقعیت ناموفق بود");
  } catch {
    if (!isStillOpen(thread)) return;
    alert(
      "دسترسی به موقعیت ممکن نشد. اجازه موقعیت را در تنظیمات گوشی برای پلمارو روشن کنید و GPS را فعال کنید.",
    );
  } finally {
    // Runs after success, failure and the early returns, and replaces the "receiving" line.
    // Another conversation's status is left alone.
    if (isStillOpen(thread)) showRelayStatus();
  }
}

interface Voice {
  recording: Recording;
  thread: ChatThread;
  startedAt: number;
  timer: ReturnType<typeof setInterval>;
}

let voice: Voice | null = null;
/**
 * True while startRecording is pending, when `voice` is still null. Without it a second tap would
 * start a second recording, and the first could no longer be stopped.
 */
let starting = false;

const UNABLE = {
  missing: "ضبط صدا در این محیط پشتیبانی نمیشود",
  failed: "شروع ضبط ممکن نشد",
};

async function toggleVoice(): Promise<void> {
  if (voice) return stopVoice(true);
  const { thread } = room;
  if (!thread || starting) return;
  starting = true;
  // Cleared on a rejection too, or the button would stay dead.
  const recording = await startRecording().finally(() => {
    starting = false;
  });
  if (recording === "refused") {
    if (confirm("ضبط مستقیم ممکن نشد.\nاز فایل صوتی گوشی انتخاب شود؟")) await sendFile(true);
  } else if (typeof recording === "string") alert(UNABLE[recording]);
  else if (!isStillOpen(thread)) void recording.stop();
  else {
    // The redraw four times a second moves the clock in recordingBar; stopVoice must clear the
    // timer.
    voice = { recording, thread, startedAt: Date.now(), timer: setInterval(() => room.draw(), 250) };
    room.draw();
  }
}

async function stopVoice(send: boolean): Promise<void> {
  if (!voice) return;
  const { recording, thread, startedAt, timer } = voice;
  clearInterval(timer);
  // Emptied before the first wait, so a second tap or a closing room finds nothing to stop and the
  // recording can't be sent twice.
  voice = null;
  room.draw();
  const sound = await recording.stop();
  if (!send || !sound.size || !isStillOpen(thread)) return;
  // Whole seconds, never under one: 0.3 s rounds to 0 and is lifted to 1, while 7.6 s becomes 8.
  const duration = Math.max(1, Math.round((Date.now() - startedAt) / 1000));
  const fileData = await readAsDataUrl(sound);
  if (!isStillOpen(thread)) return;
  const content = {
    fileData: fileData ?? "",
    fileMime: sound.type,
    fileSize: sound.size,
    fileName: "voice.webm",
  };
  if (!sendInto(thread, "", { type: "voice", ...content, duration })) alert("ارسال پیام صوتی ناموفق بود");
}

/** Frees the microphone when the conversation is left. */
export const dropRecording = (): void => void stopVoice(false);

/**
 * Drawn as part of the room; it reads the elapsed time anew at each redraw.
 */
export function recordingBar() {
  if (!voice) return nothing;
  const seconds = (Date.now() - voice.startedAt) / 1000;
  return html`<div class="row recording-bar" role="status" data-added>
    <span>● در حال ضبط… ${seconds < 0.25 ? "۰:۰۰" : lengthLabel(seconds)}</span>
    <button class="btn-primary" type="button" @click=${() => stopVoice(true)}>ارسال</button>
    <button class="btn-neutral" type="button" @click=${() => stopVoice(false)}>لغو</button>
  </div>`;
}
