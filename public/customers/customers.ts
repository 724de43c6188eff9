import { takeText } from "../common/texts.ts";
import { startScreen } from "../shell/screen.ts";
import { bindContacts } from "./contacts.ts";
import { bindForm, editCustomer, openNewCustomer } from "./form.ts";
import { bindList, loadCustomers } from "./list.ts";
import { customers, giveCustomersIds } from "./lookup.ts";

startScreen(() => {
  giveCustomersIds();
  bindList();
  bindForm(loadCustomers);
  bindContacts(loadCustomers);
  loadCustomers();

  const toEdit = customers()[Number.parseInt(takeText("editCustomerIndex"), 10)];
  if (toEdit) setTimeout(editCustomer, 200, toEdit);
  if (new URLSearchParams(location.search).get("action") === "new") setTimeout(openNewCustomer, 300);
});
