import { publish } from "../common/publish.ts";
import { context, MIB, readAsDataUrl } from "./picture.ts";

/** Makes a long video smaller by playing it once onto a canvas and recording that. */

export interface VideoOptions {
  maxInputBytes?: number;
  videoBitsPerSecond?: number;
}

type VideoCallback = (dataUrl: string | null, bytes?: number) => void;

const SMALL_BYTES = 8 * MIB;
const FRAMES_PER_SECOND = 24;
const SLICE_MS = 200;
/** A recording that saves less than this share is not worth its loss. */
const WORTH_KEEPING = 0.98;
const RECORDINGS = ["video/webm;codecs=vp9", "video/webm;codecs=vp8"];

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
  if (file.size > SMALL_BYTES && typeof MediaRecorder === "function") {
    const recorded = await rerecorded(file, videoBitsPerSecond).catch(() => null);
    if (recorded?.size && recorded.size < file.size * WORTH_KEEPING) result = recorded;
  }
  const dataUrl = await readAsDataUrl(result);
  if (dataUrl === null) callback(null);
  else callback(dataUrl, result.size);
}

async function rerecorded(file: File, videoBitsPerSecond: number): Promise<Blob> {
  const address = URL.createObjectURL(file);
  const video = document.createElement("video");
  try {
    await firstFrame(video, address);
    return await record(video, videoBitsPerSecond);
  } finally {
    video.pause();
    video.removeAttribute("src");
    URL.revokeObjectURL(address);
  }
}

function firstFrame(video: HTMLVideoElement, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    video.onloadeddata = () => resolve();
    video.onerror = () => reject(new Error("unreadable video"));
    Object.assign(video, { muted: true, playsInline: true, preload: "auto", src: address });
  });
}

function record(video: HTMLVideoElement, videoBitsPerSecond: number): Promise<Blob> {
  const canvas = canvasFor(video);
  const drawing = context(canvas);
  const stream = canvas.captureStream(FRAMES_PER_SECOND);
  const sound = (video as { captureStream?: () => MediaStream }).captureStream?.().getAudioTracks()[0];
  if (sound) stream.addTrack(sound);
  const mimeType = RECORDINGS.find((type) => MediaRecorder.isTypeSupported(type)) ?? "video/webm";
  const recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond });
  const slices: Blob[] = [];

  return new Promise<Blob>((resolve, reject) => {
    const stop = () => recorder.state !== "inactive" && recorder.stop();
    const seconds = Number.isFinite(video.duration) && video.duration ? video.duration + 3 : 30;
    const timer = setTimeout(stop, Math.min(120, Math.max(15, seconds)) * 1000);
    const frame = () => {
      if (video.paused || video.ended) return stop();
      drawing.drawImage(video, 0, 0, canvas.width, canvas.height);
      requestAnimationFrame(frame);
    };
    recorder.ondataavailable = ({ data }) => data.size && slices.push(data);
    recorder.onerror = () => reject(new Error("recording failed"));
    recorder.onstop = () => {
      clearTimeout(timer);
      for (const track of stream.getTracks()) track.stop();
      resolve(new Blob(slices, { type: mimeType }));
    };
    recorder.start(SLICE_MS);
    video.currentTime = 0;
    video.play().then(frame, reject);
  });
}

/** At most 1280 by 720; encoders want even sides. */
function canvasFor({ videoWidth, videoHeight }: HTMLVideoElement): HTMLCanvasElement {
  const width = videoWidth || 1280;
  const height = videoHeight || 720;
  const scale = Math.min(1, 1280 / width, 720 / height);
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return Object.assign(document.createElement("canvas"), { width: even(width), height: even(height) });
}

publish("compressVideoFile", compressVideoFile);
