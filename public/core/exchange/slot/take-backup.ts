import { BACKUP_KEYS } from "../../../common/backup-keys.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import type { LedgerEntry } from "../../../common/records.ts";
import { COLLECTIONS, TEAM_EXCHANGED, WORKER_RECORDS } from "../../../common/team-collections.ts";
import { setText, takeText } from "../../../common/texts.ts";
import { eachPostOnce } from "../../community/merge-posts.ts";
import { editableSettings } from "../../invoices/edit-settings.ts";
import { ACCOUNT_KEYS, isAccountKey, LEDGER_VERSION } from "../../ledger/keys.ts";
import { AppDB, type PutOptions } from "../../store/db.ts";
import { withinShare } from "../../store/others-texts.ts";
import { forgetReturned } from "../../trash/restore.ts";
import { conflictsIn, type JoinedKey } from "../conflicts.ts";
import { timesLost } from "../lost.ts";
import {
  contentMark,
  contentsOf,
  exchangedIn,
  hasChanged,
  isNeverDeleted,
  marksOf,
  marksText,
  readMarks,
  rowMark,
} from "../marks.ts";
import { partsOf } from "../parts.ts";
import { reconcile } from "../reconcile.ts";
import { fromRows, type Rows, rowsOf, sameRows } from "../rows.ts";
import { noteUnsettled } from "../settle.ts";
import { removeRecordsOfGone, storeRecords, withListsOf } from "../worker-records.ts";
import { isPutAside } from "../workshop/guest.ts";
import { ownPrint, printOf, takeSharedState } from "../workshop/team-state.ts";
import {
  type ExchangedKey,
  exchangeOf,
  formOf,
  isApart,
  type Key,
  NONE_YET,
  NOTHING,
  present,
  presentRows,
  saveExchange,
  withoutEmpty,
} from "./exchanged.ts";
import { OFFICIAL_WAITS } from "./incomplete.ts";
import { lastOfFile, noteJoined, onceIn, restoredMarks } from "./older-file.ts";

/** What a pull of the slot has brought, joined with the phone's records and stored. */

/** The accounts agree with each other, and with what the workers were paid: all of them are stored or none. */
const ACCOUNTS: readonly Key[] = [...ACCOUNT_KEYS, "workers"];
const GROUPS: readonly (readonly Key[])[] = [
  ACCOUNTS,
  ...BACKUP_KEYS.filter((key) => !ACCOUNTS.includes(key)).map((key) => [key]),
];

const DOCUMENTS: readonly Key[] = ["jobs", "savedInvoices", "payments"];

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
  const before = exchangeOf(user) ?? NONE_YET;
  const at = textOrNull(answer.at);
  const officialAt = textOrNull(answer.officialAt);
  const keys = { ...before.keys };
  let { team } = before;
  let isNew = false;
  const file = restoredMarks();
  const hasFile = Object.keys(file).length > 0;
  const meetsFile = hasFile && at !== null;

  const take = (joins: readonly Join[]) => {
    const news = joins.filter((join) => join.value !== undefined);
    const accounts = joins.filter(({ key }) => isAccountKey(key));
    const conflicts = accounts.length ? conflictsIn(accounts) : null;
    // a new phone has no pictures of its own to lose, and the slot may hold more of them than it has room for
    const options = { refused: "", keepPictures: joins.some(({ device }) => device.size > 0) };
    const hasRoom = AppDB.atomically(
      () =>
        ((!news.length && !conflicts) || noteUnsettled(conflicts)) &&
        news.every((join) => storeTaken(join, options)) &&
        stampLedger(news),
    );
    for (const { key, exchanged, isSent } of joins) {
      // read back as every later page will read it
      AppDB.invalidate(key);
      keys[key] = hasRoom
        ? { ...exchanged, same: isSent ? present(key).print : "" }
        : { ...NOTHING, ...keys[key], missed: true };
    }
    isNew ||= hasRoom && news.length > 0;
  };

  if (at !== since) {
    const slot = isObject(answer.collections) ? answer.collections : {};
    const isOlder = before.at !== null && (at === null || at < before.at);
    const given = (key: string) => (Object.hasOwn(slot, key) ? slot[key] : null);
    const wasThere = hasFile ? onceIn(slot, before) : undefined;
    const lists = rowsOf(given(WORKER_RECORDS), "list") ?? new Map();
    for (const group of GROUPS) {
      if (group.some(isPutAside)) {
        // his own books get it when they are back on the phone
        for (const key of group) keys[key] = { ...NOTHING, ...keys[key], missed: true };
        continue;
      }
      const joins: Join[] = [];
      for (const key of group) {
        const records = key === "workers" ? { lists, ledger: ledgerOf(joins) } : {};
        joins.push(
          join(key, given(key), keys[key], {
            isOlder,
            file: meetsFile ? file[key] : undefined,
            wasThere,
            ...records,
          }),
        );
      }
      take(joins);
    }
    // it speaks of the books that have just come
    if (!isPutAside(TEAM_EXCHANGED) && !COLLECTIONS.some((key) => keys[key]?.missed)) {
      const shared = given(TEAM_EXCHANGED);
      const print = printOf(shared);
      team = print === team || takeSharedState(shared, ownPrint() === team) ? print : undefined;
    }
  }
  const official = answer.officialCategories;
  if (Array.isArray(official) && official.length) {
    const offered = join("categories", official, keys.categories, {
      replaces: list !== "joins",
      file: file.categories,
    });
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
  const isNoted = saveExchange(user, { at, officialAt, keys, team });
  if (isNoted && meetsFile) forgetReturned();
  if (isNoted && hasFile) noteJoined((key) => !keys[key]?.missed);
  return isNew;
}

function storeTaken({ key, value, device }: Join, options: PutOptions): boolean {
  if (key === "workers") {
    const whole = (value as Json[]).map((worker) => ({ records: {}, ...worker }));
    removeRecordsOfGone((device as Map<string, Json>).values(), whole);
    const workers = storeRecords(whole, options);
    return !!workers && AppDB.putAny(key, workers, options);
  }
  const values = new Map([[key as string, value]]);
  return [...(isNeverDeleted(key) ? withinShare(values) : values)].every(([name, one]) =>
    AppDB.putAny(name, one, options),
  );
}

interface Join extends JoinedKey {
  key: Key;
  /** Absent when the phone has it already. */
  value?: unknown;
  exchanged: ExchangedKey;
  /** Nothing of it waits to be sent. */
  isSent: boolean;
}

/** What a phone holds without its user having chosen it gives way to what he has chosen on another. */
const UNTOUCHED: Partial<Record<Key, () => object>> = {
  invoiceSettings: () => editableSettings({}),
};

interface JoinOptions {
  isOlder?: boolean;
  replaces?: boolean;
  /** Marks of the rows as a restored file has brought them. */
  file?: string;
  /** Whether the slot has once held a row that a file brings. */
  wasThere?(id: string): boolean;
  /** Of the workers: what each of them worked and was paid. */
  lists?: Rows;
  /** The ledger as it is from now on. */
  ledger?: readonly LedgerEntry[];
}

function join(
  key: Key,
  given: unknown,
  exchanged: ExchangedKey | undefined,
  { isOlder = false, replaces = false, file, wasThere = () => false, lists, ledger = [] }: JoinOptions,
): Join {
  const known = readMarks(exchanged?.apart ?? "");
  // a slot that is there has no such list as long as its user had none
  const slot = rowsOf(given ?? (file && formOf(key) === "list" ? [] : null), formOf(key));
  if (slot && lists) {
    withListsOf(slot, lists);
    withoutEmpty(slot);
  }
  const device = replaces ? null : presentRows(key);
  const lost = timesLost(key);
  const isKnown = exchanged && lost <= (exchanged.lost ?? 0);
  const common = isKnown ? readMarks(exchanged.rows) : null;
  const last =
    slot && file
      ? lastOfFile(key, common ?? new Map(), readMarks(file), { device: device ?? new Map(), slot, wasThere })
      : common && exchangedIn(common);
  if (!slot) {
    // all of the phone's rows are still to be sent
    const rows = device ?? new Map();
    return {
      key,
      exchanged: { ...NOTHING, ...(lost && { lost }), apart: marksText(known) },
      isSent: false,
      device: rows,
      other: rows,
      last,
    };
  }
  const takesNoPart = (id: string, row: unknown) => isApart(key, known, id, row);
  const isFirst = !last && !!device?.size && !!slot.size;
  const sound = (rows: Rows): Rows =>
    lists && !common?.size ? withoutUnbooked(rows, ledger) : isFirst ? chosen(key, rows) : rows;
  const { rows, kept } = reconcile({
    key,
    device: device && sound(device),
    other: sound(slot),
    last,
    isOlder,
    isRecord: formOf(key) === "record",
    othersFirst: formOf(key) === "single",
    isApart: takesNoPart,
    keeps: isNeverDeleted(key) ? () => true : undefined,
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
      same: "",
    },
    isSent,
    device: device ?? new Map(),
    other: slot,
    last,
  };
}

const ledgerOf = (joins: readonly Join[]): LedgerEntry[] => {
  const joined = joins.find(({ key }) => key === "ledger");
  return (joined?.value ?? [...(joined?.device.values() ?? [])]) as LedgerEntry[];
};

/**
 * Where nothing tells which side has changed a worker's records, the ledger does: what was paid, and put right or taken
 * back on one phone since, stands there as it was left. The other phone's record of before is over.
 */
function withoutUnbooked(workers: Rows, ledger: readonly LedgerEntry[]): Rows {
  const over = new Set(ledger.flatMap(({ id, voided, voidReason }) => (voided && !voidReason ? [id] : [])));
  const isOver = (one: unknown) => isObject(one) && over.has(idText(one.ledgerId));
  const left = (worker: unknown): unknown => {
    if (!isObject(worker) || !isObject(worker.records)) return worker;
    const lists = Object.entries(worker.records as Record<string, unknown[]>).map(([kind, list]) => [
      kind,
      list.some(isOver) ? list.filter((one) => !isOver(one)) : list,
    ]);
    return { ...worker, records: Object.fromEntries(lists) };
  };
  return new Map([...workers].map(([id, worker]) => [id, left(worker)]));
}

/** Settings without what nobody has chosen; what belongs together stays or goes together. */
function chosen(key: Key, rows: Rows): Rows {
  const untouched = UNTOUCHED[key]?.() as Json | undefined;
  if (!untouched) return rows;
  const chosenIn = (settings: Json): Json => {
    const isChosen = (field: string) =>
      field in settings && JSON.stringify(settings[field]) !== JSON.stringify(untouched[field]);
    const parts = [...partsOf(settings, key).values()].filter(({ fields }) => fields.some(isChosen));
    const fields = parts.flatMap((part) => part.fields.filter((field) => field in settings));
    return Object.fromEntries(fields.map((field) => [field, settings[field]]));
  };
  return new Map([...rows].map(([id, row]) => [id, chosenIn(row as Json)]));
}

/**
 * A ledger that comes in is complete and must not be built a second time. Documents that come without one get theirs
 * built from them.
 */
function stampLedger(news: readonly Join[]): boolean {
  const ledger = news.find(({ key }) => key === "ledger");
  if (ledger) return AppDB.putAny("ledgerVersion", LEDGER_VERSION, { refused: "" });
  const hasLedger = !["[]", null].includes(present("ledger").text);
  if (news.some(({ key }) => DOCUMENTS.includes(key)) && !hasLedger) AppDB.remove("ledgerVersion");
  return true;
}

const textOrNull = (value: unknown): string | null => (typeof value === "string" && value ? value : null);
