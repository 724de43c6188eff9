/*
 * Gathers the functions of the ledger's modules into one object, so that callers such as the job
 * code reach charges, payments, discounts and links through a single import. It adds no logic and
 * keeps no state of its own: a call on a member runs the imported function itself, under the same
 * name except for parseNum, which is amountOf. No member is wrapped in a transaction here, so a
 * caller that needs several steps to stand or fall together groups them itself, as storeJobPayment
 * does with AppDB.atomically. There shareForJob works out the job's share first, and the stored
 * payment's entry is edited afterwards: with 500 received and a share of 300, 200 is answered as
 * left over.
 */
import { amountOf } from "../../common/money.ts";
import { publish } from "../../common/publish.ts";
import { syncChargesFromDocuments } from "./charges.ts";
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
} from "./credit.ts";
import {
  dueOnInvoice,
  invoicePaidAmount,
  invoiceRemainAmount,
  jobEffectivePaid,
  jobPaidAmount,
  paidOnInvoice,
} from "./debt.ts";
import {
  documentOwner,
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
} from "./documents.ts";
import { activeLedger, resetFinanceCache, standingLedger, together, voidEntry } from "./entries.ts";
import {
  autoFixLedgerIfNeeded,
  calcCustomerFinance,
  getChargeLines,
  hardRebuildCustomerFinance,
  quickCustomerNet,
  rebuildCustomerFinance,
  repairCustomer,
  validateCustomer,
} from "./finance.ts";
import { payStatusFromAmounts, syncAllPaidFlags, syncInvoicePaidFlags, syncJobPaidFlags } from "./flags.ts";
import { moneyLeftWith } from "./follow.ts";
import {
  applyJobAmountFromInvoice,
  fitJobAmounts,
  linkInvoiceByChoice,
  linkInvoiceToJob,
  linkJobToInvoice,
  maybeRaiseJobAmountForInvoices,
  proposeJobAmountIncrease,
  recordChargeForInvoice,
  recordChargeForJob,
  saveInvoice,
  setJobAmount,
  sumLinkedInvoiceTotals,
  unlinkInvoiceFromJob,
} from "./links.ts";
import { ensureMigrated, migrateIfNeeded, resetAndMigrate } from "./migration.ts";
import { paidOnRef } from "./paid.ts";
import {
  applyPaymentToTargets,
  changePaymentOnJob,
  editPaymentEntry,
  moveReceiptDate,
  recordPayment,
  resizeTips,
  restorePaymentToLedger,
  tipBehind,
  voidAllForPaymentId,
  voidPaymentEntry,
} from "./payments.ts";
import {
  moneyGoingWith,
  moneyOfCustomer,
  removeDocument,
  removeJobOnly,
  voidChargesForRef,
  voidPaymentsAndDiscountsForRef,
} from "./removal.ts";
import { settleAccounts } from "./settle.ts";
import { buildAllocState, sumCheckedAlloc, toggleCheck } from "./share-form.ts";
import { cleanupOrphanLedger, releaseGoneDocuments } from "./shares.ts";
import { expandAllocationsForJobs, shareForJob, sharesOnJob } from "./spread.ts";
import { withFreed } from "./surplus.ts";
import { formatMoney } from "./values.ts";
import { recordWorkerLedger, voidWorkerLedgerByPaymentId } from "./workers.ts";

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
  dueOnInvoice,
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
  releaseGoneDocuments,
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
  moveReceiptDate,
  shareForJob,
  sharesOnJob,
  withFreed,
  changePaymentOnJob,
  voidPaymentEntry,
  voidAllForPaymentId,
  resizeTips,
  restorePaymentToLedger,
  tipBehind,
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
  moneyGoingWith,
  moneyOfCustomer,
  moneyLeftWith,
  removeDocument,
  removeJobOnly,
  recordWorkerLedger,
  voidWorkerLedgerByPaymentId,
  settleAccounts,
  saveInvoice,
  fitJobAmounts,
  linkInvoiceByChoice,
  jobsForCustomer,
  invoicesForCustomer,
  invoiceOwner,
  documentOwner,
};

export type { PaymentOptions } from "./booking.ts";
export type { CustomerRef, DocumentType } from "./documents.ts";
export type { ChargeLine, CustomerFinance } from "./finance.ts";
export type { LinkChoice } from "./job-amount.ts";
export type { JobAmountProposal } from "./links.ts";
export type { AllocStateEntry, ToggleOutcome } from "./share-form.ts";

// Runs once, when the module is first evaluated, and has to stay below the object: a const can't
// be read before its declaration has run, so higher up this would throw. The members are read at
// that same moment, which matters if a ledger module ever imports this one back: in such a cycle a
// hoisted function is already there, but a const arrow function may not be set yet, and loading
// would fail. The name is passed as plain text, so renaming the const leaves it as it was, and the
// two have to be changed together if they are to match. An import of types alone, written as
// import type, is erased and does not bring this call about.
publish("Accounting", Accounting);
