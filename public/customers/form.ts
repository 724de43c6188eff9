/*
 * Edits a copy of a customer's fields in a sheet and writes them back as one record. Opening sets
 * the edited record and a fresh draft, the sheet is drawn from both, and saving merges the draft
 * over the stored record. Whoever uses the form binds a callback first, which runs after each
 * successful save.
 */
import { html } from "lit-html";
import { newId, takenIn } from "../common/ids.ts";
import type { Customer } from "../common/records.ts";
import { customers, findCustomer, getCustomerPhonesArr } from "../core/customers/customers.ts";
import { saveCustomers } from "../core/customers/save.ts";
import { withoutSpaces } from "../core/customers/vcard.ts";
import { type PersonPhotoLook, personPhotoField } from "../media/person-photo.ts";
import { fitScale } from "../media/transform/placement.ts";
import { addedMark, cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { field, phonesField } from "../ui/fields.ts";

/** The form for a new customer and for editing one. */

/** The record being edited, as it was when the form opened; null for a new customer. */
let edited: Customer | null = null;
let draft = draftOf(null);
let saved = () => {};

/**
 * An empty alias falls back on the last one used, so the form offers it again.
 */
function draftOf(customer: Customer | null) {
  return {
    name: customer?.name ?? "",
    alias: customer?.alias || customer?.lastAlias || "",
    phones: customer ? getCustomerPhonesArr(customer) : [],
    address: customer?.address ?? "",
    notes: customer?.notes ?? "",
    photo: customer?.image ?? null,
  };
}

const PHOTO: PersonPhotoLook = {
  sign: "👤",
  caption: "عکس پروفایل مشتری",
  pick: ["＋ افزودن/تغییر تصویر"],
  full: { id: "customerPhotoFullscreen", alt: "عکس پروفایل مشتری" },
  ids: {
    avatar: "customerAvatar",
    preview: "customerPhotoPreview",
    placeholder: "customerPhotoPlaceholder",
    input: "customerImageInput",
    pick: "pickCustomerPhoto",
    remove: "removeCustomerPhoto",
  },
  editor: {
    id: "customerPhotoEditor",
    title: "ویرایش عکس مشتری",
    note: "1/1",
    hint: "با یک انگشت عکس را جابهجا کن — با دو انگشت بزرگ/کوچک و بچرخان",
    nameless: "customer.jpg",
    // The photo starts at the scale that fits the stage and cannot go below it: with a fit of 0.4,
    // the zoom runs from 0.4 to 2.
    scales(photo, stage) {
      const fit = fitScale(photo, stage);
      return { start: fit, min: fit, max: 5 * fit };
    },
  },
};

const sheet = formSheet("customerOverlay", () => ({
  title: edited ? "ویرایش مشتری" : "مشتری جدید",
  body: html`
    ${personPhotoField(draft, "photo", PHOTO, sheet.draw)}
    ${addedMark(draft.photo && draft.photo !== edited?.image)}
    ${field("نام مشتری", draft, "name", { id: "customerName", placeholder: "نام مشتری *" })}
    ${field("نام مستعار", draft, "alias", {
      id: "customerAlias",
      placeholder: "نام مستعار (در فاکتور نمایش داده میشود)",
    })}
    <div id="customerPhonesBox">${phonesField("شماره تماس", draft.phones, "09xxxxxxxxx")}</div>
    ${field("آدرس", draft, "address", { id: "customerAddress", placeholder: "آدرس" })}
    ${field("یادداشت", draft, "notes", { id: "customerNotes", placeholder: "یادداشت (اختیاری)", lines: 2 })}`,
  actions: html`
    <button class="btn-primary" type="button" @click=${saveCustomer}>ذخیره</button>
    ${cancelButton()}`,
}));

/**
 * Until this is called, a save succeeds but tells nobody.
 */
export function bindForm(changed: () => void): void {
  saved = changed;
}

export const openNewCustomer = (): void => openForm(null);
export const editCustomer = (customer: Customer): void => openForm(customer);

function openForm(customer: Customer | null): void {
  // Both are set before the sheet opens, because its title and fields are drawn from them.
  edited = customer;
  draft = draftOf(customer);
  sheet.open();
}

function saveCustomer(): void {
  const name = draft.name.trim();
  if (!name) {
    alert("نام مشتری را وارد کنید");
    return;
  }
  const all = customers();
  // Looked up again by id, as the list may have changed while the form was open. If the record is
  // gone by now, the one from the opening serves as the base and is appended again under its own
  // id.
  const stored = findCustomer(edited?.id);
  const old = stored ?? edited;
  const alias = draft.alias.trim();
  // Entries left empty are dropped, and the first number that remains also becomes the customer's
  // main phone.
  const numbers = draft.phones.map(withoutSpaces).filter(Boolean);
  // The old record is spread first, so fields that the form does not show survive the edit.
  // Clearing the alias empties alias but keeps the former one in lastAlias.
  const customer: Customer = {
    ...old,
    id: old?.id || newId("c", takenIn(all), 1000),
    name,
    phones: numbers,
    phone: numbers[0] ?? "",
    address: draft.address.trim(),
    notes: draft.notes.trim(),
    alias,
    lastAlias: alias || old?.lastAlias || "",
    image: draft.photo,
    favorite: old?.favorite ?? false,
  };
  // An existing record is replaced in its place, found by identity, and a new one goes to the end.
  // When the save fails, the sheet stays open with the draft intact.
  if (!saveCustomers(stored ? all.map((one) => (one === stored ? customer : one)) : [...all, customer]))
    return;
  sheet.close();
  saved();
}
