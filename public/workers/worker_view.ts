import { html, render } from "lit-html";
import { idText } from "../common/ids.ts";
import { publish } from "../common/publish.ts";
import { AppDB } from "../core/db.ts";
import "../shell/app-mode.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { drawAttendanceForm, startAttendanceForm } from "./profile/attendance-form.ts";
import { dayList, jobCard } from "./profile/days.ts";
import { extrasPanel } from "./profile/extras.ts";
import { drawHead } from "./profile/head.ts";
import { drawInfo, startInfo } from "./profile/info.ts";
import { renderOtPanel } from "./profile/overtime.ts";
import { load, page, worker } from "./profile/page.ts";
import { drawPayments, startPayments } from "./profile/payments.ts";
import { openPhotoSheet } from "./profile/photo.ts";
import { startRange } from "./profile/range.ts";

/** The profile of a worker: the account, the worked days, and everything paid. */

interface Tab {
  label: string;
  /** Puts the tab's content into its panel; answers how to draw it anew. */
  start(panel: HTMLElement): () => void;
}

const TABS: Record<string, Tab> = {
  attend: { label: "حضور", start: attendancePanel },
  pay: {
    label: "پرداخت",
    start(panel) {
      startPayments(panel);
      return drawPayments;
    },
  },
  ot: { label: "اضافهکار", start: (panel) => () => renderOtPanel(panel) },
  bonus: { label: "تشویق", start: (panel) => extrasPanel(panel, "bonuses") },
  penalty: { label: "جریمه", start: (panel) => extrasPanel(panel, "penalties") },
  jobs: { label: "کارها", start: (panel) => () => renderJobs(panel) },
  calc: { label: "بازه", start: startRange },
  info: {
    label: "اطلاعات",
    start(panel) {
      startInfo(panel);
      return drawInfo;
    },
  },
};

/** The panels opened so far, each with the way to draw it. */
const panels = new Map<string, { box: HTMLElement; draw(): void }>();
let tab = "attend";

startScreen(() => {
  if (!load()) {
    alert("نیرو پیدا نشد");
    openPage("workers");
    return;
  }
  page.redraw = draw;
  setTab("attend");
  publish("render", () => {
    if (load()) draw();
    else openPage("workers");
  });
});

function draw(): void {
  load();
  drawHead(openPhotoSheet, showAttendanceDays);
  panels.get(tab)?.draw();
}

function setTab(name: string): void {
  tab = name;
  if (!panels.has(name)) {
    const box = document.createElement("div");
    byId("workerPanel").append(box);
    panels.set(name, { box, draw: TABS[name]!.start(box) });
  }
  for (const [other, { box }] of panels) box.hidden = other !== name;
  const chip = ([key, { label }]: [string, Tab]) => html`<button type="button" role="tab" data-tab=${key}
    class="chip ${key === name ? "active" : ""}" aria-selected=${key === name} @click=${() => setTab(key)}>${label}</button>`;
  render(Object.entries(TABS).map(chip), byId("workerTabs"));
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
  setTab("attend");
  byId("attendanceTitle").scrollIntoView({ behavior: "smooth" });
}

/** The jobs that were given to the worker; those that only a worked day names are not among them. */
function renderJobs(panel: HTMLElement): void {
  const id = idText(worker().id);
  const jobs = AppDB.list("jobs").filter(({ workerIds, workerId }) =>
    (workerIds ?? [workerId]).some((one) => idText(one) === id),
  );
  render(
    jobs.length
      ? jobs.map(jobCard)
      : html`<p class="empty">هنوز کاری به این نیرو تخصیص داده نشده<br>
          <small>از بخش کارها هنگام ثبت/ویرایش میتوانید نیرو انتخاب کنید</small></p>`,
    panel,
  );
}
