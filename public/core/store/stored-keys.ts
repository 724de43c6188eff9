import type { Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import type {
  AttendanceRecord,
  CatalogFolder,
  Customer,
  CustomerBonus,
  Invoice,
  InvoiceDraftRow,
  ItemComment,
  Job,
  LedgerEntry,
  Payment,
  PriceTip,
  Profile,
  Worker,
  WorkerPayment,
  WorkSettings,
} from "../../common/records.ts";
import type { ActivityPack } from "../community/activity-pack.ts";
import type { FeedRow } from "../community/inbox.ts";
import type { PortfolioPost } from "../community/posts.ts";
import type { Contract } from "../contracts/contracts.ts";
import type { LeaderboardEntry } from "../games/scores.ts";
import type { InvoiceSettings } from "../invoices/settings.ts";
import type { BlockedUser } from "../social/blocked.ts";
import type { ChatMessage, ChatThread } from "../social/chat-records.ts";
import type { FriendSyncAction } from "../social/friend-queue.ts";
import type { FriendEntry, FriendRequest } from "../social/friends.ts";
import type { CommunityUser } from "../social/people.ts";
import type { UserReport } from "../social/reports.ts";
import type { TrashEntry } from "../trash/entries.ts";

/**
 * What is stored under each key. A new key gets its line here first; a key of one screen's own is declared beside that
 * screen (`declare module`). Small texts (`common/texts.ts`) need none.
 *
 * Where a key is declared says whose it is. The books' go aside with them while others lie on the phone, as a member's
 * own do while he works in a workshop; all others stay with the user and his phone.
 */

/** Of the books: keys that hold a list of records. */
export interface BookLists {
  customers: Customer;
  jobs: Job;
  savedInvoices: Invoice;
  payments: Payment;
  ledger: LedgerEntry;
  customerBonuses: CustomerBonus;
  workers: Worker;
  /** What it holds of the price lists stays with their user (`isOfPriceList`). */
  appTrash: TrashEntry;
  /** Lines on their way to the next invoice. */
  invoice: InvoiceDraftRow;
  invoiceDraftItems: InvoiceDraftRow;
  /** Of `core/self-test/`; the screens keep attendance by worker, and no expenses. */
  attendance: Json;
  expenses: Json;
  /** What each worker worked and was paid, by the worker's id. */
  [days: `workerAttendance_${string}`]: AttendanceRecord;
  [payments: `workerPayments_${string}`]: WorkerPayment;
  [bonuses: `workerBonuses_${string}`]: WorkerPayment;
  [penalties: `workerPenalties_${string}`]: WorkerPayment;
  /** Of earlier versions. */
  [fixed: `workerFixedPay_${string}`]: Json;
}

/** Of the books: keys that hold one value, which is null until it was stored. */
export interface BookValues {
  pendingInvoiceItem: InvoiceDraftRow;
  ledgerVersion: number | string;
  /** How long a working day is: wages go by it. */
  workSettings: WorkSettings;
  /** The number of the next invoice in a workshop; that of the user's own books stands in his settings. */
  workshopNextNum: number;
}

/** The user's and the phone's own: keys that hold a list of records. */
export interface UserLists {
  /** The official price catalogue, and the user's own. */
  categories: CatalogFolder;
  userCategories: CatalogFolder;
  invoiceTitles: string;
  invoiceUnits: string;
  dashToolboxIds: string;
  contracts: Contract;
  appFriends: FriendEntry;
  friendRequestsOut: FriendRequest;
  friendRequestsIn: FriendRequest;
  /** Older entries are the bare id. */
  blockedUsers: BlockedUser | string;
  portfolio: PortfolioPost;
  appChatThreads: ChatThread;
  /** Ids of posts; older entries are objects. */
  userReports: UserReport;
  friendSyncQueue: FriendSyncAction;
  /** Activity files that the administrator took in. */
  adminUserInbox: ActivityPack;
  adminActivityFeed: FeedRow;
  savedPosts: string | { id: string };
}

/** The user's and the phone's own: keys that hold one value. */
export interface UserValues {
  myProfile: Profile;
  /** People whose pages were opened, by id. */
  communityUsers: Record<string, CommunityUser>;
  /** Right answers on the board by their author's id, and his name under the id and "__name". */
  pelmaro_solver_scores: Record<string, number | string>;
  pelmaroGameLeaderboard: Record<string, LeaderboardEntry[]>;
  /** A user's own marks on the official list, by kind and id. */
  userOfficialFavorites: Record<string, boolean>;
  invoiceSettings: Partial<InvoiceSettings>;
  /** By the key of a catalogue item. */
  itemComments: Record<string, ItemComment[]>;
  priceTips: Record<string, PriceTip[]>;
  /** By the id of the conversation. */
  appChatMessages: Record<string, ChatMessage[]>;
  pelmaro_perms_asked: number;
  pelmaro_loc_asked: number;
  pelmaro_folders_ok: number;
}

export type StoredLists = BookLists & UserLists;
export type StoredValues = BookValues & UserValues;

/** A key's name: of those for each worker what they begin with. */
type Name<K> = K extends `${infer Start}_${infer Rest}` ? (string extends Rest ? `${Start}_` : K) : K;

/** "written" is what the user's work lies under: old pictures are given up for it. The rest is noted of these books. */
const OF_BOOKS: Readonly<Record<Name<keyof BookLists | keyof BookValues>, "written" | "noted">> = {
  customers: "written",
  jobs: "written",
  savedInvoices: "written",
  payments: "written",
  ledger: "written",
  ledgerVersion: "written",
  customerBonuses: "written",
  workers: "written",
  workerAttendance_: "written",
  workerPayments_: "written",
  workerBonuses_: "written",
  workerPenalties_: "written",
  workerFixedPay_: "written",
  workSettings: "written",
  attendance: "written",
  expenses: "written",
  appTrash: "written",
  invoice: "written",
  invoiceDraft: "written",
  invoiceDraftItems: "written",
  invoiceEditDrafts: "written",
  nostalgicInvoiceDraft: "written",
  nostalgicEditDrafts: "written",
  pendingInvoiceItem: "written",
  unfinishedInvoices: "written",
  workshopNextNum: "noted",
  pelmaro_sync_queue_v1: "noted",
  pelmaro_team_exchanged: "noted",
  pelmaro_team_guest: "noted",
  pelmaro_team_sync_meta: "noted",
  pelmaro_unsettled: "noted",
};

/** Small texts that name a record of the books, or say what became of them. */
const BOOK_TEXTS = [
  "viewCustomer",
  "viewCustomerId",
  "editCustomerIndex",
  "viewInvoiceId",
  "editInvoiceId",
  "jobPrefillCustomerId",
  "jobPrefillDate",
  "invoiceCustomerId",
  "invoiceCustomerName",
  "invoiceCustomerAlias",
  "invoiceJobId",
  "pelmaro_workshop_refused",
  "pelmaro_workshop_refused_told",
] as const;
export type BookText = (typeof BOOK_TEXTS)[number];

export type ListKey = keyof StoredLists;
export type ValueKey = keyof StoredValues;

export type Stored<K extends ListKey | ValueKey> = K extends ListKey
  ? StoredLists[K][]
  : K extends ValueKey
    ? StoredValues[K]
    : never;

/** Lists whose records are found by their id. */
export type RecordKey = {
  [K in ListKey]: StoredLists[K] extends { id: string } ? K : never;
}[ListKey];

const ofBooks = (key: string) => {
  const known: Readonly<Record<string, string>> = OF_BOOKS;
  return own(known, key) ?? own(known, key.slice(0, key.indexOf("_") + 1));
};

/** Whether a key goes with the books. */
export const isOfBooks = (key: string): boolean => !!ofBooks(key) || BOOK_TEXTS.some((text) => text === key);

/** Whether old pictures are given up for what is written under a key, be it written by whom it may. */
export const isWorthPictures = (key: string): boolean => ofBooks(key) === "written";
