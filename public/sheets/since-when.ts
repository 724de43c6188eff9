import { html, nothing } from "lit-html";
import { jalaliText } from "../common/jalali.ts";
import type { PaidFrom } from "../core/workers/pay-history.ts";
import { cancelButton, formSheet, type Sheet } from "../ui/drawn-sheet.ts";

/** Since when another wage or working day counts. Only the user knows whether it puts a slip right. */
export interface SinceWhen {
  title: string;
  /** The day of the last change, if that may have been the slip. */
  lastChange: string | undefined;
  /** What each answer means for the days before. */
  outcomes: Record<PaidFrom, string>;
  /** The account that an answer leads to. */
  account(from: PaidFrom): string;
  store(from: PaidFrom): void;
}

export const sinceWhenSheet = (content: () => SinceWhen | null): Sheet =>
  formSheet("paidFrom", () => {
    const asked = content();
    if (!asked) return null;
    const { title, lastChange, outcomes, account, store } = asked;
    const choice = (from: PaidFrom, label: string) => html`
      <button class="btn-neutral wide choice-button" type="button" @click=${() => store(from)}>
        <b>${label}</b><small>${outcomes[from]}</small><small>${account(from)}</small></button>`;
    return {
      title,
      body: html`<div class="stack">
        ${choice("now", "از این به بعد")}
        ${lastChange ? choice("lastChange", `از ${jalaliText(lastChange)} به بعد`) : nothing}
        ${choice("start", "برای همه روزهای قبل هم")}</div>`,
      actions: cancelButton(),
    };
  });
