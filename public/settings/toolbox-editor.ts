/*
 * Draws the editor for the home screen's shortcuts and handles its buttons. `openToolbox` must run
 * before `toolboxEditor`, since it fills the state that everything here reads. Ticks and moves
 * change only that state until `save` stores them, whereas adding or removing a custom shortcut
 * and going back to the defaults write to the store at once. The state, the typed text and the
 * last message live in the module, so they outlast a redraw.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { pageAddress } from "../shell/links.ts";
import type { PageName } from "../shell/pages.ts";
import { isTicked } from "../ui/dom.ts";
import { field, selectField } from "../ui/fields.ts";
import {
  addTool,
  CUSTOM,
  listedTools,
  loadToolbox,
  moveTool,
  removeTool,
  resetToolbox,
  saveToolbox,
  type ToolboxState,
} from "./toolbox-state.ts";

/** The shortcuts of the home screen: on and off, their order, and the user's own. */

const TARGETS: readonly (readonly [label: string, page: PageName])[] = [
  ["مشتریها", "customers"],
  ["کارها", "jobs"],
  ["فاکتورها", "invoices_list"],
  ["تنظیمات فاکتور", "invoice_settings"],
  ["نیروها", "workers"],
  ["دستمزد", "category_manager"],
  ["گزارش مالی", "monthly_report"],
  ["چت", "chat"],
  ["دوستان", "friends"],
  ["قراردادها", "contracts"],
  ["مقالهها", "articles"],
  ["آموزشی", "learning"],
  ["پرسشوپاسخ", "qa"],
  ["نمونه کار", "portfolio"],
  ["سرگرمی", "games"],
  ["پروفایل", "profile"],
  ["سطل زباله", "trash"],
  ["فعالیت کاربران", "admin_activity"],
  ["درباره", "about"],
  ["تنظیمات", "settings"],
];
/**
 * Pairs each page's address with a text that shows it, so the value chosen in the list is an
 * address that `add` can use directly.
 */
const OPTIONS = TARGETS.map(([label, page]) => {
  const address = pageAddress(page);
  return [address, `${label} — ${address}`] as const;
});

let state: ToolboxState;
let message = "";
/**
 * The page starts at the first option, so there is a destination even if the list is never
 * touched.
 */
const typed = { label: "", page: OPTIONS[0]![0] as string, address: "" };

export const openToolbox = (): void => {
  state = loadToolbox();
};

export function toolboxEditor(draw: () => void): TemplateResult {
  // Wraps a button's action so that the editor is drawn again afterwards, also when the action
  // stopped early.
  const act = (action: () => unknown) => () => {
    action();
    draw();
  };
  const row = ({ id, label, href }: ReturnType<typeof listedTools>[number]) => {
    // The tick is drawn with `live`, which compares with the box as it is on the page rather than
    // with the last drawn value, so the box follows the state even after the user has clicked it.
    const on = state.enabled.has(id);
    // The prefix of the id marks the user's own shortcuts; only these get the badge and the delete
    // button.
    const own = id.startsWith(CUSTOM);
    const toggle = (event: Event) => {
      if (isTicked(event)) state.enabled.add(id);
      else state.enabled.delete(id);
      draw();
    };
    return html`<div class="row ruled tool-row ${on ? "" : "off"}" data-tool=${id}>
      <label class="choice"><input type="checkbox" .checked=${live(on)} @change=${toggle}>
        <span><b>${label}</b>${own ? html` <span class="badge plain">سفارشی</span>` : ""}<small dir="ltr">${href}</small></span>
      </label>
      <button class="icon-btn" type="button" title="بالا" aria-label="بالا" @click=${act(() => moveTool(state, id, -1))}>↑</button>
      <button class="icon-btn" type="button" title="پایین" aria-label="پایین" @click=${act(() => moveTool(state, id, 1))}>↓</button>
      ${own ? html`<button class="icon-btn" type="button" title="حذف" aria-label="حذف" @click=${act(() => remove(id))}>×</button>` : ""}
    </div>`;
  };
  const tools = listedTools(state);
  return html`
    <p class="muted">ابزارهای بخش «ابزارهای بیشتر» را روشن/خاموش و مرتب کنید. میانبر سفارشی هم میتوانید اضافه کنید.</p>
    <div id="toolboxEditor">${tools.length ? tools.map(row) : html`<p class="empty">موردی نیست</p>`}</div>
    <h3>＋ میانبر سفارشی</h3>
    ${field("عنوان", typed, "label", { id: "tbCustomLabel", placeholder: "مثلاً سطل زباله", maxLength: 40 })}
    ${selectField("صفحه مقصد", typed, "page", OPTIONS, { id: "tbCustomHref" })}
    ${field("یا آدرس دستی (اختیاری)", typed, "address", { id: "tbCustomHrefManual", placeholder: "trash.html", maxLength: 80 })}
    <button class="btn-accent wide" type="button" @click=${act(add)}>افزودن میانبر</button>
    <div class="buttons">
      <button class="btn-primary" type="button" @click=${act(save)}>ذخیره پنل</button>
      <button class="btn-neutral" type="button" @click=${act(reset)}>بازگشت به پیشفرض</button>
    </div>
    <p id="tbMsg" class="note-line" role="status">${message}</p>`;
}

function remove(id: string): void {
  if (confirm("این میانبر سفارشی حذف شود؟")) removeTool(state, id);
}

function add() {
  const label = typed.label.trim();
  // An address typed by hand wins over the list. One of only spaces trims to nothing, so the
  // chosen page is used.
  const address = typed.address.trim() || typed.page;
  if (!label) return alert("عنوان میانبر را بنویسید");
  if (!address) return alert("صفحه مقصد را انتخاب یا وارد کنید");
  const added = addTool(state, label, address);
  // Compares with `false` strictly, because null means that the store refused and the user has
  // already been told; that case leaves quietly below.
  if (added === false) {
    return alert("این آدرس صفحهای از برنامه نیست. نام یک صفحه یا آدرسی با https:// بنویسید.");
  }
  if (!added) return;
  // Clears the texts only after success, so a refused entry can be corrected; the chosen page
  // stays.
  typed.label = typed.address = "";
  message = "میانبر اضافه شد — برای اعمال روی میزکار «ذخیره پنل» را بزنید.";
}

function save() {
  // Needs at least one tool switched on, because `loadToolbox` reads an empty stored list as no
  // choice made and would bring the defaults back.
  if (!state.order.some((id) => state.enabled.has(id))) return alert("حداقل یک ابزار باید فعال باشد");
  const count = saveToolbox(state);
  if (count === null) return alert("ذخیره نشد");
  message = `ذخیره شد (${count} ابزار). در میز کار اعمال میشود.`;
}

function reset(): void {
  const agreed = confirm(
    "ابزارهای پنل به حالت پیشفرض برگردد؟\nمیانبرهای سفارشی حذف نمیشوند مگر حذف دستی کنید.",
  );
  // Gives false when the user declines and null when the store refuses; both leave the state and
  // the message as they were.
  const fresh = agreed && resetToolbox();
  if (!fresh) return;
  // Replaces the whole state, so unsaved ticks and moves are dropped. Custom shortcuts stay in the
  // list but are switched off.
  state = fresh;
  message = "پیشفرض اعمال شد.";
}
