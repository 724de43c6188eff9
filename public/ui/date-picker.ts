import { html } from "lit-html";
import {
  isoToJalaliParts,
  JALALI_MONTHS,
  jalaliMonthDays,
  jalaliPartsToIso,
  todayLocal,
} from "../common/jalali.ts";

/** The ids of a picker's three selects: year, month, day. */
export type DateSelects = readonly [year: string, month: string, day: string];

/** The selects of a picker; `fillDateSelects` gives them their date. */
export const dateSelects = ([year, month, day]: DateSelects) => html`
  <div class="date-selects">
    <select id=${day} aria-label="روز"></select>
    <select id=${month} aria-label="ماه"></select>
    <select id=${year} aria-label="سال"></select>
  </div>`;

export const dateField = (label: string, ids: DateSelects) => html`
  <div class="field">
    <span class="field-label">${label}</span>
    ${dateSelects(ids)}
  </div>`;

const select = (id: string) => document.getElementById(id) as HTMLSelectElement | null;

function fill(target: HTMLSelectElement, options: { value: number; label: string }[], chosen: number): void {
  target.replaceChildren(
    ...options.map(
      ({ value, label }) => new Option(label, String(value), value === chosen, value === chosen),
    ),
  );
}

/** Fills three selects with the Jalali date of a year-month-day text, offering the years around it. */
export function fillDateSelects(
  ids: DateSelects,
  iso: string | null | undefined,
  before = 5,
  after = 5,
): void {
  const [year, month, day] = ids.map(select);
  if (!year || !month || !day) return;
  const { jy, jm, jd } = isoToJalaliParts(iso);
  fill(
    year,
    Array.from({ length: before + after + 1 }, (_, i) => ({
      value: jy - before + i,
      label: String(jy - before + i),
    })),
    jy,
  );
  fill(
    month,
    JALALI_MONTHS.map((label, i) => ({ value: i + 1, label })),
    jm,
  );
  const fillDays = (wanted: number) => {
    const length = jalaliMonthDays(Number(year.value), Number(month.value));
    fill(
      day,
      Array.from({ length }, (_, i) => ({ value: i + 1, label: String(i + 1) })),
      Math.min(wanted, length),
    );
  };
  fillDays(jd);
  year.onchange = month.onchange = () => fillDays(Number(day.value));
}

/** The year-month-day text that three selects show; today when one of them is missing. */
export function readDateSelects(ids: DateSelects): string {
  const [year, month, day] = ids.map(select);
  return year && month && day ? jalaliPartsToIso(year.value, month.value, day.value) : todayLocal();
}
