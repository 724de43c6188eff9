import { newId, takenIn } from "../../common/ids.ts";
import type { Invoice } from "../../common/records.ts";
import { Accounting, type JobAmountProposal, type LinkChoice } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import { findInvoice, isClassic } from "./invoice.ts";
import { leadingNumber } from "./numbering.ts";
import { changeSettings, loadSettings } from "./settings.ts";

/** The one way an invoice gets into the store and the account; both builders and the link sheet take it. */

export const newInvoiceId = (): string => newId("inv", takenIn(AppDB.list("savedInvoices")));

/** What the user has to be asked before this invoice is saved: how its total bears on its job's amount. */
export function jobQuestion(invoice: Invoice): JobAmountProposal | null {
  const proposal = Accounting.proposeJobAmountIncrease(Accounting.linkedJobId(invoice), invoice);
  return proposal.needed ? proposal : null;
}

/**
 * Saves a new or an edited invoice with all that follows: its job's amount, and the accounts of its customer and of
 * the one it had before. Answers the stored record; null, with nothing changed and the user told, on a full store.
 */
export function saveInvoice(invoice: Invoice, choice?: LinkChoice): Invoice | null {
  const before = findInvoice(invoice.id);
  const saved = Accounting.saveInvoice(invoice, choice);
  if (saved) advanceCounter(saved, !before);
  return saved;
}

/** The next invoice gets the number after this one; an edit never sets the counter back. */
function advanceCounter(invoice: Invoice, isNew: boolean): void {
  const { autoNum, nextNum } = loadSettings();
  if (autoNum === false) return;
  const current = Number(nextNum) || 1001;
  const own = leadingNumber(invoice);
  // the classic builder's own numbers without digits use up none of the counter's
  if (!own && isClassic(invoice)) return;
  const next = isNew ? (own || current) + 1 : Math.max(current, own + 1);
  if (next !== nextNum) changeSettings({ nextNum: next });
}
