import { html } from "lit-html";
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
import { formSheet } from "../../ui/drawn-sheet.ts";
import { field, searchField } from "../../ui/fields.ts";
import { pickRow } from "../../ui/pick-row.ts";
import { sheetList } from "../../ui/portions.ts";
import { idsOf } from "./draft.ts";
import { page, render } from "./page.ts";

/** The sheet in which the invoice gets its party: a customer, the anonymous one or nobody. */

const party = { id: "", name: "", alias: "", search: "", sorted: [] as Customer[] };

const usualAlias = (customer: Customer | null) => customer?.lastAlias || customer?.alias || "";

export function openParty(): void {
  const { customerId, customerName, alias } = page.form;
  Object.assign(party, {
    id: customerId,
    name: customerName,
    alias: alias || usualAlias(isRealCustomer(customerId) ? findCustomer(customerId) : null),
    search: "",
    sorted: sortCustomers(customers()),
  });
  sheet.open();
  setTimeout(() => document.getElementById("partySearch")?.focus(), 200);
}

const sheet = formSheet(
  "partySheet",
  () => {
    const wanted = party.search.trim().toLowerCase();
    const found = wanted ? party.sorted.filter((customer) => matches(customer, wanted)) : party.sorted;
    return {
      title: "انتخاب طرف حساب",
      back: () => sheet.close(),
      action: { label: "تأیید", run: confirmPartyPick },
      head: html`
        ${searchField(party, "partySearch", "جستجوی نام یا شماره...")}
        ${field(html`نام مستعار <small>(اختیاری — روی فاکتور نمایش داده میشود)</small>`, party, "alias", {
          id: "partyAlias",
          placeholder: "مثلاً شرکت فلان / آقای ...",
        })}`,
      body: html`<div id="custPickList">
        ${pickRow({
          mark: "—",
          title: "بدون طرف حساب",
          detail: "فاکتور بدون مشتری",
          none: true,
          chosen: !party.id && !party.name,
          pick: () => choose("", "", ""),
        })}
        ${pickRow({
          mark: "؟",
          title: ANONYMOUS,
          detail: "بدون پروفایل",
          chosen: party.id === "anon",
          pick: () => choose("anon", ANONYMOUS, ""),
        })}
        ${sheetList("", found, customerRow, () => (wanted ? html`<p class="empty">نتیجهای پیدا نشد</p>` : ""), wanted)}
      </div>`,
      actions: html`<button id="partyConfirmBtn" class="btn-primary" type="button" @click=${confirmPartyPick}>تأیید انتخاب</button>`,
    };
  },
  { full: true },
);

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
    chosen: customer.id === party.id,
    pick: () => choose(customer.id, name, usualAlias(customer)),
  });
}

function choose(id: string, name: string, alias: string): void {
  Object.assign(party, { id, name, alias });
}

function confirmPartyPick(): void {
  const { id, name } = party;
  const alias = id || name ? party.alias.trim() : "";
  Object.assign(page.form, { customerId: id, customerName: name, customerIds: idsOf(id), alias });
  const job = findJob(page.form.jobId);
  const others = isRealCustomer(job?.customerId) && job.customerId !== id;
  if (isRealCustomer(id)) {
    if (others) page.form.jobId = "";
    if (alias) changeCustomer(id, { alias, lastAlias: alias });
  }
  sheet.close();
  render();
}
