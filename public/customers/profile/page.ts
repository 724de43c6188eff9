import { isRealCustomer } from "../../common/ids.ts";
import type { Customer, Invoice, Job, Payment } from "../../common/records.ts";
import { getText } from "../../common/texts.ts";
import { customers, findCustomer } from "../../core/customers/customers.ts";
import { Accounting, type CustomerFinance } from "../../core/ledger/accounting.ts";
import { isAccountKey } from "../../core/ledger/keys.ts";
import { AppDB } from "../../core/store/db.ts";
import { drawSheets } from "../../ui/drawn-sheet.ts";

/** What the parts of the profile share: whom it shows, the account, and the way to draw everything anew. */

let shown: Customer;

/** Finds the customer that the last screen handed over; false when there is none any more. */
export function showHandedCustomer(): boolean {
  const id = getText("viewCustomerId");
  const found = id ? findCustomer(id) : customers()[Number.parseInt(getText("viewCustomer"), 10)];
  if (found) shown = found;
  return !!found;
}

/** The customer as stored now, or as he was last. */
export function customer(): Customer {
  shown = findCustomer(shown.id) ?? shown;
  return shown;
}

export const customerJobs = (): readonly Job[] => Accounting.jobsForCustomer(customer());
export const customerPayments = (): readonly Payment[] => AppDB.byCustomer("payments", customer().id);

/**
 * The invoices of the customer's account, and those that only name him: as one of several, or, on older records, by
 * his name when they belong to nobody else.
 */
export function customerInvoices(): Invoice[] {
  const { id, name } = customer();
  const own = new Set(Accounting.invoicesForCustomer({ id }));
  const wanted = (name ?? "").trim();
  return AppDB.list("savedInvoices").filter((invoice) => {
    if (own.has(invoice) || invoice.customerIds?.includes(id)) return true;
    const named = !!wanted && !invoice.builder && (invoice.customerName ?? "").trim() === wanted;
    return named && !isRealCustomer(Accounting.invoiceOwner(invoice));
  });
}

export interface ProfileFinance extends CustomerFinance {
  doneCount: number;
  warnings: string[];
}

let finance: ProfileFinance | null = null;
AppDB.onChange((key) => {
  if (isAccountKey(key)) finance = null;
});

/** The customer's account, repaired and worked out once until a record changes. */
export function calcFinance(): ProfileFinance {
  if (finance) return finance;
  const account = Accounting.repairCustomer(customer());
  const doneCount = customerJobs().filter((job) => job.status === "done").length;
  const warnings = Accounting.validateCustomer(customer(), account);
  finance = { ...account, doneCount, warnings };
  return finance;
}

const parts: (() => void)[] = [];

/** Has a part drawn with every refresh, in the order of the calls. */
export const onRefresh = (draw: () => void): void => void parts.push(draw);

/** Draws the whole profile from the stored records; every action that changed one ends with it. */
export function refresh(): void {
  // the account first: its repair writes the paid amounts that the lists show
  calcFinance();
  for (const draw of parts) draw();
  drawSheets();
}

/** As `refresh`, where another page may have changed the records. */
export function refreshAnew(): void {
  finance = null;
  refresh();
}
