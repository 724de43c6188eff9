/**
 * `npm run bench -- online`: how many requests the online service answers in a second, each kind by itself, and the
 * memory that its start takes at most and that it has at work. The data file holds 10,000 users, 50,000 posts, 200,000 comments and
 * 1 GB of photos, then a hundredth and a tenth of it. The service runs in a process of its own, so that who asks does
 * not slow it down.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { createWriteStream, mkdtempSync, rmSync, statSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import express from "express";
import { attachOnlinePack } from "../server/online-pack/index.ts";
import { signToken } from "../server/tokens.ts";

const SHARES = [0.01, 0.1, 1];
const USERS = 10_000;
const POSTS = 50_000;
const COMMENTS = 200_000;
const PHOTOS = 1400;
/**
 * At the full share 1400 of these come to about 1.05 GB, at a hundredth 14 of them to about 10 MB.
 */
const PHOTO = `data:image/jpeg;base64,${"A".repeat(750_000)}`;
const AT_ONCE = 8;
const SECONDS = 2;
/**
 * Signs the tokens here and goes to the service through its environment, so that both sides agree.
 */
const KEY = "bench";

// `benchOnline` forks this same file with the word "serve". Imported by the bench, it finds
// another word there and starts nothing.
if (process.argv[2] === "serve") serve();

/** What `benchOnline` starts beside itself. */
function serve(): void {
  const app = express().use(express.json({ limit: "60mb" }));
  attachOnlinePack(app);
  // Port 0 lets the system choose a free port, which the first message tells the parent.
  const server = app.listen(0, "127.0.0.1", () => {
    // `maxRSS` is the peak so far and counts in kilobytes, while `rss` below is the present value
    // in bytes.
    const started = process.resourceUsage().maxRSS / 1000;
    process.send!([(server.address() as AddressInfo).port, started]);
  });
  process.on("message", () => process.send!(process.memoryUsage().rss / 1e6));
}

export async function benchOnline(): Promise<void> {
  const speeds = ["feed/s", "own feed/s", "pull/s", "push/s", "post/s"];
  const titles = ["users", "file MB", "start ms", "start MB", "at work MB", ...speeds];
  console.log(titles.map((title) => title.padStart(11)).join(""));
  for (const share of SHARES) {
    const folder = mkdtempSync(join(tmpdir(), "bench-online-"));
    const file = join(folder, "online-data.json");
    await writeData(file, share);
    const start = performance.now();
    // The child's output is dropped and its errors are shown. The "ipc" channel carries the port
    // and the memory figures.
    const child = fork(fileURLToPath(import.meta.url), ["serve"], {
      env: { ...process.env, PELMARO_ONLINE_DATA: file, PELMARO_JWT_SECRET: KEY },
      execArgv: ["--import", "tsx"],
      stdio: ["ignore", "ignore", "inherit", "ipc"],
    });
    try {
      // `once` gives an array of the event's arguments, and the message is itself an array, hence
      // the double brackets.
      const [[port, started]] = (await once(child, "message")) as [[number, number]];
      const ready = performance.now() - start;
      const size = statSync(file).size / 1e6;
      const rates = await measure(port, USERS * share);
      child.send("memory");
      const [atWork] = (await once(child, "message")) as [number];
      const figures = [USERS * share, size, ready, started, atWork, ...rates];
      console.log(figures.map((figure) => figure.toFixed(0).padStart(11)).join(""));
    } finally {
      // Waits for the process to end before the folder with its data file is deleted, also when a
      // measure has thrown.
      await stop(child);
      rmSync(folder, { recursive: true, force: true });
    }
  }
}

async function stop(child: ChildProcess): Promise<void> {
  // A process that has already exited sends no second "exit", and waiting for one would never end.
  if (child.exitCode !== null) return;
  child.kill();
  await once(child, "exit");
}

async function measure(port: number, users: number): Promise<number[]> {
  const base = `http://127.0.0.1:${port}/api/v1/online/`;
  // Counted in seconds, not milliseconds; one hour outlasts the measuring.
  const exp = Date.now() / 1000 + 3600;
  const headers = Array.from({ length: Math.min(users, 200) }, (_, n) => ({
    "Content-Type": "application/json",
    Authorization: `Bearer ${signToken({ sub: `u${n}`, name: `کاربر ${n}`, exp }, KEY)}`,
  }));
  let n = 0;
  // Every call moves the shared counter on, so the requests go round the users, at most 200 of
  // them, and each body gets a new number.
  const as = (method: string, path: string, body?: (n: number) => object) => () => {
    n++;
    return fetch(base + path, {
      method,
      headers: headers[n % headers.length],
      body: body && JSON.stringify(body(n)),
    });
  };
  // The order is that of `speeds` in `benchOnline`: a round added here needs its title there. The
  // first one asks without a token.
  const rounds = [
    () => fetch(`${base}feed`),
    // every tenth has a post that nobody else sees
    () => fetch(`${base}feed`, { headers: headers[(n += 10) % headers.length] }),
    as("GET", "backup/pull"),
    as("POST", "backup/push", (n) => ({ collections: { jobs: records(50, n) } })),
    as("POST", "feed/comments", (n) => ({ itemId: "id||1", text: `نظر ${n}` })),
  ];
  const rates: number[] = [];
  // One kind after the other, so that no round slows down another.
  for (const ask of rounds) rates.push(await rate(ask));
  return rates;
}

/** Answers in a second to a few that ask at once. */
async function rate(ask: () => Promise<Response>): Promise<number> {
  const end = performance.now() + SECONDS * 1000;
  let answers = 0;
  // Each of the eight sends its next request only when the last answer has been read to its end. A
  // request begun just before the end still counts: 3000 answers in 2 seconds make 1500.
  const asker = async () => {
    while (performance.now() < end) {
      const answer = await ask();
      await answer.arrayBuffer();
      // A refused request ends the bench, since quick refusals would otherwise pass for speed.
      if (!answer.ok) throw new Error(`${answer.url} answers ${answer.status}`);
      answers++;
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, asker));
  return answers / SECONDS;
}

/**
 * `mark` becomes part of the id, so pushes with different marks carry different records:
 * id_1710000000000_5 and id_1710000000000_6.
 */
const records = (count: number, mark = 0) =>
  Array.from({ length: count }, (_, n) => ({
    id: `id_${1_710_000_000_000 + n}_${mark}`,
    title: "سیم کشی ساختمان",
    address: "تهران، خیابان احمدی، پلاک ۱۲",
    amount: 1_250_000 + n,
    status: "done",
  }));

/**
 * Writes the JSON piece by piece, because a gigabyte does not fit into a single string in Node.
 * The brackets are written by hand, so the order of the steps is the structure of the file.
 */
async function writeData(path: string, share: number): Promise<void> {
  const file = createWriteStream(path);
  const write = async (text: string) => {
    // `write` returns false when the stream's buffer is full. Waiting for "drain" keeps the photos
    // from piling up in memory.
    if (!file.write(text)) await once(file, "drain");
  };
  const rows = async (count: number, row: (n: number) => string) => {
    // The comma stands before every row but the first, so none is left over at the end, which JSON
    // would not allow.
    for (let n = 0; n < count; n++) await write((n ? ",\n" : "\n") + row(n));
  };
  const at = new Date().toISOString();
  const users = USERS * share;
  const collections = { customers: records(60), jobs: records(60), myProfile: { displayName: "رضا احمدی" } };
  await write('{"users":{');
  await rows(
    users,
    (n) => `"u${n}":${JSON.stringify({ collections, at, phone: "", name: `کاربر ${n}`, role: "user" })}`,
  );
  await write('\n},\n"feed":{\n"posts":[');
  // Every tenth post is personal, and post n belongs to user n % users: p_20 is a personal one of
  // u20. `measure` therefore steps through the users by ten for their own feed.
  await rows(POSTS * share, (n) =>
    JSON.stringify({
      id: `p_${n}`,
      from: `u${n % users}`,
      name: "رضا",
      title: "تابلو برق",
      text: "نصب تابلو برق ساختمان چهار طبقه ".repeat(8),
      visibility: n % 10 ? "public" : "personal",
      at,
      likes: ["u1", "u2"],
    }),
  );
  await write('\n],\n"comments":[');
  await rows(COMMENTS * share, (n) => {
    // Odd comments belong to posts of the file, even ones to other items. With 500 posts, comment
    // 501 goes to p_1 and comment 502 to id||502.
    const postId = n % 2 ? `p_${n % (POSTS * share)}` : `id||${n}`;
    return JSON.stringify({
      id: `c_${n}`,
      postId,
      text: "کار تمیز و مرتب",
      from: `u${n % users}`,
      name: "سارا",
      at,
    });
  });
  await write('\n]\n},\n"directory":{');
  await rows(users, (n) => {
    // Eight hexadecimal digits, filled up with zeros: user 255 becomes PM-000000FF.
    const publicId = `PM-${n.toString(16).toUpperCase().padStart(8, "0")}`;
    return `"${publicId}":${JSON.stringify({ userId: `u${n}`, publicId, name: `کاربر ${n}`, phone: `0912${n}` })}`;
  });
  await write('\n},\n"media":{');
  await rows(PHOTOS * share, (n) => {
    const photo = { id: `m_${n}`, from: `u${n % users}`, type: "image", mime: "image/jpeg", data: PHOTO, at };
    return `"m_${n}":${JSON.stringify(photo)}`;
  });
  file.end("\n}\n}");
  // The file has to be complete before the service starts on it and its size is taken.
  await once(file, "finish");
}
