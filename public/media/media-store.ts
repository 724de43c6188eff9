/*
 * Keeps media bodies as Blobs in IndexedDB and hands out the ids by which records name them. New
 * bodies end in `put`, which waits for its transaction through `change`; reading goes through
 * `get`, which falls back to an older store. Both share the one connection held in `opening`. On
 * top sit helpers that turn references and items into addresses, and a migration that takes inline
 * data URLs out of the key-value lists. It stores a body first and names it in the record
 * afterwards, so a failed step leaves the picture in the record.
 */
import { isObject } from "../common/json.ts";
import { publish } from "../common/publish.ts";
import { AppDB } from "../core/store/db.ts";
import { giveUp } from "../core/store/given-up.ts";

/**
 * The bodies of pictures, videos, voice notes and files, in the web view's object database: the key-value store
 * has room for the records only. A record keeps "media:" and the id, or an item with a `mediaId`.
 */

export interface MediaRecord {
  id: string;
  createdAt?: string;
  size: number;
  mime: string;
  name?: string;
  kind?: string;
  /** On a picture moved out of a record: the field and the record's place it came from. */
  from?: string;
  sourceIndex?: number;
  blob: Blob;
}

/**
 * An `id` given here replaces the generated one in `put`; a record already stored under that id is
 * then overwritten.
 */
export type MediaMeta = Partial<Omit<MediaRecord, "blob">>;

const DATABASE = "pelmaro_media_v1";
const UNKNOWN_TYPE = "application/octet-stream";
const REF = "media:";

let opening: Promise<IDBDatabase> | undefined;

function open(): Promise<IDBDatabase> {
  if (typeof indexedDB === "undefined") return Promise.reject(new Error("the media database is unavailable"));
  // The promise is kept before the database has opened, so calls made at the same moment wait for
  // one connection instead of opening several.
  opening ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 2);
    request.onupgradeneeded = () => {
      // Runs for a new database or one below version 2. The checks matter because creating a store
      // that exists throws and would abort the upgrade. "blobs" takes its key from the record's
      // `id`, while "files" has keys given from outside.
      const { objectStoreNames: names } = request.result;
      if (!names.contains("blobs")) request.result.createObjectStore("blobs", { keyPath: "id" });
      if (!names.contains("files")) request.result.createObjectStore("files");
    };
    request.onsuccess = () => {
      // a phone short of memory closes the database under a page that stays open
      request.result.onclose = () => {
        // The next `open` then connects again; otherwise callers would go on getting the closed
        // connection.
        opening = undefined;
      };
      resolve(request.result);
    };
    request.onerror = () => reject(request.error ?? new Error("the media database could not be opened"));
  });
  return opening;
}

/**
 * Fit for reads, where the request's own success is enough. Writes go through `change`, because a
 * request can succeed in a transaction that is aborted afterwards.
 */
const answered = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Ends once the change is on disk: a full disk may refuse it after the request itself has succeeded. */
async function change(step: (blobs: IDBObjectStore) => void): Promise<void> {
  const transaction = (await open()).transaction("blobs", "readwrite");
  await new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onerror = transaction.onabort = () => reject(transaction.error);
    // The step must place its requests at once: a transaction with nothing pending commits by
    // itself and takes no more requests. If the step throws, the promise is rejected.
    step(transaction.objectStore("blobs"));
  });
}

async function put(body: Blob, meta: MediaMeta = {}): Promise<MediaRecord> {
  // Base 36 digits after "0.", at most seven: 0.4fzyo82m1 gives "4fzyo82". They keep apart ids
  // made in the same millisecond. The "media_" in front is what `parseId` knows a bare id by.
  const random = Math.random().toString(36).slice(2, 9);
  const record: MediaRecord = {
    id: `media_${Date.now().toString(36)}_${random}`,
    createdAt: new Date().toISOString(),
    size: body.size || 0,
    mime: body.type || UNKNOWN_TYPE,
    ...meta,
    blob: body,
  };
  await change((blobs) => blobs.put(record));
  return record;
}

async function putDataUrl(dataUrl: string, meta: MediaMeta = {}): Promise<MediaRecord> {
  const body = dataUrlToBlob(dataUrl);
  if (!body) throw new Error("invalid dataUrl");
  // The type found in the data URL is a default that `meta` may override, as `put` in turn lets
  // `meta` override its own defaults. The blob itself comes last there and cannot be replaced.
  return put(body, { mime: body.type, ...meta });
}

async function putFile(file: File, meta: MediaMeta = {}): Promise<MediaRecord> {
  if (!file) throw new Error("no file");
  return put(file, { name: file.name || "", mime: file.type || UNKNOWN_TYPE, size: file.size || 0, ...meta });
}

async function get(id: string): Promise<MediaRecord | null> {
  if (!id) return null;
  const database = await open();
  const record = await answered(database.transaction("blobs").objectStore("blobs").get(id));
  return record ?? olderFile(database, id);
}

/** Bodies of earlier versions lie in a store of their own, some of them bare. */
async function olderFile(database: IDBDatabase, id: string): Promise<MediaRecord | null> {
  try {
    const found = await answered(database.transaction("files").objectStore("files").get(id));
    // An entry that is no bare Blob is taken as a full record. A bare one is wrapped under the id
    // it was asked by, with type and size read from the Blob. A failing read counts as not found.
    if (!(found instanceof Blob)) return found ?? null;
    return { id, blob: found, mime: found.type || UNKNOWN_TYPE, size: found.size };
  } catch {
    return null;
  }
}

/**
 * The caller owns the address and has to revoke it, since it keeps the body alive until then. A
 * failing `get` rejects; the null is for an unknown id or an address that cannot be made.
 */
async function getObjectURL(id: string): Promise<string | null> {
  const record = await get(id);
  try {
    return record?.blob ? URL.createObjectURL(record.blob) : null;
  } catch {
    return null;
  }
}

/** An address under which the page can show what a record's field or item names. */
async function resolveSrc(value: unknown): Promise<string | null> {
  if (!value) return null;
  // Addresses pass through unchanged, and an inline `dataUrl` wins over a `mediaId` beside it.
  // Just the last case makes a new object address that needs revoking.
  if (typeof value === "string" && /^(data:|blob:|http)/.test(value)) return value;
  if (typeof value === "object" && "dataUrl" in value && value.dataUrl) return String(value.dataUrl);
  const id = parseId(value);
  return id ? getObjectURL(id) : null;
}

async function remove(id: string): Promise<boolean> {
  if (!id) return false;
  await change((blobs) => blobs.delete(id));
  // True means the deletion was committed, not that something was there: deleting an unknown id
  // succeeds too.
  return true;
}

async function list(): Promise<Omit<MediaRecord, "blob">[]> {
  const records: MediaRecord[] = await answered(
    (await open()).transaction("blobs").objectStore("blobs").getAll(),
  );
  return records.map(({ blob: _, ...rest }) => rest);
}

async function estimateUsage(): Promise<{ count: number; bytes: number }> {
  const records = await list();
  // A record without a usable size still counts as one item, with 0 bytes.
  return { count: records.length, bytes: records.reduce((sum, { size }) => sum + (Number(size) || 0), 0) };
}

const ref = (id: string): string => REF + id;

const idField = (value: unknown): string | null =>
  typeof value === "object" && value !== null && "mediaId" in value && value.mediaId
    ? String(value.mediaId)
    : null;

const isRef = (value: unknown): boolean =>
  typeof value === "string" ? value.startsWith(REF) : idField(value) !== null;

/**
 * "media:media_x_1" gives "media_x_1", and a bare "media_x_1" is accepted as it is, though `isRef`
 * wants the prefix. "media:" with nothing behind it gives null.
 */
function parseId(value: unknown): string | null {
  if (typeof value !== "string") return idField(value);
  if (value.startsWith(REF)) return value.slice(REF.length) || null;
  return /^(media_|m_)/.test(value) ? value : null;
}

function dataUrlToBlob(dataUrl: unknown): Blob | null {
  if (typeof dataUrl !== "string" || !dataUrl.startsWith("data:")) return null;
  const comma = dataUrl.indexOf(",");
  if (comma < 0) return null;
  const header = dataUrl.slice(0, comma);
  const payload = dataUrl.slice(comma + 1);
  // Takes what lies between the first colon and the next semicolon: "data:image/png;base64" gives
  // "image/png". A header without a semicolon, such as "data:text/plain", gets the unknown type.
  const type = /:([^;]*);/.exec(header)?.[1] ?? UNKNOWN_TYPE;
  try {
    if (!/;base64$/i.test(header)) return new Blob([decodeURIComponent(payload)], { type });
    // `atob` answers one character per byte, with codes 0 to 255, so each fits its place in the
    // array. It throws on malformed input, which ends as null here and as an error in
    // `putDataUrl`.
    const characters = atob(payload.split(",")[0]!);
    const bytes = new Uint8Array(characters.length);
    for (let i = 0; i < bytes.length; i++) bytes[i] = characters.charCodeAt(i);
    return new Blob([bytes], { type });
  } catch {
    return null;
  }
}

/** Moves the inline pictures of the records into the store, one at a time, and names them by reference. */
async function migrateDataUrlsFromArray(
  records: unknown,
  fields: readonly string[] = ["proofImage", "dataUrl", "image", "photo"],
  minLength = 8000,
): Promise<{ moved: number; failed: number }> {
  const counts = { moved: 0, failed: 0 };
  if (!Array.isArray(records)) return counts;
  for (const [sourceIndex, record] of records.entries()) {
    if (!isObject(record)) continue;
    for (const field of fields) {
      const picture = record[field];
      // The length is that of the data URL in characters, not of the decoded body. Shorter
      // pictures stay inline, and fields already turned into "media:" references are passed over,
      // so a second run moves nothing twice.
      if (typeof picture !== "string" || !picture.startsWith("data:") || picture.length < minLength) continue;
      try {
        const { id } = await putDataUrl(picture, { from: field, sourceIndex });
        // Changes the caller's record in place, and only after the body is on disk; a failure
        // before this leaves the inline picture as it was.
        record[field] = ref(id);
        record._mediaMigrated = true;
        counts.moved++;
      } catch {
        counts.failed++;
      }
    }
  }
  return counts;
}

const PICTURE_FIELDS: Record<string, readonly string[]> = {
  payments: ["proofImage"],
  ledger: ["proofImage"],
  jobs: ["dataUrl", "image", "photo"],
  savedInvoices: ["dataUrl", "image"],
};

async function migrateLocalStorageMedia(): Promise<{ moved: number; failed: number; keys: string[] }> {
  const totals = { moved: 0, failed: 0, keys: [] as string[] };
  for (const [key, fields] of Object.entries(PICTURE_FIELDS)) {
    AppDB.invalidate(key);
    const before = copies(AppDB.anyList(key));
    // The migration changes this second copy; `before` keeps the old values, and comparing the two
    // shows which fields moved.
    const after = copies(before);
    const { moved, failed } = await migrateDataUrlsFromArray(after, fields, 4000);
    totals.moved += moved;
    totals.failed += failed;
    if (!moved) continue;
    // A key is listed once its records are written with the references. If three bodies were
    // stored but the write is refused, those three are added to `failed`.
    if (nameMovedPictures(key, fields, before, after)) totals.keys.push(key);
    else totals.failed += moved;
  }
  return totals;
}

/**
 * Shallow copies are enough, because the migration replaces top-level fields and does not reach
 * into nested values.
 */
const copies = (records: readonly unknown[]) =>
  records.map((record) => (isObject(record) ? { ...record } : record));

/** The records may have changed while their pictures were stored: they are read again, and only the moved fields set. */
function nameMovedPictures(
  key: string,
  fields: readonly string[],
  before: readonly unknown[],
  after: readonly unknown[],
): boolean {
  // Keyed by the old picture text, not by position, so records added, removed or reordered
  // meanwhile still find their reference. A picture replaced meanwhile has no entry and is left
  // alone.
  const refs = new Map<unknown, unknown>();
  before.forEach((record, index) => {
    const moved = after[index];
    if (!isObject(record) || !isObject(moved)) return;
    for (const field of fields) if (record[field] !== moved[field]) refs.set(record[field], moved[field]);
  });
  AppDB.invalidate(key);
  const records = AppDB.anyList(key);
  for (const record of records) {
    if (!isObject(record)) continue;
    for (const field of fields) {
      const moved = refs.get(record[field]);
      if (typeof moved !== "string") continue;
      // other phones keep theirs
      giveUp(record, field, moved);
      record._mediaMigrated = true;
    }
  }
  const written = AppDB.putAny(key, records, { refused: "" });
  if (!written) AppDB.invalidate(key);
  return written;
}

export const PelmaroMedia = {
  open,
  put,
  putDataUrl,
  putFile,
  get,
  getObjectURL,
  resolveSrc,
  remove,
  list,
  estimateUsage,
  ref,
  isRef,
  parseId,
  dataUrlToBlob,
  migrateDataUrlsFromArray,
  migrateLocalStorageMedia,
};

publish("PelmaroMedia", PelmaroMedia);
