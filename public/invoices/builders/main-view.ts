/*
 * Draws the whole page of the modern builder from `page`: banner, party, linked job, lines and
 * sums. A change to the invoice comes back here as renderPage, which draws and then keeps the
 * draft; showing or hiding a line's actions only draws, because the invoice is unchanged. Buttons
 * that open a sheet go through withSheets, so they work even while the sheets are still loading.
 * The only state kept here is the position of the line whose actions are shown.
 */
import { render as draw, html, nothing } from "lit-html";
import { jalaliText } from "../../common/jalali.ts";
import { faDigits, faExact } from "../../common/money.ts";
import { lineDiscount, lineNet, UNTITLED } from "../../core/invoices/invoice.ts";
import { jobLabel } from "../../core/invoices/job-label.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { keepDraft } from "./draft.ts";
import { withSheets } from "./on-demand.ts";
import { calc, page, rial } from "./page.ts";
import { clearParty, copyItem, editInvDiscount, moveItem, removeItem } from "./page-actions.ts";

/** The line whose actions are shown; -1 for none. */
let openLine = -1;

export function showLineActions(index: number): void {
  // Outside taps call this with -1 each time; without the check, each of them would redraw the
  // page.
  if (openLine === index) return;
  openLine = index;
  drawPage();
}

function partyText(): unknown {
  const { alias, customerName } = page.form;
  if (!alias) return html`<bdi>${written(customerName || "بدون طرف حساب")}</bdi>`;
  // The customer's name follows in brackets only if it adds something: alias "A" with customer "B"
  // shows "A (B)", while "A" with "A" shows just "A".
  const real = customerName && customerName !== alias;
  return html`<bdi>${written(alias)}</bdi>${real ? html` (<bdi>${written(customerName)}</bdi>)` : ""}`;
}

function drawPage(): void {
  // The template reads the form afresh on each draw, and lit-html then updates only the parts
  // whose values changed. Actions therefore change `page` and redraw, and do not touch the
  // elements.
  const { form } = page;
  draw(
    html`
      <section class="card inv-banner">
        <div class="row spread">
          <h2 id="invTitle"><bdi>${written(form.title || UNTITLED)}</bdi></h2>
          <button class="icon-btn" type="button" aria-label="ویرایش تیتر، تاریخ و شماره" @click=${withSheets(({ editTitle }) => editTitle())}>✎</button>
        </div>
        <div class="row spread muted">
          <span id="invDateLabel">تاریخ فاکتور : ${jalaliText(form.date)}</span>
          <b id="invNumLabel" class="unbroken"><bdi>#${form.number || "—"}</bdi></b>
        </div>
        <small id="taxBanner">${form.taxPercent > 0 ? `مالیات ${faExact(form.taxPercent)}٪` : "فاکتور بدون مالیات"}</small>
      </section>
      <section class="card party link-row">
        <button type="button" class="link-open" @click=${withSheets(({ openParty }) => openParty())}>
          <span class="muted">طرف حساب (اختیاری)</span>
          <b id="partyDisplay">${partyText()}</b>
        </button>
        ${
          form.customerId || form.customerName
            ? html`<button id="partyClearBtn" class="icon-btn" type="button" title="حذف طرف حساب" aria-label="حذف طرف حساب" @click=${clearParty}>✕</button>`
            : html`<button class="icon-btn" type="button" aria-label="انتخاب طرف حساب" @click=${withSheets(({ openParty }) => openParty())}>+</button>`
        }
      </section>
      <section id="jobLinkRow" class="card link-row">
        <button type="button" class="link-open" @click=${withSheets(({ openJobLinkSheet }) => openJobLinkSheet())}>
          <span class="muted">کار مرتبط (اختیاری)</span>
          <b id="jobLinkDisplay">${form.jobId ? jobLabel(form.jobId, "بدون عنوان") : "بدون اتصال به کار"}</b>
        </button>
        ${
          form.jobId
            ? html`<button id="jobLinkClearBtn" class="icon-btn" type="button" title="حذف اتصال" aria-label="حذف اتصال" @click=${withSheets(({ clearJobLink }) => clearJobLink())}>✕</button>`
            : nothing
        }
      </section>
      <section class="card">
        <h3>آیتم های فاکتور</h3>
        <div id="itemsWrap">${form.items.length ? form.items.map(lineRow) : html`<p class="empty">آیتمی اضافه نشده</p>`}</div>
        <div class="buttons">
          <button class="btn-neutral" type="button" @click=${withSheets(({ openCatalog }) => openCatalog())}>انتخاب کالا +</button>
          <button class="btn-neutral" type="button" @click=${withSheets(({ openNewItem }) => openNewItem())}>آیتم جدید +</button>
        </div>
      </section>
      ${footer()}
    `,
    byId("mainContent"),
  );
}

function openLineSheet(index: number): void {
  // The actions are hidden first, so that they are not still standing under the sheet or after it
  // closes.
  showLineActions(-1);
  // withSheets returns a handler; the last pair of brackets runs it at once.
  withSheets(({ editItem }) => editItem(index))();
}

/**
 * The index ties a row to its item, and the handlers keep it only until the next draw. The long
 * press reads data-line from the parent of .line-open, so that button must stay a direct child of
 * the div.
 */
function lineRow(line: (typeof page.form.items)[number], i: number) {
  // The amount is worked out for either kind of discount; a percent line merely adds its rate in
  // brackets, and a zero amount hides both.
  const discount = lineDiscount(line);
  const percent = line.discMode === "percent" ? ` (${faExact(line.discountPercent ?? 0)}٪)` : "";
  const last = page.form.items.length - 1;
  // A tap on an action bubbles: the button's own handler runs first with its index, then the
  // surrounding div hides the actions. This also keeps them from staying open on the line that
  // moves into a deleted line's place.
  return html`
    <div class="inv-line" data-line=${i}>
      <button type="button" class="line-open" @click=${() => openLineSheet(i)}>
        <span class="line-no">${faDigits(i + 1)}</span>
        <span class="line-text">
          <b><bdi>${written(line.name || "—")}</bdi></b>
          <small>${faExact(line.count)} <bdi>${written(line.unit)}</bdi> × ${faExact(line.price)}${discount ? html`${dot}تخفیف ${faExact(discount)}${percent}` : ""}</small>
        </span>
        <span class="amount">${rial(lineNet(line))}</span>
      </button>
      ${
        openLine === i
          ? html`<div class="line-actions" @click=${() => showLineActions(-1)}>
              <button type="button" title="کپی" aria-label="کپی" @click=${() => copyItem(i)}>⧉</button>
              <button type="button" title="حذف" aria-label="حذف" @click=${() => removeItem(i)}>🗑</button>
              <button type="button" title="بالا" aria-label="بالا" ?disabled=${i === 0} @click=${() => moveItem(i, -1)}>↑</button>
              <button type="button" title="پایین" aria-label="پایین" ?disabled=${i === last} @click=${() => moveItem(i, 1)}>↓</button>
            </div>`
          : nothing
      }
    </div>`;
}

function footer() {
  // Worked out once for each draw, so that all rows show the same calculation.
  const sums = calc();
  const off = (where: string) => html`<span class="muted">غیر فعال در تنظیمات ${where}</span>`;
  const row = (label: string, id: string, value: unknown) =>
    html`<div class="row spread"><span>${label}</span><span id=${id} class="amount">${value}</span></div>`;
  // The row "جمع کل" less "کسر رند" is the payable amount: 125,300 - 300 = 125,000. The invoice
  // discount standing between them is not subtracted again. Tax is shown if there is a rate or an
  // amount, so an amount is not hidden by a zero rate. The discount counts as switched off only
  // when the setting is exactly false; a missing setting leaves it on.
  return html`
    <section class="card footer-sec sums">
      <h3>انتهای فاکتور</h3>
      ${row("جمع", "vSub", rial(sums.subtotal))}
      ${row("جمع تخفیف ها", "vLineDisc", rial(sums.lineDiscount))}
      ${row("مالیات", "vTax", page.form.taxPercent > 0 || sums.tax ? rial(sums.tax) : off("فاکتور"))}
      ${row("جمع کل", "vTotal", rial(sums.beforeCut))}
      <button id="invDiscRow" class="row spread" type="button" @click=${editInvDiscount}>
        <span>تخفیف فاکتور ✎</span>
        <span id="vInvDisc" class="amount">${page.settings.discountEnabled === false ? off("برنامه") : rial(sums.discount)}</span>
      </button>
      ${row("کسر رند", "vRound", rial(sums.roundCut))}
      <div class="row spread payable"><b>قابل پرداخت</b><b id="vPayable" class="amount">${rial(sums.total)}</b></div>
    </section>`;
}

export function renderPage(): void {
  // Drawing comes before the draft is kept, so the user sees the change even if keeping it fails.
  drawPage();
  keepDraft(page);
}
