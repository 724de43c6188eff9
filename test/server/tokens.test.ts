/*
 * Checks which tokens readToken accepts. A token from signToken is read back whole, a small helper
 * signs payloads that signToken has no part in, and a list of bad values must then give null
 * instead of an exception.
 */
import assert from "node:assert/strict";
import { createHmac } from "node:crypto";
import { test } from "node:test";
import { readToken, signToken } from "../../server/tokens.ts";

/**
 * Seconds, not milliseconds, one minute ahead; soon - 61 below has therefore already passed.
 */
const soon = Date.now() / 1000 + 60;

test("a token is read with its own key alone, whole and until it expires", () => {
  const token = signToken({ sub: "u_1", name: "رضا", exp: soon }, "key");
  assert.deepEqual(readToken(token, "key"), { sub: "u_1", name: "رضا", exp: soon });

  // Signs any text with the right key, so these payloads are refused for their claims and not for
  // their signature.
  const signed = (claims: string) => {
    const body = `e30.${Buffer.from(claims).toString("base64url")}`;
    return `${body}.${createHmac("sha256", "key").update(body).digest("base64url")}`;
  };
  assert.ok(readToken(signed(`{"exp":${soon}}`), "key"), "the header is not looked at");
  const refused: unknown[] = [
    signToken({ sub: "u_1", exp: soon }, "other"),
    signToken({ sub: "u_1", exp: soon - 61 }, "key"),
    signed('{"sub":"u_1"}'),
    signed(`{"exp":"${soon}"}`),
    signed('{"exp":1e999}'),
    signed(`[${soon}]`),
    signed("null"),
    signed("not json"),
    token.slice(0, -1),
    `${token}=`,
    `${token.slice(0, -1)}é`,
    token.split(".").slice(0, 2).join("."),
    `${token}.x`,
    "",
    null,
    undefined,
    42,
    { split: 1 },
  ];
  for (const one of refused) assert.equal(readToken(one, "key"), null, String(one));
  assert.equal(readToken(signToken({ exp: soon }, ""), ""), null, "an empty key signs nothing");
});
