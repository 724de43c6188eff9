/*
 * Runs the host and the chat relay on one data folder and follows what a proven phone number
 * changes across both. The relay gets its signing key and its record of ended tokens from that
 * folder, so a token from the host opens the chat too, and one that has ended must fail in both
 * places. Codes are picked out of the console output. Stopping and starting on the same folder
 * shows what outlasts a restart. Other tests cover oversized bodies, clients that never read, and
 * who may publish the official list.
 */
import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { createConnection } from "node:net";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { afterEach, beforeEach, mock, test } from "node:test";
import { endedTokens, signingKey } from "../../host/accounts/routes.ts";
import { type Host, startHost } from "../../host/server.ts";
import { type Relay, startRelay } from "../../server/relay/relay.ts";
import { connect } from "../social/relay-people.ts";

/** All servers on one data folder, as on a desk. */

const OWNER = "09120001001";
const FRIEND = "09120001002";

let data: string;
let host: Host;
let relay: Relay;
let code = "";
beforeEach(async () => {
  data = await mkdtemp(path(tmpdir(), "servers-"));
  // The host prints each code at the end of a log line. The newest is kept, and lines without a
  // code leave it as it is. This has to be in place before the servers start.
  mock.method(console, "log", (line: string) => {
    code = /: (\d{6})$/.exec(line)?.[1] ?? code;
  });
  await start();
});
afterEach(async () => {
  await stop();
  await rm(data, { recursive: true });
  mock.restoreAll();
});

/**
 * Both servers are built anew from the folder. Whoever isn't named in admins at this start has no
 * claim to the role, whatever an earlier start said.
 */
async function start(admins?: string[]): Promise<void> {
  host = await startHost({ web: data, files: data, data, bridge: false, port: 0, admins });
  const common = { key: signingKey(data), endedTokens: endedTokens(data) };
  const file = path(data, "chat-data.json");
  relay = await startRelay({ ...common, port: 0, file, maxMessage: 1e6, historyLength: 100 });
}
const stop = () => Promise.all([host.close(), relay.close()]);

async function ask(route: string, body?: object | string, token = ""): Promise<any> {
  // The Authorization header is left out when there is no token, and a string body is sent as it
  // stands, which allows broken JSON.
  const response = await fetch(`${host.address}/api/v1/${route}`, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", ...(token && { Authorization: `Bearer ${token}` }) },
    body: typeof body === "object" ? JSON.stringify(body) : body,
  });
  return { status: response.status, ...((await response.json()) as object) };
}

/**
 * The last printed code is shared by the whole file, so calls must run one after another; two at
 * once could swap their codes.
 */
async function byCode(phone: string) {
  await ask("auth/otp/request", { phone });
  return ask("auth/otp/verify", { phone, code });
}

const register = (phone: string) => ask("auth/register", { phone, password: "secret1", name: "رضا" });

/**
 * Doesn't wait for the relay's answer, because callers expect either a welcome or a closed
 * connection.
 */
async function chat(token: string) {
  const connection = await connect(relay.port);
  connection.send({ type: "hello", token });
  return connection;
}

test("who registered a number first reads nothing more once its phone has shown a code", async () => {
  // Registering with a password proves nothing about the phone. This account still collects a
  // backup, a friend, a workshop and an open chat before its real owner appears.
  const first = await register(OWNER);
  const friend = await byCode(FRIEND);
  await ask("online/social/register", {}, first.token);
  await ask("online/social/register", {}, friend.token);
  await ask("online/backup/push", { collections: { jobs: [{ id: "a" }] } }, first.token);
  const { request } = await ask("online/social/friends/request", { toPublicId: OWNER }, friend.token);
  await ask("online/social/friends/accept", { id: request.id }, first.token);
  const { team } = await ask("teams", { name: "" }, first.token);
  const listening = await chat(first.token);
  await listening.take({ type: "welcome" });

  // The code leads to the same account, so its data stays, but the earlier token and the password
  // stop working.
  const owner = await byCode(OWNER);
  assert.equal(owner.user.id, first.user.id);
  // Tries each way back in: reading with the old token, the password, registering again and a new
  // chat connection. It runs once before and once after the restart, since the ending must be on
  // disk too.
  const refused = async () => {
    const routes = ["teams/mine", `team/${team.id}/sync/pull`, "online/backup/pull", "online/social/dm"];
    for (const route of [...routes, "online/social/friends", "online/chat"]) {
      const answer = await ask(route, undefined, first.token);
      assert.deepEqual(answer, { status: 401, ok: false, message: "UNAUTHORIZED" }, route);
    }
    const password = await ask("auth/login", { identifier: OWNER, password: "secret1" });
    // The message tells the user to sign in with a code.
    assert.deepEqual([password.status, /با کد/.test(password.message)], [400, true]);
    assert.equal((await register(OWNER)).status, 409);
    const guest = await chat(first.token);
    assert.equal((await guest.closed).reason, "unauthorized");
  };
  await refused();

  // The old connection was opened while its token still held. When a message for the account
  // arrives, the relay must close that connection and not deliver; 1008 is WebSocket's code for a
  // broken policy.
  const writer = await chat(friend.token);
  await writer.take({ type: "welcome" });
  writer.send({ type: "msg", id: "m", to: owner.user.id, text: "سلام" });
  await writer.take({ type: "ack" });
  assert.deepEqual(await listening.closed, { code: 1008, reason: "unauthorized" });
  assert.equal(
    listening.frames.some(({ type }) => type === "msg"),
    false,
  );

  // everything is there for the owner, on each of his phones
  const second = await byCode(OWNER);
  await stop();
  await start();
  await refused();
  for (const { token } of [owner, second]) {
    assert.deepEqual((await ask("online/backup/pull", undefined, token)).collections, {
      jobs: [{ id: "a" }],
    });
    assert.equal((await ask("teams/mine", undefined, token)).items[0].id, team.id);
    assert.equal((await ask("online/social/friends", undefined, token)).friends.length, 1);
    await (await chat(token)).take({ id: "m" });
  }
});

test("a body without a sign-in is not read beyond what a sign-in takes", async () => {
  // The string is never closed, so this is no JSON until "} is added. That makes it visible how
  // far the server reads.
  const large = `{"collections":"${"x".repeat(5_000_000)}`;
  for (const token of ["", "a.b.c"]) {
    const { status, message } = await ask("online/backup/push", large, token);
    assert.deepEqual([status, message], [401, "UNAUTHORIZED"]);
  }
  const { token } = await byCode(OWNER);
  // The limit belongs to the route: signing in takes no such body even with a good token. The
  // backup route reads it to its end, so there the broken JSON is what fails, and the completed
  // text passes.
  assert.equal((await ask("auth/login", large, token)).status, 413);
  assert.equal((await ask("online/backup/push", large, token)).status, 400, "no JSON");
  assert.equal((await ask("online/backup/push", `${large}"}`, token)).status, 200);
});

test("who asks for much and reads nothing keeps nobody else waiting", async () => {
  const { token } = await byCode(OWNER);
  // Makes the answer to each pull about 10 MB, far more than a connection takes in while nobody
  // reads.
  await ask("online/backup/push", { collections: { jobs: "x".repeat(10_000_000) } }, token);
  const { hostname, port } = new URL(host.address);
  const lazy = Array.from({ length: 20 }, () => {
    // A bare socket, paused before it asks, never reads its answer. The empty error handler keeps
    // a broken connection from ending the test run.
    const socket = createConnection(Number(port), hostname).on("error", () => {});
    const head = `Host: ${hostname}:${port}\r\nAuthorization: Bearer ${token}`;
    socket.pause().write(`GET /api/v1/online/backup/pull HTTP/1.1\r\n${head}\r\n\r\n`);
    return socket;
  });
  let status = 200;
  // The twenty requests arrive in their own time, so this asks until the user's own share is used
  // up. The friend is still served.
  while (status === 200) status = (await ask("teams/mine", undefined, token)).status;
  assert.equal(status, 429);
  assert.equal((await ask("teams/mine", undefined, (await byCode(FRIEND)).token)).status, 200);
  for (const socket of lazy) socket.destroy();
  // Closing the sockets gives the share back, though not at once, so this asks until the user is
  // let in again.
  while (status === 429) status = (await ask("teams/mine", undefined, token)).status;
  assert.equal(status, 200);
});

test("the official list is published by whom the setting names, once a code has proven the number", async () => {
  await stop();
  // Persian digits and spaces must lead to the same number as OWNER.
  await start(["۰۹۱۲ ۰۰۰ ۱۰۰۱"]);
  // Pushes a category and looks whether the pull offers it as official. Each call uses another id,
  // so a list published earlier can't pass for this one.
  const publishes = async (token: string, id: string) => {
    await ask("online/backup/push", { collections: { categories: [{ id }] } }, token);
    return (await ask("online/backup/pull", undefined, token)).officialCategories?.[0]?.id === id;
  };
  // The number is named in the setting, but a password registration hasn't proven it.
  assert.equal(await publishes((await register(OWNER)).token, "a"), false, "anybody can register a number");
  assert.equal(await publishes((await byCode(FRIEND)).token, "b"), false);
  const { token, user } = await byCode(OWNER);
  assert.equal(user.role, "admin");
  assert.equal(await publishes(token, "c"), true);
  await stop();
  await start();
  // A token given to an admin must not carry the role past the setting, so it ends. Signing in
  // again gives an ordinary user.
  assert.equal((await ask("online/backup/pull", undefined, token)).status, 401, "no longer named");
  const later = await byCode(OWNER);
  assert.equal(later.user.role, "user");
  assert.equal(await publishes(later.token, "d"), false);
});
