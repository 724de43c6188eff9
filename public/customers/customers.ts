/*
 * Starts the customers page: it binds and draws the list, wires the buttons, and opens the form
 * when another page or the address asks for it.
 */
import { takeText } from "../common/texts.ts";
import { byId } from "../ui/dom.ts";
import "../shell/app-mode.ts";
import { customers } from "../core/customers/customers.ts";
import { startScreen } from "../shell/screen.ts";
import { bindList, loadCustomers, loadSheets } from "./list.ts";

startScreen(() => {
  // Must come before loadCustomers, which draws through the list that is made here.
  bindList();
  loadCustomers();
  const buttons = {
    newCustomer: "openNewCustomer",
    importContacts: "importFromContacts",
    exportAll: "exportAllVCard",
  } as const;
  for (const [id, action] of Object.entries(buttons)) {
    byId(id).onclick = async () => (await loadSheets())[action]();
  }
  setTimeout(loadSheets, 100);

  // Text that is no number parses to NaN, which finds no customer, so no form opens.
  const toEdit = customers()[Number.parseInt(takeText("editCustomerIndex"), 10)];
  if (toEdit) setTimeout(async () => (await loadSheets()).editCustomer(toEdit), 200);
  if (new URLSearchParams(location.search).get("action") === "new") {
    setTimeout(async () => (await loadSheets()).openNewCustomer(), 300);
  }
});
