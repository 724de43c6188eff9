import type { Job } from "../common/records.ts";

/** What the job's workers cost. */
export const workersCost = (_job: Job): unknown => null;
