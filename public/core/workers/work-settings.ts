import { readNumber } from "../../common/money.ts";
import { AppDB } from "../db.ts";

/** How long a working day is, and how the hours beyond it are paid. */
export interface WorkSettings {
  standardDayHours: number;
  /** Overtime is paid as a share of a day, or by the hour at `otHourlyRate`. */
  otMode: "daily" | "hourly";
  otHourlyRate: number;
}

/** As long as the user has set nothing else. */
export const USUAL_WORK: WorkSettings = { standardDayHours: 8, otMode: "daily", otHourlyRate: 0 };

export function workSettings(): WorkSettings {
  const stored: Partial<WorkSettings> = AppDB.get("workSettings") ?? {};
  const hours = readNumber(stored.standardDayHours);
  return {
    standardDayHours: hours >= 1 ? hours : 8,
    otMode: stored.otMode === "hourly" ? "hourly" : "daily",
    otHourlyRate: readNumber(stored.otHourlyRate),
  };
}

/** Stores the settings with a day of 1 to 24 hours; answers what was stored, or null when the store refused. */
export function saveWorkSettings(changed: WorkSettings): WorkSettings | null {
  const standardDayHours = Math.min(24, Math.max(1, changed.standardDayHours || 8));
  const settings = { ...changed, standardDayHours };
  return AppDB.put("workSettings", settings) ? settings : null;
}
