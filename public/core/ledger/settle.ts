import { idText, isRealCustomer } from "../../common/ids.ts";
import { fitDiscounts, syncChargesFromDocuments } from "./charges.ts";
import { applyCustomerCredit } from "./credit.ts";
import { change, followUp } from "./entries.ts";
import { syncAllPaidFlags } from "./flags.ts";
import { releaseSurplus, returnFreed } from "./surplus.ts";

/** Brings the accounts of these customers up to date after their documents changed. */
export const settleAccounts = (...customerIds: unknown[]): boolean =>
  change(() => {
    settle(...customerIds);
    return true;
  }, false);

export function settle(...customerIds: unknown[]): void {
  for (const id of new Set(customerIds.map(idText).filter(Boolean))) {
    followUp(() => {
      syncChargesFromDocuments({ id });
      // what was paid on nobody's document stays on it, for the customer it may get
      if (isRealCustomer(id)) {
        releaseSurplus(id);
        returnFreed(id);
        fitDiscounts(id);
        // credit that was placed meanwhile gives way to what came back
        releaseSurplus(id);
        fitDiscounts(id);
      }
      // the flags first: credit goes to what they leave open
      syncAllPaidFlags(id);
      applyCustomerCredit(id);
    });
  }
}
