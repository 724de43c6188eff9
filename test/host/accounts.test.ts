/*
 * Runs the account routes on a real HTTP server and asks them with fetch, as a phone would. Each
 * test gets its own temporary folder, and calling start again on that folder plays a restart: the
 * new server knows just what the disk holds, while the earlier one runs on until the cleanup.
 * Sign-in codes land in a shared list instead of being sent. The tests go from signing in and
 * guessing limits to shared workshops, damaged files, storage allowances and large bodies.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { appendFile, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { request } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, mock, test } from "node:test";
import { setTimeout } from "node:timers/promises";
import express from "express";
import { accountRoutes } from "../../host/accounts/routes.ts";
import { settled } from "../../server/data-file.ts";
import { MOST_KEPT } from "../../server/takes.ts";

/**
 * The number is in Persian digits with spaces; the server is expected to keep it as 09120001001.
 */
const REZA = { phone: "۰۹۱۲ ۰۰۰ ۱۰۰۱", password: "secret1", name: "رضا" };

let folder: string;
/**
 * Codes stand in the order they were told, across all servers of one test, so codes[n] belongs to
 * request n + 1 and codes.at(-1) is the newest.
 */
let codes: string[];
let stop: (() => Promise<void>)[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "accounts-"));
  codes = [];
  stop = [];
});
afterEach(async () => {
  // The real clock returns first. The folder goes last, after the servers are closed and the work
  // on the data files has settled, since either could still be using it.
  mock.timers.reset();
  for (const one of stop) await one();
  await settled();
  await rm(folder, { recursive: true, force: true });
});

/** Starts the server on what the folder holds; answers a way to ask it. */
async function start() {
  const tell = (_phone: string, code: string) => codes.push(code);
  // Port 0 lets the system pick a free port, so several servers of one test can run side by side.
  const server = express()
    .use(accountRoutes({ folder, key: "key", tell }))
    .listen(0, "127.0.0.1");
  await once(server, "listening");
  stop.push(
    () =>
      new Promise((done) => {
        // close calls back once the last connection has ended, so the connections are cut too; one
        // that stayed open would hold up the cleanup.
        server.close(() => done());
        server.closeAllConnections();
      }),
  );
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // A body makes it a POST. An object is turned into JSON, while a string goes out untouched,
  // which lets a test send JSON it has built by hand. The answer's fields are spread next to the
  // HTTP status, so a field named status in the answer would replace it.
  const ask = async (path: string, body?: object | string, token = "") => {
    const response = await fetch(`${address}/${path}`, {
      method: body ? "POST" : "GET",
      headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
      body: typeof body === "string" ? body : body && JSON.stringify(body),
    });
    return { status: response.status, ...((await response.json()) as any) };
  };
  return Object.assign(ask, { address });
}

test("an account is one phone number, however it is typed, and outlives a restart", async () => {
  const first = await (await start())("auth/register", REZA);
  assert.deepEqual(first.user, {
    id: first.user.id,
    phone: "09120001001",
    name: "رضا",
    email: "",
    role: "user",
  });

  const ask = await start();
  // +989120001001 is the same number in its international form, so registering it again is a
  // conflict.
  assert.equal((await ask("auth/register", { ...REZA, phone: "+989120001001" })).status, 409);
  const again = await ask("auth/login", { identifier: "0912 000 1001", password: REZA.password });
  assert.equal(again.user.id, first.user.id);
  assert.equal((await ask("auth/login", { identifier: "09120001001", password: "secret2" })).status, 400);
  assert.equal((await ask("teams/mine", undefined, first.token)).status, 200, "older tokens stay good");
  assert.equal((await ask("teams/mine", undefined, `${first.token}x`)).status, 401);
  // The pattern covers both the right password and the wrong one tried above; neither may stand
  // readable in the file.
  assert.doesNotMatch(await readFile(join(folder, "accounts.json"), "utf8"), /secret/);
});

test("a code signs its phone in once, within its time", async () => {
  const ask = await start();
  const phone = "09120001001";
  const verify = (code: string) => ask("auth/otp/verify", { phone, code });

  // The whole answer is compared, which also shows that the code isn't handed to whoever asked for
  // it.
  assert.deepEqual(await ask("auth/otp/request", { phone }), { status: 200, ok: true });
  assert.match(codes[0]!, /^\d{6}$/);
  // One wrong guess leaves the code usable; the right one signs in next and creates an account
  // with an empty name.
  assert.equal((await verify(wrong(codes[0]!))).status, 400);
  const { user } = await verify(codes[0]!);
  assert.deepEqual([user.phone, user.name], [phone, ""]);
  assert.equal((await verify(codes[0]!)).status, 400, "used up");

  await ask("auth/otp/request", { phone });
  // Only Date is faked, so network timers keep running. The clock jumps to 181 seconds after the
  // request, when the code must have run out.
  mock.timers.enable({ apis: ["Date"], now: Date.now() + 181_000 });
  assert.equal((await verify(codes[1]!)).status, 400, "too late");
});

/**
 * Gives six digits that surely differ from the code: 000000 becomes 000001, and anything else
 * becomes 000000.
 */
const wrong = (code: string) => (code === "000000" ? "000001" : "000000");

test("neither codes nor passwords can be guessed, whatever is restarted or asked for anew", async () => {
  // The clock stands still from here, so the waiting time passes only through the tick further
  // down, however long the test takes.
  mock.timers.enable({ apis: ["Date"], now: Date.now() });
  let ask = await start();
  const { phone, password, token } = { ...REZA, ...(await ask("auth/register", REZA)) };
  const refused = async (path: string, body: object) => {
    const { status, message } = await ask(path, body);
    assert.deepEqual([status, /دیگر دوباره امتحان کن$/.test(message)], [429, true], message);
  };
  // Twelve guesses leave together and exactly five are judged wrong. An attempt must therefore be
  // counted before its password check is over; counted afterwards, the whole dozen could pass.
  const logins = await Promise.all(
    Array.from({ length: 12 }, () => ask("auth/login", { identifier: phone, password: "guessed" })),
  );
  assert.equal(logins.filter(({ status }) => status === 400).length, 5, "all at once");
  // Even the right password is refused now, otherwise the answer would still tell a good guess
  // from a bad one.
  await refused("auth/login", { identifier: phone, password });

  // Each round asks for a new code and spoils one guess on it. The guesses add up per phone, so
  // fresh codes bring no fresh attempts: after five, both asking and verifying are refused.
  for (let n = 0; n < 5; n++) {
    await ask("auth/otp/request", { phone });
    assert.equal((await ask("auth/otp/verify", { phone, code: wrong(codes[n]!) })).status, 400);
  }
  await refused("auth/otp/request", { phone });
  await refused("auth/otp/verify", { phone, code: codes.at(-1) });
  // The refused request sent no sixth code.
  assert.equal(codes.length, 5);
  assert.equal((await ask("teams/mine", undefined, token)).status, 200, "who is in stays in");
  assert.equal((await ask("auth/otp/request", { phone: "09120001002" })).status, 200);

  // The counts come back from the folder; a restart must not wipe them.
  ask = await start();
  await refused("auth/otp/request", { phone });
  await refused("auth/login", { identifier: phone, password });
  // Ten minutes lift both limits, for the password and for the codes.
  mock.timers.tick(10 * 60_000);
  assert.equal((await ask("auth/login", { identifier: phone, password })).status, 200);
  await ask("auth/otp/request", { phone });
  assert.equal((await ask("auth/otp/verify", { phone, code: codes.at(-1) })).status, 200);
});

test("the members of a workshop read what any of them wrote, and nobody else does", async () => {
  let ask = await start();
  const people = await Promise.all(
    ["09120001001", "09120001002", "09120001003"].map((phone) => ask("auth/register", { ...REZA, phone })),
  );
  const [manager, worker, stranger] = people.map(({ token }) => token);
  const { team } = await ask("teams", { name: "" }, manager);
  const [{ inviteCode, role }] = (await ask("teams/mine", undefined, manager)).items;
  assert.equal(role, "manager");
  assert.equal((await ask("teams/join", { code: inviteCode.toLowerCase() }, worker)).team.id, team.id);

  // Unless told otherwise, the manager writes and the worker reads. Both helpers look up ask when
  // called, so after the restart below they reach the new server.
  const write = (type: string, id: string, data: object | null, token = manager) =>
    ask(`team/${team.id}/sync/operations`, { type, collection: "jobs", recordId: id, data }, token);
  const pull = (since = "", token = worker) =>
    ask(`team/${team.id}/sync/pull?since=${encodeURIComponent(since)}`, undefined, token);
  await write("upsert", "a", { id: "a", title: "کابل" });
  await write("upsert", "b", { id: "b" });
  const first = await pull();
  assert.deepEqual(first.collections.jobs, [{ id: "a", title: "کابل" }, { id: "b" }]);
  // A pull without a time names even the empty collections. One with a time names just those that
  // changed, so an unchanged workshop gives {}.
  assert.deepEqual(first.collections.customers, [], "nobody has any");
  assert.deepEqual((await pull(first.serverTime)).collections, {}, "nothing new");
  await write("upsert", "a", { id: "a", title: "کلید" }, worker);
  await write("delete", "b", null, worker);
  // The serverTime of one pull is the since of the next. The result holds the new title, and b is
  // simply gone.
  const second = await pull(first.serverTime);
  assert.deepEqual(second.collections, { jobs: [{ id: "a", title: "کلید" }] });

  // A stranger gets 404, as if there were no such workshop, while a member without the right gets
  // 403.
  assert.equal((await pull("", stranger)).status, 404);
  assert.equal((await write("delete", "a", null, stranger)).status, 404);
  assert.equal((await ask(`teams/${team.id}/regen-invite`, {}, worker)).status, 403);
  const renewed = await ask(`teams/${team.id}/regen-invite`, {}, manager);
  assert.notEqual(renewed.team.inviteCode, inviteCode);
  // Renewing the invitation makes the old code worthless.
  assert.equal((await ask("teams/join", { code: inviteCode }, stranger)).status, 404);

  ask = await start();
  assert.deepEqual((await pull()).collections.jobs, second.collections.jobs, "after a restart");
});

test("no member's record stands in the way of the others, and a broken-off write spoils only itself", async () => {
  let ask = await start();
  const { token } = await ask("auth/register", REZA);
  const { team } = await ask("teams", { name: "" }, token);
  const write = (id: string, data: unknown) => {
    // The change is put together as text, so data must itself be JSON and reaches the server
    // exactly as written.
    const change = `{"type":"upsert","collection":"jobs","recordId":"${id}","data":${data}}`;
    return ask(`team/${team.id}/sync/operations`, change, token);
  };
  const jobs = async () =>
    (await ask(`team/${team.id}/sync/pull`, undefined, token)).collections.jobs.map(({ id }: any) => id);
  assert.equal((await write("a", '{"id":"a"}')).status, 200);
  // Both depths must be answered with 400 and leave no record behind; a crash or a stored copy
  // would spoil the pulls of the other members.
  for (const depth of [2000, 100_000]) {
    const deep = `{"id":"deep","x":${"[".repeat(depth)}${"]".repeat(depth)}}`;
    assert.equal((await write("deep", deep)).status, 400);
  }
  // This id can't be turned into text, because its toString is a number and calling it throws. The
  // record still comes back as "odd", the recordId it was filed under.
  assert.equal((await write("odd", '{"id":{"toString":1}}')).status, 200);
  assert.deepEqual(await jobs(), ["a", "odd"]);

  // Half an entry without a line end, as a write cut short leaves it. The next entry must not run
  // into it, or b would be lost at the restart.
  await appendFile(join(folder, "teams.json.log"), '[["records","coll');
  assert.equal((await write("b", '{"id":"b"}')).status, 200);
  ask = await start();
  assert.deepEqual(await jobs(), ["a", "odd", "b"]);
});

test("a workshop's log stays in proportion to its records, which have their allowance", async (t) => {
  const { workshops, ownChanges } = MOST_KEPT;
  // MOST_KEPT is one object shared with the server code, so the old limits are copied first and
  // put back even when the test fails.
  t.after(() => Object.assign(MOST_KEPT, { workshops, ownChanges }));
  Object.assign(MOST_KEPT, { workshops: 3_000_000, ownChanges: 6_000_000 });
  let ask = await start();
  const { token } = await ask("auth/register", REZA);
  const { team } = await ask("teams", { name: "" }, token);
  const write = (id: string, length: number, type = "upsert") =>
    ask(
      `team/${team.id}/sync/operations`,
      { type, collection: "jobs", recordId: id, data: { id, x: "x".repeat(length) } },
      token,
    );
  /** What the disk holds of the workshops. */
  const stored = async () => {
    // Counts teams.json together with whatever lies beside it under that beginning, such as its
    // log.
    const names = (await readdir(folder)).filter((name) => name.startsWith("teams.json"));
    const sizes = names.map(async (name) => (await stat(join(folder, name))).size);
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  };
  for (let n = 0; n < 12; n++) {
    // Twelve versions of one record would fill 12 MB if each were kept; the files must stay below
    // 4 MB after each write. The growing length makes each version differ.
    assert.equal((await write("a", 1_000_000 + n)).status, 200);
    await settled();
    assert.ok((await stored()) < 4_000_000);
  }
  // Records a and b take about 2.5 of the 3 million, so another million for c is refused with a
  // message about the workshop. Deleting b brings the sum down to 1 million, and c fits.
  assert.equal((await write("b", 1_500_000)).status, 200);
  const { status, message } = await write("c", 1_000_000);
  assert.deepEqual([status, /کارگاه/.test(message)], [413, true]);
  assert.equal((await write("b", 0, "delete")).status, 200);
  assert.equal((await write("c", 1_000_000)).status, 200);

  // the same three again and again fill no log
  for (let n = 0; n < 15; n++) {
    // Fifteen million characters go out under three ids, so keeping each write in the teams.json
    // files would pass the 12 million checked below.
    const data = { id: `own${n % 3}`, x: "x".repeat(1_000_000) };
    const change = { type: "update", collection: "jobs", recordId: data.id, data };
    assert.equal((await ask("sync/operations", change, token)).status, 200);
  }
  await settled();
  assert.ok((await stored()) < 12_000_000);

  // Puts the number 5, which is no account, into the first list of the file. The real account must
  // survive it: its token still reads the workshop after the restart.
  await writeFile(
    join(folder, "accounts.json"),
    (await readFile(join(folder, "accounts.json"), "utf8")).replace("[", "[5,"),
  );
  ask = await start();
  const { jobs } = (await ask(`team/${team.id}/sync/pull`, undefined, token)).collections;
  // The length of a is that of the twelfth write, 1,000,000 + 11.
  assert.deepEqual(
    jobs.map(({ id, x }: any) => [id, x.length]),
    [
      ["a", 1_000_011],
      ["c", 1_000_000],
    ],
  );

  // a workshop that can't be read takes its changes aside with it, and nobody else's
  const other = (await ask("teams", { name: "" }, token)).team;
  await settled();
  assert.equal((await write("d", 1)).status, 200);
  const file = join(folder, "teams.json");
  // Replaces the first match only, so one workshop loses the bracket that opens its member list
  // and the other stays readable.
  await writeFile(file, (await readFile(file, "utf8")).replace('"members":[', '"members":'));
  ask = await start();
  const { items } = await ask("teams/mine", undefined, token);
  assert.deepEqual(
    items.map(({ id }: any) => id),
    [other.id],
  );
  // The unreadable workshop is kept in a file of its own, under its id, and not thrown away.
  assert.match(await readFile(`${file}.unreadable`, "utf8"), new RegExp(`"teams ${team.id}"`));
});

test("who sends several large bodies at once waits for himself, and nobody else does", async () => {
  const ask = await start();
  const [reza, sara] = await Promise.all(
    ["09120001001", "09120001002"].map((phone) => ask("auth/register", { ...REZA, phone })),
  );
  const large = { type: "update", collection: "jobs", recordId: "a", data: { x: "x".repeat(600_000) } };
  // The text is plain ASCII, so its length in characters equals the bytes that Content-Length must
  // name.
  const body = JSON.stringify(large);
  const first = request(`${ask.address}/sync/operations`, {
    method: "POST",
    headers: {
      "Content-Type": "application/json",
      "Content-Length": body.length,
      Authorization: `Bearer ${reza.token}`,
    },
  });
  // The server gets 1000 of more than 600,000 promised bytes and has to wait for the rest. The
  // pause lets it take up this request before the second one arrives.
  first.write(body.slice(0, 1000));
  await setTimeout(50);
  let isAnswered = false;
  // A promise can't be asked whether it is done, so a flag records the answer.
  const second = ask("sync/operations", large, reza.token).then((answer) => {
    isAnswered = true;
    return answer;
  });
  // Neither another user's large body nor a small request of the same user is held up by the
  // unfinished one.
  assert.equal((await ask("sync/operations", large, sara.token)).status, 200);
  assert.equal((await ask("teams/mine", undefined, reza.token)).status, 200);
  // Gives a second request let through by mistake the time to be answered.
  await setTimeout(50);
  assert.equal(isAnswered, false);
  first.end(body.slice(1000));
  assert.equal((await second).status, 200);
});
