import type { Job } from "../../common/records.ts";
import { createCustomerProfile, findCustomer, findCustomerByPhone } from "../customers/customers.ts";
import { type Meant, takeMeant, whoIsMeant } from "../customers/meant.ts";
import { reopenAccount, restoreCustomer } from "../trash/restore.ts";
import { changeJob } from "./change.ts";
import { customerOf, hasCustomer } from "./record.ts";

/** Name and phone of a job's customer, as they stand in a form. */
export interface CustomerFields {
  customerName: string;
  customerPhone: string;
  /** From whose record the fields were filled. */
  pickedId: string | null;
}

/** Who may be meant when these are typed for a stored job. */
export function whoIsMeantFor(job: Job, { customerName, customerPhone, pickedId }: CustomerFields): Meant[] {
  const { customerId, guestName: name = "", guestPhone: phone = "" } = job;
  // one who was deleted for good lives on in what his job notes of him
  const gone = hasCustomer(job) ? { id: customerId!, name, phone } : null;
  return whoIsMeant(customerName, customerPhone, findCustomer(pickedId) ?? customerOf(job) ?? gone);
}

/** Gives a job the customer who is meant; what was typed for him is stored. */
export function giveJobCustomer(job: Job, meant: Meant): void {
  const { id, name, phone } = takeMeant(meant);
  Object.assign(job, { customerId: id, guestName: name, guestPhone: phone ?? "" });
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
