/*
 * Takes the current report out as a JSON download, as copied text or through a share menu, and
 * rebuilds the ledger on request. Sharing falls back step by step: the native menu, then the
 * browser's, then the clipboard, and at last a prompt to copy from.
 */
import { copyText } from "../../common/clipboard.ts";
import { downloadText } from "../../common/download.ts";
import { messageOf } from "../../common/errors.ts";
import { exportName, exportOf, reportText } from "../../core/report/export.ts";
import { rebuildFinance } from "../../core/report/rebuild.ts";
import { NativeIO } from "../../media/native-io.ts";
import { report } from "./page.ts";

/** The report outside the application, and the repair of the accounts that it is made of. */

export const exportJson = (): void =>
  void downloadText(exportName(report()), exportOf(report()), "application/json");

export async function exportText(): Promise<void> {
  const text = reportText(report());
  if (await copyText(text)) alert("متن گزارش کپی شد");
  else prompt("متن را کپی کنید:", text);
}

export async function shareReport(): Promise<void> {
  const text = reportText(report());
  // An empty start date puts "all" into the file name. A false result means the native side did
  // not take it over, and the browser is tried next.
  if (NativeIO.shareOnly(`pelmaro-report-${report().from || "all"}.txt`, text)) {
    alert("منوی اشتراک باز شد — تلگرام یا Files را انتخاب کن.");
    return;
  }
  // A browser without the share function throws here just as a dismissed or refused menu does, so
  // each of these ends in the text export.
  try {
    await navigator.share({ title: "گزارش مالی پلمارو", text });
  } catch {
    await exportText();
  }
}

export function rebuildFinanceNow(): void {
  const question =
    "دفترکل از روی فاکتورها، کارها و واریزیهای فعلی دوباره ساخته شود؟\n(ردیفهای مربوط به مشتریان/نیروهای حذفشده پاک میشود)";
  if (!confirm(question)) return;
  try {
    const { rebuilt, failed } = rebuildFinance();
    // With no failures the third entry is 0, which the filter drops, so the error line appears
    // only when there is something to count.
    const lines = [
      "بازسازی انجام شد.",
      `مشتریان اصلاحشده: ${rebuilt}`,
      failed && `خطا: ${failed}`,
      "حالا دوباره گزارش را ببینید.",
    ];
    alert(lines.filter(Boolean).join("\n"));
    // Comes after the alert, which holds the script until it is closed. Reloading also discards
    // the report kept in memory, which was built before the repair.
    location.reload();
  } catch (error) {
    alert(`خطا در بازسازی: ${messageOf(error)}`);
  }
}

export const showHelp = (): void =>
  alert(
    [
      "اگر گزارش مالی اشتباه است این ترتیب را امتحان کنید:",
      "۱) دکمه «بازسازی دفترکل از اسناد زنده» را بزنید.",
      "۲) فقط مشتریان و نیروهای فعلی در محاسبه میمانند؛ اسناد حذفشده حذف میشوند.",
      "۳) اگر هنوز غلط بود: پشتیبان کامل بگیرید و برای اصلاح بفرستید.",
      "۴) بکآپهای قدیمی ممکن است ledger خراب داشته باشند — بعد از بازسازی دوباره گزارش را ببینید.",
      "۵) بدهکاری = طلب مشتریان از شما + حقوق پرداختنشده نیروها.",
    ].join("\n"),
  );
