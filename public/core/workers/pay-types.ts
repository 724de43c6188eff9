import type { Worker } from "../../common/records.ts";

/** How a worker may be paid, in the order offered. */
export const PAY_TYPES: Record<NonNullable<Worker["payType"]>, { label: string; short: string }> = {
  daily: { label: "حقوق روزانه", short: "روزانه" },
  hourly: { label: "حقوق ساعتی", short: "ساعتی" },
  monthly: { label: "حقوق ماهانه", short: "ماهانه" },
  custom: { label: "مبلغ متغیر (هر بار دستی)", short: "متغیر (دستی)" },
  per_job: { label: "مبلغ ثابت هر کار (یکبار برای کل کار)", short: "ثابت هر کار" },
};
