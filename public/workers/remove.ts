import type { Worker } from "../common/records.ts";
import { AppTrash } from "../core/trash/trash.ts";

/** Moves a worker with everything of theirs to the trash; false when that did not happen. */
export function deleteWorker(worker: Worker): boolean {
  const question = "این نیرو به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی است و از گزارش مالی حذف میشود)";
  return confirm(question) && !!AppTrash.softDeleteWorker(worker);
}
