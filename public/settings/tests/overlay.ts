import { AppDB } from "../../core/store/db.ts";

/** A store in memory, as far as the application uses one. */
function memoryStore(texts: Record<string, string>): Storage {
  const held = new Map(Object.entries(texts));
  return {
    get length() {
      return held.size;
    },
    key: (i) => [...held.keys()][i] ?? null,
    getItem: (key) => held.get(key) ?? null,
    setItem: (key, text) => void held.set(key, String(text)),
    removeItem: (key) => void held.delete(key),
    clear: () => held.clear(),
  };
}

/**
 * Runs a step on other records, laid over the stored ones: those are not touched, also when the page ends in the
 * middle. The step must be over when it returns.
 */
export function onOtherRecords(records: Record<string, unknown>, step: () => void): void {
  AppDB.flush();
  const texts = Object.entries(records).map(([key, value]) => [key, JSON.stringify(value)]);
  const stored = Object.getOwnPropertyDescriptor(globalThis, "localStorage")!;
  Object.defineProperty(globalThis, "localStorage", {
    configurable: true,
    value: memoryStore(Object.fromEntries(texts)),
  });
  AppDB.invalidate();
  try {
    step();
  } finally {
    AppDB.dropPending();
    Object.defineProperty(globalThis, "localStorage", stored);
    AppDB.invalidate();
  }
}
