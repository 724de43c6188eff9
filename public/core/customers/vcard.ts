import { newId, takenIn } from "../../common/ids.ts";
import { phoneKey } from "../../common/phone-number.ts";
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
  let parts = "";
  for (const { field, value } of fieldsOf(card)) {
    if (field === "FN") contact.name = unescaped(value).trim();
    else if (field === "N") parts = value;
    else if (field === "TEL") contact.phone ||= unescaped(value).trim();
    else if (field === "ADR") contact.address ||= addressOf(value);
  }
  // older address books write no whole name
  if (contact.phone) contact.name ||= nameOf(parts);
  return contact;
}

const QUOTED = /^[^:]*QUOTED-PRINTABLE/i;

/** The lines of a card, those that were broken made whole, and decoded. */
function fieldsOf(card: string): { field: string; value: string }[] {
  const lines: string[] = [];
  for (const line of card.split(/\r?\n/)) {
    const last = lines.at(-1) ?? "";
    if (QUOTED.test(last) && last.endsWith("=")) lines[lines.length - 1] = last.slice(0, -1) + line;
    else if (last && /^[ \t]/.test(line)) lines[lines.length - 1] += line.slice(1);
    else lines.push(line);
  }
  return lines.map((line) => {
    const colon = line.indexOf(":");
    const head = line.slice(0, colon);
    const value = line.slice(colon + 1);
    const field = /^(?:[\w-]+\.)?([\w-]+)/.exec(head)?.[1]?.toUpperCase() ?? "";
    return { field, value: QUOTED.test(line) ? unquoted(value, /CHARSET=([\w-]+)/i.exec(head)?.[1]) : value };
  });
}

/** "=D8=B1=D8=B6=D8=A7" as the letters that its bytes stand for. */
function unquoted(value: string, charset = "utf-8"): string {
  try {
    const bytes = value.replace(/=([0-9a-f]{2})/gi, (_, code) =>
      String.fromCharCode(Number.parseInt(code, 16)),
    );
    return new TextDecoder(charset).decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  } catch {
    return value;
  }
}

/** The parts of an address or a name stand between semicolons; an escaped one belongs to its part. */
const partsOf = (value: string): string[] =>
  (value.match(/(?:^|;)(?:\\.|[^\\;])*/g) ?? []).map((part) => unescaped(part.replace(/^;/, "")).trim());

const joined = (parts: readonly (string | undefined)[]) => parts.filter(Boolean).join(" ");

const addressOf = (value: string): string => joined(partsOf(value));

function nameOf(value: string): string {
  const [family, given, more] = partsOf(value);
  return joined([given, more, family]);
}

/** The list with the contacts that it does not hold yet, by name and number, and how many those are. */
export function addContacts(list: readonly Customer[], contacts: readonly Contact[]) {
  const keyOf = ({ name, phone }: Partial<Customer>) =>
    `${String(name ?? "").trim()}\n${phoneKey(phone) || withoutSpaces(phone)}`;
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
