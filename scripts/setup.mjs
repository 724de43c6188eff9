// Runs with nothing but Node.js: installs the packages when they are missing or older than the lock file.
import { spawnSync } from "node:child_process";
import { existsSync, statSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: "inherit", ...options });
  if (error) throw error;
  return status ?? 1;
}

export function installPackages() {
  const installed = `${root}/node_modules/.package-lock.json`;
  const fresh =
    existsSync(`${root}/node_modules/tsx`) &&
    existsSync(installed) &&
    statSync(installed).mtimeMs >= statSync(`${root}/package-lock.json`).mtimeMs;
  if (fresh) return;
  console.log("Installing packages…");
  const npm = process.platform === "win32" ? "npm.cmd" : "npm";
  // all of them are tools of the build, which NODE_ENV=production would leave out
  const args = ["ci", "--include=dev", "--no-audit", "--no-fund"];
  if (run(npm, args, { shell: process.platform === "win32" }) !== 0) {
    console.error("The packages could not be installed: is the npm registry reachable?");
    process.exit(1);
  }
}

/** Runs a TypeScript file of the project; answers its exit status. */
export const runTs = (file, args = [], options = {}) =>
  run(process.execPath, ["--import", "tsx", file, ...args], options);
