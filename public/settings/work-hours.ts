import { html, type TemplateResult } from "lit-html";
import { saveWorkSettings, type WorkSettings, workSettings } from "../core/workers/work-settings.ts";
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

export function workHours(draw: () => void): TemplateResult {
  const save = () => {
    const saved = saveWorkSettings(draft);
    if (!saved) return;
    draft = saved;
    forgetTyped(byId("mainContent"));
    message = "ذخیره شد.";
    draw();
  };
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
