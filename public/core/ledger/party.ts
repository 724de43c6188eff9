import type { Invoice } from "../../common/records.ts";
import { records, touchGroups } from "./store.ts";

const PARTY = [
  "customerId",
  "customerIds",
  "customerName",
  "realCustomerName",
  "alias",
  "customerPhone",
  "customerAddress",
] as const satisfies (keyof Invoice)[];

/**
 * An invoice that bills a job goes with it to another customer: left behind, the same work would be owed twice. Back
 * with the former one, it names him as it did.
 */
export function handOver(invoice: Invoice, customerId: string): void {
  touchGroups("savedInvoices");
  const { formerParty } = invoice;
  if (formerParty?.customerId === customerId) {
    Object.assign(invoice, formerParty);
    delete invoice.formerParty;
    return;
  }
  invoice.formerParty ??= Object.fromEntries(PARTY.map((field) => [field, invoice[field]]));
  const customer = records("customers").find((one) => one.id === customerId);
  const name = customer?.name ?? "";
  Object.assign(invoice, {
    customerId,
    customerIds: [customerId],
    customerName: name,
    realCustomerName: name,
  });
  invoice.alias = "";
  if (invoice.customerPhone) invoice.customerPhone = customer?.phone ?? "";
  if (invoice.customerAddress) invoice.customerAddress = customer?.address ?? "";
}
