import { randomInt } from "node:crypto";
import type { Request, Response } from "express";
import { now, PREFIX, Refusal, type Router, textOf } from "./http.ts";
import type { OnlineMedia, PostMedia, Raw } from "./records.ts";
import type { PackStore } from "./store.ts";

const MOST = 780_000;
const YEAR = "public, max-age=31536000, immutable";

/** Nothing in an uploaded file runs, whatever it is and however it is opened. */
const HARMLESS = {
  "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox",
  "X-Content-Type-Options": "nosniff",
};

/** The routes of uploaded photos and videos. Answers which of a post's entries are its author's own uploads. */
export function mediaRoutes({ app, signedIn }: Router, { media, save }: PackStore) {
  signedIn("post", "/media", ({ body, caller }) => {
    const data = textOf(body.data);
    if (!/^data:(image|video)\//i.test(data)) throw new Refusal("INVALID_MEDIA");
    if (data.length > MOST) throw new Refusal("MEDIA_TOO_LARGE");
    const item: OnlineMedia = {
      id: freeId(media),
      from: caller.id,
      type: body.type === "video" ? "video" : "image",
      mime: textOf(body.mime, 100),
      data: Buffer.from(JSON.stringify(data)),
      at: now(),
    };
    media.set(item.id, item);
    save();
    const { id, type, mime, at } = item;
    return { media: { id, type, mime, at } };
  });

  app.get(`${PREFIX}/media/:id`, (request, response) => {
    const item = media.get(String(request.params.id));
    const file = item?.data && decoded(item.data);
    if (file) sendFile(request, response, file);
    else response.status(404).end();
  });

  return (entries: unknown, userId: string): PostMedia[] =>
    (Array.isArray(entries) ? entries : []).slice(0, 10).flatMap((entry) => {
      const id = textOf(entry?.id);
      const item = media.get(id);
      return item?.from === userId ? [{ id, type: item.type, mime: item.mime ?? "" }] : [];
    });
}

function freeId(media: { get(id: string): unknown }): string {
  // whoever knows the id can fetch the file
  const random = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, "0");
  const id = `m_${Date.now().toString(36)}_${random}`;
  return media.get(id) ? freeId(media) : id;
}

interface MediaFile {
  type: string;
  body: Buffer;
}

function decoded(data: Raw): MediaFile | null {
  const [, type, payload] =
    /^data:([^;]*);base64,([\s\S]*)$/i.exec(textOf(JSON.parse(data.toString()))) ?? [];
  if (!type || payload === undefined) return null;
  const isPlain = /^(image|video)\/[\w.+-]+$/i.test(type);
  return { type: isPlain ? type : "application/octet-stream", body: Buffer.from(payload, "base64") };
}

function sendFile(request: Request, response: Response, { type, body }: MediaFile): void {
  response.set({ ...HARMLESS, "Cache-Control": YEAR, "Accept-Ranges": "bytes" });
  response.setHeader("Content-Type", type);
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? "") ?? [];
  const send = (part: Buffer) => response.setHeader("Content-Length", part.length).end(part);
  if (first === undefined || last === undefined) {
    send(body);
    return;
  }
  const end = body.length - 1;
  const from = first ? Number(first) : last ? Math.max(0, body.length - Number(last)) : 0;
  const to = first && last ? Math.min(Number(last), end) : end;
  if (from > to) {
    response.status(416).set("Content-Range", `bytes */${body.length}`).end();
    return;
  }
  response.status(206).set("Content-Range", `bytes ${from}-${to}/${body.length}`);
  send(body.subarray(from, to + 1));
}
