import { published } from "../common/publish.ts";
import { startStore } from "../core/store/db.ts";
import { startSafeCopy } from "../core/store/safe-copy.ts";
import { startChips } from "../ui/chips.ts";
import { startContextMenu } from "../ui/context-menu.ts";
import { returnToScrollPlace, startPlace } from "../ui/kept-place.ts";
import { startMoneyInputs } from "../ui/money-input.ts";
import { startBackNav } from "./back-nav.ts";
import "./bottom-nav.ts";
import { startNativeIO } from "../media/native-io.ts";
import { BugReport } from "./bug-report.ts";
import { startAssetCache } from "./cache-bust.ts";
import { loadLater, publishBackup, startAccountNotes, startLostRecords } from "./on-demand.ts";
import { currentPage, PAGES } from "./pages.ts";
import { startSideMenu } from "./side-menu.ts";
import { startTheme } from "./theme.ts";
import { startTour } from "./tour/due.ts";

/**
 * Starts a page, once the store holds what was last saved: the theme, the store's page events, the screen itself,
 * then the shell around it. A part that fails is reported and does not stop the others.
 */
export function startScreen(start: () => void): void {
  const recovery = startSafeCopy();
  if (!recovery) {
    runSteps(start);
    return;
  }
  document.body.ariaBusy = "true";
  void recovery.then(() => {
    document.body.removeAttribute("aria-busy");
    runSteps(start);
  });
}

function runSteps(start: () => void): void {
  const { shell, asksPermissions = false, online = false } = PAGES[currentPage()];
  const steps: [wanted: boolean, step: () => void][] = [
    [!published("AppBackup"), publishBackup],
    [true, startTheme],
    [true, startStore],
    [true, startPlace],
    [true, start],
    [true, startChips],
    [true, returnToScrollPlace],
    [true, startMoneyInputs],
    [shell.includes("menu"), startSideMenu],
    [shell.includes("menu"), BugReport.ensureUI],
    [shell.includes("hold"), startContextMenu],
    [shell.includes("back"), startBackNav],
    [shell.includes("bar"), startAssetCache],
    [true, tidyTrash],
    [true, startLostRecords],
    [currentPage() === "app", startAccountNotes],
    [true, startTour],
    [asksPermissions, startNativeIO],
    [online, startOnline],
  ];
  for (const [wanted, step] of steps) {
    if (!wanted) continue;
    try {
      step();
    } catch (error) {
      reportError(error);
    }
  }
}

/** Pages that offer a delete empty what has expired, once they stand. */
function tidyTrash(): void {
  setTimeout(() => published<{ clean(): void }>("AppTrash")?.clean(), 300);
}

/** Fetched once the screen stands: no page waits for a server. */
function startOnline(): void {
  setTimeout(async () => {
    const { exchangeWorkshop, PelmaroOnline, sendOwn, sendWithExchange } = await loadLater();
    sendWithExchange(sendOwn);
    sendWithExchange(exchangeWorkshop);
    PelmaroOnline.start();
  }, 500);
}
