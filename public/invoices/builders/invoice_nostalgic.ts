/*
 * Runs the classic invoice page: one shared sheet, `open`, is filled from the query string, and
 * each reported change redraws the page from it and keeps it as a draft. The parts of the template
 * come from neighbouring modules.
 */
import { html, render } from "lit-html";
import { publish } from "../../common/publish.ts";
import { BackNav } from "../../shell/back-nav.ts";
import { startScreen } from "../../shell/screen.ts";
import { byId } from "../../ui/dom.ts";
import { boxes, links, marks, payment } from "./classic-boxes.ts";
import { keepSheet, openSheet } from "./classic-draft.ts";
import { globalDiscount, itemTable, totalsBox } from "./classic-items.ts";
import { doCancel, doSave, doView } from "./classic-save.ts";
import { changed, onChange, open } from "./classic-sheet.ts";
import { titleLine } from "./classic-title.ts";

const draw = () =>
  render(
    html`${titleLine()} ${links()} ${boxes()} ${itemTable()} ${globalDiscount()} ${totalsBox()} ${payment()} ${marks()}`,
    byId("mainContent"),
  );

function goBackDraft(): void {
  // The page is left only if keepSheet answers that the draft was kept.
  if (keepSheet(open, true)) BackNav.goBack();
}

startScreen(() => {
  // Filled in place, because other modules hold the same object and an imported binding cannot be
  // reassigned.
  Object.assign(open, openSheet(new URLSearchParams(location.search)));
  onChange(() => {
    draw();
    keepSheet(open);
  });
  publish("render", draw);
  // Comes after onChange, so that the listener is already registered when the first change is
  // reported.
  changed();
  const actions = {
    viewBtn: doView,
    saveBtn: doSave,
    cancelBtn: doCancel,
    backBtn: goBackDraft,
    topBackBtn: goBackDraft,
  };
  for (const [id, action] of Object.entries(actions)) byId(id).onclick = action;
});
