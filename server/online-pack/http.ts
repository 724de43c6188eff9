import type { Application, Request, Response } from "express";
import { text } from "../../public/common/chat-content.ts";
import type { Json } from "../../public/common/json.ts";
import { Refusal } from "../fields.ts";
import { type Given, given, type Route, wayOf } from "../takes.ts";
import { bearerOf, type Tokens } from "../tokens.ts";
import type { Raw } from "./records.ts";

/** The road of every request: who asks, what the answer looks like, what a failure becomes. */

const API = "/api/v1";
export const PREFIX = `${API}/online`;

export interface Caller {
  id: string;
  phone: string;
  name: string;
  role: string;
  isAdmin: boolean;
}

const ORIGINS = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Allow-Headers": "Content-Type, Authorization",
  "Access-Control-Allow-Methods": "GET,POST,PUT,DELETE,OPTIONS",
};

/** The first that is not empty, as text. */
export const firstText = (...values: unknown[]): string => text(values.find((value) => text(value)));

export const now = (): string => new Date().toISOString();

type Handler<C, R extends Route> = (asked: { given: Given<R>; caller: C }) => Json | Raw;

/**
 * Adds the pack's routes to the host, each inside a guard: no failure reaches the host's own error page. What a route
 * changes is kept by `change` before it is answered, or not at all.
 */
export function router(app: Application, tokens: Tokens, change: <T>(act: () => T) => T) {
  const caller = (request: Request): Caller => {
    const token = bearerOf(request.headers.authorization);
    const claims = tokens.read(token);
    if (!claims) throw new Refusal("UNAUTHORIZED", 401);
    const { sub, id, userId, phone, uid, name } = claims;
    const signature = token.slice(token.lastIndexOf(".") + 1);
    const role = text(claims.role) || "user";
    return {
      id: firstText(sub, id, userId, phone, uid) || `tok_${signature.slice(0, 12)}`,
      phone: text(phone).slice(0, 40),
      name: text(name).slice(0, 80),
      role,
      isAdmin: role === "admin" || role === "manager",
    };
  };
  const visitor = (request: Request): Caller | null => {
    try {
      return caller(request);
    } catch {
      return null;
    }
  };
  const routes =
    <C>(who: (request: Request) => C) =>
    <R extends Route>(route: R, handler: Handler<C, R>) => {
      const { method, path } = wayOf(route);
      app[method](API + path, (request, response) => {
        try {
          const asked = { caller: who(request), given: given(route, request) };
          const answer = change(() => handler(asked));
          send(response, 200, Buffer.isBuffer(answer) ? answer : { ok: true, ...answer });
        } catch (error) {
          refuse(response, error);
        }
      });
    };
  return {
    app,
    /** Routes that need a signed-in user. */
    signedIn: routes(caller),
    /** Routes that answer anybody, and may show a signed-in user more. */
    open: routes(visitor),
  };
}

export type Router = ReturnType<typeof router>;

/** Lets the application call from whatever address it was loaded. */
export function allowOrigins(app: Application): void {
  app.use((request, response, next) => {
    if (!request.originalUrl.startsWith(PREFIX)) return next();
    response.set(ORIGINS);
    if (request.method === "OPTIONS") response.status(204).end();
    else next();
  });
}

/** What fails before a route is reached, as a body that is no JSON, is answered in the same form. */
export function answerFailures(app: Application): void {
  app.use((error: unknown, request: Request, response: Response, next: (error: unknown) => void) => {
    if (request.originalUrl.startsWith(PREFIX) && !response.headersSent) refuse(response, error);
    else next(error);
  });
}

/** In the form of the codes that phones take for a server in trouble: they try again later. */
const TROUBLE = "HTTP_500";

function refuse(response: Response, error: unknown): void {
  const { status = 500, message } = Object(error) as Partial<Refusal>;
  // the parser of bodies names a status too
  const isExpected = error instanceof Refusal || (status >= 400 && status < 500);
  if (!isExpected) console.error("[pelmaro-online-pack]", error);
  send(response, isExpected ? status : 500, { ok: false, message: isExpected ? text(message) : TROUBLE });
}

function send(response: Response, status: number, answer: Json | Raw): void {
  response.status(status).set(ORIGINS);
  if (Buffer.isBuffer(answer)) response.type("json").send(answer);
  else response.json(answer);
}
