/*
 * Tests the rules by which updates are ordered, file lists filtered and caches named.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { assetPaths, cacheName, compare, isOlderCopy } from "../../public/shell/update/versions.ts";

test("versions compare by their first three numbers", () => {
  // A leading v, a suffix and a fourth number do not count, and a missing version equals 0.0.0.
  for (const [a, b, sign] of [
    ["1.2.10", "1.2.9", 1],
    ["v1.3", "1.2.7", 1],
    ["1.2.7-beta", "1.2.7", 0],
    ["1.2.7.1", "1.2.7", 0],
    ["1.2.6", "1.2.7", -1],
    [undefined, "0.0.0", 0],
  ] as const) {
    assert.equal(Math.sign(compare(a, b)), sign, `${a} and ${b}`);
  }
});

test("only files of the web folder are fetched, into caches of the application's own", () => {
  const assets = [
    "./app.js",
    "style.css",
    "https://x.example/a.js",
    "//x.example/a.js",
    "../a.js",
    "/a.js",
    "./.env",
    1,
  ];
  assert.deepEqual(assetPaths({ assets }), ["./app.js", "style.css"]);
  assert.deepEqual(assetPaths({}), []);
  assert.equal(cacheName("1.3 b/2"), "pelmaro-app-v1.3_b_2");
  const copies = ["pelmaro-app-v1.2.7", "pelmaro-app-v1.2.10", "pelmaro-app-vv1.3", "someone-else"];
  // 7 is less than 10 as a number, though not as text. The same version, a newer one and foreign
  // caches are kept.
  assert.deepEqual(
    copies.filter((copy) => isOlderCopy(copy, "1.2.10")),
    ["pelmaro-app-v1.2.7"],
  );
});
