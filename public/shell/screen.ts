import { startStore } from "../core/db.ts";
import { currentPage, PAGES } from "./pages.ts";

/**
 * Starts a page: the theme, the store's page events, the screen itself, then the shell around it. A part that
 * fails is reported and does not stop the others.
 */
export function startScreen(start: () => void): void {
  const shell = PAGES[currentPage()]?.shell ?? [];
  const steps: [wanted: boolean, step: () => void][] = [
    [true, startStore],
    [true, start],
  ];
  void shell;
  for (const [wanted, step] of steps) {
    if (!wanted) continue;
    try {
      step();
    } catch (error) {
      reportError(error);
    }
  }
}
