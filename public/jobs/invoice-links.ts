import type { Job } from "../common/records.ts";

/** The job's invoices, with the buttons that link and issue them. */
export const invoiceLinks = (_job: Job): unknown => null;

/** The job menu's entries about invoices. */
export const INVOICE_ACTIONS: { label: string; run(job: Job): void }[] = [];
