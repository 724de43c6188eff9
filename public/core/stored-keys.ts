import type { Json } from "../common/json.ts";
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
} from "../common/records.ts";
import type { ActivityPack } from "./community/activity-pack.ts";
import type { FeedRow } from "./community/inbox.ts";
import type { PortfolioPost } from "./community/posts.ts";
import type { Contract } from "./contracts/contracts.ts";
import type { LeaderboardEntry } from "./games/scores.ts";
import type { InvoiceSettings } from "./invoices/settings.ts";
import type { BlockedUser } from "./social/blocked.ts";
import type { ChatMessage, ChatThread } from "./social/chat-records.ts";
import type { FriendSyncAction } from "./social/friend-queue.ts";
import type { FriendEntry, FriendRequest } from "./social/friends.ts";
import type { CommunityUser } from "./social/people.ts";
import type { UserReport } from "./social/reports.ts";
import type { TrashEntry } from "./trash/entries.ts";

/**
 * What is stored under each key. A new key gets its line here first; a key of one screen's own is declared beside that
 * screen (`declare module`). Small texts (`common/texts.ts`) need none.
 */

/** Keys that hold a list of records. */
export interface StoredLists {
  customers: Customer;
  jobs: Job;
  savedInvoices: Invoice;
  payments: Payment;
  ledger: LedgerEntry;
  customerBonuses: CustomerBonus;
  workers: Worker;
  appTrash: TrashEntry;
  /** The official price catalogue, and the user's own. */
  categories: CatalogFolder;
  userCategories: CatalogFolder;
  /** Lines on their way to the next invoice. */
  invoice: InvoiceDraftRow;
  invoiceDraftItems: InvoiceDraftRow;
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
  /** Of the second record layer; the screens keep attendance by worker, and no expenses. */
  attendance: Json;
  expenses: Json;
  /** What each worker worked and was paid, by the worker's id. */
  [days: `workerAttendance_${string}`]: AttendanceRecord;
  [payments: `workerPayments_${string}`]: WorkerPayment;
  [bonuses: `workerBonuses_${string}`]: WorkerPayment;
  [penalties: `workerPenalties_${string}`]: WorkerPayment;
}

/** Keys that hold one value, which is null until it was stored. */
export interface StoredValues {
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
  pendingInvoiceItem: InvoiceDraftRow;
  workSettings: WorkSettings;
  /** By the id of the conversation. */
  appChatMessages: Record<string, ChatMessage[]>;
  ledgerVersion: number | string;
  pelmaro_perms_asked: number;
  pelmaro_loc_asked: number;
  pelmaro_folders_ok: number;
}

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
