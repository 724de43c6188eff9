/*
 * Reads contacts from the phone through three sources in turn and brings their differing answers
 * into one shape. Each source gives a list, a message that ends the import, or null to pass the
 * turn on, and readPhoneContacts takes the first answer that is not null. The record shapes of the
 * standard plugin and the web picker are flattened first, and all of them end in toContact, which
 * fills in what is absent.
 */
import { type PhoneContact, phonePlugins } from "../common/phone.ts";
import { type Contact, NO_NAME, withoutSpaces } from "../core/customers/vcard.ts";

/** The phone's address book, by whichever way this phone offers it. */

/** Contacts to choose from; a message that ends the import; or null when the phone offers no direct way. */
export type ContactsFound = Contact[] | { message: string } | null;

export async function readPhoneContacts(): Promise<ContactsFound> {
  // The order is the order of preference. A source that throws is logged and passed over like one
  // that returns null.
  for (const source of [ownPlugin, standardPlugin, webPicker]) {
    try {
      const found = await source();
      if (found) return found;
    } catch (error) {
      console.warn("[contacts]", error);
    }
  }
  return null;
}

async function ownPlugin(): Promise<ContactsFound> {
  const plugin = phonePlugins().PelmaroContacts;
  if (!plugin) return null;
  // A failed permission request is ignored here: the read is tried anyway, and if that fails too,
  // readPhoneContacts moves on to the next source.
  await plugin.requestPermissions?.().catch(() => {});
  const { contacts } = await plugin.getContacts();
  // An empty list becomes null so that the next source gets its turn, whereas standardPlugin
  // answers an empty list with a message.
  return contacts?.length ? contacts.filter(Boolean).map(toContact) : null;
}

async function standardPlugin(): Promise<ContactsFound> {
  const plugin = phonePlugins().Contacts;
  if (!plugin) return null;
  // Bound to the plugin, because refusedTwice calls the method on its own and it would otherwise
  // lose its this.
  if (plugin.requestPermissions && (await refusedTwice(plugin.requestPermissions.bind(plugin)))) {
    return { message: "اجازه دسترسی به مخاطبین داده نشد. از تنظیمات گوشی اجازه بده." };
  }
  const projection = { name: true, phones: true, postalAddresses: true };
  if (plugin.getContacts) {
    try {
      const answer = await plugin.getContacts({ projection });
      const all = Array.isArray(answer) ? answer : answer.contacts;
      return all?.length ? all.filter(Boolean).map(fromPlugin) : { message: "مخاطبی در گوشی پیدا نشد." };
    } catch (error) {
      // A failed bulk read is not the end: the plugin's single picker below is still tried.
      console.warn("[contacts]", error);
    }
  }
  if (!plugin.pickContact) return null;
  const answer = await plugin.pickContact({ projection });
  const picked =
    "contact" in answer && answer.contact ? answer.contact : "contacts" in answer && answer.contacts;
  // The answer may wrap one contact, wrap several, or be the contact itself; flat() makes a list
  // of each case, and objects without any keys are dropped.
  const all = [picked || (answer as PhoneContact)].flat().filter((one) => one && Object.keys(one).length);
  return all.length ? all.map(fromPlugin) : null;
}

/**
 * Asks again only after a refusal, and is true only when both answers refuse. An error or an
 * answer in an unknown form counts as not refused, so the caller goes on to read.
 */
async function refusedTwice(
  request: () => Promise<{ contacts?: unknown; granted?: unknown; permission?: unknown }>,
): Promise<boolean> {
  const refused = async () => {
    const answer = await request();
    // The ?? passes over null and undefined only, so a false in an earlier field stands as a
    // refusal.
    const state = answer?.contacts ?? answer?.granted ?? answer?.permission;
    return state === false || state === "denied" || state === "prompt-with-rationale";
  };
  try {
    return (await refused()) && (await refused());
  } catch {
    return false;
  }
}

interface WebContact {
  name?: string | string[];
  tel?: string | string[];
  address?: unknown;
}

async function webPicker(): Promise<ContactsFound> {
  const picker = (
    navigator as { contacts?: { select?(fields: string[], choice: object): Promise<WebContact[]> } }
  ).contacts;
  // Where the browser has no contact picker, the optional calls give undefined and the next line
  // returns null.
  const chosen = await picker?.select?.(["name", "tel", "address"], { multiple: true });
  if (!chosen?.length) return null;
  return chosen.map(({ name, tel, address }) =>
    toContact({ name: first(name), phone: first(tel), address: webAddress(first(address)) }),
  );
}

const first = <T>(value: T | T[] | undefined): T | undefined => (Array.isArray(value) ? value[0] : value);

/**
 * Text stays as it is and a missing address becomes empty. An object with the lines "A" and "B"
 * gives "A B"; its street serves only when the lines give no text.
 */
function webAddress(address: unknown): string {
  if (!address || typeof address !== "object") return String(address ?? "");
  const { addressLine, street } = address as { addressLine?: string | string[]; street?: string };
  return (Array.isArray(addressLine) ? addressLine.join(" ") : addressLine) || street || "";
}

/**
 * The lists go before the single fields whenever they are present, and only their first entry is
 * used.
 */
function fromPlugin({ name, phones, phone, postalAddresses, address }: PhoneContact): Contact {
  const firstPhone = phones ? phones[0] : phone;
  const firstAddress = postalAddresses?.[0];
  return toContact({
    name: typeof name === "string" ? name : name?.display || name?.given || name?.family,
    phone: typeof firstPhone === "object" ? firstPhone?.number : firstPhone,
    address: postalAddresses ? firstAddress?.street || firstAddress?.formatted : address,
  });
}

/**
 * A name that is missing or only blanks becomes NO_NAME.
 */
const toContact = ({
  name,
  phone,
  address,
}: {
  name?: unknown;
  phone?: unknown;
  address?: unknown;
}): Contact => ({
  name: String(name ?? "").trim() || NO_NAME,
  phone: withoutSpaces(phone),
  address: String(address ?? ""),
});
