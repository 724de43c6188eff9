import { messageOf } from "../../common/errors.ts";
import { androidShare } from "../../common/phone.ts";

/** The files by which copies of the application exchange records: through the phone's folders, no server. */

export const FILE = "pelmaro-bridge-store.json";
export const WAGE_FILE = "pelmaro-wage-list.json";
export const SUB = "Shared";

/** In the order in which they are looked for; the short names are those of older versions. */
const NAMES = [FILE, "bridge-store.json", WAGE_FILE, "wage-list.json"];
const JSON_TYPE = "application/json";
const LAST_PUSH = "_bridge_last_push";

export interface Written {
  ok: boolean;
  path: string;
  paths?: string[];
  error?: string;
  method?: "web" | "native";
}

export const isAnswer = (text: unknown): boolean => !!text && !String(text).startsWith("ERROR");

/**
 * Writes the file into the app folder and into Downloads, and offers to send it on: any of them will do. Without
 * the bridge the text only stays with this copy until it is closed.
 */
export function writeFile(name: string, text: string): Written {
  const bridge = androidShare();
  if (!bridge) return keepForNow(text);
  const paths: string[] = [];
  const errors: string[] = [];
  const attempt = (step: () => unknown) => {
    try {
      const answer = step();
      if (isAnswer(answer)) paths.push(String(answer));
      else if (answer) errors.push(String(answer));
    } catch (error) {
      errors.push(messageOf(error));
    }
  };
  attempt(() =>
    bridge.saveToAppFolderOverwrite
      ? bridge.saveToAppFolderOverwrite(SUB, name, text, JSON_TYPE, false)
      : bridge.saveToAppFolder?.(SUB, name, text, JSON_TYPE, false),
  );
  attempt(() => bridge.saveToDownloads?.(name, text, JSON_TYPE, false));
  attempt(() => {
    if (!bridge.shareJsonFile) return null;
    bridge.shareJsonFile(name, text);
    return `share-sheet:${name}`;
  });
  if (paths.length) return { ok: true, path: paths[0]!, paths, method: "native" };
  return { ok: false, path: "", error: errors.join(" | ") || "write_failed", paths };
}

/** Apart from the records, which need their room. */
function keepForNow(text: string): Written {
  try {
    sessionStorage.setItem(LAST_PUSH, text);
    return { ok: true, path: "web-memory", method: "web" };
  } catch {
    return { ok: false, path: "", error: "write_failed" };
  }
}

/** The text of the first exchange file that lies in the shared folder. */
export function findFile(): string | null {
  for (const name of NAMES) {
    try {
      const text = androidShare()?.readFromAppFolder?.(SUB, name);
      if (text && isAnswer(text)) return text;
    } catch {
      // as a missing file
    }
  }
  return null;
}

/** What this copy itself has pushed last. */
export const lastPush = (): string | null => sessionStorage.getItem(LAST_PUSH);
