/** `npm start`: builds and serves. `--watch` builds anew on change, `--no-bridge` leaves the phone's bridge out. */
import { watch } from "node:fs";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { build } from "../scripts/build.ts";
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

await build({ variant });
const start = (port: number) =>
  startHost({
    web: path("dist"),
    files: path("phone-files"),
    data: path("server-data"),
    bridge: !values["no-bridge"],
    port,
    offlineCopy: !values.watch,
  });
const host = await start(Number(values.port)).catch((error) => {
  if (error.code !== "EADDRINUSE") throw error;
  return start(0);
});
console.log(`پلمارو: ${host.address}`);

if (values.watch) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  watch(path("public"), { recursive: true }, () => {
    clearTimeout(waiting);
    waiting = setTimeout(async () => {
      try {
        await build({ variant });
        console.log("built anew");
      } catch {
        // the bundler has shown what is wrong; the next change builds again
      }
    }, 100);
  });
}
