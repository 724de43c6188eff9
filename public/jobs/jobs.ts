/*
 * Starts the jobs screen: it brings old statuses up to date, draws the list, binds the buttons and
 * then opens whatever the address asks for. The sheets arrive as a separate bundle, fetched
 * shortly afterwards or as soon as something needs them.
 */
import { takeText } from "../common/texts.ts";
import { byId } from "../ui/dom.ts";
import "../shell/app-mode.ts";
import { renameOldStatuses } from "../core/jobs/record.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { startList } from "./list.ts";
import { isFilter } from "./listing.ts";
import { loadSheets, openJobProfile, openNewAppointment, openNewJob } from "./on-demand.ts";

startScreen(() => {
  // Has to come before the list, whose filters compare statuses.
  renameOldStatuses();
  const address = new URLSearchParams(location.search);
  const filter = address.get("filter");
  startList(isFilter(filter) ? filter : "all");
  // Wrapped, so that the click event is not passed on as a customer id.
  byId("newJob").onclick = () => openNewJob();
  byId("backHome").onclick = () => openPage("app");
  followAddress(address);
  setTimeout(loadSheets, 100);
});

/** Opens what a link asks for: a job, or a new job or appointment for a day and a customer. */
function followAddress(address: URLSearchParams): void {
  const handed = takeText("jobPrefillCustomerId");
  // The first name in this order wins: "?id=5&open=7" opens job 7.
  const jobLink = ["open", "job", "jobId", "id"].find((name) => address.has(name));
  if (jobLink) {
    openJobProfile(address.get(jobLink)!);
    return;
  }
  const action = address.get("action") ?? "";
  // An empty customerId in the address also gives way to the handed one.
  const customerId = address.get("customerId") || handed;
  const appointment = ["appointment", "appt"].includes(action);
  // A customer alone is enough: "?customerId=c1" opens a new job for c1.
  if (!appointment && action !== "new" && !customerId) return;
  const open = appointment ? openNewAppointment : openNewJob;
  open(customerId, address.get("date") ?? "");
}
