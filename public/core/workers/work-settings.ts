import { AppDB } from "../db.ts";

/** How long a working day is, and how the hours beyond it are paid. */
export interface WorkSettings {
  standardDayHours: number;
  /** Overtime is paid as a share of a day, or by the hour at `otHourlyRate`. */
  otMode: "daily" | "hourly";
  otHourlyRate: number;
}

export function workSettings(): WorkSettings {
  const stored: Partial<WorkSettings> = AppDB.get("workSettings") ?? {};
  const hours = Number(stored.standardDayHours);
  return {
    standardDayHours: hours >= 1 ? hours : 8,
    otMode: stored.otMode === "hourly" ? "hourly" : "daily",
    otHourlyRate: Number(stored.otHourlyRate) || 0,
  };
}
