import { randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import express, { type NextFunction, type Request, type Response, type Router } from "express";
import { replaceFile } from "../../server/json-file.ts";
import { isTooDeep } from "../../server/nesting.ts";
import { bearerOf, openTokens } from "../../server/tokens.ts";
import { type Account, openAccounts } from "./accounts.ts";
import { Refusal, textOf } from "./refusal.ts";
import { openSocial, type SocialBook } from "./social.ts";
import { openTeams } from "./teams.ts";

export interface AccountServerChoice {
  /** Where accounts, workshops and sent files are kept. */
  folder: string;
  key: string;
  /** Receives the one-time codes in place of the phone. */
  tell(phone: string, code: string): void;
  /** The administrators' phone numbers. */
  admins?: string[];
  /** The online pack's side of the social routes; without it they are not served. */
  book?: SocialBook;
}

/** A phone's store holds some five million characters: nothing that it sends of it is larger. */
const LARGEST_BODY = "16mb";
const FILE_BODY = "40mb";
const SIGN_IN_BODY = "8kb";

/** The file in which the account server tells the others which tokens it has ended. */
export const endedTokens = (folder: string): string => join(folder, "ended-tokens.json");

/** The signing key of session tokens: the setting, or one that is made once and kept with the data. */
export function signingKey(folder: string): string {
  const { PELMARO_JWT_SECRET } = process.env;
  if (PELMARO_JWT_SECRET) return PELMARO_JWT_SECRET;
  const file = join(folder, "signing-key");
  const kept = existsSync(file) && readFileSync(file, "utf8").trim();
  if (kept) return kept;
  const key = randomBytes(32).toString("base64url");
  replaceFile(file, key);
  return key;
}

/** Sign-in, shared workshops and the social routes beside the online pack's, for mounting under the API prefix. */
export function accountRoutes({ folder, key, tell, admins, book }: AccountServerChoice): Router {
  const tokens = openTokens(key, endedTokens(folder));
  const accounts = openAccounts({ folder, tokens, tell, admins });
  const teams = openTeams(folder);
  const routes = express.Router();

  const caller = ({ headers }: Request): Account => {
    const account = accounts.ownerOf(bearerOf(headers.authorization));
    if (!account) throw new Refusal(401, "UNAUTHORIZED");
    return account;
  };

  routes.use(allowOwnPages);
  routes.use("/auth", express.json({ limit: SIGN_IN_BODY }));
  const admit = crowdLimit();
  const readBody = bodyReader(LARGEST_BODY);
  const readFile = bodyReader(FILE_BODY);
  routes.use((request, response, next) => {
    const claims = tokens.read(bearerOf(request.headers.authorization));
    // a stranger's body is not even read: the route that wants to know him refuses him
    if (!claims) return next();
    admit(String(claims.sub), response);
    (request.path === "/online/social/file" ? readFile : readBody)(request, response, next);
  });
  routes.get("/health", (_request, response) => {
    response.json({ ok: true, service: "pelmaro", version: "1" });
  });
  routes.post("/auth/login", async ({ body }, response) => {
    response.json(await accounts.login(textOf(body?.identifier), textOf(body?.password)));
  });
  routes.post("/auth/register", async ({ body }, response) => {
    response.json(await accounts.register(textOf(body?.phone), textOf(body?.password), textOf(body?.name)));
  });
  routes.post("/auth/otp/request", ({ body }, response) => {
    accounts.requestCode(textOf(body?.phone));
    response.json({ ok: true });
  });
  routes.post("/auth/otp/verify", ({ body }, response) => {
    response.json(accounts.verifyCode(textOf(body?.phone), textOf(body?.code)));
  });

  routes.post("/teams", (request, response) => {
    response.json({ team: teams.create(caller(request).id, textOf(request.body?.name)) });
  });
  routes.post("/teams/join", (request, response) => {
    response.json({ team: teams.join(caller(request).id, textOf(request.body?.code)) });
  });
  routes.get("/teams/mine", (request, response) => {
    response.json({ items: teams.mine(caller(request).id) });
  });
  routes.post("/teams/:team/regen-invite", (request, response) => {
    response.json({ team: teams.renewCode(caller(request).id, request.params.team) });
  });
  routes.get("/team/:team/sync/pull", (request, response) => {
    response.json(teams.pull(caller(request).id, request.params.team, textOf(request.query.since)));
  });
  routes.post("/team/:team/sync/operations", (request, response) => {
    teams.apply(caller(request).id, request.params.team, request.body ?? {});
    response.json({ ok: true });
  });
  routes.post("/sync/operations", (request, response) => {
    teams.keepOwn(caller(request).id, request.body ?? {});
    response.json({ ok: true });
  });

  if (book) routes.use("/online/social", socialRoutes(openSocial(folder, book), caller, accounts.ownerOf));
  routes.use((error: unknown, _request: Request, response: Response, _next: NextFunction) => {
    const { status = 500 } = error as Partial<Refusal>;
    if (status >= 500) console.error(error);
    const message = error instanceof Refusal ? error.message : (FAULTS[status] ?? "خطای سرور");
    response.status(status).json({ ok: false, message });
  });
  return routes;
}

const bodyReader = (limit: string) => express.json({ limit, verify: refuseDeep });

/** Each answer stays in memory until it has been read: nobody gets more than so many at a time. */
function crowdLimit(most = 20) {
  const open = new Map<string, number>();
  return (user: string, response: Response): void => {
    const count = (open.get(user) ?? 0) + 1;
    if (count > most) throw new Refusal(429, "درخواستهای همزمان زیاد است؛ کمی بعد دوباره امتحان کن");
    open.set(user, count);
    response.once("close", () => {
      const left = open.get(user)! - 1;
      if (left) open.set(user, left);
      else open.delete(user);
    });
  };
}

function refuseDeep(_request: unknown, _response: unknown, body: Buffer): void {
  if (isTooDeep(body)) throw new Refusal(400, FAULTS[400]!);
}

/** What the parser of bodies refuses. */
const FAULTS: Record<number, string> = {
  400: "درخواست درست نیست",
  413: "داده بزرگتر از آن است که سرور بپذیرد",
};

/** The same machine under its other name counts as another site to the browser. */
function allowOwnPages({ method, headers }: Request, response: Response, next: NextFunction): void {
  response.set({
    "Access-Control-Allow-Origin": headers.origin ?? "*",
    "Access-Control-Allow-Headers": "Content-Type, Authorization",
    "Access-Control-Allow-Methods": "GET,POST,PUT,DELETE,OPTIONS",
  });
  if (method === "OPTIONS") response.status(204).end();
  else next();
}

function socialRoutes(
  social: ReturnType<typeof openSocial>,
  caller: (request: Request) => Account,
  ownerOf: (token: string) => Account | null,
): Router {
  const routes = express.Router();
  const does =
    (act: (account: Account, request: Request) => void) => (request: Request, response: Response) => {
      act(caller(request), request);
      response.json({ ok: true });
    };
  routes.get(
    "/dm/send",
    does((account, { query }) => social.sendText(account, query)),
  );
  // a long text has no place in an address
  routes.post(
    "/dm/send",
    does((account, { body }) => social.sendText(account, body ?? {})),
  );
  routes.get(
    "/dm/ack",
    does((account, { query }) => social.markSeen(account, query.peer)),
  );
  routes.get(
    "/friends/remove",
    does((account, { query }) => social.endFriendship(account, query.peer)),
  );
  routes.get("/announce", does(social.announce));
  routes.get("/offline", does(social.leave));
  // a page that closes can set no header: its notice holds the token itself
  routes.post("/offline", express.text(), ({ body }, response) => {
    const account = ownerOf(textOf(body));
    if (account) social.leave(account);
    response.status(204).end();
  });
  routes.post(
    "/file",
    does((account, { query, body }) => social.sendFile(account, query.to, body ?? {})),
  );
  routes.get("/file/:id", (request, response) => {
    const file = social.file(request.params.id);
    if (!file) return void response.status(404).end();
    response.set({
      "Content-Type": file.mime,
      "Content-Security-Policy": "sandbox; default-src 'none'",
      "X-Content-Type-Options": "nosniff",
      "Content-Disposition": /^(image|audio|video)\//.test(file.mime) ? "inline" : "attachment",
      "Cache-Control": "private, max-age=31536000, immutable",
    });
    response.send(file.body);
  });
  // the pack answers the list; who of the friends is there is known here
  routes.get("/friends", (_request, response, next) => {
    const answer = response.json.bind(response);
    response.json = (body) =>
      answer(
        Array.isArray(body?.friends)
          ? {
              ...body,
              friends: body.friends.map((friend: { publicId: string }) => ({
                ...friend,
                online: social.isPresent(friend.publicId),
              })),
            }
          : body,
      );
    next();
  });
  return routes;
}
