import { idText } from "../../common/ids.ts";
import { isObject, type Json, parsedObject } from "../../common/json.ts";
import { getText, setText } from "../../common/texts.ts";

/** The login, as the account server answered it. */
export interface Session {
  token?: string;
  offline?: boolean;
  at?: string;
  user?: {
    id?: string;
    phone?: string;
    name?: string;
    email?: string;
    role?: string;
    [field: string]: unknown;
  };
  [field: string]: unknown;
}

const KEY = "pelmaro_session";

export function getSession(): Session | null {
  const session = parsedObject(getText(KEY));
  return Object.keys(session).length ? session : null;
}

/** The bearer token, whichever field the server put it in; empty without one. */
export function tokenOf(session: Json | null): string {
  const data = isObject(session?.data) ? session.data : {};
  const { token, accessToken, access_token, jwt } = session ?? {};
  const user = isObject(session?.user) ? session.user : {};
  const places = [token, accessToken, access_token, jwt, data.token, data.accessToken, user.token];
  return places.find((one): one is string => typeof one === "string" && one !== "") ?? "";
}

export const sessionToken = (): string => tokenOf(getSession());

/** The user as the servers know him: by the first of these that his token names. */
export function accountId(session = getSession()): string {
  const payload = tokenOf(session).split(".")[1] ?? "";
  const claims = parsedObject(decoded(payload));
  const { sub, id, userId, phone, uid } = claims;
  return idText([sub, id, userId, phone, uid, session?.user?.id].find((one) => idText(one)));
}

function decoded(base64url: string): string {
  try {
    const text = atob(base64url.replaceAll("-", "+").replaceAll("_", "/"));
    return new TextDecoder().decode(Uint8Array.from(text, (byte) => byte.charCodeAt(0)));
  } catch {
    return "";
  }
}

/** The header that tells the server who asks. */
export const bearer = (token = sessionToken()): Record<string, string> =>
  token ? { Authorization: `Bearer ${token}` } : {};

export function storeSession(answer: Json): Session {
  const session = { ...answer, offline: false, at: new Date().toISOString(), token: tokenOf(answer) };
  setText(KEY, JSON.stringify(session));
  return session;
}

/** Told to the open page when a server has ended the session. */
export const SESSION_ENDED = "pelmaro-session-ended";

/**
 * Ends the session when a server has refused its token. A page in the place of an answer comes from somebody else, as
 * from a network that wants a login of its own first; and the user may have signed in anew while the request was on its
 * way.
 */
export async function heedRefusal(response: Response, token: string): Promise<void> {
  if (response.status !== 401 || !token) return;
  const answer = await response
    .clone()
    .json()
    .catch(() => null);
  if (!isObject(answer) || sessionToken() !== token) return;
  endSession();
  globalThis.dispatchEvent?.(new Event(SESSION_ENDED));
}

export function endSession(): void {
  try {
    localStorage.removeItem(KEY);
  } catch {
    // nothing to remove
  }
}
