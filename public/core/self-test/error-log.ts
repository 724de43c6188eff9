/*
 * Keeps the latest uncaught errors in the store as a short list. Two window listeners pass each
 * fault to one recorder, which reduces it to text, runs that through redact and appends it with
 * its time and origin. Other code reads or clears the list through the published object.
 */
import { publish } from "../../common/publish.ts";
import { AppDB } from "../store/db.ts";
import { redact } from "./security.ts";

/** The last errors that nobody caught. */

const KEY = "pelmaro_error_log_v1";
const MOST = 50;

export interface ErrorLogEntry {
  at: string;
  message: string;
  stack: string;
  context: "window" | "promise";
}

const list = (): ErrorLogEntry[] => AppDB.anyList(KEY) as ErrorLogEntry[];

/**
 * Anything can be thrown, so a value that is no Error is kept as its text with an empty stack.
 */
export function recordError(fault: unknown, context: ErrorLogEntry["context"]): void {
  const { message, stack } = fault instanceof Error ? fault : { message: String(fault), stack: "" };
  const entry = {
    at: new Date().toISOString(),
    message: redact(message),
    stack: redact(stack),
    context,
  };
  // The newest entry stands last, so the cut drops the oldest: with 50 stored, the 51st pushes out
  // the first.
  AppDB.putAny(KEY, [...list(), entry].slice(-MOST), { refused: "" });
}

export const PelmaroErrors = { list, clear: () => AppDB.remove(KEY) };

publish("PelmaroErrors", PelmaroErrors);

/** The start-up step of the pages that keep the log. */
export function startErrorLog(): void {
  addEventListener("error", ({ error, message }) => recordError(error ?? message, "window"));
  addEventListener("unhandledrejection", ({ reason }) => recordError(reason, "promise"));
}
