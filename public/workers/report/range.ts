import { html, render } from "lit-html";
import { idText } from "../../common/ids.ts";
import { isoToJalaliParts, JALALI_MONTHS } from "../../common/jalali.ts";
import { AppDB } from "../../core/db.ts";
import type { QuickRange } from "../../core/report/ranges.ts";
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

const MONTHS = Object.fromEntries(JALALI_MONTHS.map((name, i) => [String(i + 1), name]));

export function drawRange(root: HTMLElement): void {
  const { jy } = isoToJalaliParts();
  const years = Object.fromEntries(
    Array.from({ length: 22 }, (_, i) => [String(jy + 1 - i), String(jy + 1 - i)]),
  );
  const look = { years: [20, 1], changed: loadReport } as const;
  render(
    html`
      ${dateField("از تاریخ (شمسی)", choice, "from", look)}
      ${dateField("تا تاریخ (شمسی)", choice, "to", look)}
      <div class="field"><span class="field-label">انتخاب سریع ماه شمسی</span>
        <div class="fields">${selectField(null, choice, "month", MONTHS, { changed: applyJalaliMonth })}
          ${selectField(null, choice, "year", years, { changed: applyJalaliMonth })}</div></div>
      ${selectField("فیلتر مشتری", choice, "customer", customers(), { changed: loadReport })}
      <div class="chips quick-ranges">${Object.entries(QUICK).map(
        ([key, label]) => html`<button type="button" class="chip ${choice.quick === key ? "active" : ""}"
          @click=${() => setQuickRange(key as QuickRange)}>${label}</button>`,
      )}</div>`,
    root,
  );
}

let options: Record<string, string> | undefined;
let optionsOf: unknown;

/** By name; sorting many of them by the Persian alphabet takes long, so it is done once. */
function customers(): Record<string, string> {
  const records = AppDB.list("customers");
  if (!options || optionsOf !== records) {
    const { compare } = new Intl.Collator("fa");
    const named = records.flatMap(({ id, name }) =>
      idText(id) ? [[idText(id), name || idText(id)] as const] : [],
    );
    options = { "": "همه مشتریها", ...Object.fromEntries(named.sort((a, b) => compare(a[1], b[1]))) };
    optionsOf = records;
  }
  return options;
}
