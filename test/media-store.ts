import { mock } from "node:test";
import { type MediaRecord, PelmaroMedia } from "../public/media/media-store.ts";

/** Stands in for the phone's media store, which needs a browser; answers what it holds. */
export function heldMedia(tracker = mock): Map<string, MediaRecord> {
  const held = new Map<string, MediaRecord>();
  let ids = 0;
  tracker.method(PelmaroMedia, "put", async (blob: Blob) => {
    const record = { id: `media_${ids++}`, size: 1, mime: "", blob };
    held.set(record.id, record);
    return record;
  });
  tracker.method(PelmaroMedia, "get", async (id: string) => held.get(id) ?? null);
  tracker.method(PelmaroMedia, "remove", async (id: string) => held.delete(id));
  return held;
}
