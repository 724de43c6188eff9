/**
 * Records also come from older versions, files and other devices. The screens may rely on what their types say of
 * texts and lists, because it is seen to here, once, as a key is read. Nothing is dropped but empty rows.
 */

interface Shape {
  texts: readonly string[];
  /** Lists of records, with the shape of their own where they have texts or lists. */
  lists?: Readonly<Record<string, Shape>>;
}

type Row = Record<string, unknown>;

const PLAIN: Shape = { texts: [] };
const MEDIA: Shape = { texts: ["kind", "name", "mime", "mediaId", "mediaRef", "dataUrl"] };

const CATALOGUE: Shape = {
  texts: ["name", "image"],
  lists: { items: { texts: ["name", "unit", "desc", "note", "image"] } },
};

const WORKER_MONEY: Shape = { texts: ["date", "note", "receipt", "paidAt", "createdAt"] };

/** By key; a key for each worker goes by what it begins with. */
const SHAPES: Readonly<Record<string, Shape>> = {
  customers: {
    texts: ["name", "phone", "address", "notes", "alias", "lastAlias", "image", "createdAt"],
    lists: { phones: PLAIN },
  },
  jobs: {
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
      workerIds: PLAIN,
      workDays: {
        texts: ["date", "note", "from", "to"],
        lists: { assignments: { texts: ["workerName", "from", "to"] }, workerIds: PLAIN },
      },
    },
  },
  savedInvoices: {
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
    lists: { items: { texts: ["name", "unit", "note"] }, customerIds: PLAIN, media: MEDIA },
  },
  payments: {
    texts: ["date", "method", "note", "proofImage", "createdAt"],
    lists: { allocations: PLAIN },
  },
  ledger: {
    texts: ["date", "method", "note", "proofImage", "createdAt"],
    lists: { allocations: PLAIN },
  },
  categories: CATALOGUE,
  userCategories: CATALOGUE,
  workers: {
    texts: ["name", "phone", "role", "note", "photo", "createdAt", "displayName"],
    lists: { phones: PLAIN, payments: WORKER_MONEY },
  },
  workerAttendance_: {
    texts: ["date", "from", "to", "jobId", "jobTitle", "note"],
    lists: { ranges: { texts: ["from", "to"] }, jobIds: PLAIN },
  },
  workerPayments_: WORKER_MONEY,
  workerBonuses_: WORKER_MONEY,
  workerPenalties_: WORKER_MONEY,
};

/** The value read from a key, its records brought into their shape in place. */
export function soundRecords(key: string, value: unknown): unknown {
  const name = key.startsWith("worker") ? key.replace(/_.*/s, "_") : key;
  const shape = Object.hasOwn(SHAPES, name) ? SHAPES[name] : undefined;
  return shape && Array.isArray(value) ? soundRows(value, shape) : value;
}

function soundRows(rows: unknown[], shape: Shape): unknown[] {
  const kept = rows.includes(null) ? rows.filter((row) => row !== null) : rows;
  if (shape !== PLAIN) for (const row of kept) if (typeof row === "object") soundRow(row as Row, shape);
  return kept;
}

function soundRow(row: Row, { texts, lists }: Shape): void {
  for (const field of texts) {
    const value = row[field];
    if (typeof value === "string" || value === undefined || value === null) continue;
    row[field] = typeof value === "object" ? JSON.stringify(value) : String(value);
  }
  for (const field in lists) {
    const value = row[field];
    if (value === undefined) continue;
    row[field] =
      value === null ? undefined : soundRows(Array.isArray(value) ? value : [value], lists[field]!);
  }
}
