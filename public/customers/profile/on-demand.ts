/*
 * Lets the page call the profile's sheets before their code has arrived: each opener awaits
 * `loadSheets`, picks its function from the loaded module and passes its own arguments on.
 */
import { onDemand } from "../../common/on-demand.ts";

/**
 * A type alone, erased on building, so it does not pull the bundle into the page.
 */
type Sheets = typeof import("./sheets.ts");

/** Everything that opens over the profile: a bundle of its own, which arrives once the account stands. */
export const loadSheets = onDemand(() => import("./sheets.ts"));

/**
 * Takes a picking function because the module is not there yet when the openers are made. The
 * promise settles without the picked function's result, and it rejects if loading fails.
 */
const opener =
  <A extends unknown[]>(pick: (sheets: Sheets) => (...args: A) => unknown) =>
  async (...args: A): Promise<void> =>
    void pick(await loadSheets())(...args);

export const openBalancePanel = opener((sheets) => sheets.openBalancePanel);
export const openBonusPanel = opener((sheets) => sheets.openBonusPanel);
export const openChargesPanel = opener((sheets) => sheets.openChargesPanel);
export const openDiscountPanel = opener((sheets) => sheets.openDiscountPanel);
export const openDoneJobsPanel = opener((sheets) => sheets.openDoneJobsPanel);
export const openReceiptsPanel = opener((sheets) => sheets.openReceiptsPanel);
export const openEditPayment = opener((sheets) => sheets.openEditPayment);
export const openProfileInvCtx = opener((sheets) => sheets.openProfileInvCtx);
export const manageInvoiceMedia = opener((sheets) => sheets.manageInvoiceMedia);
export const openJobForm = opener((sheets) => sheets.openJobForm);
export const openPaymentForm = opener((sheets) => sheets.openPaymentForm);
export const startInvoice = opener((sheets) => sheets.startInvoice);
