import { html } from "lit-html";
import { jalaliText } from "../common/jalali.ts";
import type { AttendanceRecord, Worker } from "../common/records.ts";
import { AppDB } from "../core/store/db.ts";
import { isHalf, isWholeDay } from "../core/workers/day-spans.ts";
import { jobsOfDay } from "../core/workers/mirror.ts";
import { dot } from "../ui/dotted.ts";
import { cancelButton, choiceButton, formSheet } from "../ui/drawn-sheet.ts";
import { written } from "../ui/written.ts";

/** A worker with the days that hold the hours of the one about to be stored. */
export interface SameHours {
  worker: Worker;
  days: readonly AttendanceRecord[];
}

let asked: { found: readonly SameHours[]; store(replaces: boolean): void };

/**
 * Whoever works on several jobs in one day, or is recorded on two screens, is easily paid twice for it. Only the user
 * knows whether it is the same day: `store` runs once he has said so, at once where nothing is there already.
 */
export function settleSameHours(entered: readonly SameHours[], store: (replaces: boolean) => void): void {
  const found = entered.filter(({ days }) => days.length);
  asked = { found, store };
  if (found.length) sheet.open();
  else store(false);
}

const sheet = formSheet("sameHours", () => {
  const { found, store } = asked;
  const choice = (label: string, outcome: string, replaces: boolean) =>
    choiceButton(label, outcome, () => {
      sheet.close();
      store(replaces);
    });
  return {
    title: "این ساعتها قبلاً ثبت شده",
    body: html`
      <p>در تاریخ ${jalaliText(found[0]!.days[0]!.date)} از قبل ثبت شده است:</p>
      ${found.map(
        ({ worker, days }) => html`<p class="field"><b><bdi>${written(worker.name || "نیرو")}</bdi></b>
          ${days.map((day) => html`<br>${hoursText(day)}${placeOf(day)}`)}</p>`,
      )}
      <div class="stack">
        ${choice("همان حضور است", "یک بار حساب میشود", true)}
        ${choice("به قبلی اضافه شود", "حضور دیگری است و حقوق آن جدا حساب میشود", false)}</div>`,
    actions: cancelButton(),
  };
});

function hoursText(day: AttendanceRecord): string {
  if (isWholeDay(day)) return "روز کامل";
  if (isHalf(day)) return "نصف روز";
  const ranges = day.ranges?.length ? day.ranges : [day];
  return ranges.map(({ from, to }) => `${from || "?"} تا ${to || "?"}`).join(" و ");
}

function placeOf(day: AttendanceRecord): unknown {
  const ids = jobsOfDay(day);
  const names = AppDB.list("jobs").flatMap(({ id, title }) => (ids.includes(id) ? [title || "کار"] : []));
  const name = names.join("، ") || day.jobTitle;
  return name ? html`${dot}<bdi>${written(name)}</bdi>` : "";
}
