/*
 * Runs the checker as a process of its own, on the built folder and on a temporary one with
 * faults, and compares exit status and output. The "dist" folder has to be built beforehand.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { copyFile, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "node:test";

const run = (folder: string) => {
  const { status, stdout, stderr } = spawnSync(process.execPath, [join(folder, "folder-check.mjs")], {
    encoding: "utf8",
  });
  return { status, said: stdout + stderr };
};

test("the built folder holds every script and style sheet that its pages name", () => {
  const { status, said } = run("dist");
  assert.match(said, /^FINAL_SMOKE_OK \d+ html files, \d+ root files\n$/);
  assert.equal(status, 0);
});

test("a broken script and a missing file are told apart", async (t) => {
  const folder = await mkdtemp(join(tmpdir(), "check-"));
  t.after(() => rm(folder, { recursive: true }));
  await copyFile("dist/folder-check.mjs", join(folder, "folder-check.mjs"));
  const write = (name: string, text: string) => writeFile(join(folder, name), text);
  await write("a.js", 'import "./b.js"; let x');
  // `lost.js` is named twice, once with a query, but listed once. The fragment after `a.js` is
  // dropped, and the far style sheet is not reported.
  await write(
    "a.html",
    `<script src="./a.js#x"></script><script src='lost.js'></script><script src="lost.js?v=1"></script>
    <link href="https://example.com/far.css"><link href="style.css">`,
  );
  assert.deepEqual(run(folder), {
    status: 2,
    said: "Missing local refs:\na.html -> lost.js\na.html -> style.css\n",
  });
  // The missing files are still missing, yet the syntax error decides the status: 1 instead of 2.
  await write("a.js", "let let = 1");
  const { status, said } = run(folder);
  assert.equal(status, 1);
  assert.match(said, /^a\.js: /);
});
