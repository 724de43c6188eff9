/*
 * Puts a set of foul values into each field that the tables ROUTES and FRAMES name, and checks
 * after each field that other people can still work. Because the tests walk those tables, a new
 * route or field is tried without further code, provided the request around it is one the server
 * takes. At the end each test restarts its server on the same files and compares what people get
 * with what they got before.
 */
import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join as path } from "node:path";
import { after, test } from "node:test";
import { type Host, startHost } from "../../host/server.ts";
import { openHistory } from "../../server/relay/history.ts";
import { startRelay } from "../../server/relay/relay.ts";
import { FRAMES, ROUTES, type Route } from "../../server/takes.ts";
import { join, KEY } from "../social/relay-people.ts";

/** Whatever a stranger puts into a field, the others' servers go on, now and after a restart. */

const folder = await mkdtemp(path(tmpdir(), "takes-"));
let host: Host | undefined;
after(async () => {
  await host?.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * Brackets in text form, so nest(2) is [[]]; depth is limited only by the length of the string.
 */
const nest = (depth: number) => "[".repeat(depth) + "]".repeat(depth);

/** As JSON texts. */
const FOUL = {
  "a huge text": JSON.stringify("ی".repeat(400_000)),
  "a nest": nest(900),
  "a nest that cannot be written": nest(100_000),
  "an object with its own toString": '{"toString":1,"id":{"toString":1},"length":1e9}',
  "a number": "5",
  null: "null",
};

/**
 * The values are JSON texts already and are put in unchanged, so a plain string needs its own
 * quotes: { id: '"r2"' } gives {"id":"r2"}. This way a nest too deep for JSON.stringify can still
 * be sent.
 */
const jsonOf = (fields: Record<string, string>) =>
  `{${Object.entries(fields).map(([name, value]) => `${JSON.stringify(name)}:${value}`)}}`;

const start = async () => {
  // The folder is the same at each start, so a second call takes up what the first host stored.
  host = await startHost({ web: folder, files: folder, data: folder, bridge: false, port: 0 });
};

async function ask(method: string, route: string, token = "", body?: string): Promise<any> {
  const answer = await fetch(`${host!.address}/api/v1${route}`, {
    method,
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
    body,
  });
  const text = await answer.text();
  // The size of the raw text is kept beside the parsed fields, for measuring how much the feed
  // grows. An empty answer adds no fields, and one that is not JSON throws.
  return { status: answer.status, size: text.length, ...(text && JSON.parse(text)) };
}
const post = (route: string, token: string, body: object) => ask("POST", route, token, JSON.stringify(body));

let phones = 0;
const newPhone = () => `0912${String(++phones).padStart(7, "0")}`;
const person = async (name: string) => {
  const { token } = await post("/auth/register", "", { phone: newPhone(), password: "secret1", name });
  const { publicId } = await post("/online/social/register", token, { name });
  return { token, publicId } as { token: string; publicId: string };
};

test("no field of any route, whatever it holds, stops the others or a restart", async () => {
  await start();
  const [ali, sara] = [await person("علی"), await person("سارا")];
  const { request } = await post("/online/social/friends/request", ali.token, { toPublicId: sara.publicId });
  await post("/online/social/friends/accept", sara.token, { id: request.id });
  const { team } = await post("/teams", ali.token, { name: "کارگاه" });
  const [{ inviteCode }] = (await ask("GET", "/teams/mine", ali.token)).items;
  const saras = (await post("/online/feed/posts", sara.token, { text: "تابلو برق" })).post.id;
  const jobs = [{ id: "j1", title: "سیم کشی" }];
  await post("/online/backup/push", sara.token, { collections: { jobs } });

  /** What makes the rest of a request one that the server takes. */
  const good = async (route: Route): Promise<Record<string, unknown>> => ({
    phone: newPhone(),
    password: "secret1",
    team: team.id,
    code: inviteCode,
    type: route.includes("sync") ? "upsert" : "image",
    kind: "comment",
    collection: "jobs",
    recordId: "r1",
    to: sara.publicId,
    toPublicId: sara.publicId,
    text: "سلام",
    postId: saras,
    itemId: "id||1",
    fileData: "data:image/png;base64,AAAA",
    id: route.startsWith("PUT") ? (await post("/online/feed/posts", ali.token, {})).post.id : "none",
    ...(route.endsWith("push") ? { collections: { customers: [{ id: "c1" }] } } : { data: { id: "r1" } }),
    ...(route.endsWith("media") && { data: "data:image/png;base64,AAAA" }),
  });

  const send = async (route: Route, field: string, foul: string) => {
    const [method, address] = route.split(" ") as [string, string];
    // Made anew for each request: the phone is unused and a PUT gets a fresh post, so no request
    // fails merely because an earlier one used up its values.
    const all = await good(route);
    // Only fields that the route lists are sent. The one on trial is put in raw, and one without a
    // good value is left out, so that the foul value is what the server has to judge.
    const fields = Object.fromEntries(
      Object.keys(ROUTES[route]).flatMap((name) =>
        name === field ? [[name, foul]] : all[name] === undefined ? [] : [[name, JSON.stringify(all[name])]],
      ),
    );
    // an address takes texts, and no long ones
    const plain = (name: string) =>
      encodeURIComponent((fields[name] ?? "").replace(/^"|"$/g, "").slice(0, 1000));
    // An address cannot hold an object, so an encoded brace takes its place. An empty value
    // becomes "x", since an empty part would lead to another route.
    const filled = address.replace(/:(\w+)/g, (_, name) =>
      name === field && foul.startsWith("{") ? "%7B" : plain(name) || "x",
    );
    if (method !== "GET") return ask(method, filled, ali.token, jsonOf(fields));
    // Brackets in a query are read by some parsers as an object, which brings a toString of the
    // sender's own in by this way too.
    const query = Object.keys(fields).map((name) =>
      name === field && foul.startsWith("{") ? `${name}[toString]=1` : `${name}=${plain(name)}`,
    );
    return ask(method, `${filled}?${query.join("&")}`, ali.token);
  };

  // Sara's own records must come back exactly as she pushed them, whatever was sent in between.
  // The size of the feed is returned so that the caller can watch its growth.
  const othersGoOn = async (cause: string) => {
    const pushed = await post("/online/backup/push", sara.token, { collections: { jobs } });
    const pulled = await ask("GET", "/online/backup/pull", sara.token);
    const feed = await ask("GET", "/online/feed", sara.token);
    assert.deepEqual([pushed.status, pulled.collections?.jobs, feed.status], [200, jobs, 200], cause);
    return feed.size;
  };

  const before = await othersGoOn("nothing");
  let taken = 0;
  const check = async (cause: string, answer: Promise<any>) => {
    const { status } = await answer;
    // A refusal is as good as an acceptance here; only an error of the server's own fails.
    assert.ok(status < 500, `${cause}: ${status}`);
    if (status === 200) taken++;
  };
  for (const route of Object.keys(ROUTES) as Route[]) {
    for (const field of Object.keys(ROUTES[route])) {
      for (const [name, foul] of Object.entries(FOUL)) {
        if (route.includes(":") && foul.length > 100_000 && route.startsWith("GET")) continue;
        await check(`${name} as ${field} of ${route}`, send(route, field, foul));
      }
      const size = await othersGoOn(`${field} of ${route}`);
      // Growth is measured from the start, so small gains add up. One huge text of 400,000 letters
      // kept whole would already exceed the limit.
      assert.ok(size - before < 200_000, `the feed has grown to ${size} by ${field} of ${route}`);
    }
  }
  // what a phone's own records hold is kept as it is
  for (const [name, foul] of Object.entries(FOUL)) {
    // The foul values sit inside records here and not in the request's own fields, one level
    // deeper than the loop above reaches.
    const profile = jsonOf({ publicId: foul, displayName: foul, name: foul, phone: foul });
    const push = jsonOf({ collections: jsonOf({ myProfile: profile, appChatMessages: foul }) });
    await check(`${name} in a profile`, ask("POST", "/online/backup/push", ali.token, push));
    const change = jsonOf({
      type: '"upsert"',
      collection: '"jobs"',
      recordId: '"r2"',
      data: jsonOf({ id: foul }),
    });
    await check(`${name} in a record`, ask("POST", `/team/${team.id}/sync/operations`, ali.token, change));
    await othersGoOn(`${name} within a record`);
    // Ali's profile now claims foul ids and names, and a search for Sara must still find her.
    assert.equal((await ask("GET", `/online/social/lookup?q=${sara.publicId}`)).user.name, "سارا");
  }
  // Without this the test would also pass if the server refused everything.
  assert.ok(taken > 100, `only ${taken} requests were taken`);

  const all = async () => {
    const routes = [
      "/online/feed",
      "/online/chat",
      "/online/backup/pull",
      "/online/social/dm",
      "/teams/mine",
    ];
    const answers = [...routes, "/online/social/friends", `/team/${team.id}/sync/pull`].flatMap((route) =>
      [ali, sara].map(({ token }) => ask("GET", route, token)),
    );
    // a workshop's place and time, and who is there, begin anew with the server
    return (await Promise.all(answers)).map((answer) => {
      // The order of a list may differ after a restart without harm, so items are sorted before
      // they are compared.
      answer.items?.sort((a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1));
      return JSON.stringify(answer).replace(/"serverTime":"[^"]*"|"online":true/g, "");
    });
  };
  const kept = await all();
  // The old host is closed before the new one opens the same folder, so what is compared next
  // comes from the files and not from memory.
  await host!.close();
  await start();
  assert.deepEqual(await all(), kept);
});

test("no field of a message to the relay stops the others or a restart", async () => {
  const file = path(folder, "relay.json");
  // The limit of 2,000,000 is above the size of the foul values, so they reach the handling of the
  // fields and are not turned away for their length.
  const open = () => startRelay({ port: 0, key: KEY, file, maxMessage: 2_000_000, historyLength: 1000 });
  const relay = await open();
  const [ali, sara, reza] = [
    await join(relay.port, "ali"),
    await join(relay.port, "sara"),
    await join(relay.port, "reza"),
  ];
  let n = 0;
  for (const [type, fields] of Object.entries(FRAMES)) {
    for (const field of Object.keys(fields)) {
      for (const foul of Object.values(FOUL)) {
        const good = { type: JSON.stringify(type), id: `"f${n}"`, to: '"sara"', text: '"سلام"' };
        // A hello is tried by a guest on a connection of his own, so that Ali's stays usable for
        // the other types.
        if (type !== "hello") ali.send(jsonOf({ ...good, [field]: foul }));
        else {
          const guest = await join(relay.port, `guest${n}`);
          guest.send(jsonOf({ type: '"hello"', [field]: foul }));
          guest.socket.close();
        }
        n++;
      }
      // The pong shows that Ali's connection outlived the foul messages, and the next exchange
      // shows that two others can still talk through the relay.
      ali.send({ type: "ping" });
      await ali.take({ type: "pong" });
      reza.send({ type: "msg", id: `r${n}`, to: "sara", text: "سلام" });
      await sara.take({ id: `r${n}` });
    }
  }
  const replayed = async (port: number) => {
    const again = await join(port, "sara");
    // The messages are counted as soon as a presence frame is there, so this relies on the relay
    // sending what waits before it.
    await again.take({ type: "presence" });
    return again.frames.filter(({ type }) => type === "msg");
  };
  const before = await replayed(relay.port);
  assert.ok(before.length > 50);
  await relay.close();
  // Read after the relay has closed, from the file that the next start will use.
  const messages = openHistory(file, 1000)
    .of("ali")
    .map(({ message }) => message);
  // Makes sure that the loop below has something to look at.
  assert.ok(messages.length > 50);
  // Apart from file contents, a kept message must be short: a text of 400,000 letters may not end
  // up in the history whole.
  for (const { fileData, ...said } of messages) assert.ok(JSON.stringify(said).length < 30_000);

  const again = await open();
  assert.deepEqual(await replayed(again.port), before);
  await again.close();
});
