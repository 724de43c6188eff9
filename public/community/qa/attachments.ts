import { html, type TemplateResult } from "lit-html";
import { type NoRecorder, type Recording, SPEECH_BITS, startRecording } from "../../common/recorder.ts";
import type { Gathered, MediaItem } from "../../common/records.ts";
import { attachmentRefusal, newBoardId } from "../../core/community/questions.ts";
import { attachmentsField, gather } from "../../media/attachments.ts";
import { chooseFile } from "../../media/choose-file.ts";
import { compressImageToLimit } from "../../media/img-utils.ts";
import { readAsDataUrl } from "../../media/picture.ts";
import { addedMark } from "../../ui/drawn-sheet.ts";

/** What a question or an answer carries. All of it is held inline, so it has to be small. */

const PICTURE_BYTES = 280_000;
/** Speech stays clear, and the longest recording keeps within what an attachment may have. */
const LONGEST_VOICE_MS = 150_000;

const FAULTS: Record<NoRecorder, string> = {
  missing: "ضبط صدا پشتیبانی نمیشود",
  refused: "اجازه میکروفون داده نشد",
  failed: "ضبط صدا فعال نشد",
};

let recording: { into: Gathered; voice: Recording; timer: ReturnType<typeof setTimeout> } | null = null;

/** An entry is not stored without the recording that runs for it. */
export const attachmentsPending = (into: Gathered): number =>
  into.pending + (recording?.into === into ? 1 : 0);

export function mediaFields(into: Gathered, redraw: () => void): TemplateResult {
  const running = recording?.into === into;
  return html`${addedMark(running)}${attachmentsField(
    into,
    {
      "📷 عکس": () => pickMedia(into, "image"),
      "🎬 فیلم": () => pickMedia(into, "video"),
      [running ? "⏹ توقف" : "🎙 صدا"]: () => toggleRecord(into, redraw),
      "📎 فایل": () => pickMedia(into, "file"),
    },
    redraw,
  )}`;
}

async function pickMedia({ media }: Gathered, kind: "image" | "video" | "file"): Promise<MediaItem | null> {
  const file = await chooseFile({ accept: kind === "file" ? "*/*" : `${kind}/*` });
  if (!file) return null;
  const picture = kind === "image" ? await compressImageToLimit(file, undefined, PICTURE_BYTES) : null;
  if (!picture) return fileToItem(media, file, kind);
  const item = { name: file.name || "photo.jpg", mime: "image/jpeg", size: picture.length };
  return accepted(media, { id: newBoardId(), kind, ...item, dataUrl: picture });
}

/** A file is not even read when it is too large. */
async function fileToItem(
  media: readonly MediaItem[],
  file: File,
  kind: MediaItem["kind"],
): Promise<MediaItem | null> {
  const refusal = attachmentRefusal(media, Math.ceil((file.size * 4) / 3));
  if (refusal) {
    alert(refusal);
    return null;
  }
  const dataUrl = await readAsDataUrl(file);
  if (!dataUrl) return null;
  const { name, type, size } = file;
  const mime = type || "application/octet-stream";
  return accepted(media, { id: newBoardId(), kind, name: name || `${kind}.bin`, mime, size, dataUrl });
}

function accepted(
  media: readonly MediaItem[],
  item: MediaItem & { id: string; dataUrl: string },
): MediaItem | null {
  const refusal = attachmentRefusal(media, item.dataUrl.length);
  if (refusal) alert(refusal);
  return refusal ? null : item;
}

/** Starts a recording for this entry, or ends the running one and takes it in. */
async function toggleRecord(into: Gathered, redraw: () => void): Promise<MediaItem | null> {
  if (recording) return stopVoice(into);
  // nobody speaks for minutes to learn that there is no room
  const refusal = attachmentRefusal(into.media, (LONGEST_VOICE_MS / 1000) * (SPEECH_BITS / 6));
  if (refusal) {
    alert(refusal);
    return null;
  }
  const voice = await startRecording();
  if (typeof voice === "string") {
    alert(FAULTS[voice]);
    return null;
  }
  const timer = setTimeout(() => void gather(into, () => stopVoice(into), redraw), LONGEST_VOICE_MS);
  recording = { into, voice, timer };
  if (closed.has(into)) dropVoice();
  redraw();
  return null;
}

async function stopVoice(into: Gathered): Promise<MediaItem | null> {
  const running = recording;
  recording = null;
  clearTimeout(running?.timer);
  const sound = await running?.voice.stop();
  if (!sound?.size || running?.into !== into) return null;
  return fileToItem(into.media, new File([sound], `voice-${Date.now()}.webm`, { type: sound.type }), "audio");
}

const closed = new WeakSet<Gathered>();

/** The sheet of this entry has closed, in whatever way: the microphone is free. */
export function closeMedia(into: Gathered): void {
  closed.add(into);
  if (recording?.into === into) dropVoice();
}

function dropVoice(): void {
  clearTimeout(recording?.timer);
  void recording?.voice.stop();
  recording = null;
}
