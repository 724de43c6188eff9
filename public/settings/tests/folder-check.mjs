// Checks the folder it lies in: `node folder-check.mjs`. Every script must parse, and every script and style sheet that
// a page names must be there. Ends with 0 when all is well, 1 for a script that does not parse, 2 for a missing file.
import { spawnSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import vm from "node:vm";

const PARSES_MODULES = "--experimental-vm-modules";
const file = fileURLToPath(import.meta.url);
const folder = dirname(file);

if (vm.SourceTextModule) check();
else {
  const args = ["--no-warnings", PARSES_MODULES, file];
  process.exitCode = spawnSync(process.execPath, args, { stdio: "inherit" }).status ?? 1;
}

function check() {
  const entries = readdirSync(folder);
  const read = (name) => readFileSync(join(folder, name), "utf8");
  const faults = entries
    .filter((name) => name.endsWith(".js"))
    .flatMap((name) => {
      try {
        new vm.SourceTextModule(read(name));
        return [];
      } catch (error) {
        return `${name}: ${error.message}`;
      }
    });
  if (faults.length) return fail(1, faults);

  const pages = entries.filter((name) => name.endsWith(".html"));
  const missing = pages.flatMap((page) =>
    [...read(page).matchAll(/\b(?:src|href)\s*=\s*(["'])(.*?\.(?:js|css))\1/gi)]
      .map(([, , value]) => value.split("?")[0].split("#")[0])
      .filter((value) => !/^https?:\/\//.test(value) && !entries.includes(value.split("/").at(-1)))
      .map((value) => `${page} -> ${value}`),
  );
  if (missing.length) return fail(2, ["Missing local refs:", ...missing]);
  console.log("FINAL_SMOKE_OK", pages.length, "html files,", entries.length, "root files");
}

function fail(status, lines) {
  console.error(lines.join("\n"));
  process.exitCode = status;
}
