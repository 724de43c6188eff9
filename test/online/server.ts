/*
 * Starts the online pack on an express server of its own and gives tests a way to send requests as
 * signed-in users. startPack points the pack at a data file, attaches it and listens on a free
 * port; as signs a token with the key that is also put into the environment, and ask sends the
 * request. Call close at the end, or the server goes on listening.
 */
import { mkdtempSync, rmSync } from "node:fs";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import express from "express";
import { attachOnlinePack } from "../../server/online-pack/index.ts";
import { signToken } from "../../server/tokens.ts";

/** The online pack in a host of its own, and callers that ask it as phones do. */

const KEY = "a key of the tests";
// Imports are evaluated before this line, so the secret is set after the pack's modules have
// loaded but before startPack attaches a pack.
process.env.PELMARO_JWT_SECRET = KEY;

const folders = mkdtempSync(join(tmpdir(), "online-"));
process.once("exit", () => rmSync(folders, { recursive: true, force: true }));

export const dataPath = (): string => join(mkdtempSync(join(folders, "data-")), "online-data.json");

/**
 * The claims come after exp, so a test can override the ten minutes, and another key gives a token
 * signed with a wrong one.
 */
export const tokenFor = (claims: Record<string, unknown>, key = KEY): string =>
  signToken({ exp: Date.now() / 1000 + 600, ...claims }, key);

export interface Answer {
  status: number;
  body: any;
  headers: Headers;
}

export async function startPack(path = dataPath()) {
  process.env.PELMARO_ONLINE_DATA = path;
  const app = express();
  app.use(express.json({ limit: "64mb" }));
  const pack = attachOnlinePack(app);
  const server = await new Promise<Server>((resolve) => {
    const listening = app.listen(0, "127.0.0.1", () => resolve(listening));
  });
  // the process is busy for long with large bodies: an idle connection must not end just as the next request takes it
  server.keepAliveTimeout = 120_000;
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const base = `${address}/api/v1/online/`;

  async function ask(
    method: string,
    route: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer> {
    const answer = await fetch(base + route, {
      method,
      headers: { "Content-Type": "application/json", ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    // Read as text first, since JSON.parse would fail on an empty body.
    const text = await answer.text();
    return { status: answer.status, body: text && JSON.parse(text), headers: answer.headers };
  }

  return {
    path,
    base,
    pack,
    ask,
    /** Asks as a signed-in user. */
    as(claims: Record<string, unknown>) {
      const headers = { Authorization: `Bearer ${tokenFor(claims)}` };
      return {
        get: (route: string) => ask("GET", route, undefined, headers),
        post: (route: string, body: unknown = {}) => ask("POST", route, body, headers),
        put: (route: string, body: unknown) => ask("PUT", route, body, headers),
        delete: (route: string) => ask("DELETE", route, undefined, headers),
      };
    },
    async close() {
      // Work still under way is awaited before the connections are cut; open ones could otherwise
      // hold up server.close.
      await pack.settled();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

export type Pack = Awaited<ReturnType<typeof startPack>>;
