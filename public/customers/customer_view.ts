/*
 * Sets up the profile page of the customer handed over by the page before. Without one it says so
 * and goes back, binding nothing; otherwise it wires the buttons and tabs, registers the drawing
 * functions and then refreshes.
 */
import { publish } from "../common/publish.ts";
import { byId } from "../ui/dom.ts";
import "../shell/app-mode.ts";
import { BackNav } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { callCustomer, editCustomer, renderHeader } from "./profile/header.ts";
import { loadSheets, openJobForm, openPaymentForm, startInvoice } from "./profile/on-demand.ts";
import { onRefresh, refresh, refreshAnew, showHandedCustomer } from "./profile/page.ts";
import { renderSummary } from "./profile/summary.ts";
import { bindTabs, renderTab, switchTab } from "./profile/tabs.ts";

/** The customer's profile: who he is, his account, and everything done for him. */

function start(): void {
  if (!showHandedCustomer()) {
    alert("مشتری پیدا نشد");
    BackNav.goBack();
    return;
  }
  const buttons = {
    editCustomerBtn: editCustomer,
    callCustomerBtn: callCustomer,
    newJobBtn: openJobForm,
    newInvoiceBtn: () => startInvoice((id) => switchTab("invoices", id)),
    newPaymentBtn: openPaymentForm,
  };
  for (const [id, action] of Object.entries(buttons)) {
    // Wrapped so that the click event does not reach the action as an argument.
    byId(id).onclick = () => action();
  }
  bindTabs();
  // Registered before the first refresh, in this order: header, summary, tab.
  for (const draw of [renderHeader, renderSummary, renderTab]) onRefresh(draw);
  refresh();
  // Fetched after the first refresh, so that loading the sheets does not hold it up.
  setTimeout(loadSheets, 100);
  publish("refreshPage", refreshAnew);
}

startScreen(start);
