import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { copyFile, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { bottomBar } from "../public/shell/bottom-bar.ts";
import { PAGES, type PageEntry, type PageName } from "../public/shell/pages.ts";
import { bundleAlone, bundlePages, type Defined } from "./bundle.ts";
import { styleSheet } from "./styles.ts";

/** Scripts that no page of ours imports: the browser's worker, and what other pages load by its address. */
const STANDALONE = [
  "shell/service-worker.ts",
  "shell/tour/tour.ts",
  "core/self-test/integrity.ts",
  "core/self-test/health.ts",
  "catalogue/wage-fm.ts",
  "catalogue/pinch-scale.ts",
  // a worker of its own, so that every page shares the one large file
  "media/heic-worker.ts",
];

/** What others have made and the web folder carries, with its licence. */
const LICENCES = {
  "heic-worker": "libheif-js/libheif-wasm",
  "lit-html": "lit-html",
  vazirmatn: "@fontsource-variable/vazirmatn",
};

const root = fileURLToPath(new URL("..", import.meta.url));
const source = join(root, "public");
const packages = join(root, "node_modules");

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
  const version = JSON.parse(await readFile(join(root, "package.json"), "utf8")).version;
  const define: Defined = {
    __SERVER__: JSON.stringify(process.env.PELMARO_SERVER ?? ""),
    __CHAT_WS_URL__: JSON.stringify(chatWsUrl),
    __VARIANT__: JSON.stringify(variant),
    __VERSION__: JSON.stringify(version),
  };
  await rm(out, { recursive: true, force: true });
  await mkdir(out, { recursive: true });

  await Promise.all([
    writePages(out, define),
    writeFile(join(out, "tour.css"), styleSheet(join(source, "shell/tour/tour.css"))),
    copyFonts(out),
    ...STANDALONE.map(async (file) =>
      writeFile(
        join(out, basename(file).replace(".ts", ".js")),
        await bundleAlone(join(source, file), define),
      ),
    ),
    ...Object.entries(LICENCES).map(([name, folder]) =>
      copyFile(join(packages, folder, "LICENSE"), join(out, `${name}.license.txt`)),
    ),
    copyFile(join(source, "settings/tests/folder-check.mjs"), join(out, "folder-check.mjs")),
    ...["icon.svg", "manifest.json"].map((file) => copyFile(join(source, "shell", file), join(out, file))),
  ]);
  await writeUpdateManifest(out);
}

async function writePages(out: string, define: Defined): Promise<void> {
  const pages = Object.keys(PAGES) as PageName[];
  const entries = Object.fromEntries(pages.map((name) => [scriptOf(name), entryOf(name)]));
  const scripts = await bundlePages(entries, out, define);
  const shared = await writeStyle(out, join(source, "shell/style.css"));
  for (const name of pages) {
    const own = existsSync(styleOf(name)) ? [await writeStyle(out, styleOf(name))] : [];
    const files = { styles: [shared, ...own], scripts: scripts.get(scriptOf(name))! };
    await writeFile(join(out, `${name}.html`), pageHtml(name, await headScript(define, PAGES[name]), files));
  }
}

/** Named by its content, as the scripts are. */
async function writeStyle(out: string, file: string): Promise<string> {
  const text = styleSheet(file);
  const hash = createHash("sha256").update(text).digest("hex").slice(0, 8);
  const name = `${basename(file, ".css")}-${hash}.css`;
  await writeFile(join(out, name), text);
  return name;
}

async function copyFonts(out: string): Promise<void> {
  const folder = join(packages, "@fontsource-variable/vazirmatn/files");
  const files = (await readdir(folder)).filter((file) => file.endsWith("-wght-normal.woff2"));
  await Promise.all(files.map((file) => copyFile(join(folder, file), join(out, file))));
}

const scriptOf = (name: PageName) => PAGES[name].script ?? name;
const entryOf = (name: PageName) => join(source, PAGES[name].area, `${scriptOf(name)}.ts`);
const styleOf = (name: PageName) => join(source, PAGES[name].area, `${scriptOf(name)}.css`);
const bodyOf = (name: PageName) => join(source, PAGES[name].area, `${name}.html`);

/** What runs before the first paint, small enough to stand in the page: the theme marks, the build record, the tap that came too early. */
function headScript(define: Defined, { area, early }: PageEntry): Promise<string> {
  const modules = [
    "shell/early-files.ts",
    "shell/early-theme.ts",
    "shell/app-build-config.ts",
    "shell/early-taps.ts",
    ...(early ? [`${area}/${early}`] : []),
  ];
  const text = modules.map((module) => `import "./${module}";`).join("");
  return bundleAlone({ text, folder: source }, define);
}

/**
 * A page's body file holds its content. Parts that belong elsewhere in the frame follow a line of their own:
 * `<!-- top -->` for the top bar, `<!-- bottom -->` for the bottom buttons, `<!-- outside -->` for sheets and
 * menus beside the content, `<!-- head -->` for the head.
 */
function pageHtml(
  name: PageName,
  headScript: string,
  { styles, scripts }: { styles: string[]; scripts: string[] },
): string {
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
  const styleLinks = styles.map((file) => `<link rel="stylesheet" href="${file}">\n`).join("");
  const [script, ...imported] = scripts;
  // asked for at once, not only on reading the script
  const preloads = imported.map((file) => `<link rel="modulepreload" href="${file}">\n`).join("");
  return `<!doctype html>
<html lang="fa" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, minimum-scale=1, viewport-fit=cover, interactive-widget=resizes-content">
${noCache}<title>${entry.documentTitle ?? entry.title}</title>
<link rel="icon" href="icon.svg">
<script>${headScript}</script>
${FONTS}
${styleLinks}${parts.head ?? ""}${preloads}<script type="module" src="${script}"></script>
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
