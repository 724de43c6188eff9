/*
 * Takes photos and videos that signed-in users upload as data addresses, keeps each user within an
 * allowance, and serves the files by id with no sign-in. An upload first makes room, then is
 * stored as JSON text under a fresh id; a fetch turns that text back into bytes and sends them
 * whole or as one range. Posts are tied in twice: their media ids protect uploads from removal,
 * and the returned function reduces a post's entries to the author's own uploads.
 */
import { randomInt } from "node:crypto";
import type { Request, Response } from "express";
import { text } from "../../public/common/chat-content.ts";
import { Refusal } from "../fields.ts";
import { given, MOST_KEPT } from "../takes.ts";
import { now, PREFIX, type Router } from "./http.ts";
import type { OnlineMedia, PostMedia, Raw } from "./records.ts";
import type { PackStore } from "./store.ts";

const FULL = "جای عکسها و ویدیوهای تو روی سرور پر است. چند نمونه کار قدیمی را حذف کن و دوباره بفرست.";
/** So long a new upload may wait for the post that names it. */
const UNPOSTED_MS = 86_400_000;
/**
 * An id's data is not replaced once stored, so a cached copy cannot go stale; it can outlive the
 * removal of the upload, though.
 */
const YEAR = "public, max-age=31536000, immutable";

/** Nothing in an uploaded file runs, whatever it is and however it is opened. */
const HARMLESS = {
  "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox",
  "X-Content-Type-Options": "nosniff",
};

/** The routes of uploaded photos and videos. Answers which of a post's entries are its author's own uploads. */
export function mediaRoutes({ app, signedIn }: Router, { media, posts }: PackStore) {
  /** Past the allowance, what no post shows any more makes room. */
  const makeRoom = (userId: string, size: number): void => {
    const sizeOf = (items: readonly OnlineMedia[]) =>
      items.reduce((sum, { data }) => sum + (data?.length ?? 0), 0);
    const own = media.under(userId);
    if (sizeOf(own) + size <= MOST_KEPT.media) return;
    const shown = new Set(posts.under(userId).flatMap((post) => post.media?.map(({ id }) => id) ?? []));
    // ISO texts in UTC sort by time, so they compare as strings below.
    const latest = new Date(Date.now() - UNPOSTED_MS).toISOString();
    const gone = own.filter(({ id, at }) => !shown.has(id) && at < latest);
    // Checked before anything is removed: a refused upload costs the user no older file.
    if (sizeOf(own) - sizeOf(gone) + size > MOST_KEPT.media) throw new Refusal(FULL, 413);
    media.remove(gone.map(({ id }) => id));
  };

  signedIn("POST /online/media", ({ given: { data, type, mime }, caller }) => {
    if (!/^data:(image|video)\//i.test(data)) throw new Refusal("INVALID_MEDIA");
    makeRoom(caller.id, data.length);
    const item: OnlineMedia = {
      id: freeId(media),
      from: caller.id,
      type: type === "video" ? "video" : "image",
      mime,
      data: Buffer.from(JSON.stringify(data)),
      at: now(),
    };
    media.set(item.id, item);
    const { data: _, from: __, ...known } = item;
    return { media: known };
  });

  app.get(`${PREFIX}/media/:id`, (request, response) => {
    const item = media.get(given("GET /online/media/:id", request).id);
    const file = item?.data && decoded(item.data);
    if (file) sendFile(request, response, file);
    else response.status(404).end();
  });

  return (entries: readonly { id: string }[], userId: string): PostMedia[] =>
    entries.flatMap(({ id }) => {
      const item = media.get(id);
      // Unknown ids and other people's uploads drop out without an error.
      return item?.from === userId ? [{ id, type: item.type, mime: item.mime ?? "" }] : [];
    });
}

function freeId(media: { get(id: string): unknown }): string {
  // whoever knows the id can fetch the file
  const random = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, "0");
  // The padding keeps six places: a draw of 35 gives "00000z".
  const id = `m_${Date.now().toString(36)}_${random}`;
  return media.get(id) ? freeId(media) : id;
}

interface MediaFile {
  type: string;
  body: Buffer;
}

function decoded(data: Raw): MediaFile | null {
  const [, type, payload] = /^data:([^;]*);base64,([\s\S]*)$/i.exec(text(JSON.parse(data.toString()))) ?? [];
  if (!type || payload === undefined) return null;
  // The type is the uploader's own text and ends up in a header, so anything but a bare image or
  // video type goes out as plain bytes.
  const isPlain = /^(image|video)\/[\w.+-]+$/i.test(type);
  return { type: isPlain ? type : "application/octet-stream", body: Buffer.from(payload, "base64") };
}

function sendFile(request: Request, response: Response, { type, body }: MediaFile): void {
  response.set({ ...HARMLESS, "Cache-Control": YEAR, "Accept-Ranges": "bytes" });
  response.setHeader("Content-Type", type);
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? "") ?? [];
  const send = (part: Buffer) => response.setHeader("Content-Length", part.length).end(part);
  // No range, or a form not read here such as several ranges, gets the whole file.
  if (first === undefined || last === undefined) {
    send(body);
    return;
  }
  const end = body.length - 1;
  // Of 1000 bytes, "bytes=-200" gives 800 to 999, and "bytes=900-5000" gives 900 to 999. The test
  // is on text, so a first of "0" counts as given.
  const from = first ? Number(first) : last ? Math.max(0, body.length - Number(last)) : 0;
  const to = first && last ? Math.min(Number(last), end) : end;
  if (from > to) {
    response.status(416).set("Content-Range", `bytes */${body.length}`).end();
    return;
  }
  response.status(206).set("Content-Range", `bytes ${from}-${to}/${body.length}`);
  send(body.subarray(from, to + 1));
}
