import { SLOT_KEYS } from "../public/common/backup-keys.ts";
import { FIELDS } from "../public/common/chat-content.ts";
import {
  type Fields,
  type Kind,
  list,
  number,
  oneOf,
  optional,
  part,
  plain,
  record,
  type Taken,
  take,
  text,
  valuesOf,
  whole,
} from "./fields.ts";

/**
 * All that the servers take from outside: the fields of each route, be they in its address or its body, and of each
 * message to the chat relay. Nobody reads a request by another way. Lengths are in UTF-16 units.
 */

const id = text(100);
const name = text(80);
const phone = text(40);
/** A public id, a number or a name, as somebody typed it. */
const person = text(200);
/** The names of a folder, an item and its unit may stand in one. */
const itemKey = whole(2000);
const time = text(50);

/** What a chat message says, each field as long as `FIELDS` has it. */
const said = {
  ...(Object.fromEntries(Object.entries(FIELDS).map(([field, { keep }]) => [field, keep])) as {
    [Name in keyof typeof FIELDS]: Kind<ReturnType<(typeof FIELDS)[Name]["keep"]>>;
  }),
  lat: plain,
  lng: plain,
};
const sent = { to: person, name, type: text(30), messageId: id, ...said };

const change = {
  type: text(20),
  collection: whole(200),
  recordId: whole(500),
  data: record,
  since: time,
};

const visibility = oneOf("public", "private", "personal");
const readers = list(100, text(100));
const slides = list(10, part({ id }));

export const ROUTES = {
  "GET /health": {},
  "POST /auth/login": { identifier: person, password: whole(1000) },
  "POST /auth/register": { phone, password: whole(1000), name },
  "POST /auth/otp/request": { phone },
  "POST /auth/otp/verify": { phone, code: text(20) },

  "POST /teams": { name },
  "POST /teams/join": { code: text(50) },
  "GET /teams/mine": {},
  "POST /teams/:team/regen-invite": { team: id },
  "GET /team/:team/sync/pull": { team: id, since: time },
  "POST /team/:team/sync/operations": { team: id, ...change },
  "POST /sync/operations": change,

  "GET /online/health": {},
  "POST /online/backup/push": {
    since: optional((value) => (value === null ? null : time(value))),
    // the price list is the administrator's
    collections: valuesOf([...SLOT_KEYS, "categories"]),
  },
  "GET /online/backup/pull": { since: time, officialSince: time },

  "GET /online/feed": {},
  "POST /online/media": { data: whole(780_000, "MEDIA_TOO_LARGE"), type: text(20), mime: text(100) },
  "GET /online/media/:id": { id },
  "POST /online/feed/posts": {
    name,
    title: text(120),
    text: text(4000),
    visibility,
    privateUsers: readers,
    media: slides,
  },
  "PUT /online/feed/posts/:id": {
    id,
    title: optional(text(120)),
    text: optional(text(4000)),
    visibility,
    privateUsers: readers,
    media: slides,
  },
  "DELETE /online/feed/posts/:id": { id },
  "POST /online/feed/comments": { postId: itemKey, itemId: itemKey, text: text(1000) },
  "DELETE /online/feed/comments/:id": { id },
  "POST /online/feed/quotes": { itemId: itemKey, price: number, note: text(500) },
  "DELETE /online/feed/quotes/:id": { id },
  "POST /online/feed/engage": { postId: id, kind: text(20), name, emoji: text(50), text: text(1000) },
  "GET /online/chat": {},
  "POST /online/chat": { text: text(2000) },

  "POST /online/social/register": { name, phone },
  "GET /online/social/lookup": { q: person, id: person },
  "GET /online/social/lookup/:q": { q: person },
  "POST /online/social/friends/request": { toPublicId: person, name },
  "GET /online/social/friends": {},
  "POST /online/social/friends/accept": { id },
  "POST /online/social/friends/reject": { id },
  "GET /online/social/friends/remove": { peer: person },
  "GET /online/social/dm": { peer: person },
  "POST /online/social/dm": { toPublicId: person, name, text: said.text },
  "GET /online/social/dm/send": sent,
  "POST /online/social/dm/send": sent,
  "GET /online/social/dm/ack": { peer: person },
  "POST /online/social/file": { ...sent, fileData: whole(30_000_100, "FILE_TOO_LARGE") },
  "GET /online/social/file/:id": { id },
  "GET /online/social/announce": {},
  "GET /online/social/offline": {},
  "POST /online/social/offline": { token: text(10_000) },
} satisfies Record<string, Fields>;

export type Route = keyof typeof ROUTES;
export type Given<R extends Route> = Taken<(typeof ROUTES)[R]>;

/** What a request to the route says. */
export const given = <R extends Route>(
  route: R,
  { params, body, query }: { params: unknown; body: unknown; query: unknown },
): Given<R> => take<Fields>(ROUTES[route], params, body, query) as Given<R>;

/** The route's method and its path, as an Express application takes them. */
export function wayOf(route: Route): { method: "get" | "post" | "put" | "delete"; path: string } {
  const [method, path] = route.split(" ") as [string, string];
  return { method: method.toLowerCase() as "get", path };
}

/** What each message to the chat relay holds beside its `type`. */
export const FRAMES = {
  hello: { token: text(10_000), userId: text(200), name: text(100), avatar: text(500) },
  ping: {},
  msg: { id: whole(200), to: whole(200), msgType: text(30), ...said, at: plain },
  delete: { id: whole(200), to: whole(200), scope: optional(text(20)) },
  // the other side gets the text as it was sent
  edit: { id: whole(200), to: whole(200), text: text(200_000), at: plain },
} satisfies Record<string, Fields>;

/** What one account may keep on the servers. Whoever has more is refused, and his phone keeps what it has. */
export const MOST_KEPT = {
  /** Bytes of the backup slot: a phone's whole store holds some ten million, and what it gave up for room stays here. */
  backup: 100_000_000,
  /** Characters of uploaded photos and videos. */
  media: 200_000_000,
  /** Bytes of all the workshops that he has founded. */
  workshops: 64_000_000,
  workshopCount: 50,
  /** Bytes of what he has changed outside a workshop. */
  ownChanges: 64_000_000,
  /** Bytes of the files that he has sent to friends. */
  files: 2_000_000_000,
  /** Characters of files among the relay's latest messages. */
  relayedFiles: 30_000_000,
  /** Friend requests that nobody has answered. */
  requests: 500,
} as const;

/** Of what few look back at, the newest of each account stay: nothing new is refused for the old. */
export const NEWEST_KEPT = { comments: 2000, quotes: 2000, answeredRequests: 500 } as const;
