import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { type ChatMessage, holdsFile, withoutFile } from "../social/chat-records.ts";
import { giveUp } from "./given-up.ts";
import { FULL_AT, OTHERS_KEYS, othersEntries, storeSize, withoutEntries } from "./others-texts.ts";
import { restoreTexts, touchKey } from "./safe-copy.ts";

/**
 * What is given up when the store is full: first what others wrote, then pictures, never amounts, dates, notes or any
 * text of the user's own. No more goes than a write needs, and nothing for one that does not fit all the same.
 */

/** What may be given up for a write: nothing, others' texts alone, or the user's old pictures as well. */
export type Worth = "nothing" | "others" | "pictures";

/** Texts by key; null for one that is removed. */
export type Texts = ReadonlyMap<string, string | null>;
type Values = ReadonlyMap<string, unknown>;

export type Kind = "others" | "copies" | "files" | "pictures";

/** The things of one kind: how many there are, and the values that change when the first so many of them go. */
interface Kept {
  count: number;
  without(count: number): Values;
}

interface Step {
  kind: Kind;
  keys: readonly string[];
  find(values: Values): Kept;
  /** So much goes at once, as a part of all: the next write then finds its room. */
  atOnce?: number;
}

/** Texts that can be fetched or made anew. */
const COPIES = ["qa_media_cache", "portfolioCache", "pelmaro_online_feed", "_bridge_last_push"];

const STEPS: readonly Step[] = [
  { kind: "others", keys: COPIES, find: wholeTexts, atOnce: 1 },
  { kind: "others", keys: OTHERS_KEYS, find: othersTexts, atOnce: 1 / 8 },
  {
    kind: "copies",
    keys: ["portfolio", "jobs", "savedInvoices", "payments", "ledger"],
    find: (values) => bodies(values, copiesIn(values)),
  },
  { kind: "files", keys: ["appChatMessages"], find: chatFiles },
  {
    kind: "pictures",
    keys: ["payments", "ledger", "jobs", "savedInvoices"],
    find: (values) => bodies(values, picturesIn(values)),
  },
];

/**
 * Stores these texts, all or none. Answers the keys that had to give something up for it, with what that was at worst;
 * null when they do not fit all the same.
 */
export function storeTexts(texts: Texts, worth: Worth): ReadonlyMap<string, Kind> | null {
  const before = new Map<string, string | null>();
  const attempt = (given: Texts): boolean => {
    const wanted = new Map([...before, ...texts, ...given]);
    for (const key of wanted.keys()) {
      if (before.has(key)) continue;
      touchKey(key);
      before.set(key, localStorage.getItem(key));
    }
    return !restoreTexts([...wanted].filter(([key, text]) => localStorage.getItem(key) !== text)).length;
  };
  const lessened = new Map<string, Kind>();
  if (attempt(new Map())) return lessened;

  let given = new Map<string, string | null>([[FULL_AT, String(storeSize())]]);
  const present = (key: string) => {
    const known = [given, texts, before].find((one) => one.has(key));
    return known ? (known.get(key) ?? null) : localStorage.getItem(key);
  };
  const steps = STEPS.filter(({ kind }) => worth === "pictures" || (worth === "others" && kind === "others"));
  for (const { kind, keys, find, atOnce = 0 } of steps) {
    // read anew each time: giving up changes the records
    const held = keys.map((key) => [key, present(key)] as const);
    const found = () => find(new Map(held.map(([key, text]) => [key, parsed(text)])));
    const { count } = found();
    if (!count) continue;
    const without = (some: number) => new Map([...given, ...textsOf(found().without(some))]);
    const fewest = leastThat((some) => attempt(without(some)), count, Math.ceil(count * atOnce));
    const rest = without(fewest ?? count);
    for (const [key, text] of rest) if (text !== given.get(key)) lessened.set(key, kind);
    if (fewest !== null && attempt(rest)) return lessened;
    given = rest;
  }
  const lost = restoreTexts([...before].filter(([key, text]) => localStorage.getItem(key) !== text));
  if (lost.length) console.error("[AppDB] not put back", lost);
  return null;
}

/** The newest pictures stay even when all that can go does. */
const LAST = 2;

/** Gives up all that can go; answers the keys that it was taken from, and how many characters it had. */
export function giveUpAll(): { keys: string[]; freed: number } {
  const size = storeSize();
  const changed = new Set<string>();
  for (const { kind, keys, find } of STEPS) {
    const kept = find(new Map(keys.map((key) => [key, parsed(localStorage.getItem(key))])));
    const count = kind === "pictures" ? kept.count - LAST : kept.count;
    if (count <= 0) continue;
    const texts = textsOf(kept.without(count));
    for (const key of texts.keys()) changed.add(key);
    storeTexts(texts, "nothing");
  }
  return { keys: [...changed], freed: size - storeSize() };
}

const textsOf = (values: Values): Map<string, string | null> =>
  new Map([...values].map(([key, value]) => [key, value === undefined ? null : JSON.stringify(value)]));

/** The least number up to `most` that is enough, from `first` on in growing steps; null when all are not. */
function leastThat(isEnough: (count: number) => boolean, most: number, first: number): number | null {
  let few = first ? first - 1 : 0;
  let many = first || 1;
  while (!isEnough(many)) {
    if (many === most) return null;
    few = many;
    many = Math.min(many * 2, most);
  }
  while (many - few > 1) {
    const middle = Math.floor((few + many) / 2);
    if (isEnough(middle)) many = middle;
    else few = middle;
  }
  return many;
}

function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}

function wholeTexts(values: Values): Kept {
  const keys = [...values.keys()].filter((key) => localStorage.getItem(key));
  return {
    count: keys.length,
    without: (count) => new Map(keys.slice(0, count).map((key) => [key, undefined])),
  };
}

function othersTexts(values: Values): Kept {
  const entries = othersEntries(values);
  return { count: entries.length, without: (count) => withoutEntries(values, entries.slice(0, count)) };
}

/** A body that stands inline in a record. */
interface Body {
  key: string;
  owner: Json;
  field: string;
  at: number;
}

const FLAGS: Record<string, string> = { proofImage: "_proofRemoved", dataUrl: "_mediaDropped" };

function bodies(values: Values, found: Body[]): Kept {
  return {
    count: found.length,
    without(count) {
      const gone = found.slice(0, count);
      for (const { owner, field } of gone) giveUp(owner, field, null, FLAGS[field]);
      return new Map(gone.map(({ key }) => [key, values.get(key)]));
    },
  };
}

const isBody = (value: unknown, longer = 0): value is string =>
  typeof value === "string" && value.length > longer && value.startsWith("data:");

/** Those that the media store has as well, and the ledger's copies of payments' proofs. */
function copiesIn(values: Values): Body[] {
  const payments = values.get("payments");
  const proofs = new Set(
    (Array.isArray(payments) ? payments : []).map((payment) => isObject(payment) && payment.proofImage),
  );
  return bodiesIn(values, (owner, field, key) =>
    owner.mediaId
      ? ["dataUrl", "data"].includes(field)
      : key === "ledger" && field === "proofImage" && proofs.has(owner[field]),
  );
}

/** How long a picture is at least that is worth giving up. */
const LONG: Record<string, number> = {
  proofImage: 500,
  ...{ image: 20_000, photo: 20_000, avatar: 20_000, dataUrl: 20_000 },
};

const picturesIn = (values: Values): Body[] =>
  bodiesIn(values, (owner, field) => isBody(owner[field], LONG[field] ?? Number.POSITIVE_INFINITY));

/** The oldest first. */
function bodiesIn(values: Values, isWanted: (owner: Json, field: string, key: string) => boolean): Body[] {
  const found: Body[] = [];
  const look = (key: string, owner: Json, at: number) => {
    for (const [field, value] of Object.entries(owner)) {
      if (isObject(value)) look(key, value, at);
      else if (isBody(value) && isWanted(owner, field, key)) found.push({ key, owner, field, at });
    }
  };
  for (const [key, records] of values) {
    for (const record of Array.isArray(records) ? records.filter(isObject) : []) {
      const { createdAt, date, scheduledAt } = record;
      look(key, record, Date.parse(idText(createdAt || date || scheduledAt)) || 0);
    }
  }
  return found.sort((a, b) => a.at - b.at);
}

/**
 * The files of chats, the oldest first; before them those that the social server has too, then what others sent. One
 * that has still to be sent stays.
 */
function chatFiles(values: Values): Kept {
  const chats = values.get("appChatMessages");
  const waiting = parsed(localStorage.getItem("chatUnsent"));
  const waits = new Set(Array.isArray(waiting) ? waiting.map((entry) => !entry?.arrived && entry?.id) : []);
  const rank = ({ fileUrl, deletedFor, status }: ChatMessage) =>
    fileUrl || deletedFor?.length ? 0 : status === "received" ? 1 : 2;
  const holders = Object.values(isObject(chats) ? chats : {})
    .flatMap((list): ChatMessage[] => (Array.isArray(list) ? list : []))
    .filter((message) => isObject(message) && holdsFile(message) && !waits.has(message.id))
    .sort((a, b) => rank(a) - rank(b) || Date.parse(a.at) - Date.parse(b.at));
  return {
    count: holders.length,
    without(count) {
      for (const message of holders.slice(0, count)) Object.assign(message, withoutFile(message));
      return new Map([["appChatMessages", chats]]);
    },
  };
}
