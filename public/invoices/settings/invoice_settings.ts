/*
 * Puts the settings screen together and starts it. draw() renders all the cards from the current
 * settings into the main content; it is registered with onRedraw, so the other modules can call
 * redraw() without knowing this one. The cards edit the settings through their own sheets and
 * switches, and what is left here is the layout, the page's styles and the two buttons that lead
 * back.
 */
import { html, render } from "lit-html";
import { publish } from "../../common/publish.ts";
import { BackNav } from "../../shell/back-nav.ts";
import { startScreen } from "../../shell/screen.ts";
import { byId } from "../../ui/dom.ts";
import { toast } from "../../ui/toast.ts";
import { InvoiceTemplates } from "../print/invoice-template.ts";
import {
  dueModeText,
  dueText,
  openCurrency,
  openDue,
  openDueMode,
  openTemplates,
  templateName,
} from "./choosers.ts";
import { marks } from "./marks.ts";
import { builder, choiceRow, footer, identity, payment, sheetField, switched } from "./sections.ts";
import { current, onRedraw, redraw } from "./state.ts";

const LEAVE_MS = 350;

function draw(): void {
  const settings = current();
  render(
    html`
      ${identity()}
      <section class="card">
        <h2>فاکتور</h2>
        ${choiceRow("قالب چاپ", "tplBox", templateName(settings), openTemplates)}
        ${choiceRow("واحد پول", "currencyBox", settings.currency || "تومان", openCurrency)}
        ${choiceRow("مهلت تسویه", "dueBox", dueText(settings), openDue)}
        ${choiceRow("نمایش مهلت", "dueModeBox", dueModeText(settings), openDueMode)}
      </section>
      <section class="card">
        ${switched(
          "AutoNum",
          "شمارهگذاری خودکار",
          "autoNum",
          html`<p class="muted">شماره هر فاکتور را خودتان مینویسید.</p>`,
          settings.autoNum === false,
        )}
        ${sheetField("nextNum")}
      </section>
      <section class="card">${switched("Tax", "مالیات", "taxEnabled", sheetField("taxPercent"))}</section>
      <section class="card">${switched("Round", "کسر رند", "roundEnabled", sheetField("roundAmount"))}</section>
      ${payment()} ${marks()} ${footer(settings)} ${builder(settings)}`,
    byId("mainContent"),
  );
}

function saveAndClose(): void {
  // Writes nothing itself: edits go through change() as they are made. The delay keeps the toast
  // in view for 350 ms before the screen is left.
  toast("ذخیره شد");
  setTimeout(() => BackNav.goBack(), LEAVE_MS);
}

startScreen(() => {
  const style = document.createElement("style");
  // The previews draw invoices inside this page, so it needs the templates' styles as well.
  style.textContent = InvoiceTemplates.css();
  document.head.append(style);
  // Registered before the first redraw(), which would otherwise have nothing to draw with.
  onRedraw(draw);
  publish("render", redraw);
  redraw();
  byId("saveButton").onclick = saveAndClose;
  byId("backButton").onclick = () => BackNav.goBack();
});
