import { render as draw, html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { isRealCustomer } from "../../common/ids.ts";
import { latinDigits } from "../../common/money.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import type { Customer } from "../../common/records.ts";
import {
  changeCustomer,
  customers,
  findCustomer,
  getCustomerPhonesArr,
  sortCustomers,
} from "../../core/customers/customers.ts";
import { ANONYMOUS } from "../../core/invoices/invoice.ts";
import { findJob } from "../../core/jobs/record.ts";
import { byId, typedIn } from "../../ui/dom.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { idsOf } from "./draft.ts";
import { page, render } from "./page.ts";
import { PORTION, pickFrame, pickRow } from "./pick.ts";

/** The sheet in which the invoice gets its party: a customer, the anonymous one or nobody. */

const sheet = { id: "", name: "", alias: "", search: "", shown: PORTION, sorted: [] as Customer[] };
const element = () => byId("partySheet");

const usualAlias = (customer: Customer | null) => customer?.lastAlias || customer?.alias || "";

export function openParty(): void {
  const { customerId, customerName, alias } = page.form;
  Object.assign(sheet, {
    id: customerId,
    name: customerName,
    alias: alias || usualAlias(isRealCustomer(customerId) ? findCustomer(customerId) : null),
    search: "",
    shown: PORTION,
    sorted: sortCustomers(customers()),
  });
  renderPartyList();
  openSheet(element());
  setTimeout(() => document.getElementById("partySearch")?.focus(), 200);
}

const closePartyPicker = () => closeSheet(element());

function renderPartyList(): void {
  const wanted = sheet.search.trim().toLowerCase();
  const found = wanted ? sheet.sorted.filter((customer) => matches(customer, wanted)) : sheet.sorted;
  draw(
    pickFrame({
      title: "انتخاب طرف حساب",
      back: closePartyPicker,
      action: { label: "تأیید", run: confirmPartyPick },
      search: {
        id: "partySearch",
        placeholder: "جستجوی نام یا شماره...",
      },
      state: sheet,
      redraw: renderPartyList,
      above: html`<label class="field">
        <span class="field-label">نام مستعار <small>(اختیاری — روی فاکتور نمایش داده میشود)</small></span>
        <input
          id="partyAlias"
          placeholder="مثلاً شرکت فلان / آقای ..."
          .value=${live(sheet.alias)}
          @input=${(event: Event) => {
            sheet.alias = typedIn(event);
          }}
        >
      </label>`,
      listId: "custPickList",
      list: html`
        ${pickRow({
          mark: "—",
          title: "بدون طرف حساب",
          detail: "فاکتور بدون مشتری",
          none: true,
          chosen: !sheet.id && !sheet.name,
          pick: () => choose("", "", ""),
        })}
        ${pickRow({
          mark: "؟",
          title: ANONYMOUS,
          detail: "بدون پروفایل",
          chosen: sheet.id === "anon",
          pick: () => choose("anon", ANONYMOUS, ""),
        })}
        ${found.slice(0, sheet.shown).map(customerRow)}
        ${wanted && !found.length ? html`<p class="empty">نتیجهای پیدا نشد</p>` : ""}`,
      length: found.length,
      below: html`<button id="partyConfirmBtn" class="btn-primary" type="button" @click=${confirmPartyPick}>تأیید انتخاب</button>`,
    }),
    element(),
  );
}

const phoneOf = (customer: Customer) => String(customer.phone || getCustomerPhonesArr(customer)[0] || "");

const matches = (customer: Customer, wanted: string) =>
  String(customer.name ?? "")
    .toLowerCase()
    .includes(wanted) || latinDigits(phoneOf(customer)).includes(latinDigits(wanted));

function customerRow(customer: Customer) {
  const name = customer.name || "بدون نام";
  const picture = pictureAddress(customer.image);
  return pickRow({
    mark: picture ? html`<img src=${picture} alt="" loading="lazy">` : name.slice(0, 1),
    title: (customer.favorite ? "★ " : "") + name,
    detail: phoneOf(customer),
    chosen: customer.id === sheet.id,
    pick: () => choose(customer.id, name, usualAlias(customer)),
  });
}

function choose(id: string, name: string, alias: string): void {
  Object.assign(sheet, { id, name, alias });
  renderPartyList();
}

function confirmPartyPick(): void {
  const { id, name } = sheet;
  const alias = id || name ? sheet.alias.trim() : "";
  Object.assign(page.form, { customerId: id, customerName: name, customerIds: idsOf(id), alias });
  const job = findJob(page.form.jobId);
  const others = isRealCustomer(job?.customerId) && job.customerId !== id;
  if (isRealCustomer(id)) {
    if (others) page.form.jobId = "";
    if (alias) changeCustomer(id, { alias, lastAlias: alias });
  }
  closePartyPicker();
  render();
}
