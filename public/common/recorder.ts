import { phonePlugins } from "./phone.ts";

/** Why there is no recording: the web view can't record, the microphone was refused, or its recorder does not start. */
export type NoRecorder = "missing" | "refused" | "failed";

export interface Recording {
  /** Ends the recording, frees the microphone and gives what was recorded. */
  stop(): Promise<Blob>;
}

const TYPES = [
  "audio/webm;codecs=opus",
  "audio/webm",
  "audio/mp4",
  "audio/aac",
  "audio/3gpp",
  "audio/ogg",
  "audio/amr",
];
/** Plenty for speech, a second; recorders take five times as much by themselves. */
export const SPEECH_BITS = 24_000;
/** Tried in turn: some phones refuse the microphone with one setting and give it with another. */
const MICROPHONE: (boolean | MediaTrackConstraints)[] = [
  true,
  { echoCancellation: false },
  { echoCancellation: true, noiseSuppression: true },
];
/** The phone's permission dialog has to be gone before the microphone is asked for. */
const AFTER_DIALOG_MS = 300;

export async function startRecording(): Promise<Recording | NoRecorder> {
  const permissions = phonePlugins().Permissions;
  if (permissions?.request) {
    try {
      await permissions.request({ name: "microphone" });
    } catch {
      // a refusal shows when the microphone is asked for
    }
    await new Promise((resolve) => setTimeout(resolve, AFTER_DIALOG_MS));
  }
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === "undefined") return "missing";
  const stream = await openMicrophone();
  if (!stream) return "refused";
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  const recorder = makeRecorder(stream);
  if (!recorder) {
    release();
    return "failed";
  }
  const slices: Blob[] = [];
  recorder.ondataavailable = ({ data }) => void (data.size && slices.push(data));
  // also ends by itself, when the phone takes the microphone away
  const stopped = new Promise<Blob>((resolve) => {
    recorder.onstop = () => {
      release();
      resolve(new Blob(slices, { type: recorder.mimeType || "audio/webm" }));
    };
  });
  recorder.start(200);
  return {
    stop() {
      if (recorder.state !== "inactive") recorder.stop();
      return stopped;
    },
  };
}

async function openMicrophone(): Promise<MediaStream | null> {
  for (const audio of MICROPHONE) {
    try {
      return await navigator.mediaDevices.getUserMedia({ audio });
    } catch {
      // the next setting may do
    }
  }
  return null;
}

function makeRecorder(stream: MediaStream): MediaRecorder | null {
  const mimeType = TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  for (const options of [{ mimeType, audioBitsPerSecond: SPEECH_BITS }, {}]) {
    try {
      return new MediaRecorder(stream, options);
    } catch {
      // the recorder's own type is left
    }
  }
  return null;
}
