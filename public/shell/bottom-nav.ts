import { publish } from "../common/publish.ts";
import { openSheets } from "../ui/sheets.ts";

/**
 * The bar of tabs, which the build has put into the page. Opening and closing a sheet takes it out of the way and
 * brings it back; a page that covers itself otherwise does so through this.
 */
const setCovered = (covered: boolean): void => void document.body.classList.toggle("sheet-open", covered);

export const PelmaroBottomNav = {
  hide: () => setCovered(true),
  show: () => setCovered(false),
  sync: () => setCovered(openSheets().length > 0),
};

publish("PelmaroBottomNav", PelmaroBottomNav);
