import { todayLocal } from "../../common/jalali.ts";
import type { Presence, WorkDayAssignment, Worker } from "../../common/records.ts";
import { DAY_END, DAY_START, hoursBetween } from "../workers/attendance.ts";

/** What the work log's form holds: one row a worker, whether ticked or not. */

export interface WorkerRow {
  ticked: boolean;
  dayType: NonNullable<Presence["dayType"]>;
  from: string;
  to: string;
  /** The tick and the field for a fixed amount that the job doesn't hold yet. */
  wantFixed: boolean;
  amount: number;
  /** The field for another fixed amount is open. */
  editing: boolean;
}

export class WorklogForm {
  date = todayLocal();
  note = "";
  #rows = new Map<string, WorkerRow>();

  /** Workers on the list start as ticked. */
  constructor(readonly ticked: string[] = []) {}

  row(worker: Worker): WorkerRow {
    const id = worker.id;
    let row = this.#rows.get(id);
    if (!row) {
      const ticked = this.ticked.some((one) => String(one) === id);
      row = { ticked, dayType: "full", from: DAY_START, to: DAY_END, ...NO_FIXED };
      this.#rows.set(id, row);
      byTheHour(worker, row);
    }
    return row;
  }

  /** Forgets fixed amounts that were typed but not stored. */
  clearFixed(): void {
    for (const row of this.#rows.values()) Object.assign(row, NO_FIXED);
  }
}

const NO_FIXED = { wantFixed: false, amount: 0, editing: false };

/** Who is paid by the hour is logged by the hour unless told otherwise. */
export function byTheHour(worker: Worker, row: WorkerRow): void {
  if (worker.payType === "hourly" && row.dayType === "full") row.dayType = "hours";
}

export function assignmentOf(worker: Worker, row: WorkerRow, holdsFixed: boolean): WorkDayAssignment {
  const { dayType } = row;
  const from = row.from || DAY_START;
  const to = row.to || DAY_END;
  const wantFixed = !holdsFixed && row.wantFixed && row.amount > 0;
  return {
    workerId: worker.id,
    dayType,
    mode: dayType === "hours" ? "time" : "day",
    from,
    to,
    // never more than the day's share: what goes beyond it is paid as overtime
    hours: { full: 8, half: 4, hours: hoursBetween(from, to) }[dayType],
    amount: wantFixed ? row.amount : 0,
    fixedMode: wantFixed ? "new" : "auto",
    wantFixed,
  };
}
