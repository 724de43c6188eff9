/*
 * Opens the menu for a job held down in the list and carries out what is chosen there. The invoice
 * actions are those of the profile; the others lead to the customer, to the job's profile or to
 * the trash.
 */
import type { Job } from "../common/records.ts";
import { findJob, hasCustomer } from "../core/jobs/record.ts";
import { AppTrash } from "../core/trash/trash.ts";
import { jobDeletionQuestion } from "../sheets/job-amount.ts";
import { openCustomer } from "../shell/links.ts";
import { type MenuEntry, openMenu } from "../ui/record-menu.ts";
import { INVOICE_ACTIONS } from "./invoice-links.ts";
import { openJobProfile } from "./profile.ts";
import { redraw } from "./screen-state.ts";

/** What the bottom bar takes, with some air. */
const ABOVE_BAR = 70;

const ACTIONS: MenuEntry<Job>[] = [
  ...INVOICE_ACTIONS,
  { label: "پروفایل مشتری", run: goCustomer },
  { label: "جزئیات کار", run: (job) => openJobProfile(job.id) },
  { label: "حذف", run: deleteJob, danger: true },
];

/** The menu of a long press on a job of the list. */
export function openJobMenu(id: string, x: number, y: number): void {
  const job = findJob(id);
  if (!job) return;
  const menu = openMenu(ACTIONS, job, { x, y });
  // The menu has to be open before it can be measured.
  const { top, height } = menu.getBoundingClientRect();
  // On a screen 800 high, a menu 300 high may start at 430 at the lowest, so one opened at 600
  // moves up to 430. If it is too tall for the room, the 8 wins and its top stays visible.
  menu.style.top = `${Math.max(8, Math.min(top, innerHeight - height - ABOVE_BAR))}px`;
}

function goCustomer(job: Job): void {
  if (hasCustomer(job)) openCustomer(job.customerId);
  else alert("این کار به مشتری ثبتشده وصل نیست.");
}

function deleteJob(job: Job): void {
  if (!confirm(jobDeletionQuestion("این کار به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)", job))) return;
  AppTrash.softDeleteJob(job);
  redraw.list();
}
