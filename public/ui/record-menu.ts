import { html, nothing, render } from "lit-html";
import { hideContextMenu, placeContextMenu } from "./context-menu.ts";

export interface MenuEntry<T> {
  label: string;
  run(record: T): unknown;
  /** Names the entry's button, as `data-action`. */
  action?: string;
  danger?: boolean;
}

/** Opens the long-press menu of a record. Each of its actions stands once, for every place that offers it. */
export function openMenu<T>(
  entries: readonly MenuEntry<T>[],
  record: T,
  { x, y }: { x: number; y: number },
  id = "contextMenu",
): HTMLElement {
  let menu = document.getElementById(id);
  if (!menu) {
    menu = document.createElement("div");
    menu.id = id;
    menu.className = "context-menu";
    document.body.append(menu);
  }
  const button = ({ label, run, action, danger }: MenuEntry<T>) => html`
    <button type="button" class=${danger ? "danger" : ""} data-action=${action ?? nothing} @click=${() => {
      hideContextMenu();
      void run(record);
    }}>${label}</button>`;
  render(entries.map(button), menu);
  placeContextMenu(menu, x, y);
  return menu;
}
