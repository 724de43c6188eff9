import { publish, published } from "../common/publish.ts";
import { getText, setText } from "../common/texts.ts";
import { THEMES, type ThemeId } from "./palette.ts";
import { themeLayer } from "./theme-layer.ts";

/** The look that every page wears: one of three colour themes, by day or by night. */

const THEME_KEY = "dashTheme";
const DAY_KEY = "dashProDay";
const LAYER_ID = "pelmaro-force-theme";
const MARKS = [...THEMES.map((id) => `theme-${id}`), "mode-day", "mode-night"];

const labels: Record<ThemeId, string> = { pro: "حرفهای", neon: "ولتاژ نئون", ocean: "اقیانوس آرام" };

/** The look last applied in full. */
let applied = "";
/** The last layer: the same look is applied several times while a page starts. */
let layerText = { look: "", text: "" };

const isTheme = (id: unknown): id is ThemeId => (THEMES as readonly unknown[]).includes(id);

function get(): ThemeId {
  const stored = getText(THEME_KEY);
  if (isTheme(stored)) return stored;
  setText(THEME_KEY, "pro");
  return "pro";
}

function isDay(): boolean {
  const stored = getText(DAY_KEY);
  if (stored !== "0" && stored !== "1") setText(DAY_KEY, "0");
  return stored === "1";
}

function apply(force = false): void {
  const id = get();
  const day = isDay();
  const key = id + (day ? "-d" : "-n");
  if (!force && key === applied) {
    if (!document.getElementById(LAYER_ID)) writeLayer(id, day);
    return;
  }
  applied = key;
  document.documentElement.dataset.themeKey = key;
  mark(document.documentElement, id, day);
  mark(document.body, id, day);
  writeLayer(id, day);
  document.dispatchEvent(new CustomEvent("pelmaro-theme", { detail: { id, day } }));
}

/** Touches only what differs: a mark written anew costs the whole page a style pass. */
function mark(element: HTMLElement, id: ThemeId, day: boolean): void {
  const mode = day ? "day" : "night";
  for (const name of MARKS) {
    const wanted = name === `theme-${id}` || name === `mode-${mode}`;
    if (element.classList.contains(name) !== wanted) element.classList.toggle(name, wanted);
  }
  if (element.dataset.theme !== id) element.dataset.theme = id;
  if (element.dataset.mode !== mode) element.dataset.mode = mode;
}

function writeLayer(id: ThemeId, day: boolean): void {
  let layer = document.getElementById(LAYER_ID);
  if (!layer) {
    layer = document.createElement("style");
    layer.id = LAYER_ID;
    layer.dataset.pelmaro = "force-theme";
    document.head.append(layer);
  }
  const look = `${id}-${day}`;
  if (layerText.look !== look) layerText = { look, text: themeLayer(id, day) };
  if (layer.textContent !== layerText.text) layer.textContent = layerText.text;
}

function set(id: string): void {
  setText(THEME_KEY, isTheme(id) ? id : "pro");
  apply(true);
}

function setDay(on: boolean): void {
  setText(DAY_KEY, on ? "1" : "0");
  apply(true);
}

function toggleDayNight(): void {
  setDay(!isDay());
  // the home screen's button shows the mode
  published<{ applyDayNight(): void }>("DashTheme")?.applyDayNight();
}

export const AppTheme = { apply, set, toggleDayNight, setDay, get, isDay, labels };

publish("AppTheme", AppTheme);

/** Applies the look, and again whenever the page is shown: another page may have changed it meanwhile. */
export function startTheme(): void {
  const again = () => apply(true);
  again();
  window.addEventListener("load", again, { once: true });
  window.addEventListener("pageshow", again);
  document.addEventListener("visibilitychange", () => document.hidden || again());
  // the web view sometimes applies styles late after the application resumes
  for (const delay of [0, 50, 200]) setTimeout(again, delay);
}
