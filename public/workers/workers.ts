/*
 * Starts the list of workers, loads its sheets shortly afterwards, and opens an empty worker form
 * if the address says `action=new`.
 */
import { gatherOldPayments } from "../core/workers/payments.ts";
import "../shell/app-mode.ts";
import { startScreen } from "../shell/screen.ts";
import { loadSheets, startList } from "./list.ts";

startScreen(() => {
  gatherOldPayments();
  startList();
  setTimeout(loadSheets, 100);
  if (new URLSearchParams(location.search).get("action") === "new") {
    void loadSheets().then((sheets) => sheets.openWorkerForm());
  }
});
