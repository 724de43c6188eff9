import { AppDB } from "../store/db.ts";

declare module "../store/stored-keys.ts" {
  interface UserLists {
    units: string;
  }
}

const FIRST_UNITS = ["متر", "عدد", "دانه", "کیلو", "بسته", "ساعت"];

/** The units that the item forms offer, in the order added. */
export function itemUnits(): string[] {
  const units = AppDB.list("units");
  return units.length ? units.map(String) : FIRST_UNITS;
}

export const addItemUnit = (unit: string): boolean => AppDB.put("units", [...itemUnits(), unit]);
