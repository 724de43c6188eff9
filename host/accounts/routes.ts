import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import express, {
  type NextFunction,
  type Request,
  type RequestHandler,
  type Response,
  type Router,
} from "express";
import { MISFIT, Refusal } from "../../server/fields.ts";
import { ifThere, replaceFile } from "../../server/json-file.ts";
import { isTangled } from "../../server/nesting.ts";
import { type Given, given, type Route, wayOf } from "../../server/takes.ts";
import { bearerOf, openTokens } from "../../server/tokens.ts";
import { type Account, openAccounts } from "./accounts.ts";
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
  const kept = ifThere(file, () => readFileSync(file, "utf8").trim());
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

  const ownerOf = ({ headers }: Request): Account => {
    const account = accounts.ownerOf(bearerOf(headers.authorization));
    if (!account) throw new Refusal("UNAUTHORIZED", 401);
    return account;
  };
  /** A route that answers anybody. */
  const open = <R extends Route>(route: R, answer: (said: Given<R>) => unknown) => {
    const { method, path } = wayOf(route);
    routes[method](path, async (request, response) => {
      response.json(await answer(given(route, request)));
    });
  };
  /** A route that needs an account. */
  const signedIn = <R extends Route>(route: R, answer: (account: Account, said: Given<R>) => unknown) => {
    const { method, path } = wayOf(route);
    routes[method](path, (request, response) => {
      response.json(answer(ownerOf(request), given(route, request)) ?? { ok: true });
    });
  };

  routes.use(allowOwnPages);
  routes.use("/auth", express.json({ limit: SIGN_IN_BODY }));
  const admit = crowdLimit();
  const turn = largeInTurn();
  const readBody = bodyReader(LARGEST_BODY);
  const readFile = bodyReader(FILE_BODY);
  routes.use(async (request, response, next) => {
    const claims = tokens.read(bearerOf(request.headers.authorization));
    // a stranger's body is not even read: the route that wants to know him refuses him
    if (!claims) return next();
    const user = String(claims.sub);
    admit(user, response);
    await turn(user, request, response);
    (request.path === "/online/social/file" ? readFile : readBody)(request, response, next);
  });

  open("GET /health", () => ({ ok: true, service: "pelmaro", version: "1" }));
  open("POST /auth/login", ({ identifier, password }) => accounts.login(identifier, password));
  open("POST /auth/register", ({ phone, password, name }) => accounts.register(phone, password, name));
  open("POST /auth/otp/request", ({ phone }) => {
    accounts.requestCode(phone);
    return { ok: true };
  });
  open("POST /auth/otp/verify", ({ phone, code }) => accounts.verifyCode(phone, code));

  signedIn("POST /teams", ({ id }, { name }) => ({ team: teams.create(id, name) }));
  signedIn("POST /teams/join", ({ id }, { code }) => ({ team: teams.join(id, code) }));
  signedIn("GET /teams/mine", ({ id }) => ({ items: teams.mine(id) }));
  signedIn("POST /teams/:team/regen-invite", ({ id }, { team }) => ({ team: teams.renewCode(id, team) }));
  signedIn("GET /team/:team/sync/pull", ({ id }, { team, since }) => teams.pull(id, team, since));
  signedIn("POST /team/:team/sync/operations", ({ id }, { team, ...change }) =>
    teams.apply(id, team, change),
  );
  signedIn("POST /sync/operations", ({ id }, change) => teams.keepOwn(id, change));

  if (book) {
    const social = openSocial(folder, book);
    signedIn("GET /online/social/dm/send", social.sendText);
    // a long text has no place in an address
    signedIn("POST /online/social/dm/send", social.sendText);
    signedIn("GET /online/social/dm/ack", (account, { peer }) => social.markSeen(account, peer));
    signedIn("GET /online/social/friends/remove", (account, { peer }) => social.endFriendship(account, peer));
    signedIn("GET /online/social/announce", social.announce);
    signedIn("GET /online/social/offline", social.leave);
    signedIn("POST /online/social/file", social.sendFile);
    // a page that closes can set no header: its notice holds the token itself
    routes.post(
      "/online/social/offline",
      express.text({ limit: SIGN_IN_BODY }),
      (request, _response, next) => {
        request.body = { token: request.body };
        next();
      },
    );
    open("POST /online/social/offline", ({ token }) => {
      const account = accounts.ownerOf(token);
      if (account) social.leave(account);
      return { ok: true };
    });
    routes.get("/online/social/file/:id", (request, response) => {
      sendFile(response, social.file(given("GET /online/social/file/:id", request).id));
    });
    routes.get("/online/social/friends", addPresence(social.isPresent));
  }
  routes.use((error: unknown, _request: Request, response: Response, _next: NextFunction) => {
    const { status = 500 } = error as Partial<Refusal>;
    if (status >= 500) console.error(error);
    const message = error instanceof Refusal ? error.message : (FAULTS[status] ?? "خطای سرور");
    response.status(status).json({ ok: false, message });
  });
  return routes;
}

const bodyReader = (limit: string) => express.json({ limit, verify: refuseTangled });

/** Each answer stays in memory until it has been read: nobody gets more than so many at a time. */
function crowdLimit(most = 20) {
  const open = new Map<string, number>();
  return (user: string, response: Response): void => {
    const count = (open.get(user) ?? 0) + 1;
    if (count > most) throw new Refusal("درخواستهای همزمان زیاد است؛ کمی بعد دوباره امتحان کن", 429);
    open.set(user, count);
    response.once("close", () => {
      const left = open.get(user)! - 1;
      if (left) open.set(user, left);
      else open.delete(user);
    });
  };
}

/** From this length on a body holds up everybody while it is read and kept. */
const LARGE = 500_000;
/** Answers all that somebody keeps. */
const LARGE_ANSWER = /\/pull$/;
/** Whoever sends and reads nothing for so long has lost his connection, and tries anew. */
const SILENT_MS = 10_000;

/** Lets each user have one large request at a time; the next is not read before the last has its answer. */
function largeInTurn() {
  const last = new Map<string, Promise<unknown>>();
  return async (user: string, { headers, path }: Request, response: Response): Promise<void> => {
    // a body that comes in pieces names no length
    const isLarge = headers["transfer-encoding"] || Number(headers["content-length"] ?? 0) >= LARGE;
    if (!isLarge && !LARGE_ANSWER.test(path)) return;
    const before = last.get(user);
    const answered = new Promise((resolve) => response.once("close", resolve));
    const both = Promise.all([before, answered]).then(() => {
      if (last.get(user) === both) last.delete(user);
    });
    last.set(user, both);
    await before;
    response.setTimeout(SILENT_MS);
  };
}

function refuseTangled(_request: unknown, _response: unknown, body: Buffer): void {
  if (isTangled(body)) throw new Refusal(MISFIT);
}

/** What the parser of bodies refuses. */
const FAULTS: Record<number, string> = {
  400: MISFIT,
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

function sendFile(response: Response, file: { mime: string; body: Buffer } | null): void {
  if (!file) return void response.status(404).end();
  response.set({
    "Content-Type": file.mime,
    "Content-Security-Policy": "sandbox; default-src 'none'",
    "X-Content-Type-Options": "nosniff",
    "Content-Disposition": /^(image|audio|video)\//.test(file.mime) ? "inline" : "attachment",
    "Cache-Control": "private, max-age=31536000, immutable",
  });
  response.send(file.body);
}

/** The pack answers the list of friends; who of them is there is known here. */
function addPresence(isPresent: (publicId: string) => boolean): RequestHandler {
  return (_request, response, next) => {
    const answer = response.json.bind(response);
    const withPresence = (friend: { publicId: string }) => ({
      ...friend,
      online: isPresent(friend.publicId),
    });
    response.json = (body) =>
      answer(Array.isArray(body?.friends) ? { ...body, friends: body.friends.map(withPresence) } : body);
    next();
  };
}
