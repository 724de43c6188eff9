import { createHmac, timingSafeEqual } from "node:crypto";

/**
 * The session tokens that the account server signs and every server module checks: JSON Web Tokens, HMAC-SHA256.
 * All of them take the key from the setting `PELMARO_JWT_SECRET`.
 */
export interface TokenClaims {
  /** In seconds since 1970. */
  exp: number;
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
