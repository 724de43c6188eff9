import { readFile, stat } from "node:fs/promises";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import express, { type Request, type Response } from "express";
import { bundleAlone } from "../scripts/bundle.ts";
import { attachOnlinePack } from "../server/online-pack/index.ts";
import { accountRoutes, endedTokens, signingKey } from "./accounts/routes.ts";
import { phoneFiles } from "./files.ts";

export interface HostChoice {
  /** The built web folder. */
  web: string;
  /** Where the phone's Download folder is kept. */
  files: string;
  /** Without the bridge the application runs as in a plain browser. */
  bridge: boolean;
  /** 0 takes any free port. */
  port: number;
  /** Where the servers that answer under /api/v1 keep their data; without it there are none. */
  data?: string;
  /** False while the files change all the time: browsers then keep no offline copy, and drop the one they have. */
  offlineCopy?: boolean;
  /** The phone numbers of those who may publish the official price list. */
  admins?: string[];
}

export interface Host {
  address: string;
  close(): Promise<void>;
}

/** Serves the application on the loopback address, with the phone's bridge in each page. */
export async function startHost(choice: HostChoice): Promise<Host> {
  const { web, files, bridge, port, data, offlineCopy = true, admins } = choice;
  const app = express();
  app.disable("x-powered-by");
  app.use(onlyOwnPages);
  let settled = async () => {};
  if (data) {
    // the online pack and the chat relay check the same tokens
    process.env.PELMARO_JWT_SECRET = signingKey(data);
    process.env.PELMARO_ENDED_TOKENS = endedTokens(data);
    process.env.PELMARO_ONLINE_DATA = join(data, "online-data.json");
    const key = process.env.PELMARO_JWT_SECRET;
    // these routes parse the bodies for the pack's, and come first where both have one; they need what the pack knows
    const accounts = express.Router();
    app.use("/api/v1", accounts);
    const book = attachOnlinePack(app);
    accounts.use(accountRoutes({ folder: data, key, tell: showCode, admins, book }));
    settled = book.settled;
  }
  if (bridge) {
    const script = await bundleAlone(fileURLToPath(new URL("phone.ts", import.meta.url)));
    const answer = phoneFiles(files);
    app.post(
      "/phone/:operation",
      express.json({ limit: "200mb", type: "application/json" }),
      async (request, response) => {
        try {
          response.type("text").send(await answer(String(request.params.operation), request.body));
        } catch (error) {
          response
            .status(400)
            .type("text")
            .send((error as Error).message);
        }
      },
    );
    app.get("/phone/bridge.js", (_request, response) => void response.type("js").send(script));
    app.get(["/", "/:page.html"], (request, response, next) => {
      const name = "page" in request.params ? String(request.params.page) : "index";
      if (!/^[\w-]+$/.test(name)) return next();
      readFile(join(web, `${name}.html`), "utf8").then(
        (html) =>
          response
            .type("html")
            .send(html.replace("<script>", '<script src="phone/bridge.js"></script>\n<script>')),
        () => next(),
      );
    });
  }
  app.get("/service-worker.js", async (_request, response) => {
    response.type("js").send(offlineCopy ? await builtWorker(web) : NO_OFFLINE_COPY);
  });
  app.use(express.static(web));
  app.use((_request: Request, response: Response) => {
    response
      .status(404)
      .type("html")
      .send('<!doctype html><html lang="fa" dir="rtl"><p>این صفحه هنوز نیست. <a href="app.html">میز کار</a>');
  });

  const server = app.listen(port, "127.0.0.1");
  await new Promise<void>((resolve, reject) => {
    server.once("listening", resolve);
    server.once("error", reject);
  });
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve(settled()));
        server.closeAllConnections();
      }),
  };
}

/** A browser fetches the folder anew when the worker's text differs: after each build, though the version stays. */
async function builtWorker(web: string): Promise<string> {
  const { mtimeMs } = await stat(join(web, "version.json"));
  return `${await readFile(join(web, "service-worker.js"), "utf8")}// built ${mtimeMs}`;
}

const NO_OFFLINE_COPY = `
  addEventListener("install", () => skipWaiting());
  addEventListener("activate", (event) => event.waitUntil((async () => {
    for (const name of await caches.keys()) await caches.delete(name);
    await registration.unregister();
  })()));`;

/** The desk has no way to send a message to a phone. */
const showCode = (phone: string, code: string) => console.log(`کد ورود ${phone}: ${code}`);

/** Refuses what another site's page, or a name pointed at this machine, sends. */
function onlyOwnPages(request: Request, response: Response, next: () => void): void {
  const port = request.socket.localPort;
  const hosts = [`127.0.0.1:${port}`, `localhost:${port}`];
  const { host = "", origin } = request.headers;
  if (hosts.includes(host) && (!origin || hosts.some((own) => origin === `http://${own}`))) next();
  else response.status(403).type("text").send("only the application's own pages are answered");
}
