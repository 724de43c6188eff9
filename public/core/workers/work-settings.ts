import { readNumber } from "../../common/money.ts";
import type { Pay, WorkSettings } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";

/**
 * How long a working day is. The settings stay on their phone, while the workers bear them to every other one: where
 * all of them say the same, that holds.
 */
export function workSettings(): WorkSettings {
  const own = sound(AppDB.get("workSettings") ?? {});
  const [first, ...others] = AppDB.list("workers").map((worker) => worker.workSettings);
  if (!first) return own;
  const shared = sound(first);
  const isShared = others.every((one) => one && !isOtherDay(sound(one), shared));
  return isShared && isOtherDay(own, shared) ? shared : own;
}

/** The working day that a worker's pay is reckoned by. */
export const settingsOf = (pay: Pay): WorkSettings =>
  pay.workSettings ? sound(pay.workSettings) : workSettings();

function sound({ standardDayHours, otMode, otHourlyRate }: Partial<WorkSettings>): WorkSettings {
  const hours = readNumber(standardDayHours);
  return {
    standardDayHours: hours >= 1 ? hours : 8,
    otMode: otMode === "hourly" ? "hourly" : "daily",
    otHourlyRate: readNumber(otHourlyRate),
  };
}

/** Whether two settings pay any day differently; the rate counts only where overtime is paid by it. */
export const isOtherDay = (a: WorkSettings, b: WorkSettings): boolean =>
  a.standardDayHours !== b.standardDayHours ||
  a.otMode !== b.otMode ||
  (a.otMode === "hourly" && a.otHourlyRate !== b.otHourlyRate);
