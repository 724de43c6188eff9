import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { Contact } from "../core/customers/vcard.ts";
import { byId, isTicked } from "../ui/dom.ts";
import { portionedList } from "../ui/portions.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";

/** The sheet in which the user chooses contacts to add. */

const OVERLAY = "contactPickOverlay";
let candidates: Contact[] = [];
/** In the order in which they were chosen. */
let chosen = new Set<Contact>();
let confirmed: (contacts: Contact[]) => void = () => {};
let rows: ReturnType<typeof portionedList<Contact>> | null = null;

const search = () => byId<HTMLInputElement>("contactPickSearch");

export function showContactPicker(contacts: Contact[], add: (contacts: Contact[]) => void): void {
  rows ??= bind();
  candidates = contacts;
  chosen = new Set();
  confirmed = add;
  search().value = "";
  openSheet(OVERLAY);
  filterContactPick();
}

function bind() {
  search().oninput = filterContactPick;
  byId("contactPickAll").onclick = toggleAllContactPick;
  byId("contactPickConfirm").onclick = confirmContactPick;
  byId("contactPickCancel").onclick = () => closeSheet(OVERLAY);
  const box = byId("contactPickList");
  return portionedList<Contact>(box, row, () => html`<p class="empty">موردی نیست</p>`, box);
}

const row = (contact: Contact) => html`<label class="list-card contact-row">
  <input type="checkbox" .checked=${live(chosen.has(contact))} @change=${(event: Event) => {
    if (isTicked(event)) chosen.add(contact);
    else chosen.delete(contact);
  }}>
  <span class="who"><b>${contact.name}</b><small><bdi>${contact.phone || "—"}</bdi></small></span>
</label>`;

function shownContacts(): Contact[] {
  const query = search().value.trim().toLowerCase();
  return candidates.filter(({ name, phone }) => name.toLowerCase().includes(query) || phone.includes(query));
}

const filterContactPick = () => rows!.fromStart(shownContacts());

/** Chooses all that the search shows; when they are chosen already, lets go of them. */
function toggleAllContactPick(): void {
  const shown = shownContacts();
  const all = shown.length > 0 && shown.every((contact) => chosen.has(contact));
  for (const contact of shown) all ? chosen.delete(contact) : chosen.add(contact);
  rows!.draw(shown);
}

function confirmContactPick(): void {
  const contacts = [...chosen];
  closeSheet(OVERLAY);
  if (contacts.length) confirmed(contacts);
  else alert("حداقل یک مخاطب را انتخاب کنید");
}
