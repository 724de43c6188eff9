/*
 * Turns a choice of period into a pair of ISO days, both inclusive, with months and years counted
 * by the Jalali calendar.
 */
import {
  addDays,
  isoToJalaliParts,
  jalaliMonthDays,
  jalaliPartsToIso,
  todayLocal,
} from "../../common/jalali.ts";

export interface Range {
  from: string;
  to: string;
}

export type QuickRange = "this-j" | "prev-j" | "last30" | "this-year-j" | "all";

export function quickRange(key: QuickRange, today = todayLocal()): Range {
  const { jy, jm } = isoToJalaliParts(today);
  switch (key) {
    case "this-j":
      return jalaliMonth(jy, jm);
    case "prev-j":
      // The month before the first lies in the previous year: 1403/1 leads to 1402/12.
      return jm === 1 ? jalaliMonth(jy - 1, 12) : jalaliMonth(jy, jm - 1);
    case "last30":
      // Both ends count, so 29 days back plus today make 30.
      return { from: addDays(today, -29), to: today };
    case "this-year-j":
      // The twelfth month is longer in leap years, so its end is worked out.
      return { from: jalaliPartsToIso(jy, 1, 1), to: jalaliMonth(jy, 12).to };
    case "all":
      return { from: "2020-01-01", to: "2099-12-31" };
  }
}

/** The first and the last day of a Jalali month. */
export const jalaliMonth = (jy: number, jm: number): Range => ({
  from: jalaliPartsToIso(jy, jm, 1),
  to: jalaliPartsToIso(jy, jm, jalaliMonthDays(jy, jm)),
});
