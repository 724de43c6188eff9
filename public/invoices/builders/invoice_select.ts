/*
 * Starts the modern builder and wires its buttons, long press and outside taps to the shared
 * `page`. Opening fills `page`, registers renderPage as its drawing and draws once; the search for
 * a free number and the loading of the sheets follow after that frame. Leaving by Back keeps the
 * draft, while cancelling drops it.
 */
import { publish } from "../../common/publish.ts";
import { otherThanModern } from "../../core/invoices/builder-choice.ts";
import { withFreeNumber } from "../../core/invoices/numbering.ts";
import { loadSettings } from "../../core/invoices/settings.ts";
import { BackNav } from "../../shell/back-nav.ts";
import { openPreview } from "../../shell/links.ts";
import { startScreen } from "../../shell/screen.ts";
import { byId } from "../../ui/dom.ts";
import { onLongPress } from "../../ui/long-press.ts";
import { closeSheet, openSheets } from "../../ui/sheets.ts";
import { dropDraft, keepDraft, openInvoice } from "./draft.ts";
import { renderPage, showLineActions } from "./main-view.ts";
import { loadSheets, withSheets } from "./on-demand.ts";
import { currentRecord, hasLines, leaveForList, onRender, page, render } from "./page.ts";

const LONG_PRESS_MS = 420;
const SETTLE_MS = 100;

function previewInvoice(): void {
  // hasLines comes first: an empty invoice gives its alert and no draft is written for the
  // preview.
  if (!hasLines() || !keepDraft(page, true)) return;
  const record = currentRecord("preview");
  // currentRecord has just read the stored invoice again, so `editing` is added only if that
  // invoice still exists.
  openPreview(page.stored && page.id ? { ...record, editing: page.id } : record);
}

function cancelInvoice(): void {
  if (page.form.items.length && !confirm("فاکتور لغو شود و پیشنویس پاک شود؟")) return;
  dropDraft(page.stored);
  leaveForList();
}

function goBack() {
  // The last open sheet is closed first, one for each tap; the page itself is left only when none
  // is open.
  const open = openSheets().at(-1);
  if (open) return closeSheet(open);
  if (page.form.items.length && !confirm("از صفحه خارج شوید؟ پیشنویس نگه داشته میشود.")) return;
  if (keepDraft(page, true)) BackNav.goBack();
}

/** Looks through all invoices. */
function takeFreeNumber(): void {
  const { nextNum } = page.settings;
  page.settings = withFreeNumber(page.settings);
  if (page.settings.nextNum === nextNum) return;
  // The form follows the new number only if it still carries the old suggestion. With 12 suggested
  // and 15 free, a form with 12 becomes 15, but one with 40 stays 40.
  if (page.form.number === nextNum) page.form.number = page.settings.nextNum;
  render();
}

/** What the page needs once it stands, and neither its first frame nor the first tap waits for. */
function settle(): void {
  if (!page.stored) takeFreeNumber();
  loadSheets();
}

function start(): void {
  // the gate is opening another page: what was handed over is for that one
  if (otherThanModern(location.search)) return;
  const query = new URLSearchParams(location.search);
  // The sheets import this same object, so it is filled rather than replaced. Drawing must be
  // registered next, since render does nothing until then.
  Object.assign(page, openInvoice(query), { settings: loadSettings() });
  onRender(renderPage);
  publish("render", render);
  render();

  const actions = {
    invSaveBtn: withSheets(({ openSaveMenu }) => openSaveMenu()),
    invPreviewBtn: previewInvoice,
    invBackBtn: goBack,
    invCancelBtn: cancelInvoice,
  };
  for (const [id, action] of Object.entries(actions)) byId(id).onclick = action;
  const content = byId("mainContent");
  onLongPress(content, ".line-open", (row) => showLineActions(Number(row.parentElement?.dataset.line)), {
    after: LONG_PRESS_MS,
  });
  document.addEventListener("click", ({ target }) => {
    if (!(target as Element).closest("#itemsWrap")) showLineActions(-1);
  });
  // A frame callback runs before the paint; the timeout inside it lets the first frame appear
  // before the slower work begins.
  requestAnimationFrame(() => setTimeout(settle, SETTLE_MS));
}

startScreen(start);
