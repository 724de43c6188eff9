export { AppTrash } from "../core/trash.ts";
export { bindContacts, exportAllVCard, exportSelectedVCard, importFromContacts } from "./contacts.ts";
export { bindForm, editCustomer, openNewCustomer } from "./form.ts";
