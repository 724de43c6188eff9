/*
 * Logs the days of a job with the workers who were there, and lists or removes the logged ones. A
 * single WorklogForm holds the date, the note and a row per worker across redraws; it is replaced
 * when the profile's opening or the job's status changes. Logging turns the ticked rows into
 * assignments, lets settleSameHours deal with the other days they meet, and only then stores the
 * entry and readies the form again. Logged and removed days are exempt from the profile's cancel,
 * while a changed end date can still be put back.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { live } from "lit-html/directives/live.js";
import { formatIsoFa, todayLocal } from "../common/jalali.ts";
import { newestFirst } from "../common/order.ts";
import type { Job, WorkDay, WorkDayAssignment, Worker } from "../common/records.ts";
import {
  type DayEntry,
  daysMetBy,
  daysOnJob,
  ensureWorkDays,
  logDay,
  removeDay,
  workersLosing,
} from "../core/jobs/day-log.ts";
import { isAppointment } from "../core/jobs/record.ts";
import { normalizeDayAssignments } from "../core/jobs/workdays.ts";
import { fixedPayOf } from "../core/jobs/workers-pay.ts";
import { assignmentOf, byTheHour, type WorkerRow, WorklogForm } from "../core/jobs/worklog-rows.ts";
import { DAY_END, DAY_START, hoursBetween } from "../core/workers/attendance.ts";
import { loadWorkersList, workerNamer } from "../core/workers/store.ts";
import { settleSameHours } from "../sheets/same-hours.ts";
import { byId, typedIn } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { type DateSelects, dateField, field } from "../ui/fields.ts";
import { forgetTyped } from "../ui/sheets.ts";
import { written } from "../ui/written.ts";
import { fixedPayArea } from "./fixed-pay.ts";
import { changeProfileJob, keepWorkAction, profileJob, profileOpening } from "./screen-state.ts";

const DAY: DateSelects = ["wlYear", "wlMonth", "wlDay"];
const END: DateSelects = ["profEndYear", "profEndMonth", "profEndDay"];

let form = new WorklogForm();
/**
 * The opening number and status the form was made for, such as "3 inprogress". Empty at first, so
 * the first draw makes a form.
 */
let formOf = "";

/**
 * Shared by the section and dayIsFilled, so the profile's save asks about an unlogged day only
 * where the section is shown.
 */
const logsDays = (job: Job): boolean =>
  !isAppointment(job) && (job.status === "done" || job.status === "inprogress");

/** The log of the job's days and who worked on them. */
export function workLog(job: Job): TemplateResult | null {
  const done = job.status === "done";
  if (!logsDays(job)) return null;
  // Must come before the template, which reads the form. The form is also the key there, so a new
  // one rebuilds the date and worker fields instead of reusing elements that show the old input.
  startForm(job);
  return html`<div id="worklogSection">${keyed(
    form,
    html`
    <h3 id="worklogSectionTitle">${done ? "ثبت نیرو و تاریخ پایان (انجام شد)" : "ثبت روزهای کار (در حال انجام)"}</h3>
    ${dateField("تاریخ حضور در کار (شمسی)", form, "date", { ids: DAY, years: [2, 3], changed: takeDay })}
    <div class="field"><span class="field-label">نیروها — کامل / نصف / ساعتی (مثل پروفایل نیرو)</span>
      <div id="worklogWorkers">${workerRows(job)}</div></div>`,
  )}
    ${field("توضیح (اختیاری)", form, "note", { id: "worklogNote", placeholder: "مثلاً سیمکشی طبقه اول" })}
    <button class="btn-primary wide" type="button" @click=${addWorkLogDay}>＋ ثبت این روز</button>
    <div id="worklogList">${dayList(job)}</div>
    ${done ? endDateBox(job) : nothing}</div>`;
}

/** The form lasts while the profile is open on one status; the note outlives a change of status. */
function startForm(job: Job): void {
  const wanted = `${profileOpening()} ${job.status}`;
  if (wanted === formOf) return;
  // Going from "3 inprogress" to "3 done" is the same opening, so the note is carried over; going
  // to "4 done" is not. The space after the number keeps opening 1 from matching "12 done".
  const sameOpening = formOf.startsWith(`${profileOpening()} `);
  // Has to be read before the form is replaced in the next step.
  const note = form.typedNote;
  form = new WorklogForm(job.workerIds);
  if (sameOpening) form.note = note;
  formOf = wanted;
  form.takeDay(job.workDays);
}

/**
 * Looks the job up at the time of the call, so after a store or a removal the form works from the
 * current days.
 */
const takeDay = (): void => form.takeDay(profileJob()?.workDays);

/** A day stands in the form that is not logged. */
export const dayIsFilled = (): boolean => {
  const job = profileJob();
  return !!job && logsDays(job) && form.isFilled();
};

function endDateBox(job: Job): TemplateResult {
  // Today's date is merely proposed when the job has neither date. It is written only when the
  // user changes the field, not by drawing it.
  const end = { date: job.scheduledEnd || job.completedAt || todayLocal() };
  const store = () =>
    void changeProfileJob((changed) =>
      Object.assign(changed, { scheduledEnd: end.date, completedAt: end.date, endUnknown: false }),
    );
  return html`<div id="profileEndDateBox">
    ${dateField("تاریخ پایان کار (شمسی)", end, "date", { ids: END, years: [2, 3], changed: store })}
    <p class="muted">با «انجام شد» تاریخ پایان ثبت میشود.</p></div>`;
}

// workers

const DAY_TYPES = { full: "کامل", half: "نصف", hours: "ساعتی" } as const;
type DayType = keyof typeof DAY_TYPES;

function workerRows(job: Job): unknown {
  const workers = loadWorkersList();
  if (!workers.length) return html`<p class="muted">نیرویی ثبت نشده</p>`;
  return workers.map((worker) => workerRow(job, worker, form.row(worker)));
}

function workerRow(job: Job, worker: Worker, row: WorkerRow): TemplateResult {
  const toggle = () => {
    // The touched mark records that the user set this row, even if it ends as it began; such a
    // worker is logged anew rather than kept.
    Object.assign(row, { ticked: !row.ticked, touched: true });
    if (row.ticked) byTheHour(worker, row);
  };
  // Choosing a kind of day also ticks the worker, so one tap on half is enough to include someone.
  const choose = (dayType: DayType) => () => Object.assign(row, { ticked: true, touched: true, dayType });
  return html`<div class="worker-row ${row.ticked ? "ticked" : ""}">
    <div class="row">
      <label class="choice"><input type="checkbox" .checked=${live(row.ticked)} @change=${toggle}>
        <span><bdi>${written(worker.name || "نیرو")}</bdi>${worker.payType === "hourly" ? html` <small>(ساعتی)</small>` : nothing}</span></label>
      ${Object.entries(DAY_TYPES).map(
        ([type, label]) => html`<button type="button" class="tab-btn ${type === row.dayType ? "active" : ""}"
          aria-pressed=${type === row.dayType} @click=${choose(type as DayType)}>${label}</button>`,
      )}
    </div>
    ${row.ticked && row.dayType === "hours" ? timeLine(row) : nothing}
    ${row.ticked ? fixedPayArea(job, worker, row, form) : nothing}
  </div>`;
}

function timeLine(row: WorkerRow): TemplateResult {
  const time = (label: string, end: "from" | "to") => html`<label class="row">${label}
    <input type="time" .value=${live(row[end])} @change=${(event: Event) => Object.assign(row, { [end]: typedIn(event), touched: true })}></label>`;
  // An empty start or end falls back to the usual bounds of a day for this sum alone; the row
  // itself is left empty.
  return html`<div class="row times">${time("از", "from")}${time("تا", "to")}
    <b>${hoursBetween(row.from || DAY_START, row.to || DAY_END)}س</b></div>`;
}

/** Who is logged. Those who are there already, and whom the user has not set anew, stay as they are. */
function readWorklogAssignments(job: Job): { assignments: WorkDayAssignment[]; kept: string[] } {
  const { date } = form;
  const ticked = loadWorkersList().filter((worker) => form.row(worker).ticked);
  // Kept are those already present on this date whose row is untouched and asks for no fixed pay.
  // They are passed on by id alone, without a new assignment.
  const isKept = (worker: Worker) => {
    const { touched, wantFixed } = form.row(worker);
    return !touched && !wantFixed && daysOnJob(worker.id, job, date).length > 0;
  };
  const logged = ticked.filter((worker) => !isKept(worker));
  return {
    assignments: logged.map((worker) => {
      const row = form.row(worker);
      // An untouched row gets this far with an attendance on the date only when fixed pay is
      // wanted, and then names that attendance. A touched row names none.
      const there = row.touched ? undefined : daysOnJob(worker.id, job, date)[0]?.id;
      return { ...assignmentOf(worker, row, fixedPayOf(job, worker.id) > 0, date), attendanceId: there };
    }),
    kept: ticked.filter(isKept).map(({ id }) => id),
  };
}

// days

function addWorkLogDay(): void {
  const job = profileJob();
  if (!job) return;
  const { assignments, kept } = readWorklogAssignments(job);
  // Workers who are merely kept are enough to go on without this question.
  if (!assignments.length && !kept.length && !confirm("نیرویی انتخاب نشده. فقط روز بدون نیرو ثبت شود؟"))
    return;
  const workers = new Map(loadWorkersList().map((worker) => [worker.id, worker]));
  const met = assignments.map((one) => {
    // Found for certain, as the assignments were built from the same list of workers just before.
    const worker = workers.get(one.workerId)!;
    return { worker, days: daysMetBy(job, worker, form.date, one).others };
  });
  // Date, note and workers are fixed here, before settleSameHours, so its callback stores what
  // stood in the form when the button was pressed.
  const entry = { date: form.date, assignments, kept, note: form.note.trim() };
  // Storing happens only in the callback; unless it is called, the day is not logged and the form
  // stays filled.
  settleSameHours(met, (replaces) => storeWorkLogDay(job, { ...entry, replaces }));
}

function storeWorkLogDay(job: Job, entry: DayEntry): void {
  // A refused store leaves the form as it is, ready to be tried again.
  if (!changeProfileJob((changed) => logDay(changed, entry))) return;
  // the log shows on a job in progress only, so cancelling must not put the status back
  if (job.status === "inprogress") keepWorkAction("status");
  else keepWorkAction();
  form.logged();
  // The function from the sheets module, which takes an element; the one of the same name in
  // screen-state serves the profile's save and cancel.
  forgetTyped(byId("worklogSection"));
  takeDay();
}

function removeWorkLogDay(day: WorkDay): void {
  const job = profileJob();
  // The question names the workers whose attendance goes too, so it has to be put together while
  // the day is still in the job.
  if (!job || !confirm(removalQuestion(job, day))) return;
  if (!changeProfileJob((changed) => removeDay(changed, day))) return;
  keepWorkAction();
  // Without this the form would go on from days that still include the removed one.
  takeDay();
}

function removalQuestion(job: Job, day: WorkDay): string {
  const names = workersLosing(job, day).map(({ name }) => name || "نیرو");
  const question = `روز ${formatIsoFa(day.date)} از این کار حذف شود؟`;
  return names.length ? `${question}\nحضور و حقوق این روز هم حذف میشود: ${names.join("، ")}` : question;
}

function dayList(job: Job): unknown {
  const days = newestFirst(ensureWorkDays(job), ({ date }) => date);
  if (!days.length) return html`<p class="muted">هنوز روزی ثبت نشده</p>`;
  const nameOf = workerNamer();
  return days.map((day) => {
    const workers = normalizeDayAssignments(day).map(
      (one, i) => html`${i ? "، " : ""}<bdi>${written(nameOf(one))}</bdi> ${presence(one)}`,
    );
    return html`<div class="row spread ruled">
      <div><b>${formatIsoFa(day.date)}</b>
        <small>${workers.length ? workers : "بدون نیرو"}${day.note ? html`${dot}<bdi>${written(day.note)}</bdi>` : nothing}</small></div>
      <button class="btn-danger" type="button" @click=${() => removeWorkLogDay(day)}>حذف</button></div>`;
  });
}

/**
 * Any kind other than hours or half, even a missing one, reads as full. Five hours from 08:00 to
 * 13:00 give the 5 in brackets, the span and the 5 again; a start of 08:00 with no end or hours
 * gives 0 in brackets and 08:00–?.
 */
function presence({ dayType, hours, from, to }: WorkDayAssignment): string {
  if (dayType !== "hours") return dayType === "half" ? "(نصف)" : "(کامل)";
  const span = from || to ? ` ${from || "?"}–${to || "?"}${hours ? ` ${hours}س` : ""}` : "";
  return `(${hours ?? 0}س)${span}`;
}
