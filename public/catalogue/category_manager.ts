/*
 * Starts the catalogue screen. The folder and space from the address go into the stored texts
 * first, then the manager is built, a kept place is put back over them, and only then does the
 * first reload run.
 */
import "../shell/app-mode.ts";
import { publish } from "../common/publish.ts";
import { getText, setText } from "../common/texts.ts";
import { setSpace } from "../core/catalogue/spaces.ts";
import { onBack } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { loadOperations } from "./actions.ts";
import { bindView } from "./view.ts";
import { WageFileManager } from "./wage-filemanager.ts";

startScreen(() => {
  const query = new URLSearchParams(location.search);
  const folder = query.get("folder");
  // An absent or empty parameter leaves the stored folder as it was.
  if (folder) setText("openFolder", folder);
  // the space of the folder last opened, unless the address names one
  const space = [query.get("space"), getText("openFolderSpace")].find(
    (one) => one === "main" || one === "mine",
  );
  if (space) {
    setSpace(space);
    setText("openFolderSpace", space);
  }
  const fm = new WageFileManager((manager) => bindView(byId("fmRoot"), manager));
  const left = keepPlace("folder", () => ({ folderId: fm.folderId, search: fm.search }));
  if (left) {
    setText("openFolder", left.folderId ?? "");
    fm.search = left.search;
  }
  fm.reload();
  // ends the selection, or goes one level up without another load of the page
  onBack(() => {
    if (fm.selectMode) {
      fm.clearSelection();
      return true;
    }
    // Read before `goUp`, which may change it: the handler answers true if a folder was open and
    // false at the root.
    const inside = !!fm.folderId;
    fm.goUp();
    return inside;
  });
  publish("renderAll", () => fm.reload());
  // Delayed, so that loading the operations module does not compete with the first drawing.
  setTimeout(async () => (await loadOperations()).startBridgeSync(), 100);
});
