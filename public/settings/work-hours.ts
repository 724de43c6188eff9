/*
 * Edits the length of a working day and the pay for overtime. `openWorkHours` must run first,
 * since it loads the draft that the fields and the save work on. Saving goes straight to `store`
 * unless the change touches days already worked; then a sheet asks from when it counts and calls
 * `store` with the answer.
 */
import { html, type TemplateResult } from "lit-html";
import { toman } from "../common/money.ts";
import type { WorkSettings } from "../common/records.ts";
import {
  lastDayChange,
  owedWith,
  saveWorkSettings,
  touchesWorkedDays,
  withSoundDay,
} from "../core/workers/another-day.ts";
import type { PaidFrom } from "../core/workers/pay-history.ts";
import { workSettings } from "../core/workers/work-settings.ts";
import { sinceWhenSheet } from "../sheets/since-when.ts";
import { byId } from "../ui/dom.ts";
import { moneyField, numberField, selectField } from "../ui/fields.ts";
import { forgetTyped } from "../ui/sheets.ts";

/** How long a working day is, and what the hours beyond it are paid. */

const MODES = {
  daily: "روزانه (نسبت به حقوق روز کامل)",
  hourly: "ساعتی (نرخ جدا برای هر ساعت اضافه)",
};

let draft: WorkSettings;
let message = "";

export const openWorkHours = (): void => {
  draft = workSettings();
};

/** What was answered redraws the category, which may be shown anew by then. */
let redraw = () => {};

function save(): void {
  // Must come before the test below, so that the days are judged by the same values that are
  // stored.
  draft = withSoundDay(draft);
  if (touchesWorkedDays(draft)) sinceSheet.open();
  else store();
}

/**
 * Called without `from` when no worked day is touched, and by the sheet with the user's choice
 * otherwise.
 */
function store(from?: PaidFrom): void {
  const saved = saveWorkSettings(draft, from);
  // When nothing was saved, the draft, the sheet and the message stay as they are, so the user can
  // try again.
  if (!saved) return;
  draft = saved;
  sinceSheet.close();
  forgetTyped(byId("mainContent"));
  message = "ذخیره شد.";
  redraw();
}

/**
 * Given as a function, so the date of the last change is read when the sheet asks for it and not
 * when the module loads.
 */
const sinceSheet = sinceWhenSheet(() => ({
  title: "تنظیم جدید از کی حساب شود؟",
  lastChange: lastDayChange(),
  outcomes: {
    now: "روزهای قبل با همان تنظیم قبلی میمانند",
    lastChange: "تنظیمی که آن روز ذخیره شد اشتباه بود",
    start: "تنظیم قبلی اشتباه بود",
  },
  // Works out the total owed from the unsaved draft for a given starting point, so its effect can
  // be seen before anything is stored.
  account: (from) => `جمع مانده حقوق نیروها: ${toman(owedWith(draft, from))}`,
  store,
}));

export function workHours(draw: () => void): TemplateResult {
  redraw = draw;
  // The rate field exists only in hourly mode, which is why a change of mode redraws.
  return html`
    <p class="muted">برای محاسبه خودکار اضافهکار در پروفایل نیرو استفاده میشود.</p>
    ${numberField("ساعت کار استاندارد یک روز کامل", draft, "standardDayHours", { id: "standardDayHours" })}
    ${selectField("نحوه محاسبه اضافهکار", draft, "otMode", MODES, { id: "otMode", changed: draw })}
    ${
      draft.otMode === "hourly"
        ? moneyField("نرخ هر ساعت اضافهکار (تومان)", draft, "otHourlyRate", {
            id: "otHourlyRate",
            placeholder: "مثلاً ۱۵۰٬۰۰۰",
            hint: "اگر خالی باشد، از تقسیم حقوق روزانه نیرو بر ساعت استاندارد استفاده میشود.",
          })
        : ""
    }
    <p class="muted">مثال حالت روزانه: ۳ روز با جمع ۲۸ ساعت و استاندارد ۸ → ۲۴ ساعت عادی + ۴ ساعت اضافه = ۳ روز + (۴÷۸) روز حقوق.</p>
    <button class="btn-primary wide" type="button" @click=${save}>ذخیره تنظیمات نیروها</button>
    <p id="workMsg" class="note-line" role="status">${message}</p>`;
}
