/*
 * Runs the TypeScript file named first with the remaining arguments, once tsx is installed.
 */
import { installPackages, runTs } from "./setup.mjs";

installPackages();
const [file, ...args] = process.argv.slice(2);
process.exit(runTs(file, args));
