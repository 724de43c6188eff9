import { newId, takenIn } from "../../common/ids.ts";
import type { Customer } from "../../common/records.ts";

/** Customers as vCard 3.0 text and back, and contacts joined to the list of customers. */

export interface Contact {
  name: string;
  phone: string;
  address: string;
}

export const NO_NAME = "بدون نام";

export const withoutSpaces = (text: unknown): string => String(text ?? "").replace(/\s/g, "");

const escaped = (text: unknown) =>
  String(text ?? "")
    .replace(/[\\,;]/g, "\\$&")
    .replace(/\n/g, "\\n");

const unescaped = (text: string) =>
  text.replace(/\\(.)/g, (_, sign: string) => (sign.toLowerCase() === "n" ? "\n" : sign));

/** One customer as the text of one card. Lines are never folded. */
export function buildVCard({ name, phone, address, notes }: Partial<Customer>): string {
  return [
    "BEGIN:VCARD",
    "VERSION:3.0",
    `FN:${escaped(name)}`,
    `N:${escaped(name)};;;;`,
    phone && `TEL;TYPE=CELL:${escaped(phone)}`,
    address && `ADR;TYPE=HOME:;;${escaped(address)};;;;`,
    notes && `NOTE:${escaped(notes)}`,
    "END:VCARD",
  ]
    .filter(Boolean)
    .join("\r\n");
}

/** The cards of a vCard text that hold a name or a number. */
export function readVCards(text: string): Contact[] {
  return text
    .split(/BEGIN:VCARD/i)
    .slice(1)
    .map(readCard)
    .filter(({ name, phone }) => name || phone);
}

function readCard(card: string): Contact {
  const contact: Contact = { name: "", phone: "", address: "" };
  for (const line of card.split(/\r?\n/)) {
    const value = line.slice(line.indexOf(":") + 1);
    if (/^FN:/i.test(line)) contact.name = unescaped(value).trim();
    else if (/^TEL/i.test(line)) contact.phone ||= unescaped(value).trim();
    else if (/^ADR/i.test(line)) contact.address ||= addressOf(value);
  }
  return contact;
}

/** The parts of an address stand between semicolons; an escaped one belongs to its part. */
function addressOf(value: string): string {
  const parts = value.match(/(?:\\.|[^\\;])+/g) ?? [];
  return parts
    .map((part) => unescaped(part).trim())
    .filter(Boolean)
    .join(" ");
}

/** The list with the contacts that it does not hold yet, by name and number, and how many those are. */
export function addContacts(list: readonly Customer[], contacts: readonly Contact[]) {
  const keyOf = ({ name, phone }: Partial<Customer>) =>
    `${String(name ?? "").trim()}\n${withoutSpaces(phone)}`;
  const known = new Set(list.map(keyOf));
  const taken = takenIn(list);
  const ids = new Set<string>();
  const added: Customer[] = [];
  for (const contact of contacts) {
    const name = contact.name.trim() || NO_NAME;
    const phone = withoutSpaces(contact.phone);
    const key = keyOf({ name, phone });
    if (known.has(key)) continue;
    known.add(key);
    const id = newId("c", (one) => ids.has(one) || taken(one), 10_000);
    ids.add(id);
    added.push({ id, name, phone, address: contact.address.trim(), notes: "", image: null, favorite: false });
  }
  return { customers: [...list, ...added], added: added.length, skipped: contacts.length - added.length };
}
