import { settings } from "./settings.ts";

/** What the player hears, feels and reads beside the board. */

export { toast } from "../ui/toast.ts";

/** Opened with the first tone and kept: opening one halts the game. */
let output: AudioContext | undefined;

export function beep(good: boolean): void {
  if (!settings().sound) return;
  try {
    output ??= new AudioContext();
    // an earlier page or call may have put it to sleep
    void output.resume();
    const tone = output.createOscillator();
    const volume = output.createGain();
    tone.frequency.value = good ? 720 : 160;
    volume.gain.value = 0.05;
    tone.connect(volume).connect(output.destination);
    tone.start();
    tone.stop(output.currentTime + (good ? 0.08 : 0.14));
  } catch {
    // a game goes on without sound
  }
}

export function vibe(ms = 70): void {
  if (settings().vibrate) navigator.vibrate?.(ms);
}
