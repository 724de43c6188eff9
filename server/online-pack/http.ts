import type { Application, Request, Response } from "express";
import { isObject, type Json } from "../../public/common/json.ts";
import { bearerOf, type Tokens } from "../tokens.ts";
import type { Raw } from "./records.ts";

/** The road of every request: who asks, what the answer looks like, what a failure becomes. */

export const PREFIX = "/api/v1/online";

export interface Caller {
  id: string;
  phone: string;
  name: string;
  role: string;
  isAdmin: boolean;
}

/** An expected failure: its message is a code that the phone knows. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 400,
  ) {
    super(message);
  }
}

const ORIGINS = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Allow-Headers": "Content-Type, Authorization",
  "Access-Control-Allow-Methods": "GET,POST,PUT,DELETE,OPTIONS",
};

/** Text of a field from outside, cut to its length. */
export const textOf = (value: unknown, most = Number.POSITIVE_INFINITY): string =>
  String(value ?? "").slice(0, most);

/** The first that is not empty, as text. */
export const firstText = (...values: unknown[]): string => textOf(values.find((value) => textOf(value)));

export const now = (): string => new Date().toISOString();

type Handler<C> = (asked: { body: Json; request: Request; caller: C }) => Json | Raw;

/** Adds the pack's routes to the host, each inside a guard: no failure reaches the host's own error page. */
export function router(app: Application, tokens: Tokens) {
  const caller = (request: Request): Caller => {
    const token = bearerOf(request.headers.authorization);
    const claims = tokens.read(token);
    if (!claims) throw new Refusal("UNAUTHORIZED", 401);
    const { sub, id, userId, phone, uid, name } = claims;
    const signature = token.slice(token.lastIndexOf(".") + 1);
    const role = textOf(claims.role) || "user";
    return {
      id: firstText(sub, id, userId, phone, uid) || `tok_${signature.slice(0, 12)}`,
      phone: textOf(phone),
      name: textOf(name),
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
    (method: "get" | "post" | "put" | "delete", path: string, handler: Handler<C>) =>
      app[method](PREFIX + path, (request, response) => {
        try {
          const asked = { request, caller: who(request), body: isObject(request.body) ? request.body : {} };
          const answer = handler(asked);
          send(response, 200, Buffer.isBuffer(answer) ? answer : { ok: true, ...answer });
        } catch (error) {
          refuse(response, error);
        }
      });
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

function refuse(response: Response, error: unknown): void {
  const { status, message } = Object(error) as Partial<Refusal>;
  send(response, Math.max(400, Number(status) || 0), {
    ok: false,
    message: textOf(message ?? error),
  });
}

function send(response: Response, status: number, answer: Json | Raw): void {
  response.status(status).set(ORIGINS);
  if (Buffer.isBuffer(answer)) response.type("json").send(answer);
  else response.json(answer);
}
