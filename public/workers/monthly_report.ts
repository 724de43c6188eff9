/*
 * Starts the financial report screen and draws it from what `report()` returns. At the start it
 * ties the buttons to their actions, brings back the tab and `choice` that were left earlier, and
 * loads the report; a moment later it has the accounts repaired and loads again. `draw` renders
 * the basis line, the range, the cards and, through `setTab`, the tabs with their panel. It is
 * handed to `page`, which the report modules share, before the first load.
 */
import { html, render } from "lit-html";
import { formatIsoFa } from "../common/jalali.ts";
import { faDigits, toman } from "../common/money.ts";
import { type FinancialReport, repairAccounts } from "../core/report/report.ts";
import { gatherOldPayments } from "../core/workers/payments.ts";
import "../shell/app-mode.ts";
import { BackNav } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { exportJson, exportText, rebuildFinanceNow, shareReport, showHelp } from "./report/actions.ts";
import { type Kpi, openKpiDetail } from "./report/details.ts";
import { choice, loadReport, page, report, showMonth } from "./report/page.ts";
import { drawRange, listCustomers } from "./report/range.ts";
import { TABS } from "./report/tabs.ts";

/** The financial report: the money of a range of days, and what is owed now. */

let tab = "summary";

startScreen(() => {
  gatherOldPayments();
  const buttons = {
    backButton: () => BackNav.goBack(),
    rebuildFinance: rebuildFinanceNow,
    reportHelp: showHelp,
    exportJson,
    copyReport: exportText,
    shareReport,
    refreshReport: loadReport,
  };
  // The keys above are element ids. `void` drops what an action returns, so a promise from it is
  // not awaited here.
  for (const [id, action] of Object.entries(buttons)) byId(id).onclick = () => void action();
  page.draw = draw;
  byId("reportBasis").replaceChildren();
  // Brought back before `showMonth` and `loadReport`, so that both come after the earlier choice
  // is in place. `choice` is filled and not replaced, because it is an imported object. With
  // nothing kept, the defaults stand.
  const left = keepPlace("report", () => ({ tab, choice }));
  if (left) {
    tab = left.tab;
    Object.assign(choice, left.choice);
  }
  showMonth();
  loadReport();
  setTimeout(async () => {
    listCustomers();
    draw();
    // the accounts are kept with every change; what is amiss all the same is put right behind the drawn report
    await repairAccounts();
    // Loaded a second time, since the figures from before the repair may no longer hold. If the
    // repair throws, this is not reached and the first report stays.
    loadReport();
  }, 300);
});

function draw(): void {
  const { from, to } = report();
  render(
    html`مبنای اصلی: دفترکل + حقوق نیرو.<br><b class="accent">بازه: ${formatIsoFa(from)} تا ${formatIsoFa(to)}</b>`,
    byId("reportBasis"),
  );
  drawRange(byId("reportRange"));
  render(kpiCards(report()), byId("reportCards"));
  setTab(tab);
}

/**
 * A click on a tab comes straight here and renders just the tabs and the panel, not the cards.
 * `draw` passes the current tab, so the panel follows a newly loaded report. `name` has to be a
 * key of `TABS`.
 */
function setTab(name: string): void {
  tab = name;
  render(
    Object.entries(TABS).map(
      ([
        key,
        { label },
      ]) => html`<button type="button" role="tab" data-tab=${key} aria-selected=${key === name}
        class="chip ${key === name ? "active" : ""}" @click=${() => setTab(key)}>${label}</button>`,
    ),
    byId("reportTabs"),
  );
  render(TABS[name]!.draw(report()), byId("reportPanel"));
}

/**
 * The amounts come ready from the report and are only laid out here. `kind` serves twice, as a
 * class of the card and as what `openKpiDetail` is asked for.
 */
function kpiCards(shown: FinancialReport): unknown {
  const { income, payable, customerCredit, workerOwed, discount, bonus, wage, netCash, payCount } = shown;
  const owed = `بستانکاری مشتری ${toman(customerCredit)} + حقوق نیرو ${toman(workerOwed)}`;
  const card = (kind: Kpi, label: string, amount: number, facts: string) => html`
    <button class="report-sum ${kind}" type="button" @click=${() => openKpiDetail(kind)}>
      <span class="row spread">${label}<i>جزئیات ›</i></span><b class="amount">${toman(amount)}</b><small>${facts}</small></button>`;
  return [
    card("income", "درآمد نقدی (واریزی)", income, `${faDigits(payCount)} تراکنش · برای جزئیات بزن`),
    card("charge", "بدهکاری", payable, owed),
    card("discount", "تخفیفها", discount, "غیرنقدی · برای جزئیات بزن"),
    card("bonus", "انعام / اضافه", bonus, "روی مانده اثر ندارد"),
    card("wage", "هزینه نیروها", wage, "جمع پرداختی به نیروها در بازه"),
    card("net", "خالص نقدی دوره", netCash, "واریزی − هزینه نیرو"),
  ];
}
