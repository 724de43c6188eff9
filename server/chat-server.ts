/**
 * The chat relay, a server of its own. Its settings are environment variables; `PELMARO_JWT_SECRET`, the account
 * server's signing key, is the only one that must be given.
 */
import { fileURLToPath } from "node:url";

const { CHAT_PORT, CHAT_MAX_MESSAGE, CHAT_HISTORY } = process.env;
const { PELMARO_CHAT_DATA, PELMARO_JWT_SECRET, PELMARO_ENDED_TOKENS } = process.env;

try {
  const { ALL_INTERFACES, startRelay } = await import("./relay/relay.ts");
  const relay = await startRelay({
    port: CHAT_PORT === "0" ? 0 : wholeNumber(CHAT_PORT, 8081),
    key: PELMARO_JWT_SECRET ?? "",
    endedTokens: PELMARO_ENDED_TOKENS,
    file: PELMARO_CHAT_DATA || fileURLToPath(new URL("chat-data.json", import.meta.url)),
    maxMessage: wholeNumber(CHAT_MAX_MESSAGE, 65_536),
    historyLength: wholeNumber(CHAT_HISTORY, 1000),
  });
  console.log(`Chat WS server on ws://${ALL_INTERFACES}:${relay.port}`);
} catch (error) {
  console.error("The chat server did not start. If the WebSocket server library is missing: npm install ws");
  console.error((error as Error).message);
  process.exit(1);
}

function wholeNumber(setting: string | undefined, fallback: number): number {
  const number = Number(setting);
  return Number.isSafeInteger(number) && number > 0 ? number : fallback;
}
