/*
 * Draws a month grid and, below it, the list of the selected day's entries. Handlers change the
 * shared dates and then call renderCal, which gathers the activity anew and redraws both parts.
 * startCalendar has to run first, since it creates the list that every later drawing fills.
 */
import { html, nothing, render } from "lit-html";
import { isoToJalaliParts, JALALI_MONTHS, todayLocal } from "../../common/jalali.ts";
import { displayCustomer } from "../../core/jobs/record.ts";
import { byId } from "../../ui/dom.ts";
import { dotted } from "../../ui/dotted.ts";
import { portionedList } from "../../ui/portions.ts";
import { written } from "../../ui/written.ts";
import { newJobOn, openPage } from "../links.ts";
import { activityByDay, activityDotClass, type DayActivityEntry, monthGrid } from "./calendar.ts";
import { hasStatus, statusLabel } from "./summary.ts";

/** The calendar beside the panel: a month of the business's work, and the jobs of the selected day. */

const WEEKDAYS = ["ش", "ی", "د", "س", "چ", "پ", "ج"];

/**
 * `today` and `selected` are ISO days compared as strings, while `shown` holds a Jalali year and a
 * month from 1 to 12. Stepping through months leaves `selected` alone, so it may lie outside the
 * month on screen.
 */
let today = "";
let selected = "";
let shown = { jy: 0, jm: 0 };
let dayList: ReturnType<typeof portionedList<DayActivityEntry>>;

export function startCalendar(): void {
  byId("calPrev").onclick = () => stepMonth(-1);
  byId("calNext").onclick = () => stepMonth(1);
  startDayList(byId("calListBody"));
  render(
    WEEKDAYS.map((name) => html`<span>${name}</span>`),
    byId("calDows"),
  );
  showToday();
}

/** Turns the calendar to today; again when the application was left open overnight. */
export function showToday(): void {
  today = selected = todayLocal();
  shown = isoToJalaliParts(today);
  renderCal();
}

function startDayList(body: HTMLElement): void {
  body.replaceChildren();
  // Drawn only once: the handler reads `selected` at the moment of the click, so the same button
  // serves whichever day is chosen. The empty div becomes the home of the list.
  render(
    html`<button class="btn-accent wide" type="button" @click=${() => newJobOn(selected)}>＋ ثبت کار جدید برای این روز</button>
      <div></div>`,
    body,
  );
  dayList = portionedList(body.querySelector("div")!, entryRow, nothingOn, { scroller: body.parentElement });
}

function stepMonth(by: 1 | -1): void {
  // Counts months from zero so that the year carries over by itself. From month 12 of 1403 one
  // step on gives 16848, which is 1404 and remainder 0, so month 1; one step back from month 1 of
  // 1403 gives 16835, month 12 of 1402.
  const months = shown.jy * 12 + shown.jm - 1 + by;
  shown = { jy: Math.floor(months / 12), jm: (months % 12) + 1 };
  renderCal();
}

function select(day: string): void {
  selected = day;
  renderCal();
}

export function renderCal(): void {
  const activity = activityByDay(today);
  const { blanks, days } = monthGrid(shown.jy, shown.jm);
  byId("calTitle").textContent = `${JALALI_MONTHS[shown.jm - 1]} ${shown.jy}`;
  render(
    html`${Array.from({ length: blanks }, () => html`<span class="cal-day blank"></span>`)}
    ${days.map(({ number, iso }) => dayCell(number, iso, activity.get(iso)))}`,
    byId("calDays"),
  );
  renderDayList(activity.get(selected) ?? []);
}

function dayCell(number: number, iso: string, entries?: DayActivityEntry[]) {
  // A day without activity has no entries at all, and the filter drops that undefined along with
  // the false values. An empty array would still count as busy.
  const classes = ["cal-day", iso === today && "today", iso === selected && "selected", entries && "busy"];
  return html`<button
    class=${classes.filter(Boolean).join(" ")} type="button" data-date=${iso}
    aria-pressed=${iso === selected ? "true" : "false"} @click=${() => select(iso)}
  >${number}${entries ? html`<i class=${`cal-dot ${activityDotClass(entries)}`}></i>` : nothing}</button>`;
}

function renderDayList(entries: readonly DayActivityEntry[]): void {
  // The heading takes its month from the selected day, not from `shown`, because the two can
  // differ.
  const { jm, jd } = isoToJalaliParts(selected);
  const start = selected === today ? "امروز — " : "";
  byId("calListTitle").textContent = `${start}کارهای ${jd} ${JALALI_MONTHS[jm - 1]}`;
  dayList.fromStart(entries);
}

const nothingOn = () =>
  html`<p class="nothing">${
    selected === today
      ? "برای امروز کاری ثبت نشده. از دکمه بالا کار جدید بزنید."
      : "کاری / کارکرد نیرو برای این روز نیست"
  }</p>`;

function entryRow(entry: DayActivityEntry) {
  const { job, id, workers, worklog } = entry;
  const customer = job.customerName || displayCustomer(job);
  // Names of workers come first; a worklog entry without names adds nothing beside the customer,
  // and anything else falls back to the job's status.
  const people = workers.length
    ? html`نیرو: ${workers.map((name, i) => html`${i ? "، " : ""}<bdi>${written(name)}</bdi>`)}`
    : worklog
      ? ""
      : statusLabel(job.status);
  return html`<button class="cal-job" type="button" @click=${() => openPage("jobs", { open: id })}>
    <span class="row spread"><b><bdi>${written(job.title || job.name || customer)}</bdi></b>
      <span>${tagsOf(entry).map(([text, look]) => html`<span class=${`badge ${look}`}>${text}</span> `)}</span></span>
    <small>${dotted(customer, people)}</small>
  </button>`;
}

/**
 * Several badges can hold at once, in the order of the table: a worklog entry that is also done
 * gets two. The job's status label appears only when none holds, so an entry is never without a
 * badge.
 */
function tagsOf({ job, inProgress, worklog, done }: DayActivityEntry): [text: string, look: string][] {
  const tags: [boolean, string, string][] = [
    [inProgress, "در حال انجام", "good"],
    [worklog, "کارکرد نیرو", "work"],
    [done || hasStatus(job, "done"), "انجامشده", "plain"],
    [hasStatus(job, "postponed"), "تعویق", "warn"],
  ];
  const holding = tags.filter(([holds]) => holds).map(([, text, look]): [string, string] => [text, look]);
  return holding.length ? holding : [[statusLabel(job.status), "plain"]];
}
