/** `npm start`: builds and serves. `--watch` builds anew on change, `--no-bridge` leaves the phone's bridge out. */
import { watch } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { messageOf } from "../public/common/errors.ts";
import { mobileNumber } from "../public/common/phone-number.ts";
import { build } from "../scripts/build.ts";
import { NotLoaded } from "../server/json-file.ts";
import { startRelay } from "../server/relay/relay.ts";
import { endedTokens, signingKey } from "./accounts/routes.ts";
import { startHost } from "./server.ts";

const path = (name: string) => fileURLToPath(new URL(`../${name}`, import.meta.url));
const { values } = parseArgs({
  options: {
    watch: { type: "boolean", default: false },
    "no-bridge": { type: "boolean", default: false },
    port: { type: "string", default: process.env.PORT ?? "8080" },
  },
});
const variant = process.env.PELMARO_VARIANT === "admin" ? "admin" : "user";

const data = path("server-data");
const admins = (process.env.PELMARO_ADMINS ?? "").split(/[,،]/).filter((phone) => phone.trim());
for (const phone of admins) {
  if (!mobileNumber(phone)) console.error(`PELMARO_ADMINS: ${phone} is no mobile number`);
}

/** On the port, or on any free one when another program has it. */
const onPort = async <T>(port: number, start: (port: number) => Promise<T>): Promise<T> => {
  try {
    return await start(port);
  } catch (error) {
    if (error instanceof NotLoaded) {
      console.error(error.message);
      process.exit(1);
    }
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    return start(0);
  }
};

// beside the pages, so that it is found again after a restart
const relay = await onPort(Number(values.port) + 1, (port) =>
  startRelay({
    port,
    address: "127.0.0.1",
    key: signingKey(data),
    endedTokens: endedTokens(data),
    file: join(data, "chat-data.json"),
    // room for the largest file that the application sends this way
    maxMessage: 1_000_000,
    historyLength: 1000,
  }),
);
const buildDesk = () => build({ variant, chatWsUrl: `ws://127.0.0.1:${relay.port}` });
await buildDesk();
const host = await onPort(Number(values.port), (port) =>
  startHost({
    web: path("dist"),
    files: path("phone-files"),
    data,
    bridge: !values["no-bridge"],
    port,
    offlineCopy: !values.watch,
    admins,
  }),
);
console.log(`پلمارو: ${host.address}`);

if (values.watch) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  watch(path("public"), { recursive: true }, () => {
    clearTimeout(waiting);
    waiting = setTimeout(async () => {
      try {
        await buildDesk();
        console.log("built anew");
      } catch (error) {
        // the next change builds again
        console.error(messageOf(error));
      }
    }, 100);
  });
}
