import { BACKUP_KEYS } from "../../common/backup-keys.ts";
import { fingerprint } from "../../common/fingerprint.ts";
import { isObject, type Json } from "../../common/json.ts";
import { setText, takeText } from "../../common/texts.ts";
import { eachPostOnce } from "../community/merge-posts.ts";
import { AppDB } from "../db.ts";
import { conflictsIn, type JoinedKey } from "../exchange/conflicts.ts";
import { timesLost } from "../exchange/lost.ts";
import {
  contentMark,
  contentsOf,
  exchanged as exchangedIn,
  hasChanged,
  isNeverDeleted,
  marksOf,
  marksText,
  readMarks,
  rowMark,
} from "../exchange/marks.ts";
import { reconcile } from "../exchange/reconcile.ts";
import { fromRows, type Rows, rowsOf, sameRows } from "../exchange/rows.ts";
import { noteUnsettled } from "../exchange/settle.ts";
import { ACCOUNT_KEYS, isAccountKey, versionOfJoined } from "../ledger/keys.ts";
import { withinShare } from "../others-texts.ts";
import { hasRecords } from "../workers/store.ts";
import {
  type Exchange,
  type ExchangedKey,
  exchangeOf,
  formOf,
  isApart,
  type Key,
  present,
  presentRows,
  saveExchange,
} from "./exchanged.ts";
import { OFFICIAL_WAITS } from "./incomplete.ts";

/** The accounts agree with each other: all of them are stored or none. */
const GROUPS: readonly (readonly Key[])[] = [
  ACCOUNT_KEYS,
  ...BACKUP_KEYS.filter((key) => !isAccountKey(key)).map((key) => [key]),
];

const DOCUMENTS: readonly Key[] = ["jobs", "savedInvoices", "payments"];

const NOTHING: ExchangedKey = { rows: "", apart: "", same: "" };

/**
 * What becomes of the phone's price list when an official one arrives. Who may publish has changes of his own in it; an
 * administrator's copy whose account may not is asked before it loses them.
 */
export type OfficialList = "joins" | "replaces" | "asks";

/** The list is not the official one as it last came. */
const hasOwnList = (known: ExchangedKey | undefined): boolean =>
  !!presentRows("categories")?.size && present("categories").print !== known?.same;

/**
 * Stores what a pull brought, as far as there is room. `since` is the time of the slot that the phone has: an answer of
 * that time holds nothing new. Answers whether something on the phone is new.
 */
export function takeBackup(user: string, answer: Json, since: string, list: OfficialList): boolean {
  const before: Exchange = exchangeOf(user) ?? { at: null, officialAt: null, keys: {} };
  const at = textOrNull(answer.at);
  const officialAt = textOrNull(answer.officialAt);
  const keys = { ...before.keys };
  let isNew = false;

  const take = (joins: readonly Join[]) => {
    const news = joins.filter((join) => join.value !== undefined);
    const conflicts = joins.some(({ key }) => key === "ledger") ? conflictsIn(joins) : null;
    // a new phone has no pictures of its own to lose, and the slot may hold more of them than it has room for
    const keepPictures = joins.some(({ device }) => device.size > 0);
    const hasRoom = AppDB.atomically(
      () =>
        ((!news.length && !conflicts) || noteUnsettled(conflicts)) &&
        news.every((join) => storeTaken(join, keepPictures)) &&
        stampLedger(news),
    );
    for (const { key, exchanged } of joins) {
      // read back as every later page will read it
      AppDB.invalidate(key);
      keys[key] = hasRoom ? exchanged : { ...NOTHING, ...keys[key], missed: true };
    }
    isNew ||= hasRoom && news.length > 0;
  };

  if (at !== since) {
    const slot = isObject(answer.collections) ? answer.collections : {};
    const isOlder = before.at !== null && (at === null || at < before.at);
    for (const group of GROUPS) {
      take(
        group.map((key) => join(key, Object.hasOwn(slot, key) ? slot[key] : null, keys[key], { isOlder })),
      );
    }
  }
  const official = answer.officialCategories;
  if (Array.isArray(official) && official.length) {
    const offered = join("categories", official, keys.categories, { replaces: list !== "joins" });
    const waits = list === "asks" && offered.value !== undefined && hasOwnList(keys.categories);
    if (waits) {
      setText(OFFICIAL_WAITS, "1");
      keys.categories = { ...NOTHING, ...keys.categories, missed: true };
    } else {
      takeText(OFFICIAL_WAITS);
      take([offered]);
    }
  } else if (officialAt !== before.officialAt || !keys.categories) {
    // emptied elsewhere: this phone's list stays, and is not sent until it is changed
    keys.categories = { ...NOTHING, same: keys.categories ? present("categories").print : "" };
  }
  saveExchange(user, { at, officialAt, keys });
  return isNew;
}

function storeTaken({ key, value }: Join, keepPictures: boolean): boolean {
  const values = new Map([[key as string, value]]);
  return [...(isNeverDeleted(key) ? withinShare(values) : values)].every(([name, one]) =>
    AppDB.putAny(name, one, { refused: "", keepPictures }),
  );
}

interface Join extends JoinedKey {
  key: Key;
  /** Absent when the phone has it already. */
  value?: unknown;
  exchanged: ExchangedKey;
}

function join(
  key: Key,
  given: unknown,
  exchanged: ExchangedKey | undefined,
  { isOlder = false, replaces = false },
): Join {
  const known = readMarks(exchanged?.apart ?? "");
  const slot = rowsOf(given, formOf(key));
  const device = replaces ? null : presentRows(key);
  const lost = timesLost(key);
  const isKnown = exchanged && lost <= (exchanged.lost ?? 0);
  const last = isKnown ? exchangedIn(readMarks(exchanged.rows)) : null;
  if (!slot) {
    // all of the phone's rows are still to be sent
    const rows = device ?? new Map();
    return {
      key,
      exchanged: { ...NOTHING, ...(lost && { lost }), apart: exchanged?.apart ?? "" },
      device: rows,
      other: rows,
      last,
    };
  }
  const takesNoPart = (id: string, row: unknown) => isApart(key, known, id, row);
  const { rows, kept } = reconcile({
    key,
    device,
    other: slot,
    last,
    isOlder,
    isRecord: formOf(key) === "record",
    isApart: takesNoPart,
    keeps: key === "workers" ? hasRecords : isNeverDeleted(key) ? () => true : undefined,
  });
  const joined = key === "portfolio" ? eachPostOnce(rows) : rows;

  const apart = new Map<string, string>();
  const shared: Rows = new Map();
  for (const [id, row] of joined) {
    const mark = known.get(rowMark(id));
    if (kept.has(id)) apart.set(rowMark(id), contentMark(row));
    else if (slot.has(id) || !takesNoPart(id, row)) shared.set(id, row);
    else if (mark) apart.set(rowMark(id), mark);
  }
  // a list that is only ever replaced is never joined part by part
  const marks = replaces ? contentsOf(slot) : marksOf(key, slot, last ?? undefined);
  const isSent = !hasChanged(shared, exchangedIn(marks), key);
  const isNews = !sameRows(joined, device ?? new Map());
  const value = fromRows(joined, formOf(key));
  return {
    key,
    value: isNews ? value : undefined,
    exchanged: {
      ...(lost && { lost }),
      rows: marksText(marks),
      apart: marksText(apart),
      same: isSent ? (isNews ? fingerprint(JSON.stringify(value)) : present(key).print) : "",
    },
    device: device ?? new Map(),
    other: slot,
    last,
  };
}

/**
 * A ledger that comes in is complete and must not be built a second time. Documents that come without one get theirs
 * built from them.
 */
function stampLedger(news: readonly Join[]): boolean {
  const ledger = news.find(({ key }) => key === "ledger");
  if (ledger) return AppDB.putAny("ledgerVersion", versionOfJoined(ledger.device), { refused: "" });
  const hasLedger = !["[]", null].includes(present("ledger").text);
  if (news.some(({ key }) => DOCUMENTS.includes(key)) && !hasLedger) AppDB.remove("ledgerVersion");
  return true;
}

const textOrNull = (value: unknown): string | null => (typeof value === "string" && value ? value : null);
