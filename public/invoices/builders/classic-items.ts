/*
 * Draws the item table, the whole-invoice discount and the totals from the shared `open` form, and
 * writes what the user enters straight back into it. An edit mutates the line or the form first
 * and then calls `changed()`, which runs the reaction registered for the sheet. The sums are
 * worked out anew at each drawing and are not stored on the lines. Names and units have suggestion
 * lists, whose picks write into the line object that was at hand when the list was built.
 */
import { html, type TemplateResult } from "lit-html";
import { converted, TOMAN } from "../../common/currency.ts";
import { groupPrice } from "../../common/money.ts";
import { suggestItems } from "../../core/catalogue/suggest.ts";
import { type ClassicLine, classicLineAmount, classicLineDiscount } from "../../core/invoices/classic.ts";
import { loadSettings } from "../../core/invoices/settings.ts";
import { typedIn } from "../../ui/dom.ts";
import { moneyField, numberField } from "../../ui/fields.ts";
import { newLine } from "./classic-draft.ts";
import { changed, latin, money, open, selectAll, totals } from "./classic-sheet.ts";
import { loadUnits, offerUnit } from "./saved-texts.ts";
import { hideSuggestions, showSuggestions } from "./suggest-list.ts";

/** The table of the sheet, the discount on the whole invoice, and the sums. */

const UNITS = [
  "عدد",
  "متر",
  "متر مربع",
  "کیلوگرم",
  "لیتر",
  "بسته",
  "دستگاه",
  "حلقه",
  "شاخه",
  "سری",
  "نفر",
  "ساعت",
  "روز",
];
/**
 * One heading for each of the eight cells in `row`, in the same order; the blank one stands over
 * the remove button.
 */
const HEADS = ["شرح کالا/خدمات", "تعداد", "واحد", "فی", "مبلغ کل", "تخفیف", "پس از تخفیف", ""];
/** A unit picked from the list arrives after its field was left. */
const PICKED_BY_MS = 200;

/**
 * The keys under which a line (`disc`) and the form (`globalDisc`) hold their discount, so that
 * `discountField` can serve both.
 */
type Discount = "disc" | "globalDisc";

export const itemTable = (): TemplateResult => html`
  <div class="paper-scroll">
    <table class="paper-items">
      <thead><tr>${HEADS.map((head) => html`<th>${head}</th>`)}</tr></thead>
      <tbody>${open.form.items.map(row)}</tbody>
    </table>
  </div>
  <button class="btn-neutral wide" type="button" @click=${addLine}>+ افزودن آیتم جدید</button>`;

/**
 * The handlers hold on to `line` and to the index `i` of this drawing. After a line is removed the
 * later indexes shift by one, so the table has to be drawn again before the next removal.
 */
function row(line: ClassicLine, i: number): TemplateResult {
  const amount = classicLineAmount(line);
  // The table keeps at least one line: when the last one goes, a new one takes its place.
  const remove = () => {
    open.form.items.splice(i, 1);
    if (!open.form.items.length) open.form.items.push(newLine());
    changed();
  };
  const toggleMode = () => {
    // The discount goes back to zero because its number changes meaning: a fixed 5000 would
    // otherwise be read as 5000 percent.
    Object.assign(line, { discMode: line.discMode === "percent" ? "fixed" : "percent", disc: 0 });
    changed();
  };
  // `change` events bubble up from the inputs, so one listener on the row can fill in whichever
  // field was left empty.
  return html`<tr @change=${(event: Event) => fillEmpty(event, line)}>
    <td class="suggests"><input class="name" placeholder="شرح..." aria-label="شرح" autocomplete="off" .value=${line.name}
      @input=${(event: Event) => typeName(event, line)} @focusin=${(event: Event) => suggestFor(event.target as HTMLInputElement, line)}></td>
    <td>${numberField("", line, "qty", { changed, entered: selectAll, placeholder: "1" })}</td>
    <td class="suggests unit">
      <input aria-label="واحد" autocomplete="off" .value=${line.unit} @focusin=${selectAll}
        @input=${(event: Event) => typeUnit(event, line)} @focusout=${(event: Event) => leaveUnit(event, line)}>
      <button type="button" aria-label="واحدها" @click=${(event: Event) => openUnits(event, line)}>▾</button>
    </td>
    <td class="price">${moneyField("", line, "price", { changed, entered: selectAll, placeholder: "فی", exact: true })}
      <button type="button" @click=${nextCurrency}>${open.form.currency}</button></td>
    <td class="sum">${latin(amount)}</td>
    <td class="discount"><button type="button" @click=${toggleMode}>${line.discMode === "percent" ? "درصدی" : "ثابت"}</button>
      ${discountField(line, "disc", line.discMode)}</td>
    <td class="sum"><b>${latin(amount - classicLineDiscount(line))}</b></td>
    <td><button type="button" class="btn-danger" @click=${remove}>حذف</button></td>
  </tr>`;
}

/** An amount, or a percent up to 100. */
function discountField<S extends object & { [key in Discount]?: number }>(
  state: S,
  key: Discount,
  mode: "fixed" | "percent",
  placeholder = "0",
): TemplateResult {
  // The cast only satisfies the type checker. It fills nothing in, so an absent discount reaches
  // the field as undefined.
  const target = state as Record<Discount, number>;
  if (mode === "fixed") return moneyField("", target, key, { changed, entered: selectAll, placeholder });
  // The cap is applied before the sheet hears of the change, so the sums are not worked out with
  // more than 100: 150 is stored as 100, while 20 stays 20.
  const capped = () => {
    target[key] = Math.min(100, target[key]);
    changed();
  };
  return html`${numberField("", target, key, { changed: capped, entered: selectAll, placeholder })}<span>٪</span>`;
}

function addLine(): void {
  open.form.items.push(newLine());
  changed();
  // This counts on `changed()` having drawn the new row already; if it had not, the selector would
  // find the row that was last before.
  document.querySelector<HTMLElement>(".paper-items tr:last-child .name")?.focus();
}

/** A count left empty is one, a price the one suggested. */
function fillEmpty({ target }: Event, line: ClassicLine): void {
  // The input's `name` attribute tells which field was left. An emptied field with another name
  // gets no default here and only reports the change.
  const { name, value } = target as HTMLInputElement;
  if (value) return;
  if (name === "qty") line.qty = 1;
  if (name === "price") line.price = line.suggestPrice;
  changed();
}

/**
 * Typing changes the name alone; unit and price stay as they are until a suggestion is picked.
 */
function typeName(event: Event, line: ClassicLine): void {
  line.name = typedIn(event);
  changed();
  suggestFor(event.target as HTMLInputElement, line);
}

function suggestFor(field: HTMLInputElement, line: ClassicLine): void {
  showSuggestions(
    field,
    suggestItems(field.value).map(({ name, price: inToman, unit }) => {
      // Catalogue prices come in toman. They are converted while the list is built, so a pick
      // stores the very price that its row shows, in the currency the invoice had at that moment.
      const price = converted(inToman, TOMAN, open.form.currency);
      return {
        label: name,
        detail: price ? ` — ${groupPrice(price)}` : "",
        pick() {
          // The price is stored twice: `price` may be overtyped, while `suggestPrice` stays for
          // `fillEmpty`. After a pick at 500, clearing the price field brings 500 back.
          Object.assign(line, { name, unit, price, suggestPrice: price });
          changed();
        },
      };
    }),
  );
}

function typeUnit(event: Event, line: ClassicLine): void {
  // A blank entry closes the list but leaves `line.unit` alone, so `leaveUnit` still has the
  // former unit to put back.
  const typed = typedIn(event).trim();
  hideSuggestions();
  if (!typed) return;
  line.unit = typed;
  changed();
  suggestUnits(event.target as HTMLInputElement, line, typed);
}

function openUnits({ currentTarget }: Event, line: ClassicLine): void {
  // The field is found by position: the button has to stay directly behind its input. The empty
  // text is contained in every unit, so the list opens unfiltered.
  suggestUnits((currentTarget as HTMLElement).previousElementSibling as HTMLInputElement, line, "");
}

function suggestUnits(field: HTMLInputElement, line: ClassicLine, typed: string): void {
  // Matches anywhere in the unit, whatever the case, and shows at most the first 15 matches.
  const units = loadUnits(UNITS).filter((unit) => unit.toLowerCase().includes(typed.toLowerCase()));
  const rows = units.slice(0, 15).map((unit) => ({
    label: unit,
    pick() {
      line.unit = unit;
      // The field is set by hand too, because lit-html skips a binding whose value equals the one
      // it rendered last. Without this, clearing the field and picking the same unit again could
      // leave it blank.
      field.value = unit;
      changed();
    },
  }));
  showSuggestions(field, rows, "موردی نیست");
}

function leaveUnit({ target }: Event, line: ClassicLine): void {
  // Shows the unit that the line really holds, which differs from the field when that was left
  // blank.
  (target as HTMLInputElement).value = line.unit;
  // at once: what is entered next may open a list of its own
  hideSuggestions();
  // `line.unit` is read when the timer fires, not now, so a unit picked within those 200 ms is the
  // one that gets offered.
  setTimeout(() => offerUnit(line.unit, UNITS), PICKED_BY_MS);
}

function nextCurrency(): void {
  const { currencies } = loadSettings();
  const offered = currencies?.length ? currencies : [TOMAN, "ریال"];
  // Steps through the list and wraps round: with two currencies, index 1 leads to 2 % 2 = 0. A
  // currency that is not in the list has index -1 and so leads to the first. Only the currency
  // changes here; the amounts on the lines are not converted.
  open.form.currency = offered[(offered.indexOf(open.form.currency) + 1) % offered.length]!;
  changed();
}

export function globalDiscount(): TemplateResult {
  const { form } = open;
  const percent = form.globalDiscMode === "percent";
  const toggle = () => {
    // Switching the discount off hides its fields but keeps the mode and the number, so they are
    // back when it is switched on again.
    form.globalDiscOn = !form.globalDiscOn;
    changed();
  };
  const toggleMode = () => {
    // As on a line, the number is cleared together with the mode, since an amount makes no sense
    // as a percent.
    Object.assign(form, { globalDiscMode: percent ? "fixed" : "percent", globalDisc: 0 });
    changed();
  };
  return html`<section class="paper-box">
    <label class="choice"><input id="gDiscOn" type="checkbox" .checked=${form.globalDiscOn} @change=${toggle}><span>تخفیف کلی فاکتور</span></label>
    <div id="gDiscFields" ?hidden=${!form.globalDiscOn}>
      <div class="row discount">
        <button id="gDiscModeBtn" type="button" @click=${toggleMode}>${percent ? "درصدی" : "ثابت"}</button>
        ${discountField(form, "globalDisc", form.globalDiscMode, "مبلغ یا درصد")}
        ${percent ? "" : html`<span id="gDiscSuffix">${form.currency}</span>`}
      </div>
      <small>از جمع کل آیتمها کم میشود (قبل از مالیات در صورت فعال بودن)</small>
    </div>
  </section>`;
}

export function totalsBox(): TemplateResult {
  const { subtotal, lineDiscount, discount, tax, taxPercent, roundCut, total } = totals();
  // Adds the currency to each amount. Discounts, tax and rounding get a row only when they are not
  // zero; the subtotal and the payable total are shown even at zero.
  const row = (label: string, amount: number) =>
    html`<div class="row spread"><span>${label}</span><span class="amount">${money(amount)}</span></div>`;
  return html`<section id="totalsBox" class="paper-box sums">
    ${row("جمع کل", subtotal)}
    ${lineDiscount ? row("تخفیف آیتمها", lineDiscount) : ""}
    ${discount ? row("تخفیف کلی", discount) : ""}
    ${tax ? row(`مالیات (${taxPercent}٪)`, tax) : ""}
    ${roundCut ? row("کسر رند", roundCut) : ""}
    <div class="row spread payable"><b>قابل پرداخت</b><b class="amount">${money(total)}</b></div>
  </section>`;
}
