import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, test } from "node:test";
import { startHost } from "../../host/server.ts";

const folder = await mkdtemp(join(tmpdir(), "messages-"));
const host = await startHost({ web: folder, files: folder, data: folder, bridge: false, port: 0 });
after(async () => {
  await host.close();
  await rm(folder, { recursive: true });
});

async function ask(route: string, token = "", body?: object): Promise<any> {
  const answer = await fetch(`${host.address}/api/v1/${route}`, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
    body: body && JSON.stringify(body),
  });
  return answer.json();
}

test("a message whose answer was lost is one message, with its length or its place", async () => {
  const [ali, sara] = await Promise.all(
    ["ali", "sara"].map(async (name, n) => {
      const { token } = await ask("auth/register", "", {
        phone: `0912000100${n}`,
        password: "secret12",
        name,
      });
      const { publicId } = await ask("online/social/register", token, { name });
      return { token, publicId };
    }),
  );
  const { request } = await ask("online/social/friends/request", ali!.token, { toPublicId: sara!.publicId });
  await ask("online/social/friends/accept", sara!.token, { id: request.id });
  const voice = {
    type: "voice",
    fileData: "data:audio/webm;codecs=opus;base64,AAAA",
    duration: 90,
    messageId: "m_1",
  };
  const place = new URLSearchParams({
    to: sara!.publicId,
    ...{ type: "location", text: "35.7, 51.4", lat: "35.7", lng: "51.4", messageId: "m_2" },
  });
  for (let n = 0; n < 2; n++) {
    await ask(`online/social/file?to=${sara!.publicId}`, ali!.token, voice);
    await ask(`online/social/dm/send?${place}`, ali!.token);
  }
  // an older phone names none
  const text = `online/social/dm/send?to=${sara!.publicId}&text=a`;
  for (let n = 0; n < 2; n++) await ask(text, ali!.token);
  const { messages } = await ask(`online/social/dm?peer=${ali!.publicId}`, sara!.token);
  assert.deepEqual(
    messages.map(({ type, duration, lat, lng }: any) => [type, duration, lat, lng]),
    [
      ["voice", 90, undefined, undefined],
      ["location", undefined, 35.7, 51.4],
      ["text", undefined, undefined, undefined],
      ["text", undefined, undefined, undefined],
    ],
  );
});
