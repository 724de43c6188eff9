/*
 * Gathers the profile's tabs and the sheets opened from its cards and head into one module that
 * can be loaded on demand, and gives every tab the same shape: a function that takes a panel and
 * answers its draw function.
 */
import { extrasPanel } from "./extras.ts";
import { drawInfo, startInfo } from "./info.ts";
import { renderJobs } from "./jobs.ts";
import { renderOtPanel } from "./overtime.ts";
import { drawPayments, startPayments } from "./payments.ts";
import { startRange } from "./range.ts";

export { openEditAtt } from "./attendance-edit.ts";
export { showJobsOfAttendance } from "./day-jobs.ts";
export { openPhotoSheet } from "./photo.ts";

/** Each puts a tab's content into its panel and answers how to draw it anew. */
export const PANELS = {
  pay(panel: HTMLElement) {
    startPayments(panel);
    return drawPayments;
  },
  // Overtime and jobs keep nothing between draws, so there is no start step; the panel stays empty
  // until the answered function is called.
  ot: (panel: HTMLElement) => () => renderOtPanel(panel),
  bonus: (panel: HTMLElement) => extrasPanel(panel, "bonuses"),
  penalty: (panel: HTMLElement) => extrasPanel(panel, "penalties"),
  jobs: (panel: HTMLElement) => () => renderJobs(panel),
  calc: startRange,
  info(panel: HTMLElement) {
    startInfo(panel);
    return drawInfo;
  },
};
