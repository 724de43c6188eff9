/*
 * Draws the read part of a job's profile: a grid of facts and a list of how long each worker was
 * there. Both functions calculate from the job on each drawing and keep nothing. Facts that are
 * stored values open their sheet from `edit-sheets.ts` when tapped; those derived from other data,
 * such as the planned span, the pay state and the count of attendance days, have no sheet.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { formatIsoFa } from "../common/jalali.ts";
import type { Job } from "../common/records.ts";
import { jobPayState, PAY_BADGES } from "../core/jobs/pay-state.ts";
import { displayCustomer, statusLook } from "../core/jobs/record.ts";
import { type Attendance, attendanceOf, plannedSpanDays } from "../core/jobs/workdays.ts";
import { tenths } from "../core/workers/attendance.ts";
import { workerNamer } from "../core/workers/store.ts";
import { payBadge } from "../ui/badge.ts";
import { written } from "../ui/written.ts";
import {
  openJobEditAddress,
  openJobEditCustomer,
  openJobEditDate,
  openJobEditStatus,
} from "./edit-sheets.ts";
import { addressCard } from "./location.ts";

const UNKNOWN = "نامعلوم";

/** The grid of facts; those that can be changed open their sheet. */
export function jobFacts(job: Job): TemplateResult {
  // Without `edit`, `nothing` makes lit-html leave out the role and the tab stop and attach no
  // click handler, so a fact that can't be changed isn't announced as a button.
  const fact = (label: string, value: unknown, edit?: () => void, wide = false) => html`
    <div class="fact ${wide ? "whole" : ""}" role=${edit ? "button" : nothing} tabindex=${edit ? 0 : nothing}
      @click=${edit ?? nothing}><small>${label}</small><b>${value}</b></div>`;
  const span = plannedSpanDays(job);
  // The mark for an unknown end wins over a date that may still be stored, by the same rule as in
  // the date sheet.
  const open = job.endUnknown || !job.scheduledEnd;
  return html`<div class="facts">
    ${fact("مشتری", html`<bdi>${written(displayCustomer(job))}</bdi> <small class="edit">ویرایش</small>`, openJobEditCustomer, true)}
    ${fact("شروع", formatIsoFa(job.scheduledAt), () => openJobEditDate("start"))}
    ${fact("پایان", open ? UNKNOWN : formatIsoFa(job.scheduledEnd), () => openJobEditDate("end"))}
    ${fact("مدت برنامهای", span ? `${span} روز` : UNKNOWN)}
    ${fact("وضعیت کار", statusLook(job.status).label, openJobEditStatus)}
    ${fact("وضعیت پرداخت", payBadge(PAY_BADGES[jobPayState(job)]))}
    ${fact("روزهای حضور ثبتشده", `${job.workDays?.length ?? 0} روز`)}
    ${fact("آدرس / محل کار", addressCard(job), openJobEditAddress, true)}
  </div>`;
}

/** How much each worker was on the job. */
export function attendanceStats(job: Job): TemplateResult {
  // Made once for the whole list and then asked for each row.
  const nameOf = workerNamer();
  const rows = attendanceOf(job);
  return html`<h3>کارکرد نیروها</h3>
    ${
      rows.length
        ? rows.map(
            (
              row,
            ) => html`<p class="row spread"><span><bdi>${written(nameOf(row))}</bdi>: ${presence(row)}</span>
              <b>(${tenths(row.units)} روز)</b></p>`,
          )
        : html`<p class="muted">نیرویی ثبت نشده</p>`
    }`;
}

/**
 * A count of zero is falsy and drops out with its text. Two full days, no half day and one visit
 * by the hour give two parts joined by a plus. The hours appear within the hourly part, so they
 * need a visit to show.
 */
function presence({ full, half, hourly, hours }: Attendance): string {
  const parts = [
    full && `${full} روز کامل`,
    half && `${half} نصفروز`,
    hourly && `${hourly} حضور ساعتی (${tenths(hours)}س)`,
  ];
  // With all three counts at zero the joined text is empty, and the words for no attendance take
  // its place.
  return parts.filter(Boolean).join(" + ") || "بدون حضور";
}
