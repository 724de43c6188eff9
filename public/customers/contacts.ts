/*
 * Brings customers in from the phone's contacts or from vCard files, and writes them out as vCard.
 * Both ways in end in add, which merges, saves, redraws and reports; contacts from the phone pass
 * through the picker first. When the phone offers no direct way, the import falls back on the
 * page's file field, whose handler bindContacts sets, so that must be called first.
 */
import { downloadText } from "../common/download.ts";
import type { Customer } from "../common/records.ts";
import { customers } from "../core/customers/customers.ts";
import { saveCustomers } from "../core/customers/save.ts";
import { addContacts, buildVCard, type Contact, readVCards } from "../core/customers/vcard.ts";
import { NativeIO } from "../media/native-io.ts";
import { byId } from "../ui/dom.ts";
import { showContactPicker } from "./contact-picker.ts";
import { readPhoneContacts } from "./contact-sources.ts";

/** Customers in from the phone's contacts and vCard files, and out as vCard files. */

let redraw = () => {};

export function bindContacts(changed: () => void): void {
  redraw = changed;
  const files = byId<HTMLInputElement>("vcardFileInput");
  files.onchange = async () => {
    // The files are copied out before the field is emptied, since emptying it also clears its file
    // list. Once empty, it reports a change even when the same file is chosen again.
    const chosen = [...(files.files ?? [])];
    files.value = "";
    await handleVCardFiles(chosen);
  };
}

export async function importFromContacts(): Promise<void> {
  const found = await readPhoneContacts();
  if (!found) {
    const question = "دسترسی مستقیم به مخاطبین فعال نشد. فایل vCard مخاطبین را انتخاب کنید؟";
    if (confirm(question)) byId("vcardFileInput").click();
  } else if ("message" in found) alert(found.message);
  else if (!found.length) alert("مخاطبی پیدا نشد.");
  else showContactPicker(found, applySelectedContacts);
}

const applySelectedContacts = (contacts: Contact[]) => add(contacts, "مخاطب اضافه شد.", "تکراری رد شد.");

async function handleVCardFiles(files: File[]): Promise<void> {
  if (!files.length) return;
  // a file that cannot be read counts as one without cards
  const texts = await Promise.all(files.map((file) => file.text().catch(() => "")));
  add(texts.flatMap(readVCards), "مخاطب از فایل اضافه شد.", "تکراری.");
}

/**
 * Saves only when something was added, and a failed save ends here with no redraw and no count.
 * With 3 added and 2 skipped the message has two lines; with none skipped, only the first.
 */
function add(contacts: Contact[], addedText: string, skippedText: string): void {
  const { customers: all, added, skipped } = addContacts(customers(), contacts);
  if (added && !saveCustomers(all)) return;
  redraw();
  alert(`${added} ${addedText}${skipped ? `\n${skipped} ${skippedText}` : ""}`);
}

export function exportAllVCard(): void {
  const all = customers();
  if (all.length) downloadVCard(all, "pelmaro-customers.vcf");
  else alert("لیست مشتریها خالی است.");
}

/** False when nothing was selected. */
export function exportSelectedVCard(selected: Customer[]): boolean {
  if (selected.length) downloadVCard(selected, "pelmaro-selected.vcf");
  else alert("ابتدا مشتریها را انتخاب کنید.");
  return selected.length > 0;
}

function downloadVCard(list: readonly Customer[], fileName: string): void {
  // Lines in a vCard end with CRLF, so the cards are joined by it too.
  const text = list.map(buildVCard).join("\r\n");
  // Each way out is tried only when the one before it failed: saving on the phone, which gives a
  // path to show, then sharing, then a download.
  const path = NativeIO.saveOnly(fileName, text, "text/vcard", "Contacts", false);
  if (path) alert(`مخاطبین ذخیره شد:\n${path}`);
  else if (!NativeIO.shareOnly(fileName, text, "text/vcard")) downloadText(fileName, text, "text/vcard");
}
