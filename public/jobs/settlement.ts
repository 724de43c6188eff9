import type { Job } from "../common/records.ts";

/** Asks for the amount of a job that has none. */
export const amountBox = (_job: Job): unknown => null;

/** What the job charges, what was received, what remains. */
export const paySummary = (_job: Job): unknown => null;
