import { newId, takenIn } from "../../common/ids.ts";
import { phoneKey } from "../../common/phone-number.ts";
import type { Customer } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { AppDB } from "../store/db.ts";

/** Finding, making and changing customers, for every screen that names one. */

export const customers = (): Customer[] => AppDB.list("customers");

export const findCustomer = (id?: string | null): Customer | null => AppDB.findById("customers", id);

/** A customer's numbers: those of `phones`, else the only one in `phone`. */
export const getCustomerPhonesArr = ({ phones, phone }: Partial<Customer>): string[] =>
  (phones?.length ? phones : [phone ?? ""]).filter(Boolean);

/**
 * The customer whose first number this is, however it is written. Of several who share it, the one of this name, else
 * the first.
 */
export function findCustomerByPhone(phone: unknown, name = ""): Customer | null {
  const wanted = phoneKey(phone);
  const owners = wanted ? customers().filter((customer) => phoneKey(customer.phone) === wanted) : [];
  return owners.find((owner) => (owner.name ?? "").trim() === name.trim()) ?? owners[0] ?? null;
}

const lower = (text: unknown) => String(text ?? "").toLowerCase();

/** Customers to offer under a name field, in stored order. */
export function suggestCustomers(name: string, most = 8): Customer[] {
  const holds = finderOf(name);
  const found: Customer[] = [];
  if (!holds) return found;
  for (const customer of customers()) {
    if (holds(customer.name) && found.push(customer) === most) break;
  }
  return found;
}

let collator: Intl.Collator | undefined;

/** Favourites first, then by name in Persian order; equal names keep their order. */
export function sortCustomers<C extends Partial<Customer>>(list: readonly C[], descending = false): C[] {
  const direction = descending ? -1 : 1;
  const { compare } = (collator ??= new Intl.Collator("fa"));
  return list
    .map((customer) => ({ customer, name: lower(customer.name), rank: customer.favorite ? 0 : 1 }))
    .sort((a, b) => a.rank - b.rank || direction * compare(a.name, b.name))
    .map(({ customer }) => customer);
}

/**
 * Makes and stores a customer known by name and number. A full store is not reported: what the customer was made for
 * carries the name and number as well.
 */
export function createCustomerProfile(name: string, phone: string): Customer {
  const all = customers();
  const customer: Customer = {
    id: newId("c", takenIn(all)),
    name: name.trim() || "مشتری",
    phone: phone.trim(),
    createdAt: new Date().toISOString(),
  };
  AppDB.put("customers", [...all, customer], { refused: "" });
  return customer;
}

/**
 * Changes fields of a stored customer; a new `phone` also takes the place of the first in `phones`, and one that he
 * had further down goes before it. Answers the stored
 * record, or null when there is none or the store refused.
 */
export function changeCustomer(id: string | null | undefined, change: Partial<Customer>): Customer | null {
  const old = findCustomer(id);
  if (!old) return null;
  if (change.phone === undefined || change.phones || !old.phones)
    return AppDB.change("customers", id, change);
  const had = old.phones.findIndex((one) => !!phoneKey(one) && phoneKey(one) === phoneKey(change.phone));
  const phones = [change.phone, ...old.phones.filter((_, i) => i !== Math.max(had, 0))].filter(Boolean);
  return AppDB.change("customers", id, { ...change, phones, phone: phones[0] ?? "" });
}
