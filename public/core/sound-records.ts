import { wholeAmount } from "../common/money.ts";

/**
 * Records also come from older versions, files and other devices. The screens and the ledger rely on what their types
 * say of ids, amounts, texts and lists, because it is seen to here, once, as a key is read. Nothing is dropped but
 * empty rows, and what is no record where each has an id of its own.
 */

interface Shape {
  /** Ids and references to others: texts, never numbers. */
  ids?: readonly string[];
  /** Whole toman, in whatever digits and with whatever separators they were stored. */
  amounts?: readonly string[];
  /** As `amounts`, and 0 where a record lacks them. */
  sums?: readonly string[];
  texts?: readonly string[];
  /** Lists of records, with the shape of their own; of `IDS`, lists of ids. */
  lists?: Readonly<Record<string, Shape>>;
  /** What a record's id begins with, in lists where each record has one and no two the same. */
  prefix?: string;
}

type Row = Record<string, unknown>;

const PLAIN: Shape = {};
const IDS: Shape = {};
const MEDIA: Shape = { texts: ["kind", "name", "mime", "mediaId", "mediaRef", "dataUrl"] };
const SHARES: Shape = { ids: ["refId"], sums: ["amount"], amounts: ["remainBefore", "discountAmount"] };
const DAY_PAY = ["amount", "otAmount"];

const CATALOGUE: Shape = {
  prefix: "f",
  ids: ["id", "parentId"],
  texts: ["name", "image"],
  // a price stays as it was typed
  lists: { items: { prefix: "i", ids: ["id"], texts: ["name", "unit", "desc", "note", "image"] } },
};

const WORKER_MONEY: Shape = {
  ids: ["id"],
  sums: ["amount"],
  texts: ["date", "note", "receipt", "paidAt", "createdAt"],
};

const FRIEND_REQUEST: Shape = {
  ids: ["id", "fromId", "toId"],
  texts: ["fromName", "fromAvatar", "toName", "toAvatar", "status", "at"],
};

/** By key; a key for each worker goes by what it begins with. */
const SHAPES: Readonly<Record<string, Shape>> = {
  customers: {
    prefix: "c",
    ids: ["id"],
    texts: ["name", "phone", "address", "notes", "alias", "lastAlias", "image", "createdAt"],
    lists: { phones: PLAIN },
  },
  jobs: {
    prefix: "job",
    ids: ["id", "customerId"],
    amounts: ["amount", "paidAmount", "settledDiscount"],
    texts: [
      "guestName",
      "guestPhone",
      "title",
      "address",
      "description",
      "status",
      "color",
      "scheduledAt",
      "scheduledEnd",
      "completedAt",
      "createdAt",
    ],
    lists: {
      media: MEDIA,
      checklist: { texts: ["text"] },
      workerIds: IDS,
      workDays: {
        ids: ["id", "attendanceId"],
        texts: ["date", "note", "from", "to"],
        lists: {
          assignments: {
            ids: ["workerId", "attendanceId"],
            amounts: DAY_PAY,
            texts: ["workerName", "from", "to"],
          },
          workerIds: IDS,
        },
      },
    },
  },
  contracts: { prefix: "ct", ids: ["id"], texts: ["title", "party", "body", "status", "updatedAt"] },
  savedInvoices: {
    prefix: "inv",
    ids: ["id", "customerId", "jobId", "linkedJobId"],
    amounts: ["total", "paidAmount", "settledDiscount", "_lastAppliedTotal"],
    texts: [
      "title",
      "customerName",
      "realCustomerName",
      "alias",
      "date",
      "dueDate",
      "jalaliDate",
      "status",
      "currency",
      "note",
      "createdAt",
    ],
    lists: { items: { texts: ["name", "unit", "note"] }, customerIds: IDS, media: MEDIA },
  },
  payments: {
    prefix: "p",
    ids: ["id", "customerId", "invoiceId", "jobId", "ledgerId"],
    sums: ["amount"],
    amounts: ["tipAmount"],
    texts: ["date", "method", "note", "proofImage", "createdAt"],
    lists: { allocations: SHARES },
  },
  ledger: {
    ids: ["id", "customerId", "refId", "invoiceId", "jobId", "paymentId", "linkedPaymentId", "workerId"],
    sums: ["amount"],
    texts: ["date", "method", "note", "proofImage", "createdAt"],
    lists: { allocations: SHARES },
  },
  customerBonuses: { ids: ["id", "customerId", "paymentId"], amounts: ["amount"], texts: ["date", "note"] },
  workers: {
    prefix: "w",
    ids: ["id"],
    amounts: ["wage"],
    texts: ["name", "phone", "role", "note", "photo", "createdAt", "displayName"],
    lists: {
      phones: PLAIN,
      payments: WORKER_MONEY,
      earlierPay: { sums: ["wage"], texts: ["before"] },
    },
  },
  appFriends: {
    ids: ["id", "key", "publicId"],
    texts: ["name", "alias", "avatar", "addedAt", "note"],
  },
  friendRequestsIn: FRIEND_REQUEST,
  friendRequestsOut: FRIEND_REQUEST,
  friendSyncQueue: PLAIN,
  appChatThreads: {
    ids: ["id", "peerId", "peerKey"],
    texts: ["peerName", "peerAvatar", "lastMsg", "lastAt"],
  },
  chatUnsent: PLAIN,
  pelmaro_team_former: PLAIN,
  categories: CATALOGUE,
  userCategories: CATALOGUE,
  portfolio: {
    prefix: "pf",
    ids: ["id", "remoteId", "authorId"],
    texts: ["type", "data", "image", "caption", "title", "authorName", "authorAvatar", "createdAt"],
    lists: {
      media: { texts: ["type", "data", "name", "mime"] },
      likes: IDS,
      privateUsers: IDS,
      comments: { ids: ["id", "authorId"], texts: ["text", "authorName", "at"] },
    },
  },
  pelmaro_qa_v2: {
    prefix: "q",
    ids: ["id", "authorId", "solvedAnswerId", "solvedAuthorId"],
    texts: ["title", "body", "author", "authorAvatar", "at"],
    lists: {
      tags: IDS,
      media: MEDIA,
      answers: {
        prefix: "q",
        ids: ["id", "authorId"],
        texts: ["body", "author", "authorAvatar", "at"],
        lists: { media: MEDIA },
      },
    },
  },
  workerAttendance_: {
    ids: ["id", "jobId", "workDayId"],
    amounts: DAY_PAY,
    texts: ["date", "from", "to", "note", "jobTitle"],
    lists: { ranges: { texts: ["from", "to"] }, jobIds: IDS },
  },
  workerPayments_: WORKER_MONEY,
  workerBonuses_: WORKER_MONEY,
  workerPenalties_: WORKER_MONEY,
};

/** The shape of a key's records; a worker's own lie under a key that ends with the worker's id. */
function shapeOf(key: string): Shape | undefined {
  const isWorkers = key.includes("_") && !Object.hasOwn(SHAPES, key);
  const name = isWorkers ? key.slice(0, key.indexOf("_") + 1) : key;
  return Object.hasOwn(SHAPES, name) ? SHAPES[name] : undefined;
}

/** The value read from a key, its records brought into their shape in place. */
export function soundRecords(key: string, value: unknown): unknown {
  const shape = shapeOf(key);
  if (!shape || !Array.isArray(value)) return value;
  const rows = soundRows(value, shape);
  if (shape.prefix) giveOwnIds(rows as (Row | null)[], shape.prefix);
  for (const [field, { prefix }] of Object.entries(shape.lists ?? {})) {
    // no two the same in all the lists of this name together
    if (prefix)
      giveOwnIds(
        (rows as (Row | null)[]).flatMap((row) => (row?.[field] ?? []) as Row[]),
        prefix,
      );
  }
  return rows;
}

/**
 * Each record gets an id of its own: older data has some without and some that share one. The first of those keeps
 * it, with all that refers to it. The answer is the same at each reading, until a change stores it.
 */
function giveOwnIds(rows: readonly (Row | null)[], prefix: string): void {
  const taken = new Set<unknown>();
  let wanting: Row[] | null = null;
  for (const row of rows) {
    if (!row || typeof row !== "object") continue;
    if (row.id && !taken.has(row.id)) taken.add(row.id);
    else (wanting ??= []).push(row);
  }
  for (const row of wanting ?? []) {
    const start = row.id ? `${row.id}_` : `${prefix}_old_`;
    let n = row.id ? 2 : 1;
    while (taken.has(start + n)) n++;
    row.id = start + n;
    taken.add(row.id);
  }
}

function soundRows(rows: unknown[], shape: Shape): unknown[] {
  const kept = rows.includes(null) ? rows.filter((row) => row !== null) : rows;
  if (shape === IDS) return kept.every((id) => typeof id === "string") ? kept : kept.map(String);
  if (shape === PLAIN) return kept;
  const kinds = kindsOf(shape);
  let strays = false;
  for (let i = 0; i < kept.length; i++) {
    if (typeof kept[i] === "object") soundRow(kept[i] as Row, shape, kinds);
    else strays = true;
  }
  return strays && shape.prefix ? kept.filter((row) => typeof row === "object") : kept;
}

type Kind = "id" | "amount" | "sum" | "text" | Shape;
/** What each field is to be. */
type Kinds = Record<string, Kind | undefined>;

const known = new Map<Shape, Kinds>();

function kindsOf(shape: Shape): Kinds {
  const before = known.get(shape);
  if (before) return before;
  // a record may have fields of any name
  const kinds: Kinds = Object.assign(Object.create(null), shape.lists);
  for (const field of shape.ids ?? []) kinds[field] = "id";
  for (const field of shape.amounts ?? []) kinds[field] = "amount";
  for (const field of shape.sums ?? []) kinds[field] = "sum";
  for (const field of shape.texts ?? []) kinds[field] = "text";
  known.set(shape, kinds);
  return kinds;
}

/**
 * Runs over every record of a page's first reading: it makes nothing on the way, and writes only what changes. Going
 * through the fields that a record has takes a fifth of the time of asking it for each that it may have.
 */
function soundRow(row: Row, { sums }: Shape, kinds: Kinds): void {
  let missing = sums?.length ?? 0;
  for (const field in row) {
    const kind = kinds[field];
    if (kind === undefined) continue;
    const value = row[field];
    if (kind === "text") {
      if (typeof value === "string" || value == null) continue;
      row[field] = typeof value === "object" ? JSON.stringify(value) : String(value);
    } else if (kind === "id") {
      if (typeof value === "number") row[field] = String(value);
    } else if (kind === "sum") {
      missing--;
      if (!Number.isSafeInteger(value)) row[field] = wholeAmount(value);
    } else if (kind === "amount") {
      if (value != null && !Number.isSafeInteger(value)) row[field] = wholeAmount(value);
    } else {
      const list = value == null ? undefined : soundRows(Array.isArray(value) ? value : [value], kind);
      if (list !== value) row[field] = list;
    }
  }
  if (missing > 0) for (const field of sums!) row[field] ??= 0;
}
