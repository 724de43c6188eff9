/*
 * Puts a look on the home screen: set stores the chosen id, marks the page, writes the look's two
 * texts, then has the day or night state applied and the pictures drawn. init does the same with
 * the stored id. Missing elements are passed over, and paintIcons fills only those present when it
 * runs, so whoever draws new ones calls it afterwards.
 */
import { render } from "lit-html";
import { own } from "../../common/own.ts";
import { publish } from "../../common/publish.ts";
import { getText, setText } from "../../common/texts.ts";
import type { ThemeId } from "../palette.ts";
import { AppTheme } from "../theme.ts";
import { DashIcons } from "./icons.ts";

/** The global theme as the home screen wears it: its texts, its pictures and the day and night button. */

interface Look {
  name: string;
  heroTag: string;
  toolboxTitle: string;
}

const look = (id: ThemeId, heroTag: string): Look => ({
  name: AppTheme.labels[id],
  heroTag,
  toolboxTitle: "ابزارهای بیشتر",
});

const list: Record<ThemeId, Look> = {
  pro: look("pro", "پنل پلمارو"),
  neon: look("neon", "حالت نئون"),
  ocean: look("ocean", "آرامش کاری"),
};

const key = "dashTheme";
const dayKey = "dashProDay";

function set(id: string): void {
  // An id outside the list, say "sepia", becomes "pro", and "pro" is also what gets stored.
  const known = own(list, id) ? (id as ThemeId) : "pro";
  setText(key, known);
  document.documentElement.classList.add("page-dash");
  document.body.classList.add("page-dash");
  write("heroTag", list[known].heroTag);
  write("toolboxTitle", list[known].toolboxTitle);
  applyDayNight();
  paintIcons();
}

function write(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}

function applyDayNight(): void {
  AppTheme.apply();
  const button = document.getElementById("dayNightBtn");
  if (button) render(DashIcons[AppTheme.isDay() ? "sun" : "moon"], button);
}

function toggleDayNight(): void {
  AppTheme.toggleDayNight();
  paintIcons();
}

/** Fills every element that names a picture. */
export function paintIcons(): void {
  for (const element of document.querySelectorAll<HTMLElement>("[data-icon]")) {
    // A name without a picture leaves the element's content as it is.
    const picture = own(DashIcons, element.dataset.icon!);
    if (picture) render(picture, element);
  }
}

const init = (): void => set(getText(key, "pro"));

export const DashTheme = {
  key,
  dayKey,
  list,
  set,
  isDay: AppTheme.isDay,
  applyDayNight,
  toggleDayNight,
  paintIcons,
  init,
};

publish("DashTheme", DashTheme);
