export { openNewAppointment, openNewJob } from "./form.ts";
export { openJobMenu } from "./job-menu.ts";
export { openJobProfile } from "./profile.ts";
