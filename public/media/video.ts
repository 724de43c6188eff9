/*
 * Turns a picked video into a data URL, recording it anew first when it is large. A small file is
 * read as it stands; a larger one is loaded into a video element, played onto a canvas and
 * captured by a recorder, whose slices are joined into one Blob. The recording takes as long as
 * the playback and needs the page visible throughout. A failed recording does not fail the
 * compression, which then goes on with the file as it came.
 */
import { publish } from "../common/publish.ts";
import { context, MIB, readAsDataUrl } from "./picture.ts";

/** Makes a long video smaller by playing it once onto a canvas and recording that. */

export interface VideoOptions {
  maxInputBytes?: number;
  videoBitsPerSecond?: number;
}

/**
 * Gets null when there is no file, when it is over the limit or when it cannot be read. The bytes
 * count the binary result, not the longer base64 text.
 */
type VideoCallback = (dataUrl: string | null, bytes?: number) => void;

/** How a video is recorded anew. */
export interface Recording {
  /** The box that its pictures fit into. */
  width: number;
  height: number;
  framesPerSecond: number;
  videoBitsPerSecond: number;
  audioBitsPerSecond?: number;
  /** What is longer is cut. */
  mostSeconds: number;
  types: readonly string[];
}

const SMALL_BYTES = 8 * MIB;
const SLICE_MS = 200;
/** What the recorder may take beyond the video's own length. */
const LATE_SECONDS = 5;
/** A recording that saves less than this share is not worth its loss. */
const WORTH_KEEPING = 0.98;
const HALF_HD = {
  width: 1280,
  height: 720,
  framesPerSecond: 24,
  mostSeconds: 120,
  types: ["video/webm;codecs=vp9", "video/webm;codecs=vp8", "video/webm"],
};

export async function compressVideoFile(
  file: File | null | undefined,
  callback: VideoCallback,
  { maxInputBytes = 300 * MIB, videoBitsPerSecond = 1_200_000 }: VideoOptions = {},
): Promise<void> {
  if (!file) return callback(null);
  if (file.size > maxInputBytes) {
    alert("ویدیو بیشتر از ۳۰۰ مگابایت است.");
    return callback(null);
  }
  let result: Blob = file;
  if (file.size > SMALL_BYTES) {
    // Every failure becomes null here, a page left meanwhile included, so the reasons that the
    // recording throws are not shown on this path.
    const recorded = await rerecorded(file, { ...HALF_HD, videoBitsPerSecond }).catch(() => null);
    // A file of 100 MiB gives way only to a recording below 98 MiB.
    if (recorded?.size && recorded.size < file.size * WORTH_KEEPING) result = recorded;
  }
  const dataUrl = await readAsDataUrl(result);
  if (dataUrl === null) callback(null);
  else callback(dataUrl, result.size);
}

/** Fails with a reason for the user; with an "AbortError" when the page was left alone meanwhile. */
export async function rerecorded(file: Blob, recording: Recording): Promise<Blob> {
  if (typeof MediaRecorder !== "function" || !HTMLCanvasElement.prototype.captureStream) {
    throw new Error("این مرورگر فشردهسازی ویدیو را پشتیبانی نمیکند؛ ویدیو را کوتاهتر کنید.");
  }
  // The first supported type wins, so the list runs from the most wanted to the least.
  const mimeType = recording.types.find((type) => MediaRecorder.isTypeSupported(type));
  if (!mimeType) throw new Error("مرورگر خروجی فشرده WebM را پشتیبانی نمیکند.");
  const address = URL.createObjectURL(file);
  const video = document.createElement("video");
  try {
    await firstFrame(video, address);
    const recorded = await record(video, mimeType, recording);
    if (!recorded.size) throw new Error("فشردهسازی ویدیو خروجی خالی ساخت.");
    return recorded;
  } finally {
    // Runs after success and failure alike. The element lets go of the address before it is
    // revoked.
    video.pause();
    video.removeAttribute("src");
    URL.revokeObjectURL(address);
  }
}

function firstFrame(video: HTMLVideoElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    video.onloadeddata = () => resolve();
    video.onerror = () =>
      reject(new Error("ویدیو در این مرورگر قابل خواندن نیست؛ MP4 با کدک H.264 را امتحان کنید."));
    // Properties are assigned in the order written, so the source comes last, when the handlers
    // and the muting are already in place. Browsers commonly block unmuted playback that no tap
    // started.
    Object.assign(video, { muted: true, playsInline: true, preload: "auto", src: address });
  });
}

function record(video: HTMLVideoElement, mimeType: string, recording: Recording): Promise<Blob> {
  const { framesPerSecond, videoBitsPerSecond, audioBitsPerSecond, mostSeconds } = recording;
  const canvas = canvasFor(video, recording);
  const drawing = context(canvas);
  const stream = canvas.captureStream(framesPerSecond);
  // Not every browser can capture a video element. Without that, or without an audio track, the
  // recording is silent.
  const sound = (video as { captureStream?: () => MediaStream }).captureStream?.().getAudioTracks()[0];
  if (sound) stream.addTrack(sound);
  const recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond, audioBitsPerSecond });
  const slices: Blob[] = [];
  const left = new AbortController();

  return new Promise<Blob>((resolve, reject) => {
    // The timer, the end of the video and an abort can all ask for a stop, and stopping an
    // inactive recorder would throw.
    const stop = () => recorder.state !== "inactive" && recorder.stop();
    // A clip of 20 seconds is stopped after 25 at the latest; one of 200 seconds, or of unknown
    // length, at `mostSeconds`.
    const seconds = Number.isFinite(video.duration) ? video.duration + LATE_SECONDS : mostSeconds;
    const timer = setTimeout(stop, Math.min(mostSeconds, seconds) * 1000);
    const abort = () => {
      // Must come before the stop: a promise settles once, so the partial Blob that `onstop`
      // resolves with is then ignored.
      reject(new DOMException("the page was left", "AbortError"));
      stop();
    };
    const frame = () => {
      // Checked before the pause, because a video that has ended also counts as paused and would
      // otherwise be taken for an abort. The stop makes the recorder inactive at once, so the next
      // line ends the loop.
      if (video.ended) stop();
      if (recorder.state === "inactive") return;
      if (video.paused || document.hidden) return abort();
      drawing.drawImage(video, 0, 0, canvas.width, canvas.height);
      requestAnimationFrame(frame);
    };
    // no pictures are drawn on a page that nobody sees: the rest would stand still
    document.addEventListener("visibilitychange", abort, { signal: left.signal });
    recorder.ondataavailable = ({ data }) => data.size && slices.push(data);
    recorder.onerror = () => reject(new Error("VIDEO_TRANSCODE_FAILED"));
    // The recorder hands over its last slice before this event, so the Blob is complete. The
    // timer, the visibility listener and the tracks are released here for every way of stopping.
    recorder.onstop = () => {
      clearTimeout(timer);
      left.abort();
      for (const track of stream.getTracks()) track.stop();
      resolve(new Blob(slices, { type: mimeType }));
    };
    recorder.start(SLICE_MS);
    video.currentTime = 0;
    if (document.hidden) abort();
    // Drawing begins only once playback has, since a frame that finds the video paused aborts.
    video.play().then(frame, () => {
      reject(new Error("برای فشردهسازی، پخش ویدیو توسط مرورگر مسدود شد."));
      stop();
    });
  });
}

/** Encoders want even sides. */
function canvasFor({ videoWidth, videoHeight }: HTMLVideoElement, box: Recording): HTMLCanvasElement {
  const width = videoWidth || 640;
  const height = videoHeight || 360;
  const scale = Math.min(1, box.width / width, box.height / height);
  // For a box of 1280 by 720, a video of 1080 by 1920 is scaled by 0.375 to 405 by 720, and the
  // odd width is rounded to 406.
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return Object.assign(document.createElement("canvas"), { width: even(width), height: even(height) });
}

publish("compressVideoFile", compressVideoFile);
