import { publish } from "../common/publish.ts";
import { loadNotes, mergeNotes, removeNote, saveNotes, setNoteDone } from "../core/bug-notes/bug-notes.ts";
import { addBugNote, pageLabel } from "./bug-page.ts";
import { loadLater } from "./on-demand.ts";

/** Lets anybody note on the spot what does not work, and shows such a note whole. */

/** A page that is hardly longer than the screen shows its controls whole. */
const SHORT_SCROLL = 200;

const sheets = {
  openForm: async () => (await loadLater()).bugSheets.openForm(),
  closeForm: async () => (await loadLater()).bugSheets.closeForm(),
  submitForm: async () => (await loadLater()).bugSheets.submitForm(),
  openDetail: async (id: unknown) => (await loadLater()).bugSheets.openDetail(id),
};

function ensureUI(): void {
  if (document.getElementById("bugReportFab")) return;
  const button = document.createElement("button");
  Object.assign(button, { id: "bugReportFab", type: "button", title: "گزارش اشکال", textContent: "🐛" });
  button.setAttribute("aria-label", button.title);
  button.onclick = sheets.openForm;
  // until it is known what lies under it
  button.style.visibility = "hidden";
  document.body.append(button);
  const page = document.documentElement;
  let looking: ReturnType<typeof setTimeout>;
  const lookSoon = () => {
    clearTimeout(looking);
    looking = setTimeout(() => stepAside(button), SETTLED_MS);
  };
  new ResizeObserver(() => {
    button.classList.toggle("resting", page.scrollHeight - page.clientHeight < SHORT_SCROLL);
    lookSoon();
  }).observe(document.body);
  for (const event of ["scroll", "click", "focusin", "focusout"])
    document.addEventListener(event, lookSoon, true);
  visualViewport?.addEventListener("resize", lookSoon);
}

/** How far up the floating button may go to leave what lies under it free, and then how far inwards. */
const MOST_UP = 96;
const INWARDS = 56;
const SETTLED_MS = 150;
const STEP = 12;
const FIELDS = "textarea, select, input:not([type=checkbox], [type=radio], [type=range])";
const CONTROLS = `button, a, input, label, summary, [role=button], ${FIELDS}`;
/** A row that is tapped as a whole can spare its corner: of that only the words count. */
const LEAST_ROW = 56;

/** Moves the floating button to where it covers no control and no words; away where there is no such place. */
function stepAside(button: HTMLElement): void {
  const [movedIn = 0, movedDown = 0] = button.style.translate.split(" ").map((way) => Number.parseFloat(way));
  const { left, top, height: size } = button.getBoundingClientRect();
  if (!size) return;
  for (const inwards of isKeyboardOpen() ? [] : [0, INWARDS]) {
    const up = wayUp(button, left - (movedIn || 0) + inwards, top - (movedDown || 0), size);
    if (up === undefined) continue;
    button.style.translate = `${inwards}px ${-up}px`;
    button.style.visibility = "";
    return;
  }
  button.style.visibility = "hidden";
}

/** How far it is from a place up to the next free one; undefined when that is too far. */
function wayUp(button: HTMLElement, left: number, top: number, size: number): number | undefined {
  const right = left + size;
  const under = new Set<Element>();
  for (let y = top - MOST_UP; y <= top + size; y += STEP) {
    for (let x = left; x <= right; x += STEP) {
      const below = document.elementsFromPoint(x, y).find((element) => element !== button);
      if (below) under.add(below);
    }
  }
  const covered = [...under].flatMap(boxesOf).filter((box) => box.right > left && box.left < right);
  const isFree = (up: number) => !covered.some((box) => box.bottom > top - up && box.top < top - up + size);
  return [0, ...covered.map((box) => Math.ceil(top + size - box.top))]
    .filter((up) => up >= 0 && up <= MOST_UP && isFree(up))
    .sort((a, b) => a - b)[0];
}

let tallest = 0;

/** The room above it belongs to what is typed. */
function isKeyboardOpen(): boolean {
  const { height = innerHeight, scale = 1 } = visualViewport ?? {};
  tallest = Math.max(tallest, height * scale);
  return !!document.activeElement?.matches(FIELDS) && height * scale < 0.8 * tallest;
}

/** Where an element's own words stand, and the control that it belongs to. */
function boxesOf(element: Element): DOMRect[] {
  const control = element.closest(CONTROLS)?.getBoundingClientRect();
  const isRow = control && control.height > LEAST_ROW && control.width > innerWidth / 2;
  const words = [...element.childNodes].filter((node) => node instanceof Text && node.data.trim());
  const lines = words.flatMap((node) => {
    const range = document.createRange();
    range.selectNode(node);
    return [...range.getClientRects()];
  });
  return control && !isRow ? [control, ...lines] : lines;
}

export const BugReport = {
  load: loadNotes,
  save: saveNotes,
  add: addBugNote,
  setDone: setNoteDone,
  remove: removeNote,
  openCount: () => loadNotes().filter(({ done }) => !done).length,
  mergeFromImport: mergeNotes,
  pageLabel,
  ...sheets,
  ensureUI,
};

publish("BugReport", BugReport);
