type Dismiss = () => void;

const onDismiss = new WeakMap<Element, Dismiss>();

/**
 * Shows a sheet or overlay of the page. `dismissed` runs once, whichever way the sheet closes: its own buttons,
 * a tap beside it, or the back button. It is the place to clear the form's state.
 */
export function openSheet(sheet: HTMLElement | string, dismissed?: Dismiss): void {
  const element = typeof sheet === "string" ? document.getElementById(sheet) : sheet;
  if (!element) return;
  if (dismissed) onDismiss.set(element, dismissed);
  else onDismiss.delete(element);
  element.style.removeProperty("display");
  element.classList.add("open");
  element.onclick = (event) => {
    if (event.target === element) closeSheet(element);
  };
}

export function closeSheet(sheet: HTMLElement | string): void {
  const element = typeof sheet === "string" ? document.getElementById(sheet) : sheet;
  if (!element) return;
  element.classList.remove("open");
  if (["flex", "block"].includes(element.style.display)) element.style.display = "none";
  const dismissed = onDismiss.get(element);
  onDismiss.delete(element);
  dismissed?.();
}

export const isSheetOpen = (id: string): boolean => !!document.getElementById(id)?.classList.contains("open");
