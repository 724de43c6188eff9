import { publish } from "../common/publish.ts";
import { isSheetOpen } from "../common/sheets.ts";
import { openPage } from "../shell/pages.ts";
import { startScreen } from "../shell/screen.ts";
import { openBalancePanel } from "./profile/balance-panel.ts";
import { openDiscountPanel } from "./profile/discounts-panel.ts";
import { callCustomer, editCustomer, renderHeader } from "./profile/header.ts";
import { openJobForm } from "./profile/job-form.ts";
import { onRefresh, refresh, showHandedCustomer } from "./profile/page.ts";
import { openPaymentForm } from "./profile/payment-form.ts";
import { startInvoice } from "./profile/quick-invoice.ts";
import { renderSummary } from "./profile/summary.ts";
import { bindTabs, renderTab } from "./profile/tabs.ts";
import { openBonusPanel } from "./profile/tips-panel.ts";

/** The customer's profile: who he is, his account, and everything done for him. */

function start(): void {
  if (!showHandedCustomer()) {
    alert("مشتری پیدا نشد");
    openPage("customers");
    return;
  }
  const buttons = {
    editCustomerBtn: editCustomer,
    callCustomerBtn: callCustomer,
    newJobBtn: openJobForm,
    newInvoiceBtn: startInvoice,
    newPaymentBtn: openPaymentForm,
  };
  for (const [id, action] of Object.entries(buttons)) {
    document.getElementById(id)!.onclick = action;
  }
  bindTabs();
  const panels = {
    balanceOverlay: openBalancePanel,
    bonusOverlay: openBonusPanel,
    discountOverlay: openDiscountPanel,
  };
  for (const draw of [renderHeader, renderSummary, renderTab]) onRefresh(draw);
  for (const [panel, draw] of Object.entries(panels)) onRefresh(() => isSheetOpen(panel) && draw());
  refresh();
  publish("refreshPage", refresh);
}

startScreen(start);
