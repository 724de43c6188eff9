import { isObject, type Json } from "../../common/json.ts";
import { phoneKey } from "../../common/phone-number.ts";
import { publish } from "../../common/publish.ts";
import { storedText } from "../store/whole-store.ts";
import { PelmaroAPIConfig } from "./api-config.ts";
import { refusalOf } from "./auth-service.ts";
import { applyFriends, type FriendLists } from "./friends.ts";
import { changeProfile, myProfile } from "./profile.ts";
import { bearer, getSession, heedRefusal, sessionToken } from "./session.ts";

/**
 * The social side of the servers: the public id that others find the user by, friends, direct messages, presence. The
 * server knows who asks by the session's token alone.
 */

export interface Identity {
  publicId: string;
  registered: boolean;
  /** Without a session the id is the phone's own and may still change. */
  offline?: true;
}

/** A server takes 16 KB of address and headers; what makes a longer address travels in the body. */
const MOST_ADDRESS = 14_000;

const url = (route: string, query: Record<string, string> = {}) => {
  const text = new URLSearchParams(query).toString().replaceAll("+", "%20");
  return PelmaroAPIConfig.url(`online/social/${route}${text && `?${text}`}`);
};

/** The public id that this phone makes: always the same for the same account. */
export function makeId(seed: string): string {
  let hash = 2_166_136_261;
  // the product is rounded as a floating-point number: stored ids were made so
  for (let i = 0; i < seed.length; i++) hash = ((hash ^ seed.charCodeAt(i)) * 16_777_619) >>> 0;
  return `PM-${hash.toString(16).padStart(6, "0").slice(-6).toUpperCase()}`;
}

function seedOf(): string {
  const session = getSession();
  const user = sessionUser();
  const { userId, phone, phones } = myProfile();
  const seeds = [user.id, user.userId, session?.userId, session?.id, userId, phone, phones?.[0]];
  return String(seeds.find(Boolean) ?? "user");
}

function sessionUser(): Json {
  const { user, data } = getSession() ?? {};
  return isObject(user) ? user : isObject(data) ? data : {};
}

function ensurePublicId(): string {
  const { publicId } = myProfile();
  if (typeof publicId === "string" && publicId.startsWith("PM-")) return publicId.toUpperCase();
  const made = makeId(seedOf());
  changeProfile({ publicId: made }, { refused: "" });
  return made;
}

const ownName = () => {
  const { displayName, name } = myProfile();
  return displayName || name || "";
};

function ownPhone(): string {
  const { phone, phones } = myProfile();
  const user = sessionUser();
  const known = [phone, phones?.[0], user.phone, user.identifier].find(Boolean);
  return String(known ?? "").replace(/[^0-9]/g, "");
}

function adoptId(given: string): string {
  const publicId = given.replace(/\s/g, "").toUpperCase();
  const { phone, publicId: known } = myProfile();
  const fields = { publicId, ...(!phone && ownPhone() && { phone: ownPhone() }) };
  if (publicId !== known || "phone" in fields) changeProfile(fields, { refused: "" });
  return publicId;
}

/** Sends a request in the user's name. */
async function ask(address: string, body?: Json): Promise<Response> {
  const token = sessionToken();
  const response = await fetch(address, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", ...bearer(token) },
    cache: "no-store",
    ...(body && { body: JSON.stringify(body) }),
  });
  await heedRefusal(response, token);
  return response;
}

async function api(route: string, body?: Json): Promise<Json> {
  const response = await ask(url(route), body);
  const answer = await response.json();
  if (!response.ok) throw new Error(refusalOf(answer, response.status));
  return answer;
}

/** As `api`, for answers that may also say `ok` false; `fault` stands for a refusal without a message. */
async function accepted(response: Response, fault: string): Promise<Json> {
  const answer = await response.json();
  if (response.ok && answer?.ok !== false) return answer;
  throw new Error(answer?.message || fault);
}

async function register(): Promise<Identity> {
  const token = sessionToken();
  if (!token) return { publicId: ensurePublicId(), offline: true, registered: false };
  const { publicId = "" } = myProfile();
  const answer = await api("register", { publicId, name: ownName(), phone: ownPhone() });
  if (typeof answer.publicId !== "string" || !answer.publicId) throw new Error("SERVER_ID_MISSING");
  known = { token, identity: { publicId: adoptId(answer.publicId), registered: true } };
  return known.identity;
}

/** What the last registration on this page answered, and for whom. */
let known: { token: string; identity: Identity } | undefined;

/** Registers unless this page has done so for the same login: a conversation asks for its messages all the time. */
const registered = async (): Promise<Identity> =>
  known?.token === sessionToken() ? known.identity : register();

/** What the server holds of a conversation; unlike `inbox` it does not tell the peer that his messages were seen. */
export async function messagesWith(peer: string): Promise<{ messages?: Json[] }> {
  await registered();
  return (await ask(url("dm", { peer }))).json();
}

export const PelmaroSocial = {
  ensurePublicId,
  register,

  async lookup(query: string): Promise<{ user?: { publicId?: string; name?: string } }> {
    const q = query.replace(/\s/g, "").toUpperCase();
    return accepted(await fetch(url("lookup", { q }), { cache: "no-store" }), "USER_NOT_FOUND");
  },

  async request(toPublicId: string): Promise<{ already?: boolean; request?: Json }> {
    const { publicId } = await registered();
    const to = toPublicId.toUpperCase();
    return api("friends/request", { toPublicId: to, fromPublicId: publicId, name: ownName() });
  },

  async list(): Promise<FriendLists> {
    await registered();
    return api("friends");
  },

  async accept(id: string): Promise<Json> {
    const { publicId } = await registered();
    return api("friends/accept", { id, me: publicId });
  },

  reject: (id: string): Promise<Json> => api("friends/reject", { id }),

  async dm(to: string, text: string, extras: Json = {}) {
    await registered();
    const more = Object.entries({ type: "text", sticker: "", ...extras });
    const query = {
      to,
      ...Object.fromEntries(more.map(([name, value]) => [name, String(value ?? "")])),
      text: text || String(extras.text ?? ""),
      name: ownName(),
    };
    const address = url("dm/send", query);
    const sent = address.length > MOST_ADDRESS ? ask(url("dm/send"), query) : ask(address);
    return (await sent).json() as Promise<Json>;
  },

  async sendFile(to: string, payload: Json): Promise<Json> {
    Object.assign(payload, {
      fromPublicId: ensurePublicId(),
      toPublicId: to,
      name: payload.name || ownName(),
    });
    return accepted(await ask(url("file", { to }), payload), "FILE_FAIL");
  },

  /** Tells that the user is there. */
  async heartbeat(): Promise<void> {
    ensurePublicId();
    if (!sessionToken()) return;
    const { phone, phones } = myProfile();
    await ask(url("announce", { name: ownName(), phone: phoneKey(phone || phones?.[0]) })).catch(() => {});
  },

  /** Tells that the user has left, also while the page closes: such a notice takes no header, so its body is the token. */
  goOffline(): void {
    const token = sessionToken();
    if (!token) return;
    try {
      if (navigator.sendBeacon(url("offline"), token)) return;
    } catch {
      // the ordinary way is left
    }
    ask(url("offline")).catch(() => {});
  },

  async inbox(peer = ""): Promise<{ messages?: Json[] }> {
    await registered();
    ask(url("dm/ack", { peer })).catch(() => {});
    return messagesWith(peer);
  },

  async remove(peer: string): Promise<Json> {
    await registered();
    return (await ask(url("friends/remove", { peer }))).json();
  },

  applyFriends,
} as const;

const HEARTBEAT_MS = 20_000;

/** Registers the user and keeps telling that he is there while the page is open; answers the registration. */
export function startSocial(): Promise<Identity> {
  ensurePublicId();
  const registration = register();
  // a phone that has been signed in anew knows no friends yet
  const friends = registration.then(({ registered }) => {
    if (registered && storedText("appFriends") === null) return PelmaroSocial.list().then(applyFriends);
  });
  friends.catch(() => {});
  PelmaroSocial.heartbeat();
  setInterval(PelmaroSocial.heartbeat, HEARTBEAT_MS);
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) PelmaroSocial.goOffline();
    else PelmaroSocial.heartbeat();
  });
  window.addEventListener("pagehide", PelmaroSocial.goOffline);
  return registration;
}

publish("PelmaroSocial", PelmaroSocial);
