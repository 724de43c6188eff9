import { invoiceWorth } from "../../common/currency.ts";
import { idText, isRealCustomer } from "../../common/ids.ts";
import type { Customer, Invoice, Job } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { amountIn } from "./job-price.ts";
import { derived, records } from "./store.ts";
import { sum } from "./values.ts";

/**
 * What each job and invoice charges, and to whom. The job is the source of the debt; its linked invoices are how it
 * is billed and paid, unless an invoice is marked separate.
 */

export type CustomerRef = Partial<Customer> | null | undefined;
export type DocumentType = "invoice" | "job";

const storedCustomers = derived(
  ["customers"],
  () => new Set(records("customers").map((customer) => customer.id)),
);

const customers = derived(["customers"], () => {
  const ids = new Set<string>();
  const byName = new Map<string, string | null>();
  for (const customer of records("customers")) {
    const id = customer.id;
    if (!id) continue;
    ids.add(id);
    const name = nameOf(customer.name);
    // two customers of one name are told apart by nothing here: the name then names neither
    if (name) byName.set(name, byName.has(name) ? null : id);
  }
  // a deleted customer keeps his account: its debts are not those of a namesake
  for (const row of records("ledger")) if (isRealCustomer(row.customerId)) ids.add(row.customerId);
  return { ids, byName };
});

const nameOf = (name: unknown): string => String(name ?? "").trim();

const jobsView = derived(["jobs"], () => {
  const view = { byId: new Map<string, Job>(), ofCustomer: new Map<string, Job[]>() };
  for (const job of records("jobs")) {
    const id = job.id;
    if (id && !view.byId.has(id)) view.byId.set(id, job);
    addTo(view.ofCustomer, job.customerId ?? "", job);
  }
  return view;
});

const invoicesView = derived(["savedInvoices"], () => {
  const view = { byId: new Map<string, Invoice>(), ofJob: new Map<string, Invoice[]>() };
  for (const invoice of records("savedInvoices")) {
    const id = invoice.id;
    if (id && !view.byId.has(id)) view.byId.set(id, invoice);
    const job = linkedJobId(invoice);
    if (job) addTo(view.ofJob, job, invoice);
  }
  return view;
});

/** Apart from the other view: a list of jobs needs nobody's invoices. */
const invoicesByOwner = derived(["savedInvoices", "jobs", "customers"], () => {
  const owners = new Map<string, Invoice[]>();
  for (const invoice of records("savedInvoices")) if (invoice) addTo(owners, invoiceOwner(invoice), invoice);
  return owners;
});

/**
 * The invoices that came in the place of others, by the ids of those. An invoice itself names those it stands for: the
 * job, which knows it too, may be gone.
 */
const newerInvoices = derived(["savedInvoices", "jobs", "customers"], () => {
  const newer = new Map<string, Invoice>();
  for (const invoice of records("savedInvoices")) {
    for (const id of invoice.insteadIn?.slice(1) ?? []) {
      const older = findInvoice(id);
      // two phones may each have put one in the place of the other: one of them is charged
      if (older && !newer.has(id) && standsFor(invoice, older) && newestFor(invoice, newer) !== older)
        newer.set(id, invoice);
    }
  }
  return newer;
});

function standsFor(invoice: Invoice, older: Invoice): boolean {
  const jobId = linkedJobId(invoice);
  return (
    jobId === invoice.insteadIn?.[0] &&
    jobId === linkedJobId(older) &&
    !invoiceIsSeparate(invoice) &&
    !invoiceIsSeparate(older) &&
    invoiceOwner(invoice) === invoiceOwner(older)
  );
}

export function addTo<T>(groups: Map<string, T[]>, key: string, item: T): void {
  const group = groups.get(key);
  if (group) group.push(item);
  else groups.set(key, [item]);
}

export const findJob = (id: unknown): Job | undefined => jobsView().byId.get(idText(id));
export const findInvoice = (id: unknown): Invoice | undefined => invoicesView().byId.get(idText(id));
export const findDocument = (type: unknown, id: unknown): Job | Invoice | undefined =>
  type === "job" ? findJob(id) : findInvoice(id);

/** False while jobs or invoices are known to be missing: nothing may then be judged by their absence. */
export const documentsComplete = (): boolean =>
  !AppDB.unreadable("jobs") && !AppDB.unreadable("savedInvoices");

/**
 * The one customer an invoice belongs to: the one it names; failing that the customer of its job, one of its list,
 * or the only customer of its name. The name is asked of older records alone: what a builder saved without a party is
 * nobody's, whatever name was written on it.
 */
export function invoiceOwner(invoice: Invoice): string {
  const id = invoice.customerId ?? "";
  // nearly every invoice ends here, without a look at the whole ledger
  if (id && storedCustomers().has(id)) return id;
  const { ids, byName } = customers();
  if (ids.has(id)) return id;
  if (!isRealCustomer(id)) {
    const host = findJob(linkedJobId(invoice))?.customerId;
    if (isRealCustomer(host)) return host;
  }
  if (AppDB.unreadable("customers")) return id;
  // only the ledger would know a deleted customer
  if (isRealCustomer(id) && AppDB.unreadable("ledger")) return id;
  const listed = invoice.customerIds?.map(idText).find((other) => ids.has(other));
  return listed ?? (invoice.builder ? null : byName.get(nameOf(invoice.customerName))) ?? id;
}

export function documentOwner(type: unknown, id: unknown): string {
  if (type === "job") return findJob(id)?.customerId ?? "";
  const invoice = findInvoice(id);
  return invoice ? invoiceOwner(invoice) : "";
}

export const jobsForCustomer = (customer: CustomerRef): Job[] =>
  (customer?.id && jobsView().ofCustomer.get(idText(customer.id))) || [];
export const invoicesForCustomer = (customer: CustomerRef): Invoice[] =>
  (customer?.id && invoicesByOwner().get(idText(customer.id))) || [];

export const linkedJobId = (invoice?: Invoice | null): string | null =>
  invoice?.jobId || invoice?.linkedJobId || null;

/** All invoices linked to a job, separate ones and those of other customers included. */
export const findInvoicesForJob = (jobId: unknown): Invoice[] =>
  (idText(jobId) && invoicesView().ofJob.get(idText(jobId))) || [];

export function invoiceIsSeparate(invoice?: Invoice | null): boolean {
  if (!invoice) return false;
  const { separateCharge, jobLinkChoice } = invoice as { separateCharge?: unknown; jobLinkChoice?: string };
  return (
    separateCharge === true ||
    separateCharge === "true" ||
    separateCharge === 1 ||
    invoice.accountingMode === "separate" ||
    invoice.chargeMode === "separate" ||
    invoice.jobAmountMode === "separate" ||
    jobLinkChoice === "keep" ||
    jobLinkChoice === "separate"
  );
}

/** The invoice's total is inside its job's amount. */
const isApplied = (invoice: Invoice): boolean =>
  invoice.jobAmountApplied === true ||
  ["add", "replace"].includes(invoice.jobAmountMode ?? "") ||
  ["add", "replace"].includes(invoice.jobLinkChoice ?? "");

export const isInvoiceMergedWithJob = (invoice?: Invoice | null): boolean =>
  !!invoice &&
  !invoiceIsSeparate(invoice) &&
  (isApplied(invoice) || (invoice.accountingMode === "bundled" && !!linkedJobId(invoice)));

/** The linked invoices that are billed and paid under the job: not separate, and for the same party. */
export const invoicesUnderJob = (job: Job): Invoice[] =>
  findInvoicesForJob(job.id).filter((invoice) => isUnderJob(invoice, job));

function isUnderJob(invoice: Invoice, job: Job): boolean {
  if (invoiceIsSeparate(invoice)) return false;
  const owner = invoiceOwner(invoice);
  return isRealCustomer(owner) ? owner === job.customerId : !isRealCustomer(job.customerId);
}

/** True when the job carries the invoice's debt, so that the invoice charges nothing itself. */
export function invoiceCoveredByJob(invoice?: Invoice | null): boolean {
  const jobId = linkedJobId(invoice);
  if (!invoice || !jobId || invoiceIsSeparate(invoice)) return false;
  const job = findJob(jobId);
  if (!job) return AppDB.unreadable("jobs");
  return (
    job.status !== "cancelled" &&
    job.kind !== "appointment" &&
    isRealCustomer(job.customerId) &&
    isUnderJob(invoice, job)
  );
}

/** The newest invoice for the same work: while that stands, the older ones charge nothing. */
export function newestFor(invoice: Invoice, newer = newerInvoices()): Invoice {
  const next = newer.get(invoice.id);
  return next ? newestFor(next, newer) : invoice;
}

/** The invoices that this one has come for. */
export const olderThan = (invoice: Invoice): Invoice[] =>
  findInvoicesForJob(linkedJobId(invoice)).filter(
    (one) => one.id !== invoice.id && newestFor(one).id === invoice.id,
  );

/** False where its job or a newer invoice carries the invoice's debt. */
export const isCharged = (invoice: Invoice): boolean =>
  !invoiceCoveredByJob(invoice) && newestFor(invoice) === invoice;

/** What a job charges, or would without one of its invoices. */
export function jobEffectiveChargeAmount(job?: Job | null, without?: Invoice): number {
  if (!job?.id || job.status === "cancelled" || job.kind === "appointment") return 0;
  const amount = job.amount ?? 0;
  const invoices = invoicesUnderJob(job).filter((invoice) => invoice !== without);
  if (amountIn(job).sum !== undefined && invoices.some(isApplied)) return amount;
  const billed = invoices.filter((invoice) => [invoice, without].includes(newestFor(invoice)));
  return Math.max(amount, sum(billed, invoiceWorth));
}

export const invoiceCharge = (invoice: Invoice): number => (isCharged(invoice) ? invoiceWorth(invoice) : 0);

/** The total that the customer's documents call for. */
export const expectedChargeFromDocuments = (customer: CustomerRef): number =>
  sum(jobsForCustomer(customer), (job) => jobEffectiveChargeAmount(job)) +
  sum(invoicesForCustomer(customer), invoiceCharge);
