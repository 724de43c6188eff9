/** For a request that found no server. */
export const NO_ANSWER = "سرور پاسخ نداد. نت یا VPN را چک کن.";

/** What browsers say of it, each in its own English. */
const NO_CONNECTION = /^(Failed to fetch|NetworkError|Load failed)/;

/** What a caught value has to say for itself. */
export function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return error instanceof TypeError && NO_CONNECTION.test(message) ? NO_ANSWER : message;
}

/** True for what may go better at another time: no network, no session, a server in trouble, a page that was left. */
export const isPassing = (error: unknown): boolean =>
  !(error instanceof Error) ||
  error instanceof TypeError ||
  error instanceof SyntaxError ||
  error.name === "AbortError" ||
  /^(NO_SESSION|UNAUTHORIZED|HTTP_5|خطای سرور)/.test(error.message);
