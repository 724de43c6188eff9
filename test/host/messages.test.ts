/*
 * Sends messages between friends through a complete host and checks what the receiver then reads.
 * One host and one folder serve the whole file, so each test registers phone numbers of its own.
 * Messages leave either through the application's own sending code, which finds the address and
 * the token in the seeded store, or as bare requests. The last test needs no host: it opens the
 * list of sent files directly and damages its log.
 */
import assert from "node:assert/strict";
import { appendFile, mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, test } from "node:test";
import { openSentFiles } from "../../host/accounts/sent-files.ts";
import { startHost } from "../../host/server.ts";
import { piecesOf } from "../../public/common/chat-content.ts";
import { PelmaroSocial } from "../../public/core/social/social-net.ts";
import { seed } from "../store.ts";

const folder = await mkdtemp(join(tmpdir(), "messages-"));
const host = await startHost({ web: folder, files: folder, data: folder, bridge: false, port: 0 });
after(async () => {
  await host.close();
  await rm(folder, { recursive: true });
});

/**
 * Answers the body without the HTTP status, so a refusal shows itself by its message.
 */
async function ask(route: string, token = "", body?: object): Promise<any> {
  const answer = await fetch(`${host.address}/api/v1/${route}`, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
    body: body && JSON.stringify(body),
  });
  return answer.json();
}

/** Two who are friends on the server. */
async function friends(...phones: [string, string]) {
  const [ali, sara] = await Promise.all(
    phones.map(async (phone) => {
      const { token } = await ask("auth/register", "", { phone, password: "secret12", name: phone });
      const { publicId } = await ask("online/social/register", token, { name: phone });
      return { token, publicId };
    }),
  );
  // The request has to come first, since accepting needs its id; ali asks and sara accepts.
  const { request } = await ask("online/social/friends/request", ali!.token, { toPublicId: sara!.publicId });
  await ask("online/social/friends/accept", sara!.token, { id: request.id });
  return [ali!, sara!] as const;
}

test("a text of any length arrives whole, in as many messages as it needs", async () => {
  const [ali, sara] = await friends("09120002001", "09120002002");
  seed({
    pelmaro_api_config: { baseUrl: host.address.replace("127.0.0.1", "127.1") },
    pelmaro_session: { token: ali.token },
  });
  // In the last text 19,999 letters stand before an emoji of two UTF-16 units, so a cut at exactly
  // 20,000 units would tear it apart. Four texts arriving as five messages mean that one was
  // split.
  const texts = [
    "سلام",
    "برق ".repeat(500).trim(),
    "سیم‌کشی ".repeat(700),
    `${"ک".repeat(19_999)}😀 ${"€ ".repeat(9000)}`,
  ];
  for (const text of texts) {
    // The length serves as messageId because it differs for each piece here; two pieces with one
    // id would count as the same message.
    for (const piece of piecesOf(text))
      await PelmaroSocial.dm(sara.publicId, piece, { messageId: piece.length });
  }
  const { messages } = await ask(`online/social/dm?peer=${ali.publicId}`, sara.token);
  assert.equal(messages.length, 5);
  // Joining without a separator shows that nothing is lost at the cut or at the ends, not even a
  // space.
  assert.equal(messages.map(({ text }: any) => text).join(""), texts.join(""));
});

test("a message whose answer was lost is one message, with its length or its place", async () => {
  const [ali, sara] = await friends("09120001000", "09120001001");
  const voice = {
    type: "voice",
    fileData: "data:audio/webm;codecs=opus;base64,AAAA",
    duration: 90,
    messageId: "m_1",
  };
  const place = new URLSearchParams({
    to: sara.publicId,
    ...{ type: "location", text: "35.7, 51.4", lat: "35.7", lng: "51.4", messageId: "m_2" },
  });
  // The second round repeats both messages under their ids, as a phone does when no answer came.
  // Each must be kept once; lat and lng, sent as text, come back as numbers.
  for (let n = 0; n < 2; n++) {
    await ask(`online/social/file?to=${sara.publicId}`, ali.token, voice);
    await ask(`online/social/dm/send?${place}`, ali.token);
  }
  // an older phone names none
  const text = `online/social/dm/send?to=${sara.publicId}&text=a`;
  // Without an id a repeat can't be told from a second message with the same words, so both are
  // kept.
  for (let n = 0; n < 2; n++) await ask(text, ali.token);
  const { messages } = await ask(`online/social/dm?peer=${ali.publicId}`, sara.token);
  assert.deepEqual(
    messages.map(({ type, duration, lat, lng }: any) => [type, duration, lat, lng]),
    [
      ["voice", 90, undefined, undefined],
      ["location", undefined, 35.7, 51.4],
      ["text", undefined, undefined, undefined],
      ["text", undefined, undefined, undefined],
    ],
  );

  const picture = { type: "image", fileData: "data:image/png;base64,AAAA" };
  // Once the friendship has ended, texts and files are refused alike.
  await ask(`online/social/friends/remove?peer=${sara.publicId}`, ali.token);
  for (const refused of [
    await ask(text, ali.token),
    await ask(`online/social/file?to=${sara.publicId}`, ali.token, picture),
  ])
    assert.equal(refused.message, "NOT_FRIENDS");
});

test("what a broken-off write left in the list of sent files is set aside once", async () => {
  const base = join(folder, "broken");
  const file = { mime: "image/png", body: Buffer.from("a") };
  // Opens the list anew on each call, so each add is also a fresh start that reads the log from
  // disk.
  const add = () =>
    openSentFiles(base).add(
      "ali",
      file,
      () => false,
      () => {},
    );
  add();
  const log = join(base, "sizes.log");
  // Leaves half an entry at the end of the log, without a line end.
  await appendFile(log, '\n["ali",4');
  // The first of these starts moves the broken entry to the .unreadable file. The other two must
  // find nothing more to move, so that file keeps a single line.
  for (let start = 0; start < 3; start++) add();
  assert.equal((await readFile(`${log}.unreadable`, "utf8")).trim().split("\n").length, 1);
  const sizes = (await readFile(log, "utf8")).split("\n").filter(Boolean);
  // One entry from before the damage and three from after it, each readable as JSON.
  assert.deepEqual(
    sizes.map((line) => JSON.parse(line)[0]),
    ["ali", "ali", "ali", "ali"],
  );
});
