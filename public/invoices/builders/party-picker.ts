/*
 * Lets the user choose who an invoice is for and gives the choice to the caller only on
 * confirmation. openPartyPicker copies the caller's party into the module's one `shown` object;
 * the search field, the alias field and the rows change that copy, and the sheet's drawing
 * function reads it back. Confirming passes the copy to `picked`, while going back just closes the
 * sheet. Drawing also reads `pick`, which has no value until openPartyPicker has run, so the sheet
 * has to be opened through it.
 */
import { html } from "lit-html";
import { isRealCustomer } from "../../common/ids.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import type { Customer } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import {
  customers,
  findCustomer,
  getCustomerPhonesArr,
  sortCustomers,
} from "../../core/customers/customers.ts";
import { ANONYMOUS } from "../../core/invoices/invoice.ts";
import { formSheet } from "../../ui/drawn-sheet.ts";
import { field, searchField } from "../../ui/fields.ts";
import { pickRow } from "../../ui/pick-row.ts";
import { sheetList } from "../../ui/portions.ts";

/** The sheet in which an invoice gets its party. */

export interface Party {
  /** Empty for nobody. */
  id: string;
  name: string;
  /** What stands on the invoice in the place of the name. */
  alias: string;
}

export interface PartyPick {
  party: Party;
  /** The row that takes the party away. */
  nobody: { title: string; detail: string };
  /** An invoice of nobody may still have a name. */
  namesNobody?: boolean;
  /** Offers the customer without a profile. */
  anonymous?: boolean;
  /**
   * Called after the sheet has closed, with the alias already trimmed.
   */
  picked(party: Party): void;
  /** A button that takes the party away at once. */
  clear?: { label: string; run(): void };
}

/**
 * One object serves every opening and is refilled each time. `sorted` is taken once per opening,
 * so typing in the search only filters it and does not sort again.
 */
const shown = { id: "", name: "", alias: "", search: "", sorted: [] as Customer[] };
let pick: PartyPick;

/**
 * An empty last alias counts as none, so the customer's general alias follows, then "".
 */
const usualAlias = (customer: Customer | null) => customer?.lastAlias || customer?.alias || "";

export function openPartyPicker(wanted: PartyPick): void {
  pick = wanted;
  const { id, name, alias } = wanted.party;
  // The invoice's own alias wins. Only when it is empty is the usual one filled in, and only for a
  // real customer.
  Object.assign(shown, {
    id,
    name,
    alias: alias || usualAlias(isRealCustomer(id) ? findCustomer(id) : null),
    search: "",
    sorted: sortCustomers(customers()),
  });
  sheet.open();
  setTimeout(() => document.getElementById("partySearch")?.focus(), 200);
}

const sheet = formSheet(
  "partySheet",
  () => {
    const holds = finderOf(shown.search);
    // Without a finder for the search text the whole sorted list stands. Otherwise a customer
    // matches by name, main phone or one of the further phones.
    const found = holds
      ? shown.sorted.filter((customer) =>
          holds(customer.name, customer.phone, ...getCustomerPhonesArr(customer)),
        )
      : shown.sorted;
    return {
      title: "انتخاب طرف حساب",
      back: () => sheet.close(),
      action: { label: "تأیید", run: confirmPartyPick },
      head: html`
        ${searchField(shown, "partySearch", "جستجوی نام یا شماره...")}
        ${field(html`نام مستعار <small>(اختیاری — روی فاکتور نمایش داده میشود)</small>`, shown, "alias", {
          id: "partyAlias",
          placeholder: "مثلاً شرکت فلان / آقای ...",
        })}`,
      body: html`<div id="custPickList">
        ${pickRow({
          mark: "—",
          ...pick.nobody,
          none: true,
          chosen: !shown.id && !shown.name,
          pick: () => choose("", "", ""),
        })}
        ${
          pick.anonymous &&
          pickRow({
            mark: "؟",
            title: ANONYMOUS,
            detail: "بدون پروفایل",
            chosen: shown.id === "anon",
            pick: () => choose("anon", ANONYMOUS, ""),
          })
        }
        ${sheetList("", found, customerRow, () => (holds ? html`<p class="empty">نتیجهای پیدا نشد</p>` : ""), shown.search)}
      </div>`,
      actions: html`<button id="partyConfirmBtn" class="btn-primary" type="button" @click=${confirmPartyPick}>تأیید انتخاب</button>
        ${pick.clear && html`<button class="btn-danger" type="button" @click=${clearParty}>${pick.clear.label}</button>`}`,
    };
  },
  { full: true },
);

const phoneOf = (customer: Customer) => String(customer.phone || getCustomerPhonesArr(customer)[0] || "");

function customerRow(customer: Customer) {
  const name = customer.name || "بدون نام";
  const picture = pictureAddress(customer.image);
  return pickRow({
    mark: picture ? html`<img src=${picture} alt="" loading="lazy">` : name.slice(0, 1),
    title: (customer.favorite ? "★ " : "") + name,
    detail: phoneOf(customer),
    chosen: customer.id === shown.id,
    // A customer without a name is chosen under the replacement text shown in the row.
    pick: () => choose(customer.id, name, usualAlias(customer)),
  });
}

/**
 * Changes only the sheet's copy. The alias is overwritten too, so one typed before tapping a row
 * is replaced by that row's.
 */
function choose(id: string, name: string, alias: string): void {
  Object.assign(shown, { id, name, alias });
}

function confirmPartyPick(): void {
  const { id, name } = shown;
  // With neither id nor name the alias is dropped, unless the caller allows nobody a name: " X "
  // becomes "X" with `namesNobody` and "" without it.
  const alias = id || name || pick.namesNobody ? shown.alias.trim() : "";
  sheet.close();
  pick.picked({ id, name, alias });
}

/**
 * Goes past `picked`: the caller's `run` does the removing, and what was chosen in the sheet is
 * dropped.
 */
function clearParty(): void {
  sheet.close();
  pick.clear?.run();
}
