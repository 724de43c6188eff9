import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { paletteSheet } from "../public/shell/palette.ts";

/** A style sheet with all that it imports in its place, without comments and indents. */
export const styleSheet = (file: string): string =>
  joined(file)
    .replace(/\/\*.*?\*\//gs, "")
    .replace(/\s*\n\s*/g, "\n")
    .trim();

const joined = (file: string): string =>
  readFileSync(file, "utf8").replace(/^@import "(.+)";$/gm, (_, name: string) => {
    // the themes' colours, from the table that the theme module uses as well
    if (name === "palettes") return paletteSheet();
    if (name.startsWith(".")) return joined(join(dirname(file), name));
    // a font's sheet; its files lie beside the pages
    return joined(fileURLToPath(import.meta.resolve(name))).replaceAll("url(./files/", "url(");
  });
