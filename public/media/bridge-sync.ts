/*
 * Writes the price list or a user's feedback as JSON, and reads such files back. Every incoming
 * text, whether found in the folder, picked by hand or met at start-up, passes through
 * `importText`; `importFile` then hands it on by its type. Two stored hashes carry the state
 * between runs: that of the list last sent, which tells whether it has changed, and that of the
 * folder's file last dealt with, which keeps `pullNews` from taking it twice. For the second one,
 * pushes and successful imports end in `rememberFile`.
 */
import { appBuild } from "../common/app-build.ts";
import { messageOf } from "../common/errors.ts";
import { publish } from "../common/publish.ts";
import { isUser, type Role } from "../common/role.ts";
import { getText, setText } from "../common/texts.ts";
import { BROADCAST_TYPE, PACK_TYPE } from "../core/community/activity-pack.ts";
import { importCommunityBroadcast, importUserPack } from "../core/community/inbox.ts";
import { AppDB } from "../core/store/db.ts";
import { storedText } from "../core/store/whole-store.ts";
import { chooseFile } from "./choose-file.ts";
import { feedbackTexts, mergeFeedback } from "./handed/feedback.ts";
import { FILE, findFile, lastPush, SUB, WAGE_FILE, writeFile } from "./handed/files.ts";
import { applyWageList, countList, hashOf, parseList } from "./handed/wage-list.ts";

/**
 * Carries the official price list from the administrator's copy to the users' copies as a file, and takes in the
 * files of the community exchange.
 */

const SENT_HASH = "_bridge_cats_hash_sent";
const MET_HASH = "_bridge_file_met";
const SILENT_PULL_MS = 1200;
const PICKED_FILES = "application/json,.json,text/plain,*/*";

/**
 * `count` depends on the role: 1 or 0 for a list sent in full or unchanged, the number of keys for
 * feedback. After a failed feedback push `path` holds the error text.
 */
export interface PushResult {
  ok: boolean;
  path: string;
  count: number;
  detail: string;
  categoriesIncluded?: boolean;
  folders?: number;
  items?: number;
}

export interface ImportResult {
  ok: boolean;
  detail: string;
  count?: number;
  error?: string;
  at?: string;
  /** The role of the copy that wrote the file. */
  from?: string;
  meta?: unknown;
}

/** Any exchange file, of this or an older version. */
interface ExchangeFile {
  type?: string;
  role?: string;
  at?: string;
  /**
   * A price list can come here as a list or under `store.categories` as its stored text;
   * `pushList` may fill both.
   */
  categories?: unknown;
  store?: Record<string, unknown>;
  meta?: { categoriesIncluded?: boolean };
}

function push(role: Role = "admin", { forceFull = true } = {}): PushResult {
  const result = role === "user" ? pushFeedback() : pushList(forceFull);
  // Comes after the writing, as it hashes whatever file is then in the folder. Without it the next
  // start could take this copy's own file for news.
  rememberFile();
  return result;
}

function pushList(forceFull: boolean): PushResult {
  const text = storedText("categories") ?? "[]";
  const categories = parseList(text);
  // The hash is of the stored text, so a mere change in the order of its fields also counts as a
  // new list.
  const hash = hashOf(text);
  // With `forceFull` off and an equal hash, `store` stays empty and the file is marked
  // `unchanged-wage`, though `categories` is still written.
  const included = forceFull || getText(SENT_HASH) !== hash;
  const counts = countList(categories);
  const at = new Date().toISOString();
  const file = {
    app: "pelmaro",
    role: "admin",
    type: "wage-list",
    at,
    version: appBuild()?.versionName ?? "1.2.5",
    categories,
    store: included ? { categories: text } : {},
    meta: {
      kind: included ? "wage-only" : "unchanged-wage",
      categoriesHash: hash,
      categoriesIncluded: included,
      ...counts,
    },
  };
  const { ok, path, error } = writeFile(FILE, JSON.stringify(file));
  // The list alone, under the same type, so `importFile` takes it by the same branch as the larger
  // file.
  if (included) writeFile(WAGE_FILE, JSON.stringify({ app: "pelmaro", type: "wage-list", at, categories }));
  // Kept only after a successful write: a failed push leaves the list counted as unsent, and the
  // next one includes it again.
  if (ok && included) setText(SENT_HASH, hash);
  const sent = `لیست کامل ارسال شد: ${counts.folders} پوشه، ${counts.items} آیتم\nاگر پنجره اشتراک باز شد → ذخیره در Files/Downloads\nنام فایل: ${FILE}`;
  const unchanged = `لیست تغییری نکرده بود. فایل متادیتا ذخیره شد.\n${path}`;
  return {
    ok,
    path,
    count: included ? 1 : 0,
    categoriesIncluded: included,
    ...counts,
    detail: ok ? (included ? sent : unchanged) : `ذخیره ناموفق: ${error}`,
  };
}

/**
 * The file goes out under the same name as the list but carries no `type`, which is what leads it
 * past the type checks of `importFile` to `mergeFeedback`.
 */
function pushFeedback(): PushResult {
  const store = feedbackTexts();
  const count = Object.keys(store).length;
  const file = {
    app: "pelmaro",
    role: "user",
    at: new Date().toISOString(),
    version: appBuild()?.versionName ?? "1.2.4",
    store,
    meta: { kind: "user-feedback", keys: count },
  };
  const { ok, path, error = "" } = writeFile(FILE, JSON.stringify(file));
  const detail = ok
    ? `بازخورد ذخیره شد. اگر صفحه اشتراک باز شد، فایل را در Downloads ذخیره کنید.\n${path}`
    : `خطا: ${error}`;
  return { ok, path: ok ? path : error, count, detail };
}

/**
 * Looks in the folder first and falls back to the last push. `MET_HASH` is not asked, so a file
 * can be pulled again on demand.
 */
function pull(role: Role = "admin"): ImportResult {
  const text = findFile() ?? lastPush();
  if (!text) {
    return {
      ok: false,
      error: "not_found",
      detail:
        "فایل پیدا نشد. از دکمه «انتخاب فایل از گوشی» همان فایلی که مدیر ذخیره کرده را از Downloads انتخاب کنید.",
    };
  }
  try {
    return importText(text, role);
  } catch (error) {
    return { ok: false, error: messageOf(error), detail: "خواندن فایل ناموفق" };
  }
}

/** Takes in the text of any exchange file; a text that is no JSON throws. */
function importText(text: string, role: Role): ImportResult {
  // A text of just `null` becomes an empty file here, so that `importFile` can still take it
  // apart.
  const file: ExchangeFile = JSON.parse(text) ?? {};
  const result = importFile(file, role);
  // This marks the file in the shared folder, even if the text just taken in was picked from
  // elsewhere.
  if (result.ok) rememberFile();
  return result;
}

function importFile(file: ExchangeFile, role: Role): ImportResult {
  const { type, at, role: from, meta = {}, store = {} } = file;
  if (type === "wage-list" && "categories" in file) return applyWageList(file.categories, at);
  if (type === PACK_TYPE) return importUserPack(file);
  if (type === BROADCAST_TYPE) return importCommunityBroadcast(file);

  // `role` is that of the copy taking the file in, `from` that of its writer.
  const count = mergeFeedback(store, role === "user", {
    at,
    displayName: from === "admin" ? "مدیر" : "کاربر",
  });
  // Feedback is merged before the list is applied, and the text in `store` wins over the file's
  // own list. With a list present its result is answered, and the feedback count is not told.
  const categories = store.categories ?? file.categories;
  if (categories) return { ...applyWageList(categories, at), from, meta };
  const detail = [
    `اعمال شد: ${count} کلید`,
    meta.categoriesIncluded ? " — لیست دستمزد هم آمد" : "",
    store.portfolio ? " — نمونه کار جامعه هم آمد" : "",
  ].join("");
  // A file that changed no key is not a success, so `importText` does not mark it as met.
  return { ok: count > 0, count, at, from, meta, detail };
}

/**
 * The result reaches the caller through `callback` alone. No choice, an unreadable file and an
 * invalid text arrive there as results with `ok` false.
 */
async function pickAndImport(role: Role = "user", callback?: (result: ImportResult) => void): Promise<void> {
  callback?.(await importPicked(role));
}

async function importPicked(role: Role): Promise<ImportResult> {
  const file = await chooseFile({ accept: PICKED_FILES });
  if (!file) return { ok: false, detail: "فایلی انتخاب نشد" };
  let text: string;
  try {
    text = await file.text();
  } catch {
    return { ok: false, detail: "خواندن فایل از گوشی ناموفق" };
  }
  try {
    return importText(text, role);
  } catch (error) {
    return { ok: false, detail: `فایل نامعتبر است: ${messageOf(error)}` };
  }
}

/** The file now in the shared folder is dealt with: it was taken in, written here, or overruled by another. */
function rememberFile(text = findFile()): void {
  // With no file in the folder the earlier hash stays.
  if (text) setText(MET_HASH, hashOf(text));
}

/** Takes in a file that was put into the user's shared folder, once, whatever comes of it. */
function pullNews(): void {
  if (!isUser()) return;
  const text = findFile();
  if (!text || getText(MET_HASH) === hashOf(text)) return;
  // Marked before the import, so that a text which throws is not tried again at each start.
  rememberFile(text);
  try {
    if (importText(text, "user").ok) AppDB.softRefreshUI();
  } catch {
    // no exchange file
  }
}

export const BridgeSync = {
  FILE,
  WAGE_FILE,
  SUB,
  push,
  // The same as `push()` with its defaults, spelled out.
  pushFull: () => push("admin", { forceFull: true }),
  pull,
  pickAndImport,
};

publish("BridgeSync", BridgeSync);

/** The start-up step of the pages that carry the exchange. */
export function startBridgeSync(): void {
  // Nothing waits for this pull: it starts 1.2 seconds later and redraws the page only if it took
  // something in.
  setTimeout(pullNews, SILENT_PULL_MS);
}
