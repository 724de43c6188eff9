import { phoneKey } from "../../common/phone-number.ts";
import type { Job } from "../../common/records.ts";
import {
  changeCustomer,
  createCustomerProfile,
  findCustomer,
  findCustomerByPhone,
} from "../customers/customers.ts";
import { reopenAccount, restoreCustomer } from "../trash/restore.ts";
import { changeJob } from "./change.ts";
import { customerOf, hasCustomer } from "./record.ts";

/** Name and phone of a job's customer. */
export interface CustomerFields {
  customerName: string;
  customerPhone: string;
  pickedId: string | null;
}

/** Takes the customer typed for a job: an existing one, the job's own with new details, or a new one. */
export function giveJobCustomer(job: Job, { customerName, customerPhone, pickedId }: CustomerFields): void {
  const name = customerName.trim();
  const phone = customerPhone.trim();
  const own = customerOf(job);
  // customers may share a number: as long as it is that of the job's own, nobody else is meant
  const isOwn = !!own && !!phoneKey(phone) && phoneKey(phone) === phoneKey(own.phone);
  const meant = findCustomer(pickedId) ?? (isOwn ? own : findCustomerByPhone(phone, name));
  if (!meant && !own && hasCustomer(job)) return;

  const target = meant ?? own;
  if (!target) {
    const made = createCustomerProfile(name, phone);
    Object.assign(job, { customerId: made.id, guestName: made.name, guestPhone: phone });
    return;
  }
  // found by the phone alone, it keeps its name: the field still holds the former customer's
  const named = name && (pickedId || target.id === own?.id);
  // only the job's own customer can lose a number here
  const change = { ...(named && { name }), ...((phone || !meant) && { phone }) };
  const customer = changeCustomer(target.id, change) ?? target;
  Object.assign(job, {
    customerId: customer.id,
    guestName: customer.name,
    guestPhone: meant ? (customer.phone ?? "") : phone,
  });
}

/**
 * The id of the job's customer, who comes out of the trash for it, or back after he was deleted for good. A job without
 * one gets the customer that its phone belongs to, or a new one; null when that could not be stored.
 */
export function ensureCustomerForJob(job: Job): string | null {
  if (customerOf(job) || restoreCustomer(job.customerId)) return job.customerId!;
  const { guestPhone = "" } = job;
  const name = job.guestName?.trim() || "مشتری ناشناس";
  const known = findCustomerByPhone(guestPhone, job.guestName);
  if (hasCustomer(job)) {
    const id = job.customerId!;
    const customer = known ?? { id, name, phone: guestPhone, createdAt: new Date().toISOString() };
    return reopenAccount(id, customer) ? customer.id : null;
  }
  const stored = changeJob(job.id, (changed) => {
    changed.customerId = (known ?? createCustomerProfile(name, guestPhone)).id;
  });
  return stored?.customerId ?? null;
}
