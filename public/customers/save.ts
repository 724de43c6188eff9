import type { Customer } from "../common/records.ts";
import { AppDB } from "../core/db.ts";

export const STORE_FULL = "ذخیره نشد! فضای ذخیرهسازی پر شده.";

/** Stores the whole list; on failure says so, and the list stays as it was. */
export function saveCustomers(all: Customer[]): boolean {
  if (AppDB.setQuiet("customers", all)) return true;
  alert(STORE_FULL);
  return false;
}
