/*
 * Turns an operation's name and its argument list into file work below one folder on disk. The
 * table of operations is built once per `base`, and the returned dispatcher picks from it. The
 * three saving operations share one path, which either overwrites or finds an unused name. Names
 * that fail their check throw, and the dispatcher, being async, turns that into a rejected
 * promise.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { APP_FOLDERS } from "../public/common/phone.ts";

/** The phone's Download folder, kept below `base`. Every operation answers the text that the bridge answers. */
export function phoneFiles(base: string) {
  const save = async (folder: string, name: string, content: string, base64: boolean, overwrite: boolean) => {
    const target = join(base, folder);
    await mkdir(target, { recursive: true });
    const free = overwrite ? checkedName(name) : freeName(target, checkedName(name));
    // Cuts a data URL after its first comma: "data:image/png;base64,AAAA" leaves "AAAA". Without a
    // comma `indexOf` gives -1, so the slice starts at 0 and keeps the whole text.
    const body = base64 ? Buffer.from(content.slice(content.indexOf(",") + 1), "base64") : content;
    await writeFile(join(target, free), body);
    return `Download/${folder ? `${folder}/` : ""}${free}`;
  };
  const operations: Record<string, (...args: never[]) => Promise<string>> = {
    async ensureAppFolders() {
      for (const folder of APP_FOLDERS) await mkdir(join(base, appFolder(folder)), { recursive: true });
      return "Download/Pelmaro";
    },
    saveToAppFolder: (folder: string, name: string, content: string, _type: string, base64: boolean) =>
      save(appFolder(folder), name, content, base64, false),
    saveToAppFolderOverwrite: (
      folder: string,
      name: string,
      content: string,
      _type: string,
      base64: boolean,
    ) => save(appFolder(folder), name, content, base64, true),
    saveToDownloads: (name: string, content: string, _type: string, base64: boolean) =>
      save("", name, content, base64, false),
    async readFromAppFolder(folder: string, name: string) {
      const file = join(base, appFolder(folder), checkedName(name));
      // A missing file reads as empty text, which the caller cannot tell from an empty file.
      return existsSync(file) ? await readFile(file, "utf8") : "";
    },
  };
  return async (operation: string, args: unknown[]): Promise<string> => {
    // Own keys only: an inherited name such as "toString" would otherwise be found and called.
    if (!Object.hasOwn(operations, operation)) throw new Error("no such operation");
    return operations[operation]!(...(args as never[]));
  };
}

function appFolder(folder: string): string {
  // Only listed folders pass, so the path built from the name stays below `base`.
  if (!(APP_FOLDERS as readonly string[]).includes(folder)) throw new Error("no such folder");
  return `Pelmaro/${folder}`;
}

function checkedName(name: unknown): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (typeof name !== "string" || !name || name.includes("..") || /[/\\\u0000-\u001f]/.test(name)) {
    throw new Error("bad file name");
  }
  return name;
}

function freeName(folder: string, name: string): string {
  const extension = extname(name);
  const stem = name.slice(0, name.length - extension.length);
  let free = name;
  // Counts from 2 until nothing has the name: with "list.json" taken it tries "list (2).json",
  // then "list (3).json".
  for (let n = 2; existsSync(join(folder, free)); n++) free = `${stem} (${n})${extension}`;
  return free;
}
