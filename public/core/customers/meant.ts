import { phoneKey } from "../../common/phone-number.ts";
import type { Customer } from "../../common/records.ts";
import { isSameText } from "../../common/search.ts";
import { changeCustomer, createCustomerProfile, customers, getCustomerPhonesArr } from "./customers.ts";

/** Who is meant by a name and a number that stand in a form. */

/** A customer that may be meant, null for a new one, and what then becomes of his name and number. */
export interface Meant {
  customer: Customer | null;
  change: { name?: string; phone?: string };
}

/** What a customer is called who was stored without a name. */
const NAMELESS = ["", "مشتری", "مشتری ناشناس"];

/** Two ways to write one number are the same; a text without digits is only like itself. */
const isSamePhone = (one = "", other = ""): boolean =>
  (phoneKey(one) || one.trim()) === (phoneKey(other) || other.trim());

/** Whether it is one of his numbers, however it is written. */
export const hasPhone = (customer: Customer, phone: string): boolean =>
  getCustomerPhonesArr(customer).some((one) => isSamePhone(one, phone));

/**
 * Those who may be meant, the likeliest first; a single one is not in doubt. `picked` is the customer from whom the
 * fields were filled: what still stands there as it is in his record was not typed, and names nobody else.
 */
export function whoIsMeant(typedName: string, typedPhone: string, picked: Customer | null): Meant[] {
  const name = typedName.trim();
  const phone = typedPhone.trim();
  const isNamed = !!name && !isSameText(name, picked?.name);
  const isNumbered = picked && (phone || picked.phone) ? !hasPhone(picked, phone) : !!phone;
  const others = customers().filter(({ id }) => id !== picked?.id);
  const owners = isNumbered && phone ? others.filter((one) => isSamePhone(one.phone, phone)) : [];
  const namesakes = isNamed ? others.filter((one) => isSameText(one.name, name)) : [];

  const number = isNumbered && phone ? { phone } : {};
  const fresh: Meant = { customer: null, change: { name, ...number } };
  const asHeIs = (customer: Customer): Meant => ({ customer, change: {} });
  const both = namesakes.find((one) => !!phone && hasPhone(one, phone));
  if (both) return [asHeIs(both)];

  const [owner] = owners;
  if (namesakes.length) {
    const named = namesakes.map((customer): Meant => ({ customer, change: number }));
    if (!number.phone) return named.length === 1 ? named : [...named, fresh];
    if (owner) return [asHeIs(owner), ...named, fresh];
    // one who has another number is more likely somebody else
    const hasNumber = ({ customer }: Meant) => getCustomerPhonesArr(customer!).length > 0;
    return [...named.filter((one) => !hasNumber(one)), fresh, ...named.filter(hasNumber)];
  }
  if (owner) {
    // the name that the form was opened with is no new name for the owner of the number
    if (picked && !isNamed) return [asHeIs(owner), { customer: picked, change: { phone } }];
    return [{ customer: owner, change: { name: name || owner.name, phone } }, fresh];
  }
  const isAnother = isNamed && isNumbered && !(picked && isUnfinished(picked, name));
  if (!picked || isAnother) return [fresh];
  const change = {
    ...(name && name !== picked.name && { name }),
    ...(phone !== (picked.phone ?? "") && { phone }),
  };
  return [{ customer: picked, change }];
}

/** Stored in haste, without a number and with no name or only its beginning: what is typed now completes him. */
function isUnfinished(customer: Customer, name: string): boolean {
  const known = (customer.name ?? "").trim();
  return !getCustomerPhonesArr(customer).length && (NAMELESS.includes(known) || name.startsWith(known));
}

/** The customer with what was typed for him; one who is not stored any more is answered as he would be. */
export function takeMeant({ customer, change }: Meant): Customer {
  if (!customer) return createCustomerProfile(change.name ?? "", change.phone ?? "");
  if (!Object.keys(change).length) return customer;
  return changeCustomer(customer.id, change) ?? { ...customer, ...change };
}
