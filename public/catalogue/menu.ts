import { html, render } from "lit-html";
import { hideContextMenu, placeContextMenu } from "../ui/context-menu.ts";
import type { Action, Tap } from "./actions.ts";
import type { WageFileManager } from "./wage-filemanager.ts";

/** The menu of a folder or an item: built when it is opened, gone when it closes. */

const ID = "fmContextMenu";

export function openContextMenu(fm: WageFileManager, tap: Tap, choose: (action: Action) => void): void {
  const menu = document.createElement("div");
  menu.id = ID;
  menu.className = "context-menu fm-ctx";
  render(
    entriesFor(fm, tap).map(
      ([action, label]) => html`<button type="button" class=${action === "delete" ? "danger" : ""}
        data-fm-action=${action} @click=${() => choose(action)}>${label}</button>`,
    ),
    menu,
  );
  document.body.append(menu);
  placeContextMenu(menu, tap.x, tap.y);
}

export function closeContextMenu(): void {
  document.getElementById(ID)?.remove();
  hideContextMenu();
}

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
