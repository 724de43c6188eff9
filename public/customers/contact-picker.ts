/*
 * Lets the user tick contacts in a sheet and hands the ticked ones to whoever opened it. One
 * shared record holds the candidates, the ticks, the search text and the callback, and it is
 * refilled before each opening. The sheet's parts read that record as they are drawn, so a search
 * narrows only what is shown, while ticks on contacts outside it stay.
 */
import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { finderOf } from "../common/search.ts";
import type { Contact } from "../core/customers/vcard.ts";
import { isTicked } from "../ui/dom.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { searchField } from "../ui/fields.ts";
import { sheetList } from "../ui/portions.ts";
import { written } from "../ui/written.ts";

/** The sheet in which the user chooses contacts to add. */

const picked = {
  candidates: [] as Contact[],
  /** In the order in which they were chosen. */
  chosen: new Set<Contact>(),
  search: "",
  confirmed: (_contacts: Contact[]): void => {},
};

export function showContactPicker(candidates: Contact[], confirmed: (contacts: Contact[]) => void): void {
  // Ticks and search text of an earlier opening are dropped here, before the sheet opens and draws
  // from them.
  Object.assign(picked, { candidates, chosen: new Set(), search: "", confirmed });
  sheet.open();
}

const sheet = formSheet("contactPickOverlay", () => ({
  title: "انتخاب مخاطبین",
  head: html`<div class="search-bar">
    ${searchField(picked, "contactPickSearch", "جستجو...")}
    <button id="contactPickAll" class="btn-neutral" type="button" @click=${toggleAllContactPick}>انتخاب همه</button>
  </div>`,
  body: sheetList(
    "contactPickList",
    shownContacts(),
    row,
    () => html`<p class="empty">موردی نیست</p>`,
    picked.search,
  ),
  actions: html`
    <button id="contactPickConfirm" class="btn-primary" type="button" @click=${confirmContactPick}>افزودن انتخابشدهها</button>
    ${cancelButton()}`,
}));

/**
 * With live the box is compared with its real state in the page, not with the last drawn value, so
 * a tick set by hand still follows the set when the button changes it.
 */
const row = (contact: Contact) => html`<label class="list-card contact-row">
  <input type="checkbox" .checked=${live(picked.chosen.has(contact))} @change=${(event: Event) => {
    if (isTicked(event)) picked.chosen.add(contact);
    else picked.chosen.delete(contact);
  }}>
  <span class="who"><b><bdi>${written(contact.name)}</bdi></b><small><bdi>${written(contact.phone || "—")}</bdi></small></span>
</label>`;

function shownContacts(): Contact[] {
  const holds = finderOf(picked.search);
  return holds ? picked.candidates.filter(({ name, phone }) => holds(name, phone)) : picked.candidates;
}

/** Chooses all that the search shows; when they are chosen already, lets go of them. */
function toggleAllContactPick(): void {
  const { chosen } = picked;
  const shown = shownContacts();
  // The length is checked because every() is true for an empty list. With 3 shown and 2 chosen the
  // third is added; with all 3 chosen they are all removed.
  const all = shown.length > 0 && shown.every((contact) => chosen.has(contact));
  for (const contact of shown) all ? chosen.delete(contact) : chosen.add(contact);
}

function confirmContactPick(): void {
  // A contact that was unticked and ticked again comes last, as a Set appends it anew.
  const contacts = [...picked.chosen];
  sheet.close();
  if (contacts.length) picked.confirmed(contacts);
  else alert("حداقل یک مخاطب را انتخاب کنید");
}
