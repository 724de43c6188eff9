/*
 * Gives typed access to ledger operations that are published under a name.
 */
import { published } from "../../common/publish.ts";
import type { Payment } from "../../common/records.ts";

interface Ledger {
  removeDocument(type: "invoice" | "job", id: string, customerId?: string): void;
  voidAllForPaymentId(id: string): void;
  restorePaymentToLedger(payment: Payment): boolean;
}

/**
 * Looked up at each call, not while this module loads.
 */
export const accounting = () => published<Ledger>("Accounting");
