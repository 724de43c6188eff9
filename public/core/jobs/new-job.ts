import { newId, takenIn } from "../../common/ids.ts";
import { todayLocal } from "../../common/jalali.ts";
import type { Customer, Gathered, Job } from "../../common/records.ts";
import { findCustomer } from "../customers/customers.ts";
import { type Meant, takeMeant, whoIsMeant } from "../customers/meant.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import type { CustomerFields } from "./job-customer.ts";
import { jobPosition, type OfferedStatus } from "./record.ts";

/** What the form holds of a job or appointment that is not stored yet. */
export interface JobDraft extends Gathered, CustomerFields {
  kind: "job" | "appointment";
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

/** Who may be meant by the draft's customer: with several, `storeNewJob` is told which. */
export function whoIsMeantIn({ customerName, customerPhone, pickedId }: JobDraft): Meant[] {
  const picked = findCustomer(pickedId);
  // an emptied field takes no number away here
  const answers = whoIsMeant(customerName, customerPhone.trim() || picked?.phone || "", picked);
  const [{ customer, change }, ...others] = answers as [Meant, ...Meant[]];
  if (others.length) return answers;
  // the tap that picked him may have been a slip: he isn't renamed unasked
  if (customer && change.name) return [...answers, { customer: null, change: { name: change.name } }];
  return customer ? answers : [{ customer, change: { ...change, name: change.name || "مشتری ناشناس" } }];
}

/**
 * Stores the draft as a job and charges its customer, all or nothing: a refused write leaves neither a customer nor
 * a charge behind. Answers null then; the store has told the user.
 */
export function storeNewJob(draft: JobDraft, meant = whoIsMeantIn(draft)[0]!): Job | null {
  return AppDB.atomically(() => {
    const customer = takeMeant(meant);
    const jobs = AppDB.list("jobs");
    const job = jobFrom(draft, customer, newId("id", takenIn(jobs), 10_000));
    if (!AppDB.put("jobs", [...jobs, job])) return null;
    if (job.kind === "job") Accounting.recordChargeForJob(job);
    return job;
  });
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
