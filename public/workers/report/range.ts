/*
 * Draws the controls that set the report's range and customer, all bound to the shared choice
 * object. A changed date or customer rebuilds the report directly, while the month selects and
 * quick ranges first work out new dates. The customer names are filled in separately and appear at
 * the next draw.
 */
import { html, render } from "lit-html";
import { isoToJalaliParts, JALALI_MONTHS } from "../../common/jalali.ts";
import type { QuickRange } from "../../core/report/ranges.ts";
import { AppDB } from "../../core/store/db.ts";
import { dateField, selectField } from "../../ui/fields.ts";
import { applyJalaliMonth, choice, loadReport, setQuickRange } from "./page.ts";

/** The days and the customer that the report is about. */

const QUICK: Record<QuickRange, string> = {
  "this-j": "این ماه",
  "prev-j": "ماه قبل",
  last30: "۳۰ روز اخیر",
  "this-year-j": "امسال",
  all: "همه",
};

/**
 * Numbered from 1 and as text, the form in which showMonth writes the month into choice; otherwise
 * the select would not find its value.
 */
const MONTHS = JALALI_MONTHS.map((name, i) => [String(i + 1), name] as const);

export function drawRange(root: HTMLElement): void {
  const { jy } = isoToJalaliParts();
  // Next year down to twenty years back: in 1403 the list runs from 1404 to 1383.
  const years = Array.from({ length: 22 }, (_, i) => [String(jy + 1 - i), String(jy + 1 - i)] as const);
  const look = { years: [20, 1], changed: loadReport } as const;
  render(
    html`
      ${dateField("از تاریخ (شمسی)", choice, "from", look)}
      ${dateField("تا تاریخ (شمسی)", choice, "to", look)}
      <div class="field" role="group" aria-labelledby="quickMonth">
        <span class="field-label" id="quickMonth">انتخاب سریع ماه شمسی</span>
        <div class="fields">${selectField(null, choice, "month", MONTHS, { placeholder: "ماه", changed: applyJalaliMonth })}
          ${selectField(null, choice, "year", years, { placeholder: "سال", changed: applyJalaliMonth })}</div></div>
      ${selectField("فیلتر مشتری", choice, "customer", options, { changed: loadReport })}
      <div class="chips quick-ranges">${Object.entries(QUICK).map(
        ([key, label]) => html`<button type="button" class="chip ${choice.quick === key ? "active" : ""}"
          @click=${() => setQuickRange(key as QuickRange)}>${label}</button>`,
      )}</div>`,
    root,
  );
}

/**
 * The empty id is the value that choice.customer has when no customer is singled out.
 */
const EVERYBODY = ["", "همه مشتریها"] as const;
/**
 * Holds this single entry until listCustomers has run, so the filter can already be drawn and
 * used.
 */
let options: (readonly [id: string, name: string])[] = [EVERYBODY];

/** Fills the filter. To sort many names by the Persian alphabet takes long: it waits until the report stands. */
export function listCustomers(): void {
  const { compare } = new Intl.Collator("fa");
  // A customer without a name is listed, and sorted, under the id.
  const named = AppDB.list("customers").map(({ id, name }) => [id, name || id] as const);
  // The entry for everybody is put in front after sorting, so it stays first. The sort works on
  // the new array made by map, not on the list from the store.
  options = [EVERYBODY, ...named.sort((a, b) => compare(a[1], b[1]))];
}
