import type { Customer } from "../../common/records.ts";
import { STORE_FULL } from "../../common/texts.ts";
import { AppDB } from "../store/db.ts";

/** Stores the whole list; on failure says so, and the list stays as it was. */
export const saveCustomers = (all: Customer[]): boolean =>
  AppDB.put("customers", all, { refused: STORE_FULL });
