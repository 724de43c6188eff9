import { newId, takenIn } from "../../common/ids.ts";
import { todayLocal } from "../../common/jalali.ts";
import type { Customer, Gathered, Job } from "../../common/records.ts";
import {
  changeCustomer,
  createCustomerProfile,
  findCustomer,
  findCustomerByPhone,
} from "../customers/customers.ts";
import { AppDB } from "../db.ts";
import { Accounting } from "../ledger/accounting.ts";
import { jobPosition, type OfferedStatus } from "./record.ts";

/** What the form holds of a job or appointment that is not stored yet. */
export interface JobDraft extends Gathered {
  kind: "job" | "appointment";
  customerName: string;
  customerPhone: string;
  /** The customer chosen by the user; it wins over the name and phone typed. */
  pickedId: string | null;
  title: string;
  address: string;
  lat: number | null;
  lng: number | null;
  checklist: { text: string; done: boolean }[];
  description: string;
  amount: number;
  contractPrice: boolean;
  status: OfferedStatus;
  color: string | null;
  scheduledAt: string;
}

export const emptyDraft = (kind: JobDraft["kind"], scheduledAt = todayLocal()): JobDraft => ({
  kind,
  customerName: "",
  customerPhone: "",
  pickedId: null,
  title: "",
  address: "",
  lat: null,
  lng: null,
  checklist: [],
  description: "",
  media: [],
  pending: 0,
  amount: 0,
  contractPrice: false,
  status: "todo",
  color: null,
  scheduledAt,
});

/** The customer who owns the typed phone under another name: `storeNewJob` is then told what is meant. */
export function phoneOwnerInTheWay(draft: JobDraft): Customer | null {
  if (findCustomer(draft.pickedId)) return null;
  const owner = findCustomerByPhone(draft.customerPhone, draft.customerName);
  const name = draft.customerName.trim();
  return owner && (!name || name !== (owner.name ?? "").trim()) ? owner : null;
}

/**
 * Stores the draft as a job and charges its customer, all or nothing: a refused write leaves neither a customer nor
 * a charge behind. Answers null then; the store has told the user.
 */
export function storeNewJob(draft: JobDraft, phoneOwner: "rename" | "new" = "rename"): Job | null {
  return AppDB.atomically(() => {
    const customer = customerFor(draft, phoneOwner);
    const jobs = AppDB.list("jobs");
    const job = jobFrom(draft, customer, newId("id", takenIn(jobs), 10_000));
    if (!AppDB.put("jobs", [...jobs, job])) return null;
    if (job.kind === "job") Accounting.recordChargeForJob(job);
    return job;
  });
}

function customerFor(draft: JobDraft, phoneOwner: "rename" | "new"): Customer {
  const { customerName: name, customerPhone: phone } = draft;
  const inTheWay = phoneOwnerInTheWay(draft);
  if (!inTheWay) {
    return (
      findCustomer(draft.pickedId) ??
      findCustomerByPhone(phone, name) ??
      createCustomerProfile(name.trim() || "مشتری ناشناس", phone)
    );
  }
  if (phoneOwner === "new") return createCustomerProfile(name, phone);
  const changed = { name: name.trim() || inTheWay.name, phone: phone.trim() };
  return changeCustomer(inTheWay.id, changed) ?? inTheWay;
}

function jobFrom(draft: JobDraft, customer: Customer, id: string): Job {
  const job: Job = {
    id,
    customerId: customer.id,
    guestName: customer.name || draft.customerName.trim(),
    guestPhone: customer.phone || draft.customerPhone.trim(),
    title: draft.title.trim(),
    address: draft.address.trim(),
    lat: null,
    lng: null,
    ...jobPosition(draft),
    description: draft.description.trim(),
    media: [...draft.media],
    checklist: draft.checklist
      .map(({ text, done }) => ({ text: text.trim(), done }))
      .filter(({ text }) => text),
    amount: draft.contractPrice ? 0 : draft.amount,
    contractPrice: draft.contractPrice,
    status: draft.status,
    color: draft.color,
    scheduledAt: draft.scheduledAt,
    scheduledEnd: null,
    endUnknown: true,
    workerIds: [],
    workDays: [],
    completedAt: draft.status === "done" ? draft.scheduledAt : null,
    kind: "job",
    createdAt: todayLocal(),
  };
  if (draft.kind === "job") return job;
  return {
    ...job,
    kind: "appointment",
    status: "todo",
    amount: 0,
    contractPrice: false,
    completedAt: null,
    endUnknown: false,
    scheduledEnd: job.scheduledAt,
  };
}
