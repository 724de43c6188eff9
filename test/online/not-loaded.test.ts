/*
 * Starts the host on data folders in which one file can't be loaded, and checks that the start is
 * refused. The error must begin with the path concerned and say what to do, and the folder must
 * list the same names afterwards. Each case gets a numbered folder of its own, so that nothing
 * carries over.
 */
import assert from "node:assert/strict";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { startHost } from "../../host/server.ts";

/** A link to itself is there and can't be opened: no right helps, not even the administrator's. */
const closed = (path: string) => symlinkSync(path, path);
const folder = (path: string) => mkdirSync(path);
/**
 * An opening brace alone is unfinished JSON.
 */
const damaged = (path: string) => writeFileSync(path, "{");

test("stored data that can't be loaded ends the start with what to do, and stays where it is", async (t) => {
  const base = mkdtempSync(join(tmpdir(), "not-loaded-"));
  t.after(() => rmSync(base, { recursive: true }));
  // The last field names a file to put beside the bad one. A closed change log next to its data
  // file must itself be mended; a log without that file asks for the file to be put back.
  const cases: [name: string, put: (path: string) => void, says: RegExp, beside?: string][] = [
    ["online-data.json", closed, /Mend/],
    ["online-data.json", folder, /folder stands in its place/],
    ["online-data.json.log", closed, /Mend/, "online-data.json"],
    ["online-data.json.log", damaged, /Put the file back/],
    ["signing-key", closed, /Mend/],
    ["accounts.json", closed, /Mend/],
    ["attempts.log", folder, /folder stands in its place/],
    ["ended-tokens.json", closed, /Mend/],
    ["ended-tokens.json", damaged, /Mend/],
    ["files/sizes.log", closed, /Mend/],
    ["teams.json", closed, /Mend/],
    ["teams.json", folder, /folder stands in its place/],
  ];
  for (const [index, [name, put, says, beside]] of cases.entries()) {
    const data = join(base, String(index));
    const path = join(data, name);
    // The parent is made from the full path because files/sizes.log lies one folder deeper.
    mkdirSync(dirname(path), { recursive: true });
    if (beside) writeFileSync(join(data, beside), "{}");
    put(path);
    // The key has to come from the folder, or the signing-key case would not be reached. The other
    // cases get a readable one, so that they fail only on their own file.
    delete process.env.PELMARO_JWT_SECRET;
    if (name !== "signing-key") writeFileSync(join(data, "signing-key"), "key");
    const before = readdirSync(data);
    await assert.rejects(
      startHost({ web: data, files: data, data, bridge: false, port: 0 }).then((host) => host.close()),
      (error: Error) => {
        // Trouble with online-data.json.log is reported under online-data.json; other names, such
        // as attempts.log, stay as they are.
        assert.ok(error.message.startsWith(join(data, name.replace(/json\.log/, "json"))), error.message);
        assert.match(error.message, says);
        return true;
      },
      name,
    );
    assert.deepEqual(readdirSync(data), before, name);
  }
});
