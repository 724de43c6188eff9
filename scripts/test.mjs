// Types, lint, then every test; `npm test -- jobs` runs only the test files whose path holds that word.
import { readdirSync } from "node:fs";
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
        "--test-concurrency=6",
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
