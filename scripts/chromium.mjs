// Finds the browser for the tests: the setting CHROMIUM, else one on PATH; as root on Debian it installs one.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { run } from "./setup.mjs";

const EMOJI_FONT = "fonts-noto-color-emoji";
/** The first draws no window and starts in half the time. */
const NAMES = [
  "chromium-headless-shell",
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "chrome",
];

export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    for (const name of NAMES) if (existsSync(join(folder, name))) return join(folder, name);
  }
  return null;
}

export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  for (const name of NAMES.slice(0, 2)) {
    // with an emoji font, as every phone has one
    install(name, EMOJI_FONT);
    const installed = findChromium();
    if (installed) return installed;
  }
  console.error("The browser tests need Chromium: install it, or name its file in the setting CHROMIUM.");
  process.exit(1);
}

/** Without an emoji font the browser searches all others for each sign, which no phone does: times mislead. */
export function ensureEmojiFont() {
  const hasFont = () => spawnSync("fc-list", [":charset=1f464"], { encoding: "utf8" }).stdout?.trim();
  if (process.platform !== "linux" || hasFont()) return;
  install(EMOJI_FONT);
  if (!hasFont()) console.warn("No emoji font is installed: pages take longer to lay out than on a phone.");
}

function install(...packages) {
  if (process.getuid?.() !== 0 || spawnSync("apt-get", ["--version"]).status !== 0) return;
  console.log(`Installing ${packages.join(" and ")}…`);
  run("apt-get", ["update", "-qq"]);
  run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages], {
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
}
