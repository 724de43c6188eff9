/**
 * The stored records that several areas share. Every record may carry fields that a screen does not know: a change
 * keeps them. Fields marked optional are missing on older records and on those of other writers. What these types say
 * of ids, amounts, texts and lists is seen to as a key is read: nobody cleans a record again.
 */

/** A catalogue price is kept as it was typed. */
export type Price = number | string;

export interface Customer {
  id: string;
  name: string;
  /** Always the first entry of `phones`, where that exists. */
  phone: string;
  phones?: string[];
  address?: string;
  notes?: string;
  /** The name printed on invoices instead of `name`. */
  alias?: string;
  lastAlias?: string;
  image?: string | null;
  favorite?: boolean;
  createdAt?: string;
}

export interface MediaItem {
  kind: "image" | "video" | "audio" | "file";
  name: string;
  mime: string;
  /** Id in the media store; absent when the body is held inline. */
  mediaId?: string;
  /** "media:" and the id. */
  mediaRef?: string;
  size: number;
  dataUrl?: string | null;
}

export type JobStatus = "todo" | "inprogress" | "postponed" | "done" | "cancelled" | "new";
export type PayStatus = "paid" | "paid_discount" | "partial" | "unpaid";

/** How a worker was there on a day: by the day, or by the clock. */
export interface Presence {
  dayType?: "full" | "half" | "hours";
  mode?: "day" | "time";
  from?: string;
  to?: string;
  hours?: number;
}

export interface WorkDayAssignment extends Presence {
  workerId: string;
  workerName?: string;
  amount?: number;
  /** "new" asks for a fixed amount of the worker for the whole job. */
  fixedMode?: "new" | "auto" | "keep";
  wantFixed?: boolean;
  [field: string]: unknown;
}

/** One day of work on a job. */
export interface WorkDay {
  id: string;
  date: string;
  assignments?: WorkDayAssignment[];
  workerIds?: string[];
  note?: string;
  from?: string;
  to?: string;
  hours?: number;
  /** Of days stored before there were assignments: it holds for all their workers. */
  dayType?: string | null;
  /** The day belongs to this record of a worker's attendance. */
  fromWorkerAttendance?: boolean;
  attendanceId?: string;
  [field: string]: unknown;
}

export interface Job {
  id: string;
  /** A customer's id; "anon" or empty on older records that have none. */
  customerId?: string;
  guestName?: string;
  guestPhone?: string;
  title: string;
  address?: string;
  lat?: number | null;
  lng?: number | null;
  description?: string;
  media?: MediaItem[];
  checklist?: { text: string; done: boolean }[];
  amount?: number;
  contractPrice?: boolean;
  /** What invoices have put into `amount`; the rest of it is the job's own price. */
  invoiceParts?: InvoicePart[];
  /** How far price and parts together are below zero, where `amount` is 0 for that reason. */
  shortfall?: number;
  status?: JobStatus;
  color?: string | null;
  scheduledAt?: string;
  scheduledEnd?: string | null;
  endUnknown?: boolean;
  workerIds?: string[];
  /** Older records name one worker at most. */
  workerId?: string;
  workDays?: WorkDay[];
  completedAt?: string | null;
  kind?: "job" | "appointment";
  createdAt?: string;
  workerFixedPay?: Record<string, number>;
  /** Written by the ledger. */
  paidAmount?: number;
  settledDiscount?: number;
  payStatus?: PayStatus;
}

/** What an invoice has put into its job's amount: its total, less what it took the place of. */
export interface InvoicePart {
  /** The invoice's. */
  id: string;
  total: number;
  /** What of that is tax, less what was rounded off: a further invoice adds its own. */
  tax?: number;
  /** How much of the amount it stands in the place of; 0 where the job had none. */
  replaced?: number;
  /** That was all of it: the other invoices whose money it stands for as well. */
  over?: string[];
  /** The invoice was cut off, and its money stayed. */
  isLeft?: boolean;
}

export interface InvoiceLine {
  name: string;
  price: number;
  unit: string;
  count: number;
  qty: number;
  /** On the whole line. */
  discount: number;
  discountPercent?: number;
  discMode?: "fixed" | "percent";
  note?: string;
  showNote?: boolean;
  /** The amount after its discount, as the classic builder and the quick invoice write it. */
  total?: number;
  /** The job whose own amount it bills: the invoice was begun with it. */
  ofJob?: string;
}

/** How an invoice bears on its job's amount; the ledger sets these together. */
export interface InvoiceLink {
  jobId?: string | null;
  linkedJobId?: string | null;
  /** The job that it left with another customer: back with that job's own, it is the job's again. */
  lostJobId?: string;
  /**
   * The job whose amount it stands in the place of, and the other invoices for which it does so as well: they charge
   * nothing while it stands, also when the job is gone. Put back on a job that it had left, it stands there again.
   */
  insteadIn?: string[];
  separateCharge?: boolean;
  accountingMode?: "separate" | "bundled";
  jobAmountMode?: "add" | "replace" | "separate";
  jobAmountApplied?: boolean;
  jobLinkChoice?: "add" | "replace" | "keep";
  mergedWithJob?: boolean;
  _lastAppliedTotal?: number | null;
  chargeMode?: string;
}

export interface Invoice extends InvoiceLink {
  id: string;
  number?: string | number;
  title?: string;
  customerId?: string;
  customerIds?: string[];
  customerName?: string;
  realCustomerName?: string;
  alias?: string;
  date?: string;
  dueDate?: string;
  items?: InvoiceLine[];
  /** The place of the lines in older records. */
  lines?: InvoiceLine[];
  subtotal?: number;
  lineDiscount?: number;
  discount?: number;
  tax?: number;
  taxPercent?: number;
  total?: number;
  itemsSum?: number;
  payCash?: number;
  payCheck?: number;
  media?: MediaItem[];
  /** The form of the record. In a classic ("nostalgic") one `discount` holds the line discounts as well. */
  builder?: "modern" | "nostalgic";
  createdAt?: string;
  /** Written by the ledger. */
  paidAmount?: number;
  settledDiscount?: number;
  status?: PayStatus;
  /** The pay state as the user marked it in the classic builder. */
  payStatus?: PayStatus;
  /** The printed date of a classic record, "1404/01/05"; its `date` is the day it was saved. */
  jalaliDate?: string;
  /** Of all its amounts but those written by the ledger; missing for toman. */
  currency?: string;
  itemDiscount?: number;
  /** The classic invoice discount as an amount; `globalDisc` is what was typed, an amount or a percent. */
  globalDiscount?: number;
  globalDisc?: number;
  globalDiscMode?: "fixed" | "percent";
  globalDiscOn?: boolean;
  /** Whom it named before its job went to another customer. */
  formerParty?: Partial<Invoice>;
  /** Taken off the total to round it; already missing from `total`. */
  roundCut?: number;
  customerPhone?: string;
  customerAddress?: string;
  sellerName?: string;
  sellerPhone?: string;
  sellerAddress?: string;
  /** All that the classic sheet holds of a kind, where it is more than the one in the single field (`entriesOf`). */
  buyerNames?: string[];
  buyerPhones?: string[];
  buyerAddresses?: string[];
  sellerNames?: string[];
  sellerPhones?: string[];
  sellerAddresses?: string[];
  bizName?: string;
  bizPhone?: string;
  bizAddress?: string;
  payName?: string;
  payCard?: string;
  payAccount?: string;
  payIban?: string;
  note?: string;
}

/** One share of a payment. */
export interface PaymentAllocation {
  type: "invoice" | "job";
  refId: string;
  amount: number;
  settlement?: "full" | "partial" | "discount";
  remainBefore?: number;
  /** On a "discount" share: the part of the line that is forgiven. */
  discountAmount?: number;
  /** The share was added later out of the payment's free amount. */
  autoCredit?: true;
}

export interface Payment {
  id: string;
  customerId: string;
  /** The whole receipt, a tip included. */
  amount: number;
  tipAmount?: number;
  /** Of a receipt whose amount was changed: what it had paid and tipped before, as long as this is what it holds. */
  madeUp?: { paid: number; tip: number; amount: number; left: number };
  date: string;
  method?: string;
  note?: string;
  allocations?: PaymentAllocation[];
  /** It was taken on one job or invoice: what that had no need of came with it all the same. */
  forDocument?: true;
  invoiceId?: string | null;
  jobId?: string | null;
  /** "led_" and the payment's id: its row in the ledger. */
  ledgerId?: string;
  /** A data URL, or "media:" and an id. */
  proofImage?: string | null;
  _proofRemoved?: boolean;
  createdAt?: string;
  isBonus?: boolean;
}

export interface LedgerEntry {
  id: string;
  customerId?: string;
  type: "charge" | "payment" | "discount" | "bonus" | "wage" | "worker_bonus" | "worker_penalty";
  amount: number;
  date: string;
  note?: string;
  refType?: "invoice" | "job" | "worker" | null;
  refId?: string | null;
  createdAt?: string;
  /** The row counts nowhere; rows are voided, never removed. */
  voided?: boolean;
  voidReason?: string;
  migrated?: boolean;
  synced?: boolean;
  method?: string;
  allocations?: PaymentAllocation[];
  proofImage?: string | null;
  invoiceId?: string | null;
  jobId?: string | null;
  paymentId?: string | null;
  linkedPaymentId?: string;
  fromBonusId?: string;
  converted?: boolean;
  convertedToDebt?: boolean;
  /** Of a payment: shares that their documents had no need of, or went away with; they go back there first. */
  freed?: PaymentAllocation[];
  /** Of a payment that went to another customer with its documents: whose it was. */
  cameFrom?: string;
  /** Of a corrected payment: its amount before, and what it paid with that. */
  paidWith?: { amount: number; allocations: PaymentAllocation[] };
  /** Of a discount: what was forgiven, where its document now needs less of it than that. So of a receipt's tip. */
  given?: number;
  /** Of a discount: it was given on a whole balance, in one sum with others. */
  ofBalance?: boolean;
  /** A tip made out of credit, beside the receipt's own. */
  fromCredit?: boolean;
  workerId?: string;
  workerName?: string;
}

/** How long a working day is, and how the hours beyond it are paid. */
export interface WorkSettings {
  standardDayHours: number;
  /** Overtime is paid as a share of a day, or by the hour at `otHourlyRate`. */
  otMode: "daily" | "hourly";
  otHourlyRate: number;
}

/** How a worker is paid; what the wage is for goes by the kind. */
export interface Pay {
  payType?: "daily" | "hourly" | "monthly" | "custom" | "per_job";
  wage?: number;
  /** The working day that goes with it; of workers that never had another it is the settings'. */
  workSettings?: WorkSettings;
}

export interface EarlierPay extends Pay {
  /** The day that begins another one. */
  before: string;
  /** The other wage or working day that began then was taken back, while the rest of that day's change holds. */
  takenBack?: boolean;
}

export interface Worker extends Pay {
  id: string;
  name: string;
  phone?: string;
  phones?: string[];
  role?: string;
  /** What the days before a date are paid by, the oldest first. */
  earlierPay?: EarlierPay[];
  note?: string;
  photo?: string | null;
  createdAt?: string;
  sortOrder?: number;
  isSelf?: boolean;
  /** The mark of the user's own worker in older records. */
  selfProfile?: boolean;
  /** Older records hold their name here, and their payments with them. */
  displayName?: string;
  payments?: WorkerPayment[];
}

/** One worked day of one worker. */
export interface AttendanceRecord extends DayPart {
  /** Of a day that several share: what each of them recorded, as it would stand by itself. The day holds the hours of all. */
  parts?: DayPart[];
}

export interface DayPart extends Presence {
  id: string;
  date: string;
  ranges?: { from: string; to: string; hours?: number }[] | null;
  amount?: number;
  /** The day is paid by the worker's fixed amount for its job. */
  fixedForJob?: boolean;
  /** The fixed amount was entered with a day of the worker's, not agreed on the job. */
  fixedByDay?: boolean;
  /** What the day itself was worth before the fixed amount: it is worth that again without. */
  ownAmount?: number;
  /** The first of those that it was one day with, if not itself: hours that they have in common are the same. */
  sharedWith?: string;
  /** Overtime money of the day, entered by hand. */
  otAmount?: number;
  jobMode?: "none" | "single" | "today" | "one";
  jobId?: string;
  jobIds?: string[];
  /** In older records, which have no parts: those of them that had only some of its hours. */
  partJobIds?: string[];
  jobTitle?: string;
  /** Marks of a record that a job's work log wrote. */
  fromJobWorklog?: boolean;
  workDayId?: string;
  note?: string;
}

/** Money between the shop and a worker: a bonus or a penalty, or more. */
export interface WorkerMoney {
  id: string;
  amount: number;
  note?: string;
  date: string;
  /** The record's row in the ledger. */
  ledgerId?: string | null;
  /** Of a bonus: the payment whose surplus it was. */
  ofPayment?: string;
}

export interface WorkerPayment extends WorkerMoney {
  /** A picture of the receipt, as a data URL. */
  receipt?: string | null;
  /** Where the surplus was made a bonus: what was owed. What the payment holds beyond it is that bonus. */
  owed?: number;
  /** The day of older records. */
  paidAt?: string;
  createdAt?: string;
}

export interface Profile {
  firstName?: string;
  lastName?: string;
  displayName?: string;
  /** The display name, else first and last name; for older readers, as `username`. */
  name?: string;
  username?: string;
  city?: string;
  /** The short line under the name in the menu. */
  tagline?: string;
  bio?: string;
  phones?: string[];
  /** The first of `phones`. */
  phone?: string;
  avatar?: string;
  photo?: string;
  /** "PM-" and hexadecimal digits: what friends find the user by. */
  publicId?: string;
  /** The account's id, or the device's before the first sign-in. */
  userId?: string;
  email?: string;
  role?: string;
  online?: boolean;
  loggedIn?: boolean;
  subscription?: string;
  updatedAt?: string;
  solverScore?: number;
  solverTitle?: string;
}

export interface CatalogItem {
  id: string;
  name: string;
  unit?: string;
  /** As the form shows it, "1,250,000"; a plain number where a price tip was taken over. */
  price?: Price;
  /** The description. The forms write it under both names; `note` is read first. */
  desc?: string;
  note?: string;
  image?: string | null;
  favorite?: boolean;
  /** Written together with `favorite`. */
  starred?: boolean;
  fromOfficial?: boolean;
  officialName?: string;
}

export interface CatalogFolder {
  id: string;
  parentId?: string | null;
  name: string;
  image?: string | null;
  items?: CatalogItem[];
  favorite?: boolean;
  fromOfficial?: boolean;
}

/** What a device said of a catalogue item; on the device it is filed under the item's key. */
interface ItemFeedback {
  id: string;
  author: string;
  deviceId: string;
  at: string;
  /** It came from the online feed. */
  remote?: boolean;
  /** It came from an activity file. */
  fromCommunity?: boolean;
}

export interface ItemComment extends ItemFeedback {
  text: string;
  /** One reaction a device, by its id. */
  reactions: Record<string, string>;
}

/** A price that its author thinks fairer. */
export interface PriceTip extends ItemFeedback {
  price: number;
  note?: string;
  /** "up" or "down", one a device, by its id. */
  votes: Record<string, string>;
  likes?: number;
  dislikes?: number;
}

/** A line on its way to the next invoice: the catalogue and the jobs screen write them, the builders take them. */
export interface InvoiceDraftRow {
  name?: string;
  price?: Price;
  unit?: string;
  count?: number;
  qty?: number;
  discount?: number;
  discountPercent?: number;
  discMode?: "fixed" | "percent";
  note?: string;
  /** Of its price and discount; missing for toman. */
  currency?: string;
  /** As on the invoice's line. */
  ofJob?: string;
  fromWage?: boolean;
  itemId?: string | null;
}

/** One tip of the older data. */
export interface CustomerBonus {
  id?: string;
  customerId?: string;
  amount?: number;
  date?: string;
  note?: string;
  paymentId?: string | null;
  converted?: boolean;
  createdAt?: string;
}

/** Attachments that a form gathers before its record is stored. */
export interface Gathered {
  media: MediaItem[];
  /** How many are still being prepared: saving waits for them. */
  pending: number;
}
