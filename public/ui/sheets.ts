import { ignoreSecondTap } from "./double-tap.ts";

type Closed = () => void;

interface Layer {
  element: HTMLElement;
  closed?: Closed;
  /** Something awaited for the sheet below, with which it ends. */
  wait?: boolean;
}

/** What lies over the page, the topmost last. */
const layers: Layer[] = [];

const elementOf = (sheet: HTMLElement | string) =>
  typeof sheet === "string" ? document.getElementById(sheet) : sheet;

/** The sheets and layers that are open, the topmost last; one may have left the page without being closed. */
export const openSheets = (): HTMLElement[] =>
  layers.map(({ element }) => element).filter((element) => element.isConnected);

/**
 * Shows a layer over the page; a sheet with a heading is drawn by `formSheet` and `listSheet`. `closed` runs once,
 * whichever way it closes. `byTap`: a tap beside its content closes it, which is for what holds nothing typed.
 */
export function openSheet(
  sheet: HTMLElement | string,
  closed?: Closed,
  { byTap = false, wait = false } = {},
): void {
  const element = elementOf(sheet);
  if (!element) return;
  forget(element);
  layers.push({ element, closed, wait });
  makeRoom();
  element.style.removeProperty("display");
  element.classList.add("open");
  element.onclick = ({ target }) => {
    if (byTap && target === element) closeSheet(element);
  };
}

export function closeSheet(sheet: HTMLElement | string): void {
  const element = elementOf(sheet);
  if (!element) return;
  element.classList.remove("open");
  if (["flex", "block"].includes(element.style.display)) element.style.display = "none";
  const at = layers.findIndex((layer) => layer.element === element);
  const waits = at < 0 ? [] : layers.slice(at + 1).filter(({ wait }) => wait);
  const layer = forget(element);
  makeRoom();
  layer?.closed?.();
  for (const { element } of waits) closeSheet(element);
}

/** The bar of tabs gives its place to what lies over the page. */
function makeRoom(): void {
  document.body.classList.toggle("sheet-open", layers.length > 0);
  ignoreSecondTap();
}

function forget(element: HTMLElement): Layer | undefined {
  const at = layers.findIndex((layer) => layer.element === element);
  return at < 0 ? undefined : layers.splice(at, 1)[0];
}

/** Notes on a form's field that it was typed in. */
export const markTyped = ({ target }: Event): void => {
  const field = target as HTMLElement;
  if (field.matches("input:not([type=search], [type=checkbox], [type=radio]), textarea"))
    field.dataset.typed = "";
};

/** What the form holds is stored. */
export function forgetTyped(form: HTMLElement): void {
  for (const { dataset } of form.querySelectorAll<HTMLElement>("[data-typed], [data-added]")) {
    delete dataset.typed;
    delete dataset.added;
  }
}

/** Whether a form still shows a text that was typed into it since it opened, or holds what `addedMark` tells of. */
const holdsTyped = (form: HTMLElement): boolean =>
  !!form.querySelector("[data-added]") ||
  [...form.querySelectorAll<HTMLInputElement>("[data-typed]")].some(({ value }) => value.trim());

/** Asks before what was typed into the form is dropped: its sign for closing and the back button are easily hit. */
export const mayClose = (form: HTMLElement): boolean =>
  !holdsTyped(form) || confirm("آنچه نوشته اید هنوز ذخیره نشده است. بسته شود؟");

/**
 * Lets the back button end a wait, as for a photo that is being prepared, and not the form under it: the answer is null
 * then, and what still arrives is dropped. `shown` is what tells of the wait, if the form does not.
 */
export function orBack<T>(work: () => Promise<T>, shown = document.createElement("i")): Promise<T | null> {
  document.body.append(shown);
  return new Promise((resolve, reject) => {
    const end = () => {
      shown.remove();
      resolve(null);
    };
    openSheet(shown, end, { wait: true });
    work()
      .then(resolve, reject)
      .finally(() => closeSheet(shown));
  });
}
