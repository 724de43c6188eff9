/*
 * Checks the bridge that lets the pages use phone functions on a desktop, from two sides. Raw
 * requests go to a host of this file's own and show who is refused and which folders and names are
 * taken. Pages opened in a browser call the same functions as AndroidShare and compare the
 * answers, with the bridge and without it. The host serves the built pages, so dist must exist
 * before the run.
 */
import assert from "node:assert/strict";
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, before, test } from "node:test";
import { type Host, startHost } from "../../host/server.ts";
import type { AndroidShare } from "../../public/common/phone.ts";
import { open, phoneFolder, useBrowser } from "../browser.ts";

useBrowser();

let base: string;
let host: Host;
before(async () => {
  base = await mkdtemp(join(tmpdir(), "host-"));
  // The files lie one level below base, so anything written through ".." would turn up next to
  // them, where a later test looks.
  host = await startHost({ web: "dist", files: join(base, "files"), bridge: true, port: 0 });
});
after(async () => {
  await host.close();
  await rm(base, { recursive: true, force: true });
});

/** Asks the host as any program on the machine could: with headers of its choice. */
function ask(path: string, args?: unknown[], headers: Record<string, string> = {}) {
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    const { port } = new URL(host.address);
    // The headers go out as given, Host and Origin included, and may replace the content type set
    // here.
    const asked = request(
      {
        host: "127.0.0.1",
        port,
        path,
        method: args ? "POST" : "GET",
        headers: { "Content-Type": "application/json", ...headers },
      },
      async (response) => {
        let text = "";
        for await (const part of response) text += part;
        resolve({ status: response.statusCode!, text });
      },
    );
    // The arguments travel as a JSON array in the order of the function's parameters; without them
    // it is a GET with no body.
    asked.on("error", reject).end(args && JSON.stringify(args));
  });
}

test("the host answers only its own pages", async () => {
  // Folder, name, content, type, and whether the content is base64.
  const save = ["Backups", "a.json", "{}", "application/json", false];
  // A foreign Host is what a page sends whose own name has been pointed at this machine. "null" is
  // the origin of sandboxed pages, and the last one differs from the host's own in its scheme
  // alone.
  const strangers: Record<string, string>[] = [
    { Host: "pelmaro.example" },
    { Origin: "https://pelmaro.example" },
    { Origin: "null" },
    { Origin: host.address.replace("http:", "https:") },
  ];
  for (const headers of strangers) {
    assert.equal((await ask("/phone/saveToAppFolder", save, headers)).status, 403, JSON.stringify(headers));
    assert.equal((await ask("/app.html", undefined, headers)).status, 403);
  }
  assert.equal((await ask("/phone/saveToAppFolder", save, { Origin: host.address })).status, 200);
});

test("files stay in the seven folders, under plain names", async () => {
  // Rows spoil the folder, the name or the operation: unknown folders, climbing with either slash,
  // an absolute path, an empty name. "__proto__" and "constructor" exist on plain objects by
  // inheritance, so looking them up carelessly would find something.
  for (const [operation, folder, name] of [
    ["saveToAppFolder", "Secrets", "a.txt"],
    ["saveToAppFolder", "..", "a.txt"],
    ["saveToAppFolderOverwrite", "Other", "../a.txt"],
    ["saveToAppFolderOverwrite", "Other", "..\\a.txt"],
    ["saveToAppFolder", "Other", "/etc/passwd"],
    ["saveToAppFolder", "Other", ""],
    ["readFromAppFolder", "Other", "../../../package.json"],
    ["readFromAppFolder", "__proto__", "a"],
    ["constructor", "Other", "a"],
  ]) {
    // No Origin is sent, and the answer is 400 and not 403: the caller gets in, and the arguments
    // are what is refused.
    const { status } = await ask(`/phone/${operation}`, [folder, name, "x", "text/plain", false]);
    assert.equal(status, 400, `${operation} ${folder} ${name}`);
  }
  // Nothing may have been written outside the folder for files.
  assert.deepEqual(await readdir(base), ["files"]);
});

test("a page saves a file through the bridge and reads it back", async () => {
  const { page } = await open("app");
  // The function runs inside the page, and the bridge answers without promises, so each call sees
  // what the one before it saved.
  const answers = await page.evaluate(() => {
    const phone = (globalThis as any).AndroidShare as AndroidShare;
    const text = "پشتیبان ✓\r\n";
    return [
      phone.ensureAppFolders(),
      phone.saveToAppFolderOverwrite("Shared", "list.json", "old", "application/json", false),
      phone.saveToAppFolderOverwrite("Shared", "list.json", text, "application/json", false),
      phone.readFromAppFolder("Shared", "list.json"),
      phone.saveToAppFolder("Shared", "list.json", "second", "application/json", false),
      phone.readFromAppFolder("Shared", "missing.json"),
      phone.saveToDownloads("dot.png", "data:image/png;base64,AAEC/w==", "image/png", true),
    ];
  });
  // Overwriting keeps the name, whereas a plain save next to an existing file becomes "list
  // (2).json". A missing file reads as empty text, and the line end \r\n comes back unchanged.
  assert.deepEqual(answers, [
    "Download/Pelmaro",
    "Download/Pelmaro/Shared/list.json",
    "Download/Pelmaro/Shared/list.json",
    "پشتیبان ✓\r\n",
    "Download/Pelmaro/Shared/list (2).json",
    "",
    "Download/dot.png",
  ]);
  // The file holds the decoded bytes themselves; 255 would not survive being written as UTF-8
  // text.
  assert.deepEqual([...(await readFile(join(phoneFolder(), "dot.png")))], [0, 1, 2, 255]);
});

test("a refused call answers a text that begins with ERROR", async () => {
  const { page, errors } = await open("app");
  // The slash makes the name invalid. The page gets a text to look at and no exception.
  const answer = await page.evaluate(() =>
    (globalThis as any).AndroidShare.saveToAppFolder("Other", "a/b", "x", "text/plain", false),
  );
  assert.match(answer, /^ERROR:/);
  errors.length = 0; // the browser reports the refused request
});

test("without the bridge the application runs as in a plain browser", async () => {
  const { page } = await open("app", { bridge: false });
  assert.equal(await page.evaluate(() => typeof (globalThis as any).AndroidShare), "undefined");
  // Opening the menu shows that the page's own code runs without AndroidShare.
  await page.click("#menuButton");
  await page.locator("#sideMenu").waitFor();
});
