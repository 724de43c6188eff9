export { AppTrash } from "../core/trash/trash.ts";
export { customerDeletionQuestion } from "../sheets/job-amount.ts";
export { bindContacts, exportAllVCard, exportSelectedVCard, importFromContacts } from "./contacts.ts";
export { bindForm, editCustomer, openNewCustomer } from "./form.ts";
