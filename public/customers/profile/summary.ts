/*
 * Draws the account's sums as buttons and, below them, a note with the formula and any warnings.
 * The figures come from `calcFinance`, so this can run on each refresh without working the account
 * out again. The buttons go through the on-demand openers, and the repair link settles the account
 * and refreshes the profile.
 */
import { html, render } from "lit-html";
import { faDigits, toman } from "../../common/money.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import {
  openBalancePanel,
  openBonusPanel,
  openChargesPanel,
  openDiscountPanel,
  openDoneJobsPanel,
  openReceiptsPanel,
} from "./on-demand.ts";
import { calcFinance, customer, refresh } from "./page.ts";

/** The six sums of the customer's account, each leading to what it is made of. */

export function renderSummary(): void {
  const { net, charged, paid, bonusTotal, discount, doneCount, warnings } = calcFinance();
  // The sign of the balance becomes a word and a colour: 200 is a debt, -200 is credit and 0 is
  // settled. The card then shows the amount without its sign.
  const [standing, tone] =
    net > 0 ? ["بدهکار", "amount debt"] : net < 0 ? ["بستانکار", "amount credit"] : ["تسویه", "amount"];
  // Calls `open` without arguments; the openers pass on whatever they get, and would otherwise
  // hand the click event to the panel.
  const card = (value: string, label: string, open: () => unknown, cls = "amount") => html`
    <button class="sum-card" type="button" @click=${() => open()}>
      <b class=${cls}>${value}</b><small>${label}</small>
    </button>`;
  render(
    [
      card(toman(Math.abs(net)), `مانده (${standing})`, openBalancePanel, tone),
      card(toman(charged), "جمع فاکتور و کارها", openChargesPanel),
      card(toman(paid), "کل دریافتی", openReceiptsPanel),
      card(toman(bonusTotal), "انعام / اضافه", openBonusPanel, "amount tip"),
      card(toman(discount), "تخفیف", openDiscountPanel, "amount discount"),
      card(faDigits(doneCount), "کار انجامشده", openDoneJobsPanel),
    ],
    byId("summaryRow"),
  );
  render(accountNote(warnings), byId("accountNote"));
}

const link = (label: string, open: () => unknown) =>
  html`<button class="link" type="button" @click=${() => open()}>${label}</button>`;

/**
 * The repair link appears along with warnings; their full texts are in the tooltip, one to a line.
 */
const accountNote = (warnings: readonly string[]) => html`
  مانده = جمع بدهیها − دریافتیها − تخفیفها${dot}انعام جداست${dot}<span class="unbroken">${link("انعام", openBonusPanel)}${dot}${link("تخفیف", openDiscountPanel)}</span>
  ${
    warnings.length
      ? html`<div class="account-warning" title=${warnings.join("\n")}>
          ⚠ ${faDigits(warnings.length)} هشدار حسابداری — ${link("ترمیم خودکار", repair)}
        </div>`
      : ""
  }`;

/**
 * Settles before refreshing, so that the sums and warnings are drawn from the settled records.
 */
function repair(): void {
  Accounting.settleAccounts(customer().id);
  refresh();
}
