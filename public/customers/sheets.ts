export { AppTrash } from "../core/trash/trash.ts";
export { bindContacts, exportAllVCard, exportSelectedVCard, importFromContacts } from "./contacts.ts";
export { bindForm, editCustomer, openNewCustomer } from "./form.ts";
