import { settings } from "./settings.ts";

/** What the player hears, feels and reads beside the board. */

const TOAST_MS = 1600;
let hiding: ReturnType<typeof setTimeout> | undefined;

export function toast(text: string): void {
  let box = document.getElementById("gameToast");
  if (!box) {
    box = document.createElement("div");
    box.id = "gameToast";
    box.className = "toast";
    box.setAttribute("role", "status");
    document.body.append(box);
  }
  box.textContent = text;
  box.hidden = false;
  clearTimeout(hiding);
  hiding = setTimeout(() => {
    box.hidden = true;
  }, TOAST_MS);
}

export function beep(good: boolean): void {
  if (!settings().sound) return;
  try {
    const output = new AudioContext();
    const tone = output.createOscillator();
    const volume = output.createGain();
    tone.frequency.value = good ? 720 : 160;
    volume.gain.value = 0.05;
    tone.connect(volume).connect(output.destination);
    tone.onended = () => void output.close();
    tone.start();
    tone.stop(output.currentTime + (good ? 0.08 : 0.14));
  } catch {
    // a game goes on without sound
  }
}

export function vibe(ms = 70): void {
  if (settings().vibrate) navigator.vibrate?.(ms);
}
