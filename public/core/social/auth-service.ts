import { NO_ANSWER } from "../../common/errors.ts";
import { isObject, type Json, parsedObject } from "../../common/json.ts";
import { publish } from "../../common/publish.ts";
import { PelmaroAPIConfig } from "./api-config.ts";
import {
  bearer,
  endSession,
  getSession,
  heedRefusal,
  type Session,
  sessionToken,
  storeSession,
  tokenOf,
} from "./session.ts";

/** Signs in and out, and sends requests in the user's name. */

const CUT_OFF = "اتصال به سرور قطع شد. VPN را یکبار خاموش/روشن کن و دوباره بزن.";

/** What a refused request has to say for itself. */
export const refusalOf = (body: unknown, status: number): string =>
  (isObject(body) && typeof body.message === "string" && body.message) || `HTTP_${status}`;

/**
 * What the server answers. A page in the place of data comes from somebody else, as from a network that wants a login of
 * its own first: the server knows nothing of the request.
 */
export function answerOf({ ok, status }: Response, text: string): Json {
  const answer = parsedObject(text);
  if (!ok) throw new Error(refusalOf(answer, status));
  if (text.trimStart().startsWith("<")) throw new Error(NO_ANSWER);
  return answer;
}

async function accountRequest(path: string, body: Json): Promise<Json> {
  const fail = (error: unknown) => {
    throw new Error(/abort/i.test(String(error)) ? CUT_OFF : NO_ANSWER);
  };
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), PelmaroAPIConfig.get().timeoutMs);
  try {
    const response = await fetch(PelmaroAPIConfig.url(path), {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
      cache: "no-store",
      signal: limit.signal,
    }).catch(fail);
    return answerOf(response, await response.text().catch(fail));
  } finally {
    clearTimeout(timer);
  }
}

/** An answer that names neither a token nor a user signs nobody in, and leaves the last session. */
async function signIn(path: string, body: Json): Promise<Session> {
  const answer = await accountRequest(path, body);
  if (!tokenOf(answer) && !answer.user) throw new Error(NO_ANSWER);
  return storeSession(answer);
}

/** Makes an account and signs it in. */
export const register = (phone: string, password: string, name: string): Promise<Session> =>
  signIn("auth/register", { phone, password, name });

export const PelmaroAuth = {
  getSession,
  isLoggedIn: (): boolean => getSession() !== null,
  logout: endSession,
  login: (identifier: string, password: string): Promise<Session> =>
    signIn("auth/login", { identifier, password }),
  requestOTP: (phone: string): Promise<Json> => accountRequest("auth/otp/request", { phone }),
  verifyOTP: (phone: string, code: string): Promise<Session> => signIn("auth/otp/verify", { phone, code }),

  /** A request with the user's token. The answer comes as it is; a token that the server refuses is signed out. */
  async apiFetch(path: string, options: RequestInit = {}): Promise<Response> {
    const token = sessionToken();
    const headers = new Headers({ "Content-Type": "application/json" });
    new Headers(options.headers).forEach((value, name) => void headers.set(name, value));
    for (const [name, value] of Object.entries(bearer(token))) headers.set(name, value);
    const response = await fetch(PelmaroAPIConfig.url(path), { ...options, headers });
    await heedRefusal(response, token);
    return response;
  },
} as const;

publish("PelmaroAuth", PelmaroAuth);
