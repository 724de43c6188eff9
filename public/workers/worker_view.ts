/*
 * Runs the profile screen of one worker, with tabs whose panels are built when first opened and
 * kept from then on. `openTab` shows one panel, hides the others and ends in `draw`, which loads
 * the worker again and draws the head and the open panel. Attendance is at hand from the start,
 * while the other panels come through `loadMore`. A later "render" goes through `draw` as well, or
 * leaves for the list if the worker can no longer be loaded.
 */
import { html, render } from "lit-html";
import { publish } from "../common/publish.ts";
import { gatherOldPayments } from "../core/workers/payments.ts";
import "../shell/app-mode.ts";
import { BackNav } from "../shell/back-nav.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { showChosenChips } from "../ui/chips.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { markTyped } from "../ui/sheets.ts";
import { drawAttendanceForm, startAttendanceForm } from "./profile/attendance-form.ts";
import { dayList } from "./profile/days.ts";
import { drawHead } from "./profile/head.ts";
import { loadMore } from "./profile/on-demand.ts";
import { followToday, load, page } from "./profile/page.ts";

/** The profile of a worker: the account, the worked days, and everything paid. */

const TABS = {
  attend: "حضور",
  pay: "پرداخت",
  ot: "اضافهکار",
  bonus: "تشویق",
  penalty: "جریمه",
  jobs: "کارها",
  calc: "بازه",
  info: "اطلاعات",
};
type Tab = keyof typeof TABS;

/** The panels opened so far, each with the way to draw it. */
const panels = new Map<Tab, { box: HTMLElement; draw(): void }>();
let tab: Tab = "attend";

startScreen(() => {
  gatherOldPayments();
  if (!load()) {
    alert("نیرو پیدا نشد");
    BackNav.goBack();
    return;
  }
  page.redraw = draw;
  byId("workerPanel").addEventListener("input", markTyped);
  openTab("attend", attendancePanel);
  // Attendance is already drawn by now; a tab kept from before replaces it once its code has
  // arrived.
  const left = keepPlace("tab", () => tab);
  if (left) void setTab(left).then(showChosenChips);
  setTimeout(loadMore, 100);
  publish("render", () => {
    followToday();
    if (load()) draw();
    else openPage("workers");
  });
});

function draw(): void {
  load();
  drawHead(async () => (await loadMore()).openPhotoSheet(), showAttendanceDays);
  panels.get(tab)?.draw();
}

/**
 * Until `loadMore` has answered, the former panel stays visible and `tab` keeps its value.
 */
async function setTab(name: Tab): Promise<void> {
  if (name === "attend") openTab(name, attendancePanel);
  else openTab(name, (await loadMore()).PANELS[name]);
}

/**
 * `start` runs once for each tab and returns the function that draws it again. It gets a box that
 * is already in the document, which `attendancePanel` needs for finding its sections by id.
 */
function openTab(name: Tab, start: (panel: HTMLElement) => () => void): void {
  tab = name;
  if (!panels.has(name)) {
    const box = document.createElement("div");
    byId("workerPanel").append(box);
    panels.set(name, { box, draw: start(box) });
  }
  // Panels are hidden and not removed, so what they hold is still there on return.
  for (const [other, { box }] of panels) box.hidden = other !== name;
  render(
    Object.entries(TABS).map(
      ([
        key,
        label,
      ]) => html`<button type="button" role="tab" data-tab=${key} class="chip ${key === name ? "active" : ""}"
        aria-selected=${key === name} @click=${() => setTab(key as Tab)}>${label}</button>`,
    ),
    byId("workerTabs"),
  );
  draw();
}

function attendancePanel(panel: HTMLElement): () => void {
  render(
    html`<section id="attendanceForm" class="card"></section>
      <h2 id="attendanceTitle">لیست روزهای حضور</h2><div id="attendanceDays"></div>`,
    panel,
  );
  startAttendanceForm(byId("attendanceForm"));
  const drawDays = dayList(byId("attendanceDays"));
  return () => {
    drawAttendanceForm();
    drawDays();
  };
}

function showAttendanceDays(): void {
  openTab("attend", attendancePanel);
  byId("attendanceTitle").scrollIntoView({ behavior: "smooth" });
}
