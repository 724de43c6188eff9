import { publish } from "../common/publish.ts";
import { openPage } from "../shell/pages.ts";
import { startScreen } from "../shell/screen.ts";
import { callCustomer, editCustomer, renderHeader } from "./profile/header.ts";
import { actions, onRefresh, refresh, showHandedCustomer } from "./profile/page.ts";
import { openPaymentForm } from "./profile/payment-form.ts";
import { renderSummary } from "./profile/summary.ts";
import { bindTabs, renderTab } from "./profile/tabs.ts";

/** The customer's profile: who he is, his account, and everything done for him. */

function start(): void {
  if (!showHandedCustomer()) {
    alert("مشتری پیدا نشد");
    openPage("customers");
    return;
  }
  const buttons: Record<string, (() => void) | undefined> = {
    editCustomerBtn: editCustomer,
    callCustomerBtn: callCustomer,
    newJobBtn: actions.newJob,
    newInvoiceBtn: actions.quickInvoice,
    newPaymentBtn: openPaymentForm,
  };
  for (const [id, action] of Object.entries(buttons)) {
    const button = document.getElementById(id)!;
    button.hidden = !action;
    button.onclick = () => action?.();
  }
  bindTabs();
  for (const draw of [renderHeader, renderSummary, renderTab]) onRefresh(draw);
  refresh();
  publish("refreshPage", refresh);
}

startScreen(start);
