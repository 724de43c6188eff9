import { html } from "lit-html";
import { getText, setText } from "../common/texts.ts";
import { AppDB } from "../core/store/db.ts";
import { openPage } from "./links.ts";
import { showNote } from "./note.ts";
import { DAMAGE_TOLD } from "./told.ts";

/** Says which records could not be read, once, and leads to the backup that brings them back. */

/** What the user calls the records, by the beginning of their keys. */
const NAMES: readonly (readonly [key: string, name: string])[] = [
  ["customers", "مشتریها"],
  ["jobs", "کارها"],
  ["savedInvoices", "فاکتورها"],
  ["payments", "واریزیها"],
  ["ledger", "حساب مشتریها"],
  ["customerBonuses", "انعامها"],
  ["workers", "نیروها"],
  ["workerAttendance_", "روزهای کاری نیروها"],
  ["workerPayments_", "پرداختهای نیروها"],
  ["workerBonuses_", "تشویقهای نیروها"],
  ["workerPenalties_", "جریمههای نیروها"],
  ["categories", "لیست دستمزد"],
  ["userCategories", "لیست دستمزد من"],
  ["invoiceSettings", "تنظیمات فاکتور"],
  ["myProfile", "پروفایل من"],
  ["contracts", "قراردادها"],
  ["portfolio", "نمونه کارها"],
  ["pelmaro_qa_v2", "پرسش و پاسخ"],
  ["appFriends", "دوستان"],
  ["appChat", "گفتگوها"],
  ["appTrash", "سطل زباله"],
];
const nameOf = (key: string): string | undefined => NAMES.find(([start]) => key.startsWith(start))?.[1];

export function tellOfLostRecords(): void {
  const before = getText(DAMAGE_TOLD);
  const told = before.split(",").filter(isLost);
  const lost = AppDB.lostKeys().filter(nameOf);
  if (lost.every((key) => told.includes(key))) {
    if (before !== told.join()) setText(DAMAGE_TOLD, told.join());
    return;
  }
  const names = [...new Set(lost.map(nameOf))].join("، ");
  showNote("lostRecords", {
    text: html`این اطلاعات روی گوشی خوانده نشد: <b>${names}</b>. متن خراب نگه داشته شده؛ با بازیابی آخرین پشتیبان برمیگردد.`,
    label: "بازیابی پشتیبان",
    act: () => openPage("settings", {}, "backup"),
    closed: () => setText(DAMAGE_TOLD, [...new Set([...told, ...lost])].join()),
  });
}

/** Not every page reads every key: one that was lost is looked at again. */
function isLost(key: string): boolean {
  if (!key) return false;
  AppDB.anyValue(key);
  return AppDB.lostKeys().includes(key);
}
