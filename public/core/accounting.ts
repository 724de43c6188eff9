/*
 * Gathers the functions of the ledger modules into the single object `Accounting`, so that callers
 * need not know which module holds what. Nothing is calculated here and no state is kept: each
 * property is the imported function itself, and a call goes straight to its module. Except for
 * `parseNum`, which is `amountOf`, the properties carry the names of their imports, so renaming a
 * function in a ledger module also means deciding whether callers of `Accounting` should see the
 * new name. The types exported below the object let callers describe arguments and results without
 * importing the ledger modules themselves.
 */
import { amountOf } from "../common/money.ts";
import { publish } from "../common/publish.ts";
import { buildAllocState, sumCheckedAlloc, toggleCheck } from "./ledger/allocation.ts";
import { syncChargesFromDocuments } from "./ledger/charges.ts";
import {
  addBonus,
  applyCustomerCredit,
  bonusesForCustomer,
  convertBonusToCredit,
  convertCreditToTip,
  convertDiscountToDebt,
  deleteBonus,
  discountBalance,
  discountsForCustomer,
  recordBonus,
  recordDiscount,
  voidDiscount,
} from "./ledger/credit.ts";
import {
  expectedChargeFromDocuments,
  findInvoicesForJob,
  invoiceCoveredByJob,
  invoiceIsSeparate,
  invoiceOwner,
  invoicesForCustomer,
  isInvoiceMergedWithJob,
  jobEffectiveChargeAmount,
  jobsForCustomer,
  linkedJobId,
} from "./ledger/documents.ts";
import { activeLedger, resetFinanceCache, standingLedger, together, voidEntry } from "./ledger/entries.ts";
import {
  autoFixLedgerIfNeeded,
  calcCustomerFinance,
  getChargeLines,
  hardRebuildCustomerFinance,
  quickCustomerNet,
  rebuildCustomerFinance,
  repairCustomer,
  validateCustomer,
} from "./ledger/finance.ts";
import {
  applyJobAmountFromInvoice,
  linkInvoiceByChoice,
  linkInvoiceToJob,
  linkJobToInvoice,
  maybeRaiseJobAmountForInvoices,
  proposeJobAmountIncrease,
  recordChargeForInvoice,
  recordChargeForJob,
  saveInvoice,
  setJobAmount,
  settleAccounts,
  sumLinkedInvoiceTotals,
  unlinkInvoiceFromJob,
} from "./ledger/links.ts";
import { ensureMigrated, migrateIfNeeded, resetAndMigrate } from "./ledger/migration.ts";
import {
  invoicePaidAmount,
  invoiceRemainAmount,
  jobEffectivePaid,
  jobPaidAmount,
  paidOnInvoice,
  paidOnRef,
  payStatusFromAmounts,
  syncAllPaidFlags,
  syncInvoicePaidFlags,
  syncJobPaidFlags,
} from "./ledger/paid.ts";
import {
  applyPaymentToTargets,
  changePaymentOnJob,
  editPaymentEntry,
  recordPayment,
  restorePaymentToLedger,
  voidAllForPaymentId,
  voidPaymentEntry,
} from "./ledger/payments.ts";
import { removeDocument, voidChargesForRef, voidPaymentsAndDiscountsForRef } from "./ledger/removal.ts";
import { cleanupOrphanLedger } from "./ledger/shares.ts";
import { expandAllocationsForJobs, shareForJob, sharesOnJob } from "./ledger/spread.ts";
import { formatMoney } from "./ledger/values.ts";
import { recordWorkerLedger, voidWorkerLedgerByPaymentId } from "./ledger/workers.ts";

/** The customer ledger: everything a customer owes and has paid is worked out here. */
export const Accounting = {
  together,
  parseNum: amountOf,
  formatMoney,
  ensureMigrated,
  migrateIfNeeded,
  resetAndMigrate,
  resetFinanceCache,
  activeLedger,
  standingLedger,
  voidEntry,
  invoiceIsSeparate,
  isInvoiceMergedWithJob,
  invoiceCoveredByJob,
  jobEffectiveChargeAmount,
  linkedJobId,
  findInvoicesForJob,
  syncChargesFromDocuments,
  recordChargeForInvoice,
  recordChargeForJob,
  expectedChargeFromDocuments,
  linkInvoiceToJob,
  linkJobToInvoice,
  unlinkInvoiceFromJob,
  sumLinkedInvoiceTotals,
  proposeJobAmountIncrease,
  applyJobAmountFromInvoice,
  setJobAmount,
  maybeRaiseJobAmountForInvoices,
  paidOnInvoice,
  paidOnRef,
  jobEffectivePaid,
  invoicePaidAmount,
  jobPaidAmount,
  invoiceRemainAmount,
  getChargeLines,
  calcCustomerFinance,
  quickCustomerNet,
  payStatusFromAmounts,
  syncInvoicePaidFlags,
  syncJobPaidFlags,
  syncAllPaidFlags,
  cleanupOrphanLedger,
  hardRebuildCustomerFinance,
  rebuildCustomerFinance,
  autoFixLedgerIfNeeded,
  validateCustomer,
  repairCustomer,
  buildAllocState,
  toggleCheck,
  sumCheckedAlloc,
  expandAllocationsForJobs,
  recordPayment,
  applyPaymentToTargets,
  editPaymentEntry,
  shareForJob,
  sharesOnJob,
  changePaymentOnJob,
  voidPaymentEntry,
  voidAllForPaymentId,
  restorePaymentToLedger,
  recordBonus,
  addBonus,
  applyCustomerCredit,
  bonusesForCustomer,
  convertBonusToCredit,
  convertCreditToTip,
  deleteBonus,
  recordDiscount,
  discountBalance,
  voidDiscount,
  convertDiscountToDebt,
  discountsForCustomer,
  voidChargesForRef,
  voidPaymentsAndDiscountsForRef,
  removeDocument,
  recordWorkerLedger,
  voidWorkerLedgerByPaymentId,
  settleAccounts,
  saveInvoice,
  linkInvoiceByChoice,
  jobsForCustomer,
  invoicesForCustomer,
  invoiceOwner,
};

export type { AllocStateEntry, ToggleOutcome } from "./ledger/allocation.ts";
export type { PaymentOptions } from "./ledger/booking.ts";
export type { CustomerRef, DocumentType } from "./ledger/documents.ts";
export type { ChargeLine, CustomerFinance } from "./ledger/finance.ts";
export type { JobAmountProposal, LinkChoice } from "./ledger/links.ts";

// Runs as a side effect when this module is loaded, after the object above has been built, so what
// is handed over already has its full set of functions. It is the same object that is exported,
// not a second one. A module that uses only `import type` from here does not cause this line to
// run, because such imports are erased; something has to import the module for its value or its
// effect. The name is passed as a string, so renaming the constant does not change it.
publish("Accounting", Accounting);
