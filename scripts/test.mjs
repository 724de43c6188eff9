// Types, lint, then every test; `npm test -- jobs` runs only the test files whose path holds that word.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { availableParallelism, totalmem } from "node:os";
import { ensureChromium } from "./chromium.mjs";
import { installPackages, root, run, runTs } from "./setup.mjs";

installPackages();
const CHROMIUM = ensureChromium();
const wanted = process.argv.slice(2);
const files = readdirSync(`${root}/test`, { recursive: true })
  .map((file) => `test/${file}`.replaceAll("\\", "/"))
  .filter(
    (file) => file.endsWith(".test.ts") && (!wanted.length || wanted.some((word) => file.includes(word))),
  )
  .sort();
if (!files.length) {
  console.error("No test file matches.");
  process.exit(1);
}
const steps = [
  () => run(process.execPath, ["node_modules/typescript/bin/tsc", "-p", "."]),
  () => run(process.execPath, ["node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings", "."]),
  () => runTs("scripts/build.ts"),
  () =>
    run(
      process.execPath,
      [
        "--import",
        "tsx",
        "--test",
        "--test-reporter=spec",
        `--test-concurrency=${filesAtOnce()}`,
        // a file that hangs fails, in place of everything waiting for it
        "--test-timeout=300000",
        ...files,
      ],
      {
        env: { ...process.env, CHROMIUM },
      },
    ),
];
for (const step of steps) {
  const status = step();
  if (status !== 0) process.exit(status);
}

/** A file with its browser takes more than a core, and some 1.5 GB. A container may have less than its machine. */
function filesAtOnce() {
  const limit = "/sys/fs/cgroup/cpu.max";
  const [quota, period] = existsSync(limit) ? readFileSync(limit, "utf8").split(" ") : [];
  const cores = Math.min(availableParallelism(), quota / period || Number.POSITIVE_INFINITY);
  const memory = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY);
  return Math.max(1, Math.floor(Math.min(cores * 0.75, memory / 1.5e9)));
}
