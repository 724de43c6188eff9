/*
 * Runs the host with the caller's arguments and ends with its exit status.
 */
import { installPackages, runTs } from "./setup.mjs";

installPackages();
process.exit(runTs("host/main.ts", process.argv.slice(2)));
