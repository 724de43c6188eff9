import { html, nothing, type TemplateResult } from "lit-html";
import { type Recording, startRecording } from "../common/recorder.ts";
import type { Gathered, MediaItem } from "../common/records.ts";
import { attachmentsField, gather, sizeText } from "../media/attachments.ts";
import { chooseFile } from "../media/choose-file.ts";
import { readMediaFile, takeInPicture } from "../media/img-utils.ts";
import { pickAppPhoto } from "../media/pelmaro-images.ts";
import { MIB } from "../media/picture.ts";

/** The attachments that the form gathers. Their bodies go to the media store, where no record crowds them out. */

const PICTURE_BYTES = 400_000;
const VIDEO_NAME = /\.(mp4|mov|webm|mkv|3gp)$/i;
const VIDEO_FILES = "video/*,.mp4,.mov,.webm,.mkv,.3gp";
const AUDIO_FILES = "audio/*,.m4a,.mp3,.aac,.wav,.ogg,.3gp,.amr";

let recording: Recording | null = null;
/** The form for which the microphone is being asked for. */
let askedFor: Gathered | null = null;

/** The form is not stored without what is still on its way. */
export const attachmentsPending = ({ pending }: Gathered): number => pending + (recording ? 1 : 0);

/** Frees the microphone when the form closes over a running recording. */
export function dropRecording(): void {
  void recording?.stop();
  recording = askedFor = null;
}

export function attachmentFields(gathered: Gathered, redraw: () => void): TemplateResult {
  const ways = {
    "📷 گالری": () => takePhoto("gallery"),
    "📸 دوربین": () => takePhoto("camera"),
    "🎬 فیلم": () => takeFile(VIDEO_FILES),
    "🎙 صدا": () => startVoice(gathered, redraw),
    "📎 فایل": () => takeFile("*/*"),
  };
  return html`
    ${attachmentsField(gathered, ways, redraw, { note: sizeText })}
    ${recording ? recordingBar(() => void gather(gathered, stopVoice, redraw)) : nothing}`;
}

async function takePhoto(source: "gallery" | "camera"): Promise<MediaItem | null> {
  const photo = await pickAppPhoto({
    source,
    shape: "rect",
    maxSize: 1200,
    quality: 0.72,
    maxBytes: PICTURE_BYTES,
    title: "عکس کار",
  });
  return photo ? takeInPicture(photo, "job-photo.jpg") : null;
}

async function takeFile(accept: string, microphone = false): Promise<MediaItem | null> {
  return takeIn(await chooseFile({ accept, microphone }));
}

function takeIn(file: File | null): Promise<MediaItem | null> {
  const isVideo = !!file && (file.type.startsWith("video/") || VIDEO_NAME.test(file.name));
  return readMediaFile(file, undefined, {
    maxImageBytes: PICTURE_BYTES,
    maxVideoBytes: 300 * MIB,
    // some phones call a video recording of the older kind a sound
    ...(!isVideo && { maxAudioBytes: 8 * MIB }),
  });
}

/** Starts a recording, which `stopVoice` ends; where there is none to be had, a sound file is asked for instead. */
async function startVoice(gathered: Gathered, redraw: () => void): Promise<MediaItem | null> {
  if (recording || askedFor) return null;
  askedFor = gathered;
  let left = false;
  const started = await startRecording().finally(() => {
    left = askedFor !== gathered;
    if (!left) askedFor = null;
  });
  if (left) {
    if (typeof started !== "string") void started.stop();
    return null;
  }
  if (started === "refused") {
    const question =
      "ضبط مستقیم ممکن نشد.\n\nاز فایل صوتی گوشی استفاده شود؟\n(میتوانید با اپ ضبط گوشی صدا بگیرید و اینجا انتخاب کنید)";
    return confirm(question) ? takeFile(AUDIO_FILES, true) : null;
  }
  if (typeof started === "string") return takeFile(AUDIO_FILES, true);
  recording = started;
  redraw();
  return null;
}

async function stopVoice(): Promise<MediaItem | null> {
  const running = recording;
  recording = null;
  const sound = await running?.stop();
  if (!sound?.size) return null;
  const file = new File([sound], `voice-${Date.now()}.webm`, { type: sound.type });
  return readMediaFile(file, undefined, { maxAudioBytes: Number.POSITIVE_INFINITY });
}

const recordingBar = (stop: () => void) => html`<div class="recording-bar" role="status" data-added>
  <span>● در حال ضبط صدا…</span>
  <button type="button" @click=${stop}>توقف و ذخیره</button></div>`;
