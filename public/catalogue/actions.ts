import { setClip } from "../core/catalogue/clipboard.ts";
import { FAVORITES } from "../core/catalogue/entries.ts";
import type { Kind } from "../core/catalogue/favorites.ts";
import { closeContextMenu, openContextMenu } from "./menu.ts";
import type { Operation } from "./operations.ts";
import type { WageFileManager } from "./wage-filemanager.ts";

/** What each control of the catalogue does, by the name that it carries. */

/** What the control belongs to, and where it was tapped. */
export interface Tap {
  kind: Kind;
  id: string;
  x: number;
  y: number;
}

/** Moving about and selecting. */
const STEPS = {
  "space-main": (fm) => fm.switchSpace("main"),
  "space-mine": (fm) => fm.switchSpace("mine"),
  "go-up": (fm) => fm.goUp(),
  "go-root": (fm) => fm.openFolder(null),
  "open-folder": (fm, { kind, id }) => (fm.selectMode ? fm.toggleSelect(kind, id) : fm.openFolder(id)),
  "open-favorites": (fm) => fm.openFolder(FAVORITES),
  "view-toggle": (fm) => fm.cycleView(),
  "sort-cycle": (fm) => fm.cycleSort(),
  "toggle-select-mode": (fm) => fm.toggleSelectMode(),
  "toggle-select": (fm, { kind, id }) => fm.toggleSelect(kind, id),
  "select-all": (fm) => fm.selectAllVisible(),
  "clear-select": (fm) => fm.clearSelection(),
  "cancel-clip": (fm) => {
    setClip(null);
    fm.render();
  },
  ctx: (fm, tap) => openContextMenu(fm, tap, (action) => void handleAction(fm, action, tap)),
} satisfies Record<string, (fm: WageFileManager, tap: Tap) => void>;

type Step = keyof typeof STEPS;
export type Action = Step | Operation;

/** What changes records or leaves the page: a bundle of its own, which arrives once the list stands. */
export const loadOperations = () => import("./operations.ts");

const isStep = (action: Action): action is Step => Object.hasOwn(STEPS, action);

export async function handleAction(fm: WageFileManager, action: Action, tap: Tap): Promise<void> {
  closeContextMenu();
  if (isStep(action)) STEPS[action](fm, tap);
  else (await loadOperations()).OPERATIONS[action](fm, tap);
}
