import { todayLocal } from "../../common/jalali.ts";
import type { Presence, WorkDay, WorkDayAssignment, Worker } from "../../common/records.ts";
import { DAY_END, DAY_START, hoursBetween } from "../workers/attendance.ts";
import { plainDay } from "../workers/days.ts";
import { standardDay } from "../workers/pay-history.ts";
import { normalizeDayAssignments } from "./workdays.ts";

/** What the work log's form holds: one row a worker, whether ticked or not. */

export interface WorkerRow {
  ticked: boolean;
  /** The user has set the row since the last day was logged. */
  touched: boolean;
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
  /** The note of the chosen date's logged day. */
  #heldNote = "";
  #rows = new Map<string, WorkerRow>();
  #logged: WorkDayAssignment[] = [];

  /** Workers on the list start as ticked. */
  constructor(readonly ticked: string[] = []) {}

  /**
   * Takes up the chosen date: who is logged on it already stands ticked as he was there, so that logging another
   * worker keeps him, and the day's note stands in its field. What the user has set himself stays.
   */
  takeDay(days: readonly WorkDay[] = []): void {
    const held = days.find((day) => day.date === this.date);
    if (!this.note.trim() || this.note === this.#heldNote) this.note = held?.note ?? "";
    this.#heldNote = held?.note ?? "";
    this.#logged = normalizeDayAssignments(held);
    if (!this.#logged.length) return;
    for (const [id, row] of this.#rows) if (!row.touched) Object.assign(row, this.#start(id));
  }

  row(worker: Worker): WorkerRow {
    const id = worker.id;
    let row = this.#rows.get(id);
    if (!row) {
      row = { ...NO_FIXED, ...this.#start(id) };
      this.#rows.set(id, row);
      if (!this.#logged.length) byTheHour(worker, row);
    }
    return row;
  }

  #start(id: string): Omit<WorkerRow, keyof typeof NO_FIXED> {
    const there = this.#logged.find(({ workerId }) => workerId === id);
    const ticked = this.#logged.length ? !!there : this.ticked.includes(id);
    const { dayType = "full", from = DAY_START, to = DAY_END } = there ?? {};
    return { ticked, touched: false, dayType, from, to };
  }

  /** What was typed as the note, if it is not the day's own. */
  get typedNote(): string {
    return this.note.trim() === this.#heldNote.trim() ? "" : this.note;
  }

  /** Something was set that is not logged yet. */
  isFilled(): boolean {
    const set = (row: WorkerRow) => row.touched || ((row.wantFixed || row.editing) && row.amount > 0);
    return this.note.trim() !== this.#heldNote.trim() || [...this.#rows.values()].some(set);
  }

  /** The day is logged: what was typed for it is over. */
  logged(): void {
    this.note = "";
    this.clearFixed();
    for (const row of this.#rows.values()) row.touched = false;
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

export function assignmentOf(
  worker: Worker,
  row: WorkerRow,
  holdsFixed: boolean,
  date: string,
): WorkDayAssignment {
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
    // no more than the day's share: what goes beyond it is paid as overtime
    hours: dayType === "hours" ? hoursBetween(from, to) : plainDay(dayType, standardDay(worker, date)).hours,
    amount: wantFixed ? row.amount : 0,
    fixedMode: wantFixed ? "new" : "auto",
    wantFixed,
  };
}
