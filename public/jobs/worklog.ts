import type { Job } from "../common/records.ts";

/** The log of the job's days and who worked on them. */
export const workLog = (_job: Job): unknown => null;
