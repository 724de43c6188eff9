/*
 * Maps the action name that a control carries to the code that runs it. Light steps sit in a table
 * here and act on the file manager directly; the remaining names are looked up in a module that is
 * imported on demand. The context menu feeds its chosen entry back through the same handler,
 * together with the tap that opened it, so the action hits the record that was tapped.
 */
import { setClip } from "../core/catalogue/clipboard.ts";
import { FAVORITES } from "../core/catalogue/entries.ts";
import { closeContextMenu, openContextMenu, type Tap } from "./menu.ts";
import type { Operation } from "./operations.ts";
import type { WageFileManager } from "./wage-filemanager.ts";

/** What each control of the catalogue does, by the name that it carries. */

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
    // Cleared before the render, so that the drawing no longer finds a clip.
    setClip(null);
    fm.render();
  },
  ctx: (fm, tap) => openContextMenu(entriesFor(fm, tap), tap, (action) => void handleAction(fm, action, tap)),
} satisfies Record<string, (fm: WageFileManager, tap: Tap) => void>;

/**
 * Works because the table uses `satisfies`: a `Record<string, …>` annotation would widen the keys
 * to plain strings.
 */
type Step = keyof typeof STEPS;
export type Action = Step | Operation;

/** What changes records or leaves the page: a bundle of its own, which arrives once the list stands. */
export const loadOperations = () => import("./operations.ts");

const isStep = (action: Action): action is Step => Object.hasOwn(STEPS, action);

/**
 * Closes an open menu first, so "ctx" can open a new one afterwards. Steps run before the call
 * returns; operations start once their module has loaded, and their own result is not awaited.
 */
export async function handleAction(fm: WageFileManager, action: Action, tap: Tap): Promise<void> {
  closeContextMenu();
  if (isStep(action)) STEPS[action](fm, tap);
  else (await loadOperations()).OPERATIONS[action](fm, tap);
}

/**
 * Each row starts with its condition, which the last line filters on and strips. A folder in
 * "main" without edit rights keeps four: toggle-select, open-folder, copy-to-mine and favorite.
 */
function entriesFor({ canEdit, space }: WageFileManager, { kind }: Tap): [Action, string][] {
  const item = kind === "item";
  const entries: [shown: boolean, Action, string][] = [
    [true, "toggle-select", "علامتگذاری"],
    [!item, "open-folder", "باز کردن"],
    [item, "open-item", "مشاهده"],
    [canEdit, item ? "edit-item" : "edit-folder", "ویرایش"],
    [item && canEdit, "rename", "تغییر نام"],
    [canEdit, "copy", "کپی"],
    [canEdit, "cut", "انتقال"],
    [canEdit, "delete", "حذف"],
    [item, "add-invoice", "🧾 افزودن به فاکتور"],
    [space === "main", "copy-to-mine", "➕ افزودن به فضای من"],
    [true, "favorite", "علاقهمندی"],
  ];
  return entries.filter(([shown]) => shown).map(([, action, label]) => [action, label]);
}
