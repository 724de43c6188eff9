/** The phone's key-value store for tests in Node: in memory, with a size limit that a test can lower. */
import { AppDB } from "../public/core/store/db.ts";

class MemoryStore {
  #texts = new Map<string, string>();
  /** Characters that fit in all, keys included. */
  limit = 5_000_000;
  writes = 0;

  get length() {
    return this.#texts.size;
  }
  key(index: number) {
    return [...this.#texts.keys()][index] ?? null;
  }
  getItem(key: string) {
    return this.#texts.get(key) ?? null;
  }
  /** Characters held, keys included; without those of one key. */
  size(without?: string) {
    let size = 0;
    for (const [key, text] of this.#texts) if (key !== without) size += key.length + text.length;
    return size;
  }
  setItem(key: string, value: string) {
    const text = String(value);
    if (this.size(key) + key.length + text.length > this.limit)
      throw new DOMException("full", "QuotaExceededError");
    this.writes++;
    this.#texts.set(key, text);
  }
  removeItem(key: string) {
    this.#texts.delete(key);
  }
  clear() {
    this.#texts.clear();
  }
}

export const phone = new MemoryStore();
/** The texts of the alerts and questions shown since the last `seed`. */
export const alerts: string[] = [];

Object.assign(globalThis, {
  localStorage: phone,
  sessionStorage: new MemoryStore(),
  alert: (text: string) => void alerts.push(text),
  // declined, but where a test answers otherwise
  confirm: (text: string) => !alerts.push(text),
});

/** The store as records come into it from older versions and other devices: of any shape, under any key. */
export const anyStore = AppDB as any;

/** Starts a test on a store that holds just these records. Texts are stored as they are. */
export function seed(records: Record<string, unknown> = {}): void {
  AppDB.dropPending();
  AppDB.invalidate();
  phone.clear();
  phone.limit = 5_000_000;
  phone.writes = 0;
  alerts.length = 0;
  Object.assign(globalThis, { __pelmaroQuotaSoftWarned: undefined });
  for (const [key, value] of Object.entries(records)) {
    phone.setItem(key, typeof value === "string" ? value : JSON.stringify(value));
  }
}

/** What is stored under a key, parsed afresh. */
export function stored<T = unknown>(key: string): T {
  return JSON.parse(phone.getItem(key) ?? "null");
}
