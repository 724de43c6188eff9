/*
 * Gathers a user's activity into a pack and gives it out as JSON text through the phone's bridge,
 * with a browser download when no bridge call yields a place. The way back hands a picked file's
 * raw text to a callback, unparsed. Failed writes and reads become results with `ok: false` and a
 * text to show.
 */
import { downloadText } from "../../common/download.ts";
import { messageOf } from "../../common/errors.ts";
import { type AndroidShare, androidShare } from "../../common/phone.ts";
import { buildUserPack, packFileName } from "../../core/community/activity-pack.ts";
import { chooseFile } from "../choose-file.ts";
import { isAnswer, SUB } from "./files.ts";

/** A user's activity as a file: written for the administrator, and picked by him. */

const JSON_TYPE = "application/json";
const PICKED_FILES = "application/json,.json,text/plain,*/*";

export function exportUserActivity() {
  const pack = buildUserPack();
  const fileName = packFileName(pack.user.displayName);
  const { ok, path, error } = writeFile(fileName, JSON.stringify(pack, null, 2));
  const { commentKeys, tipKeys, posts } = pack.meta;
  const done = [
    `فایل فعالیت ساخته شد: ${fileName}`,
    `کامنتها: ${commentKeys} کلید · پیشنهاد قیمت: ${tipKeys} · پست: ${posts}`,
    "اگر پنجره اشتراک باز شد، برای مدیر بفرستید یا در Downloads ذخیره کنید.",
  ];
  return { ok, fileName, path, detail: ok ? done.join("\n") : `خطا در ذخیره: ${error}`, pack };
}

interface Written {
  ok: boolean;
  path: string;
  paths: string[];
  error: string;
}

/** Every way is tried: nobody knows by which the user will send the file on. */
function writeFile(name: string, text: string): Written {
  const paths: string[] = [];
  const errors: string[] = [];
  // Sorts one outcome: a place goes to `paths`, an ERROR text or a thrown error to `errors`, and
  // an empty answer, as from a missing bridge method, to neither. With `tells` false a failure
  // leaves no message.
  const attempt = (step: () => unknown, tells = true) => {
    try {
      const answer = step();
      if (isAnswer(answer)) paths.push(String(answer));
      else if (answer && tells) errors.push(String(answer));
    } catch (error) {
      if (tells) errors.push(messageOf(error));
    }
  };
  const bridge: Partial<AndroidShare> = androidShare() ?? {};
  attempt(() => bridge.saveToDownloads?.(name, text, JSON_TYPE, false));
  attempt(() => bridge.saveToAppFolder?.(SUB, name, text, JSON_TYPE, false), false);
  attempt(() => {
    // The null keeps a bridge without this method from counting as a success, since the step
    // otherwise answers with a text of its own.
    if (!bridge.shareJsonFile) return null;
    bridge.shareJsonFile(name, text);
    return `share:${name}`;
  });
  // the phone has the file by then
  if (!paths.length) attempt(() => downloadText(name, text, JSON_TYPE) && `download:${name}`, false);
  // One success is enough for `ok`; `path` is the first in the order tried, so Downloads goes
  // before the app folder.
  return { ok: paths.length > 0, path: paths[0] ?? "", paths, error: errors.join(" | ") };
}

export type PickedFile = { ok: true; raw: string; name: string } | { ok: false; detail: string };

/** Lets the user choose a file; `callback` gets its text. */
export async function pickFile(callback: (file: PickedFile) => void): Promise<void> {
  const file = await chooseFile({ accept: PICKED_FILES });
  if (!file) return callback({ ok: false, detail: "فایلی انتخاب نشد" });
  // Null stands for a failed read alone, so an empty file still passes as `ok` with the text "".
  const raw = await file.text().catch(() => null);
  callback(raw === null ? { ok: false, detail: "خواندن فایل ناموفق" } : { ok: true, raw, name: file.name });
}
