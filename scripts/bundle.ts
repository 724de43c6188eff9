/** The one place that knows the bundler of the scripts. */
import { build, type InputOptions, type OutputChunk, type Plugin, rolldown } from "rolldown";

export type Defined = Record<string, string>;

/** A module that this many pages load at their start stands in the file that all of them share. */
const SHARED_BY = 4;

const input = (define: Defined): InputOptions => ({
  transform: { target: "chrome90", define },
  // a page's module exports nothing to the page
  preserveEntrySignatures: false,
  logLevel: "warn",
});

/** One script that stands alone, with all that it imports. `entry` is a file, or its text for a folder to resolve it in. */
export async function bundleAlone(
  entry: string | { text: string; folder: string },
  define: Defined = {},
): Promise<string> {
  const text = typeof entry === "string" ? undefined : entry;
  const { output } = await build({
    ...input(define),
    input: text ? ENTRY : (entry as string),
    plugins: text && [givenEntry(text)],
    write: false,
    output: { format: "iife", minify: true, comments: false, codeSplitting: false },
  });
  return output[0].code.trim();
}

const ENTRY = "entry.ts";

const givenEntry = ({ text, folder }: { text: string; folder: string }): Plugin => ({
  name: "given-entry",
  resolveId: (id, importer) => (id === ENTRY && !importer ? `${folder}/${ENTRY}` : undefined),
  load: (id) => (id === `${folder}/${ENTRY}` ? text : undefined),
});

/**
 * Writes the scripts of all pages, and answers by each page's name the files that it loads at its start, its own first.
 * Every file is named by its content: what a page names is what it was built with, or nothing.
 */
export async function bundlePages(
  entries: Record<string, string>,
  out: string,
  define: Defined,
): Promise<Map<string, string[]>> {
  const pages = new Map<string, number>();
  const bundle = await rolldown({
    ...input(define),
    input: entries,
    plugins: [
      {
        name: "count-pages",
        buildEnd() {
          for (const entry of Object.values(entries)) {
            const atStart = new Set([entry]);
            for (const id of atStart) {
              for (const imported of this.getModuleInfo(id)?.importedIds ?? []) atStart.add(imported);
            }
            for (const id of atStart) pages.set(id, (pages.get(id) ?? 0) + 1);
          }
        },
      },
    ],
  });
  const { output } = await bundle.write({
    dir: out,
    minify: true,
    comments: false,
    hashCharacters: "base36",
    entryFileNames: "[name]-[hash].js",
    chunkFileNames: "[name]-[hash].js",
    // a page runs only the modules that it imports, in its own order, wherever they stand
    strictExecutionOrder: true,
    codeSplitting: {
      groups: [{ name: "common", test: (id) => (pages.get(id) ?? 0) >= SHARED_BY }],
    },
  });
  await bundle.close();

  const chunks = output.filter((file): file is OutputChunk => file.type === "chunk");
  const imports = new Map(chunks.map((chunk) => [chunk.fileName, chunk.imports]));
  return new Map(
    chunks
      .filter(({ isEntry }) => isEntry)
      .map(({ name, fileName }) => {
        const files = new Set([fileName]);
        for (const file of files) for (const imported of imports.get(file) ?? []) files.add(imported);
        return [name, [...files]];
      }),
  );
}
