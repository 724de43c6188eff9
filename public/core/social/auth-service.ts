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
} from "./session.ts";

/** Signs in and out, and sends requests in the user's name. */

const CUT_OFF = "اتصال به سرور قطع شد. VPN را یکبار خاموش/روشن کن و دوباره بزن.";

/** What a refused request has to say for itself. */
export const refusalOf = (body: unknown, status: number): string =>
  (isObject(body) && typeof body.message === "string" && body.message) || `HTTP_${status}`;

async function accountRequest(path: string, body: Json): Promise<Json> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), PelmaroAPIConfig.get().timeoutMs);
  try {
    const response = await fetch(PelmaroAPIConfig.url(path), {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
      cache: "no-store",
      signal: limit.signal,
    }).catch((error) => {
      throw new Error(/abort/i.test(String(error)) ? CUT_OFF : NO_ANSWER);
    });
    const answer = parsedObject(await response.text().catch(() => ""));
    if (!response.ok) throw new Error(refusalOf(answer, response.status));
    return answer;
  } finally {
    clearTimeout(timer);
  }
}

/** Makes an account and signs it in. */
export const register = async (phone: string, password: string, name: string): Promise<Session> =>
  storeSession(await accountRequest("auth/register", { phone, password, name }));

export const PelmaroAuth = {
  getSession,
  isLoggedIn: (): boolean => getSession() !== null,
  logout: endSession,
  login: async (identifier: string, password: string): Promise<Session> =>
    storeSession(await accountRequest("auth/login", { identifier, password })),
  requestOTP: (phone: string): Promise<Json> => accountRequest("auth/otp/request", { phone }),
  verifyOTP: async (phone: string, code: string): Promise<Session> =>
    storeSession(await accountRequest("auth/otp/verify", { phone, code })),

  /** A request with the user's token. The answer comes as it is; a token that the server refuses is signed out. */
  async apiFetch(path: string, options: RequestInit = {}): Promise<Response> {
    const token = sessionToken();
    const headers = new Headers({ "Content-Type": "application/json" });
    new Headers(options.headers).forEach((value, name) => void headers.set(name, value));
    for (const [name, value] of Object.entries(bearer(token))) headers.set(name, value);
    const response = await fetch(PelmaroAPIConfig.url(path), { ...options, headers });
    heedRefusal(response, token);
    return response;
  },
} as const;

publish("PelmaroAuth", PelmaroAuth);
