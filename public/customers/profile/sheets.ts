/*
 * Gathers the sheets of the profile into the one module that `loadSheets` imports, and redraws
 * three of the account panels.
 */
import { isSheetOpen } from "../../ui/sheets.ts";
import { openBalancePanel } from "./balance-panel.ts";
import { openDiscountPanel } from "./discounts-panel.ts";
import { openBonusPanel } from "./tips-panel.ts";

export { openChargesPanel } from "./charges-panel.ts";
export { openDoneJobsPanel } from "./done-jobs-panel.ts";
export { manageInvoiceMedia } from "./invoice-media.ts";
export { openProfileInvCtx } from "./invoice-menu.ts";
export { openJobForm } from "./job-form.ts";
export { openEditPayment } from "./payment-edit.ts";
export { openPaymentForm } from "./payment-form.ts";
export { startInvoice } from "./quick-invoice.ts";
export { openReceiptsPanel } from "./receipts-panel.ts";
/**
 * Imported above and exported here, because `redrawPanels` calls them too.
 */
export { openBalancePanel, openBonusPanel, openDiscountPanel };

/** The panels over the account follow it while they are open. */
export function redrawPanels(): void {
  // Opening again is how a panel is redrawn; without these tests, closed ones would pop up.
  if (isSheetOpen("balanceOverlay")) openBalancePanel();
  if (isSheetOpen("bonusOverlay")) openBonusPanel();
  if (isSheetOpen("discountOverlay")) openDiscountPanel();
}
