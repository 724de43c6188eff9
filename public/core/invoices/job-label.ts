import { faDigits } from "../../common/money.ts";
import { isolated } from "../../common/texts.ts";
import { findJob } from "../jobs/record.ts";

/** The linked job as an invoice's screens name it; one that is gone by the end of its id. */
export function jobLabel(id: string, untitled: string): string {
  const job = findJob(id);
  if (!job) return `کار #${id.slice(-6)}`;
  const amount = job.amount ?? 0;
  return isolated(job.title || untitled) + (amount ? ` · ${faDigits(amount)} ت` : "");
}
