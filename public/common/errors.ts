/** For a request that found no server. */
export const NO_ANSWER = "سرور پاسخ نداد. نت یا VPN را چک کن.";

/** What browsers say of it, each in its own English. */
const NO_CONNECTION = /^(Failed to fetch|NetworkError|Load failed)/;

/** What a caught value has to say for itself. */
export function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return error instanceof TypeError && NO_CONNECTION.test(message) ? NO_ANSWER : message;
}
