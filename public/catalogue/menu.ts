import { html, render } from "lit-html";
import type { Kind } from "../core/catalogue/favorites.ts";
import { hideContextMenu, placeContextMenu } from "../ui/context-menu.ts";

/** The menu of a folder or an item: built when it is opened, gone when it closes. */

/** What a control belongs to, and where it was tapped. */
export interface Tap {
  kind: Kind;
  id: string;
  x: number;
  y: number;
}

const ID = "fmContextMenu";

export function openContextMenu<Action extends string>(
  entries: readonly (readonly [Action, label: string])[],
  tap: Tap,
  choose: (action: Action) => void,
): void {
  const menu = document.createElement("div");
  menu.id = ID;
  menu.className = "context-menu fm-ctx";
  render(
    entries.map(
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
