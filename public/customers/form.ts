import { html, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { newId, takenIn } from "../common/ids.ts";
import type { Customer } from "../common/records.ts";
import { customerPosition, customers, getCustomerPhonesArr } from "../core/customers/customers.ts";
import { saveCustomers } from "../core/customers/save.ts";
import { withoutSpaces } from "../core/customers/vcard.ts";
import { byId, typedIn } from "../ui/dom.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { bindPhoto, pendingPhoto, showPhoto } from "./photo-editor.ts";

/** The form for a new customer and for editing one. */

const OVERLAY = "customerOverlay";
/** The record being edited, as it was when the form opened; null for a new customer. */
let edited: Customer | null = null;
let phones: string[] = [""];

const field = (id: string) => byId<HTMLInputElement>(id);

export function bindForm(saved: () => void): void {
  byId(OVERLAY)
    .querySelector("form")!
    .addEventListener("submit", (event) => {
      event.preventDefault();
      if (saveCustomer()) saved();
    });
  byId("cancelCustomer").onclick = () => closeSheet(OVERLAY);
  byId("addCustomerPhone").onclick = addCustomerPhoneRow;
  bindPhoto();
}

export const openNewCustomer = (): void => openForm(null, "مشتری جدید");
export const editCustomer = (customer: Customer): void => openForm(customer, "ویرایش مشتری");

function openForm(customer: Customer | null, title: string): void {
  edited = customer;
  byId("customerFormTitle").textContent = title;
  field("customerName").value = customer?.name ?? "";
  field("customerAlias").value = customer?.alias || customer?.lastAlias || "";
  field("customerAddress").value = customer?.address ?? "";
  field("customerNotes").value = customer?.notes ?? "";
  renderCustomerPhoneRows(customer ? getCustomerPhonesArr(customer) : []);
  showPhoto(customer?.image || null);
  openSheet(OVERLAY);
  byId(OVERLAY).querySelector(".sheet-body")!.scrollTop = 0;
}

function renderCustomerPhoneRows(numbers: string[]): void {
  phones = numbers.length ? numbers : [""];
  render(
    phones.map(
      (number, i) => html`<div class="row phone-row">
        <input type="tel" maxlength="15" placeholder="09xxxxxxxxx" data-no-format="1" autocomplete="off"
          .value=${live(number)} @input=${(event: Event) => (phones[i] = typedIn(event))}>
        <button type="button" class="btn-danger" @click=${() => renderCustomerPhoneRows(phones.filter((_, at) => at !== i))}>حذف</button>
      </div>`,
    ),
    byId("customerPhonesBox"),
  );
}

function addCustomerPhoneRow(): void {
  renderCustomerPhoneRows([...phones, ""]);
  byId("customerPhonesBox").querySelector<HTMLElement>(".phone-row:last-of-type input")?.focus();
}

const collectCustomerPhones = () => phones.map(withoutSpaces).filter(Boolean);

function saveCustomer(): boolean {
  const name = field("customerName").value.trim();
  if (!name) {
    alert("نام مشتری را وارد کنید");
    return false;
  }
  const all = [...customers()];
  const position = edited ? currentPosition(edited) : -1;
  const old = all[position] ?? edited;
  const alias = field("customerAlias").value.trim();
  const numbers = collectCustomerPhones();
  const customer: Customer = {
    ...old,
    id: old?.id || newId("c", takenIn(all), 1000),
    name,
    phones: numbers,
    phone: numbers[0] ?? "",
    address: field("customerAddress").value.trim(),
    notes: field("customerNotes").value.trim(),
    alias,
    lastAlias: alias || old?.lastAlias || "",
    image: pendingPhoto() ?? old?.image ?? null,
    favorite: old?.favorite ?? false,
  };
  if (position < 0) all.push(customer);
  else all[position] = customer;
  if (!saveCustomers(all)) return false;
  closeSheet(OVERLAY);
  return true;
}

/** The store may have been read anew while the form was open; the record is then another object. */
function currentPosition(record: Customer): number {
  const same = customers().indexOf(record);
  return same >= 0 ? same : customerPosition(record.id);
}
