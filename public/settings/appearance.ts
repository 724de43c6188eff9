/*
 * Draws two settings panels, one for theme and day mode, one for the role. Neither keeps state of
 * its own: each reads the current choice while it builds its template, and a tap stores the new
 * choice and then calls the caller's `draw` to have the panel built again.
 */
import { html, type TemplateResult } from "lit-html";
import { getRole, type Role, setRole } from "../common/role.ts";
import { paletteOf, THEMES, type ThemeId } from "../shell/palette.ts";
import { AppTheme } from "../shell/theme.ts";

/** The look of the application, and the role in which it is tried. */

const LINES: Record<ThemeId, string> = {
  pro: "تیره کارگاهی با زرد ایمنی — مناسب روز و شب",
  neon: "بنفش و فیروزهای درخشان",
  ocean: "روشن، آبی و مدرن",
};

function swatch(id: ThemeId): string {
  // The colours depend on day mode too, so the swatches change with the switch. Both stops at 50%
  // make a sharp diagonal edge instead of a blend.
  const { bg, primary } = paletteOf(id, AppTheme.isDay());
  return `background: linear-gradient(135deg, ${bg} 50%, ${primary} 50%)`;
}

export function appearance(draw: () => void): TemplateResult {
  // The change has to come before the redraw, because the template reads the theme afresh to mark
  // the chosen card and the switch.
  const act = (action: () => void) => () => {
    action();
    draw();
  };
  return html`
    <p class="muted">تم دلخواهت را انتخاب کن. روی کل اپ اعمال میشود.</p>
    ${THEMES.map((id) => {
      const chosen = id === AppTheme.get();
      return html`<button class="list-card theme-card ${chosen ? "selected" : ""}" type="button" data-choice=${id}
        aria-pressed=${chosen} @click=${act(() => AppTheme.set(id))}>
        <span class="swatch" style=${swatch(id)}></span><span><b>${AppTheme.labels[id]}</b><small>${LINES[id]}</small></span>
      </button>`;
    })}
    <button id="daySwitch" class="switch ${AppTheme.isDay() ? "on" : ""}" type="button" role="switch"
      aria-checked=${AppTheme.isDay()} @click=${act(AppTheme.toggleDayNight)}>حالت روز (روشنتر) — برای هر سه تم</button>`;
}

const ROLES: readonly (readonly [role: Role, label: string])[] = [
  ["admin", "🛠️ مدیر"],
  ["user", "👤 کاربر"],
];

export function role(draw: () => void): TemplateResult {
  const choose = (chosen: Role) => {
    // When the role could not be stored, nothing is redrawn and the earlier chip stays marked.
    if (!setRole(chosen)) return alert("نقش ذخیره نشد — حافظه دستگاه پر است.");
    // Redrawn before the message, since an alert holds up the script until it is dismissed.
    draw();
    alert(chosen === "user" ? "حالت کاربر فعال شد" : "حالت مدیر فعال شد");
  };
  const current = getRole();
  return html`
    <p class="muted">برای امتحان نسخه مصرفکننده نقش را «کاربر» بگذار؛ لیست دستمزد در آن بستهتر است. برای مدیریت روی «مدیر» بمان.</p>
    <div class="buttons">
      ${ROLES.map(
        ([id, label]) => html`<button class="chip ${id === current ? "active" : ""}" type="button"
          aria-pressed=${id === current} @click=${() => choose(id)}>${label}</button>`,
      )}
    </div>
    <p id="roleStatus" role="status">وضعیت فعلی: ${current === "user" ? "کاربر (مصرفکننده)" : "مدیر"}</p>`;
}
