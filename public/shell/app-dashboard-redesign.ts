/*
 * Draws a home screen in one pass, inside the callback given to `startScreen`: greeting, four
 * count tiles, jobs and customer balances, then the bug checklist. The tiles are counted from the
 * jobs and open invoices at that moment, and each opens its list with a matching filter. Nothing
 * here listens for later changes.
 */
import { todayLocal } from "../common/jalali.ts";
import { Accounting } from "../core/ledger/accounting.ts";
import { byId } from "../ui/dom.ts";
import "./app-mode.ts";
import { openInvoices } from "../core/invoices/open.ts";
import { clearDoneReports, startBugChecklist } from "./home/bug-checklist.ts";
import { markRole } from "./home/role-mark.ts";
import { hasStatus, jobCounter, jobDay, jobs } from "./home/summary.ts";
import { drawBalances, drawGreeting, drawJobs, drawStats } from "./home/summary-view.ts";
import { openPage } from "./links.ts";
import { startScreen } from "./screen.ts";

/** The earlier home screen. It repairs the accounts that it shows. */
startScreen(() => {
  markRole();
  drawGreeting();
  drawCounts();
  drawJobs();
  // The balances come from the full `calcCustomerFinance`, run for the whole drawing within one
  // `together` call.
  Accounting.together(() => drawBalances((customer) => Accounting.calcCustomerFinance(customer).net));
  startBugChecklist();
  byId("clearDoneReports").onclick = clearDoneReports;
});

function drawCounts(): void {
  const count = jobCounter();
  // The tiles overlap: a job of today that is still "new" counts as waiting and as today's, so
  // their sum is not a number of jobs.
  const today = todayLocal();
  const waiting = count("new", "todo", "scheduled", "in_progress");
  const postponed = count("postponed");
  // Zero open invoices gives the shade "good", whereas zero waiting or postponed jobs gives none.
  const open = openInvoices().length;
  drawStats([
    {
      label: "کار در انتظار",
      count: waiting,
      shade: waiting ? "warn" : "",
      tone: "warn",
      open: () => openPage("jobs", { filter: "todo" }),
    },
    {
      label: "کار امروز",
      count: jobs().filter((job) => jobDay(job) === today && !hasStatus(job, "cancelled", "done")).length,
      tone: "live",
      open: () => openPage("jobs", { filter: "today" }),
    },
    {
      label: "تعویقافتاده",
      count: postponed,
      shade: postponed ? "danger" : "",
      tone: "danger",
      open: () => openPage("jobs", { filter: "postponed" }),
    },
    {
      label: "فاکتور باز",
      count: open,
      shade: open ? "warn" : "good",
      tone: "good",
      open: () => openPage("invoices_list", { filter: "open" }),
    },
  ]);
}
