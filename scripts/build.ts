import { existsSync, readFileSync } from "node:fs";
import { copyFile, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { type BuildOptions, build as bundle, type Metafile, type Plugin } from "esbuild";
import { bottomBar } from "../public/shell/bottom-bar.ts";
import { PAGES, type PageEntry, type PageName } from "../public/shell/pages.ts";
import { paletteSheet } from "../public/shell/palette.ts";

/** Scripts that no page of ours imports: the browser's worker, and what other pages load by its address. */
const STANDALONE = [
  "shell/service-worker.ts",
  "shell/tour/tour.ts",
  "core/domain/integrity.ts",
  "core/domain/health.ts",
  "catalogue/wage-fm.ts",
  "catalogue/pinch-scale.ts",
];

const root = fileURLToPath(new URL("..", import.meta.url));
const source = join(root, "public");

export interface BuildChoice {
  /** Where the web folder is written. */
  out?: string;
  variant?: "user" | "admin";
  /** The chat relay that the application connects to while its user has named none. */
  chatWsUrl?: string;
}

/** Writes the whole web folder, flat: each page with its script and style, and the shared files. */
export async function build(choice: BuildChoice = {}): Promise<void> {
  const { out = join(root, "dist"), variant = "user", chatWsUrl = "" } = choice;
  const pages = Object.keys(PAGES) as PageName[];
  const version = JSON.parse(await readFile(join(root, "package.json"), "utf8")).version;
  const options: BuildOptions = {
    bundle: true,
    minify: true,
    charset: "utf8",
    target: ["chrome90"],
    legalComments: "none",
    logLevel: "warning",
    outdir: out,
    define: {
      __SERVER__: JSON.stringify(process.env.PELMARO_SERVER ?? ""),
      __CHAT_WS_URL__: JSON.stringify(chatWsUrl),
      __VARIANT__: JSON.stringify(variant),
      __VERSION__: JSON.stringify(version),
    },
  };
  await rm(out, { recursive: true, force: true });
  await mkdir(out, { recursive: true });

  const scripts = new Map<string, Promise<{ metafile: Metafile }>>();
  const scriptFor = (name: PageName) => {
    const script = scriptOf(name);
    const bundled =
      scripts.get(script) ??
      bundle({
        ...options,
        entryPoints: [entryOf(name)],
        format: "esm",
        splitting: true,
        chunkNames: `${script}-[hash]`,
        loader: { ".wasm": "file" },
        metafile: true,
      });
    scripts.set(script, bundled);
    return bundled;
  };

  // one bundle a page: a page then loads a single file, and only what is imported on demand stands apart
  await Promise.all([
    ...pages.map(async (name) => {
      const { metafile } = await scriptFor(name);
      const early = chunksOf(metafile, `${scriptOf(name)}.js`);
      await writeFile(
        join(out, `${name}.html`),
        await pageHtml(name, await headScript(options, PAGES[name]), early),
      );
    }),
    bundle({
      ...options,
      entryPoints: [
        join(source, "shell/style.css"),
        join(source, "shell/tour/tour.css"),
        ...new Set(pages.map(styleOf).filter(existsSync)),
      ],
      outbase: undefined,
      entryNames: "[name]",
      assetNames: "[name]",
      loader: { ".woff2": "file" },
      plugins: [palettes],
    }),
    // a worker of its own, so that every page shares the one large file
    bundle({ ...options, entryPoints: [join(source, "media/heic-worker.ts")], format: "iife" }),
    copyFile(
      join(root, "node_modules/libheif-js/libheif-wasm/LICENSE"),
      join(out, "heic-worker.license.txt"),
    ),
    ...STANDALONE.map((file) => bundle({ ...options, entryPoints: [join(source, file)], format: "iife" })),
    copyFile(join(source, "settings/tests/folder-check.mjs"), join(out, "folder-check.mjs")),
    ...["icon.svg", "manifest.json"].map((file) => copyFile(join(source, "shell", file), join(out, file))),
  ]);
  await writeUpdateManifest(out);
}

/** What a page's script shares with its parts on demand. The page asks for it at once, not only on reading the script. */
function chunksOf({ outputs }: Metafile, script: string): string[] {
  const own = Object.entries(outputs).find(([path]) => basename(path) === script)?.[1];
  return (own?.imports ?? [])
    .filter(({ kind }) => kind === "import-statement")
    .map(({ path }) => basename(path));
}

const scriptOf = (name: PageName) => PAGES[name].script ?? name;
const entryOf = (name: PageName) => join(source, PAGES[name].area, `${scriptOf(name)}.ts`);
const styleOf = (name: PageName) => join(source, PAGES[name].area, `${scriptOf(name)}.css`);
const bodyOf = (name: PageName) => join(source, PAGES[name].area, `${name}.html`);

/** The style sheet's import of the themes' colours, from the table that the theme module uses as well. */
const palettes: Plugin = {
  name: "palettes",
  setup(build) {
    build.onResolve({ filter: /^palettes$/ }, () => ({ path: "palettes", namespace: "palettes" }));
    build.onLoad({ filter: /./, namespace: "palettes" }, () => ({ contents: paletteSheet(), loader: "css" }));
  },
};

/** What runs before the first paint: the theme marks and the build record, small enough to stand in the page. */
async function headScript(options: BuildOptions, { area, early }: PageEntry): Promise<string> {
  const modules = ["shell/early-theme.ts", "shell/app-build-config.ts", early && `${area}/${early}`];
  const { outputFiles } = await bundle({
    ...options,
    write: false,
    format: "iife",
    stdin: {
      contents: modules.map((module) => module && `import "./${module}";`).join(""),
      resolveDir: source,
    },
  });
  return outputFiles![0]!.text.trim();
}

/**
 * A page's body file holds its content. Parts that belong elsewhere in the frame follow a line of their own:
 * `<!-- top -->` for the top bar, `<!-- bottom -->` for the bottom buttons, `<!-- outside -->` for sheets and
 * menus beside the content, `<!-- head -->` for the head.
 */
async function pageHtml(name: PageName, headScript: string, early: string[]): Promise<string> {
  const entry = PAGES[name];
  const parts: Record<string, string> = { content: "" };
  let part = "content";
  for (const line of existsSync(bodyOf(name)) ? readBody(bodyOf(name)).split("\n") : []) {
    const mark = /^<!-- (top|bottom|outside|head) -->$/.exec(line);
    if (mark) part = mark[1]!;
    else parts[part] = `${parts[part] ?? ""}${line}\n`;
  }
  const noCache = entry.noCache
    ? '<meta http-equiv="Cache-Control" content="no-cache, no-store, must-revalidate">\n'
    : "";
  const bar = entry.shell.includes("bar") ? bottomBar(name) : "";
  const ownStyle = existsSync(styleOf(name)) ? `<link rel="stylesheet" href="${scriptOf(name)}.css">\n` : "";
  const preloads = early.map((file) => `<link rel="modulepreload" href="${file}">\n`).join("");
  return `<!doctype html>
<html lang="fa" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, minimum-scale=1, viewport-fit=cover, interactive-widget=resizes-content">
${noCache}<title>${entry.documentTitle ?? entry.title}</title>
<link rel="icon" href="icon.svg">
<script>${headScript}</script>
${FONTS}
<link rel="stylesheet" href="style.css">
${ownStyle}${parts.head ?? ""}${preloads}<script type="module" src="${scriptOf(name)}.js"></script>
</head>
<body${bar && ' class="has-bottom-nav"'}>
${frame(entry, parts)}${bar}</body>
</html>
`;
}

/** `<!-- include file -->` puts in what pages of one area share. */
const readBody = (file: string): string =>
  readFileSync(file, "utf8").replace(/^<!-- include (.+) -->\n/gm, (_, part: string) =>
    readFileSync(join(dirname(file), part), "utf8"),
  );

/** Asked for with the page: known only once a text needs them, they would have every text laid out twice. */
const FONTS = ["arabic", "latin"]
  .map(
    (script) =>
      `<link rel="preload" href="vazirmatn-${script}-wght-normal.woff2" as="font" type="font/woff2" crossorigin>`,
  )
  .join("\n");

function frame(entry: PageEntry, parts: Record<string, string>): string {
  const { frame: kind, title } = entry;
  const outside = parts.outside ?? "";
  if (kind === "none") return parts.content + outside;
  const button = entry.noMenuButton
    ? ""
    : '<button id="menuButton" class="icon-btn" type="button" aria-label="منو">☰</button>\n';
  const top =
    kind === "own" ? "" : `<header id="topBar">\n${button}<h1>${title}</h1>\n${parts.top ?? ""}</header>\n`;
  const header = entry.menuHeading
    ? `<h3>${entry.menuHeading}</h3>`
    : '<div id="sideMenuHeader">پلمارو</div>';
  const menu = `<div id="sideMenuOverlay"></div>
<aside id="sideMenu">${header}<nav></nav></aside>\n`;
  const content =
    kind === "full" || kind === "main" ? `<main id="mainContent">\n${parts.content}</main>\n` : parts.content;
  const buttons =
    kind === "full" || kind === "bar-buttons"
      ? `<div id="bottomButtons">\n${parts.bottom ?? ""}</div>\n`
      : "";
  return top + menu + content + buttons + outside;
}

/** What a running application compares itself with, and the files that make up its offline copy. */
async function writeUpdateManifest(out: string): Promise<void> {
  const release = JSON.parse(await readFile(join(source, "shell/version.json"), "utf8"));
  const assets = (await readdir(out)).sort().map((file) => `./${file}`);
  await writeFile(join(out, "version.json"), JSON.stringify({ ...release, assets }, null, 2));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await build({ variant: process.env.PELMARO_VARIANT === "admin" ? "admin" : "user" });
  console.log("dist/ is built");
}
