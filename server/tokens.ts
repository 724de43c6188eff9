import { createHmac, timingSafeEqual } from "node:crypto";
import { readFileSync, statSync } from "node:fs";
import { own } from "../public/common/own.ts";
import { ifThere, writeJsonFile } from "./json-file.ts";

/**
 * The session tokens that the account server signs and every server module checks: JSON Web Tokens, HMAC-SHA256.
 * All of them take the key from the setting `PELMARO_JWT_SECRET`.
 */
export interface TokenClaims {
  /** In seconds since 1970. */
  exp: number;
  /** Rises when the user's earlier tokens are ended; 0 when missing. */
  ver?: number;
  [claim: string]: unknown;
}

const base64url = (text: string) => Buffer.from(text, "utf8").toString("base64url");

const signatureOf = (signed: string, key: string) =>
  createHmac("sha256", key).update(signed).digest("base64url");

export function signToken(claims: TokenClaims, key: string): string {
  const signed = `${base64url('{"alg":"HS256","typ":"JWT"}')}.${base64url(JSON.stringify(claims))}`;
  return `${signed}.${signatureOf(signed, key)}`;
}

/** What a token says; null unless it was signed with this key and has not expired. Takes a value of any type. */
export function readToken(token: unknown, key: string): TokenClaims | null {
  const parts = typeof token === "string" ? token.split(".") : [];
  const [header, payload, signature] = parts;
  if (!key || parts.length !== 3) return null;
  const given = Buffer.from(signature!);
  const expected = Buffer.from(signatureOf(`${header}.${payload}`, key));
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null;
  try {
    const claims: unknown = JSON.parse(Buffer.from(payload!, "base64url").toString("utf8"));
    return isLive(claims) ? claims : null;
  } catch {
    return null;
  }
}

function isLive(claims: unknown): claims is TokenClaims {
  if (typeof claims !== "object" || claims === null || Array.isArray(claims)) return false;
  const { exp } = claims as Partial<TokenClaims>;
  return typeof exp === "number" && Number.isFinite(exp) && exp >= Date.now() / 1000;
}

/** The token that a request's header names; empty without one. */
export const bearerOf = (authorization: unknown): string =>
  /^Bearer (\S+)$/.exec(typeof authorization === "string" ? authorization : "")?.[1] ?? "";

export type Tokens = ReturnType<typeof openTokens>;

/**
 * The tokens of one key, without those that the account server has ended. It notes in `file`, for each user whom that
 * concerns, the lowest version that still counts; the other servers look there, and hear of it with the next request.
 */
export function openTokens(key: string, file = "") {
  let versions: Record<string, number> = {};
  let read = "";
  const latest = () => {
    const state = file && statSync(file, { throwIfNoEntry: false });
    const mark = state ? `${state.ino} ${state.mtimeMs} ${state.size}` : "";
    if (mark !== read) versions = mark ? JSON.parse(readFileSync(file, "utf8")) : {};
    read = mark;
    return versions;
  };
  // a server that can't tell which tokens have ended must not start
  if (file) ifThere(file, latest);
  const versionOf = (user: unknown): number => own(latest(), String(user)) ?? 0;
  /** Whether what a token said when it was read still holds. */
  const isGood = (claims: TokenClaims): boolean =>
    isLive(claims) && (Number(claims.ver) || 0) >= versionOf(claims.sub);

  return {
    isGood,
    read(token: unknown): TokenClaims | null {
      const claims = readToken(token, key);
      return claims && isGood(claims) ? claims : null;
    },
    sign: (claims: TokenClaims): string => signToken({ ...claims, ver: versionOf(claims.sub) }, key),
    /** No token that these users have so far opens anything again, in any server. */
    end(users: string[]): void {
      const ended = users.map((user) => [user, versionOf(user) + 1]);
      if (ended.length) writeJsonFile(file, { ...latest(), ...Object.fromEntries(ended) });
    },
  };
}
