/** What no page needs at its start: one bundle of its own, however many of these are asked for. */

export { exchangeWorkshop } from "../core/exchange/workshop/team-send.ts";
export { PelmaroOnline, sendWithExchange } from "../core/online/online.ts";
export { AppBackup } from "../media/backup.ts";
export { tellOfAccount } from "./account-notes.ts";
export { bugSheets } from "./bug-sheets.ts";
export { mayLeave } from "./last-backup.ts";
export { tellOfLostRecords } from "./lost-records.ts";
export { sendOwn } from "./send-own.ts";
