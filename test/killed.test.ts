/** What stands in the books after the application was killed: right after a step, and in the middle of one. */
import assert from "node:assert/strict";
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, test } from "node:test";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { startHost } from "../host/server.ts";
import { ASSET_VERSION } from "../public/shell/asset-version.ts";
import { findChromium } from "../scripts/chromium.mjs";
import { startRelay } from "../server/relay/relay.ts";
import { VISITED } from "./visited.ts";

/**
 * Holds the browser's profile as well as the files of the host and the relay, so it must outlive
 * each kill and is removed at the very end.
 */
const folder = await mkdtemp(join(tmpdir(), "killed-"));
/**
 * Serves the built application from dist and runs through all kills. localStorage belongs to an
 * address including its port, so a host restarted on another port would make the stored books
 * invisible.
 */
const host = await startHost({
  web: fileURLToPath(new URL("../dist", import.meta.url)),
  files: join(folder, "files"),
  data: join(folder, "servers"),
  bridge: true,
  port: 0,
  offlineCopy: false,
});
/**
 * Null means that no browser runs, which kill relies on when it is called twice.
 */
let phone: { browser: Browser; process: ChildProcess } | null = null;

// The browser has to end first, because it would still be writing into the folder that is being
// deleted.
after(async () => {
  await kill();
  await host.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Runs on a new page before it loads, the last moment for routes and init scripts to apply to the
 * first load.
 */
type Prepare = (page: Page) => Promise<unknown>;

/** Starts the application on what is left on the disk. */
async function start(page = "customers.html", prepare?: Prepare): Promise<Page> {
  // Spawned by hand so that the test can kill the process and start another on the same
  // user-data-dir. Detached gives it a process group of its own, which kill needs.
  const process = spawn(
    findChromium()!,
    [
      "--headless",
      "--no-sandbox",
      "--disable-gpu",
      "--disable-quic",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--no-first-run",
      "--remote-debugging-port=0",
      `--user-data-dir=${folder}`,
      "about:blank",
    ],
    { stdio: ["ignore", "ignore", "pipe"], detached: true },
  );
  let said = "";
  // With port 0 the browser picks the port and announces it on stderr. The output comes in pieces,
  // so it is collected and searched as a whole.
  for await (const text of process.stderr!) {
    said += text;
    const address = /DevTools listening on (\S+)/.exec(said)?.[1];
    if (!address) continue;
    const browser = await chromium.connectOverCDP(address);
    phone = { browser, process };
    return open(page, prepare);
  }
  // Reached when stderr ends without an address: the browser's own output then explains the
  // failure.
  throw new Error(said);
}

async function open(address: string, prepare?: Prepare): Promise<Page> {
  // The first context is the browser's default one, which lives in the folder on the disk. A
  // context made with newContext would keep nothing after a kill.
  const page = await phone!.browser.contexts()[0]!.newPage();
  await prepare?.(page);
  // else a new version's first page loads itself once more
  await page.addInitScript((version) => localStorage.setItem("pelmaro_asset_ver", version), ASSET_VERSION);
  await page.goto(`${host.address}/${address}`);
  // The scripts have set their globals and the menu is drawn, so the page can be used from here
  // on.
  await page.waitForFunction(
    () => ("Accounting" in window || "ChatWS" in window) && document.querySelector("#sideMenu nav a"),
  );
  return page;
}

/** The power is gone: nothing is closed, nothing is written any more. */
async function kill(): Promise<void> {
  if (!phone) return;
  const { process } = phone;
  phone = null;
  // Listening starts before the signal is sent, or the exit could be missed and the wait would
  // never end.
  const ended = once(process, "exit");
  // A negative pid reaches the whole group, including the browser's child processes. globalThis is
  // needed because the local process hides Node's own.
  globalThis.process.kill(-process.pid!, "SIGKILL");
  await ended;
}

/** No key is on its way to the safe copy any more. */
const saved = (page: Page) =>
  page.waitForFunction(() => /^\d+ *$/.test(localStorage.getItem("pelmaro_saved") ?? ""));

/**
 * Reads through the application's own objects in the page, so it shows what the application makes
 * of the disk. Just the first customer is looked at.
 */
const books = (page: Page) =>
  page.evaluate(() => {
    const { AppDB, Accounting } = window as any;
    const [customer] = AppDB.list("customers");
    return {
      jobs: AppDB.list("jobs").map((job: any) => job.id),
      owes: Accounting.quickCustomerNet(customer),
      trash: AppDB.list("appTrash").length,
    };
  });

test("what was saved before the application was killed is there when it starts again", async () => {
  let page = await start();
  await page.evaluate(() => {
    const { AppDB, Accounting } = window as any;
    AppDB.setSync("customers", [{ id: "c", name: "رضا", phone: "" }]);
    AppDB.setSync("jobs", [{ id: "j", customerId: "c", title: "سیم کشی", amount: 900, status: "done" }]);
    Accounting.recordChargeForJob(AppDB.list("jobs")[0]);
  });
  // 400 of the 900 is paid, so 500 is owed from here on.
  await page.evaluate(() => (window as any).Accounting.recordPayment("c", { amount: 400, jobId: "j" }));
  // Without this wait the kill could come before the last keys have reached the safe copy.
  await saved(page);
  await kill();
  page = await start();
  // Nothing is seeded after the restart, so these books can come from the disk alone.
  assert.deepEqual(await books(page), { jobs: ["j"], owes: 500, trash: 0 });

  // a page that ends while a step is half written: the third of its keys never arrives
  const session = await page.context().newCDPSession(page);
  // Not awaited here: the code in the page ends in an endless loop, and the promise settles when
  // the page crashes.
  const stuck = page
    .evaluate(() => {
      const { AppDB, AppTrash } = window as any;
      // Keeps the real setItem before the prototype is overwritten, as the replacement still
      // writes the first two keys with it.
      const write = localStorage.setItem.bind(localStorage);
      const keys = new Set();
      Storage.prototype.setItem = (key: string, text: string) => {
        // Counts different keys, not writes, and leaves out the pelmaro_ ones, so the loop starts
        // at the third key of the books.
        if (!key.startsWith("pelmaro_")) keys.add(key);
        if (keys.size === 3) {
          document.title = "stuck";
          for (;;);
        }
        write(key, text);
      };
      AppTrash.softDeleteJob(AppDB.list("jobs")[0]);
    })
    .catch(() => "crashed");
  // The crash command may never be answered by a page that is gone, so the crash event counts as
  // well.
  await Promise.race([session.send("Page.crash").catch(() => {}), page.waitForEvent("crash")]);
  await stuck;
  page = await open("customers.html");
  // Two keys of the deletion were already written. The next page must show the books as they were
  // before it: the job there, 500 owed and nothing in the trash.
  assert.deepEqual(await books(page), { jobs: ["j"], owes: 500, trash: 0 });
});

/**
 * The token can stay empty for registering, which is what gives out the first one.
 */
async function ask(route: string, body: object, token = ""): Promise<any> {
  const answer = await fetch(`${host.address}/api/v1/${route}`, {
    method: "POST",
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  return answer.json();
}

test("a text, a photo and a long voice note written in a dead spot arrive once, though the application was killed", async () => {
  const [ali, sara] = await Promise.all(
    ["ali", "sara"].map(async (name, n) => {
      const session = await ask("auth/register", { phone: `0912000100${n}`, password: "secret12", name });
      const { publicId } = await ask("online/social/register", { name }, session.token);
      return { ...session, publicId };
    }),
  );
  // The two become friends first: ali asks and sara accepts, each with their own token.
  const { request } = await ask("online/social/friends/request", { toPublicId: sara.publicId }, ali.token);
  await ask("online/social/friends/accept", { id: request.id }, sara.token);
  const choice = {
    port: 0,
    key: process.env.PELMARO_JWT_SECRET!,
    file: join(folder, "relay.json"),
    maxMessage: 1_000_000,
    historyLength: 100,
  };
  // Started and closed at once to learn a free port. The page then has a relay address at which
  // nobody listens, which is the dead spot.
  const relay = await startRelay(choice);
  await relay.close();
  /** Small texts are lost to a kill that comes soon after them. */
  const signIn = (person: any) => (page: Page) =>
    page.addInitScript((texts) => void Object.assign(localStorage, texts), {
      ...VISITED,
      pelmaro_session: JSON.stringify(person),
      myProfile: JSON.stringify({
        userId: person.user.id,
        name: person.user.name,
        publicId: person.publicId,
      }),
      chatWsUrl: `ws://127.0.0.1:${relay.port}`,
    });
  const chat = `chat.html?peer=${sara.publicId}&name=sara`;

  // The browser of the test before may still be running on the same folder.
  await kill();
  let page = await start(chat, async (one) => {
    await signIn(ali)(one);
    // The host itself is reachable, so its API calls are cut off as well.
    await one.route("**/api/v1/**", (route) => route.abort());
  });
  await page.evaluate((to) => {
    const { ChatStore, ChatWS } = window as any;
    const photo = { type: "image", fileData: `data:image/jpeg;base64,${"A".repeat(4000)}` };
    // A long text of 600,000 characters, still below the relay's maxMessage of 1,000,000.
    const voice = { type: "voice", fileData: `data:audio/webm;base64,${"A".repeat(600_000)}`, duration: 90 };
    for (const said of [{}, photo, voice]) ChatWS.sendMessage(to, "به سارا", ChatStore.threadId(to), said);
  }, sara.publicId);
  // All three are shown as not sent yet, so they were kept and not dropped.
  assert.equal(await page.getByTitle("هنوز ارسال نشده").count(), 3);
  await saved(page);

  // Listens on the port that the page already has as its address, with the same key and file.
  const again = await startRelay({ ...choice, port: relay.port });
  after(() => again.close());
  // The first visit sends what was waiting. The second, after another kill, would send it again if
  // it were still marked as unsent.
  for (let visit = 0; visit < 2; visit++) {
    await kill();
    page = await start(chat, signIn(ali));
    await page.waitForFunction(() => localStorage.getItem("chatUnsent") === "[]");
  }
  // A separate context has its own localStorage, so sara's session does not mix with ali's.
  const hers = await phone!.browser.newContext();
  const other = await hers.newPage();
  await signIn(sara)(other);
  await other.goto(`${host.address}/chat.html?peer=${ali.publicId}&name=ali`);
  await other.locator("audio").waitFor();
  // The duration of 90 seconds came along with the voice note.
  await other.getByText("1:30").waitFor();
  // the relay has told her all that it holds
  await other.getByText("آنلاین · زنده").waitFor();
  const kinds = await other
    .locator(".bubble")
    .evaluateAll((all) => all.map((one) => one.firstElementChild!.tagName));
  // Exactly three bubbles, one of each tag. A message that arrived twice would add a fourth, and
  // sorting leaves their order out of the check.
  assert.deepEqual(kinds.sort(), ["AUDIO", "BDI", "BUTTON"]);
});
