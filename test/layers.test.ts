/*
 * Reads the source text of the TypeScript files under public once and maps each file to its
 * relative imports. Both tests judge that map: one compares the floors of importer and target, the
 * other walks the graph for circles. They collect breaches before asserting, so one failure shows
 * the whole list.
 */
import assert from "node:assert/strict";
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, sep } from "node:path";
import { test } from "node:test";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("../public", import.meta.url));

/** A folder imports only from floors below its own, and from folders of its own floor that stand together here. */
const FLOORS: readonly (readonly string[])[] = [
  ["common"],
  ["core"],
  ["ui"],
  ["media"],
  ["sheets", "shell"],
  ["customers", "jobs", "invoices", "workers", "catalogue", "social", "community", "settings", "games"],
];
const SCREENS = FLOORS.length - 1;
/**
 * An unlisted folder gets -1: others may import from it freely, while its own imports from a
 * listed folder count as upward.
 */
const floorOf = (file: string) => FLOORS.findIndex((areas) => areas.includes(file.split("/")[0]!));

interface Import {
  file: string;
  /** Types alone make no circle at run time. */
  typesOnly: boolean;
}

/**
 * Only specifiers that begin with a dot match, so packages stay out; the lazy class also crosses
 * line breaks in long import lists.
 */
const IMPORT =
  /^(?:import|export)\s(type\s)?[^"';]*?from "(\.[^"]+)"|^import "(\.[^"]+)"|import\("(\.[^"]+)"\)/gm;

const imports = new Map<string, Import[]>(
  readdirSync(root, { recursive: true, encoding: "utf8" })
    .map((file) => file.replaceAll(sep, "/"))
    .filter((file) => /(?<!\.d)\.ts$/.test(file))
    .map((file) => [
      file,
      [...readFileSync(join(root, file), "utf8").matchAll(IMPORT)].map(([, type, from, bare, late]) => ({
        file: normalize(join(dirname(file), from ?? bare ?? late!)).replaceAll(sep, "/"),
        typesOnly: !!type || !!late,
      })),
    ]),
);

test("a folder imports only from those below it, and no area another's screens", () => {
  const against = [...imports].flatMap(([file, targets]) =>
    targets
      .filter((target) => {
        const [from, to] = [floorOf(file), floorOf(target.file)];
        return (
          to > from ||
          (to === SCREENS && from === SCREENS && file.split("/")[0] !== target.file.split("/")[0])
        );
      })
      .map((target) => `${file} -> ${target.file}`),
  );
  assert.deepEqual(against, []);
});

test("no module imports itself by way of others", () => {
  const done = new Set<string>();
  const circles: string[] = [];
  const visit = (file: string, path: string[]) => {
    // With path a, b, c and file b the slice gives "b -> c -> b", without the way that led there.
    if (path.includes(file)) circles.push([...path.slice(path.indexOf(file)), file].join(" -> "));
    if (done.has(file) || path.includes(file)) return;
    for (const target of imports.get(file) ?? []) if (!target.typesOnly) visit(target.file, [...path, file]);
    done.add(file);
  };
  for (const file of imports.keys()) visit(file, []);
  assert.deepEqual(circles, []);
});
