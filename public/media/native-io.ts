/*
 * Saves, shares and prints through the Android bridge, and asks for permissions on every door the
 * phone or browser offers. The exporters either act at once or open a chooser sheet, whose buttons
 * lead to the same `saveOnly`, `shareOnly` and `printHtml`. These report failure by null or false
 * instead of throwing. `startNativeIO` drives the permission part: flags in AppDB limit the
 * first-launch questions and repeat the folder creation until it works, and a mark in the session
 * storage limits the extra position request.
 */
import { html, nothing } from "lit-html";
import { type AppFolder, androidShare, phonePlugins } from "../common/phone.ts";
import { publish } from "../common/publish.ts";
import { AppDB } from "../core/store/db.ts";
import { cancelButton, listSheet } from "../ui/drawn-sheet.ts";

/** The pages' one door to the phone's files, its share and print dialogs, and its permissions. */

export interface ExportOptions {
  title?: string;
  fileName?: string;
  /** Text, or base64 text with `isBase64`. */
  content?: string;
  mime?: string;
  kind?: string;
  isBase64?: boolean;
  /** With a document the chooser offers printing too. */
  htmlForPdf?: string;
}

export interface ExportResult {
  saved: string | null;
  shared: boolean;
  /** The chooser was opened instead. */
  chooser?: true;
}

const CHOOSER = "nativeIoChooser";

/**
 * Searched from the top, and the first match wins, so a kind naming both a backup and an image
 * goes to "Backups". The parts match anywhere in the text, the second entry only as the whole
 * text.
 */
const FOLDERS: readonly [parts: string[], whole: string | null, folder: AppFolder][] = [
  [["backup", "پشتیبان"], "json", "Backups"],
  [["invoice", "فاکتور"], "pdf", "Invoices"],
  [["contact", "مخاطب"], "vcf", "Contacts"],
  [["image", "عکس", "تصویر"], null, "Images"],
  [["portfolio", "نمونه"], null, "Portfolio"],
];

function mapSubfolder(kind?: string): AppFolder {
  // Lower case first, since the table is in lower case: "Invoices" becomes "invoices", contains
  // "invoice" and is mapped to "Invoices". A missing kind becomes "other", which no row matches.
  const text = String(kind || "other").toLowerCase();
  const row = FOLDERS.find(([parts, whole]) => text === whole || parts.some((part) => text.includes(part)));
  return row?.[2] ?? "Other";
}

/**
 * Replaces characters that separate paths or are forbidden in file names: "a/b:c.pdf" becomes
 * "a_b_c.pdf". An empty name becomes "file".
 */
const cleanName = (name?: string): string => String(name || "file").replace(/[/\\?%*:|"<>]/g, "_");

/** Saves into the app folder, else into Downloads; the saved path, or null. */
function saveOnly(
  fileName: string,
  content: string,
  mime?: string,
  kind?: string,
  isBase64 = false,
): string | null {
  const name = cleanName(fileName);
  const type = mime || "application/octet-stream";
  const text = String(content ?? "");
  // The bridge reports failure as text. Turning an empty answer or one starting with "ERROR:" into
  // null lets the `??` below go on to Downloads; a missing bridge method ends the same way.
  const savedPath = (answer: unknown) =>
    answer && !String(answer).startsWith("ERROR:") ? String(answer) : null;
  try {
    const bridge = androidShare();
    return (
      savedPath(bridge?.saveToAppFolder?.(mapSubfolder(kind), name, text, type, isBase64)) ??
      savedPath(bridge?.saveToDownloads?.(name, text, type, isBase64))
    );
  } catch (error) {
    console.warn("[NativeIO] save failed", error);
    return null;
  }
}

/** True once the share sheet was asked for; what the user does there is not told. */
function shareOnly(fileName: string, content: string, mime?: string, isBase64 = false): boolean {
  const name = cleanName(fileName);
  const text = String(content ?? "");
  try {
    const bridge = androidShare();
    // Text and base64 have separate bridge methods, so the one needed is looked for first. The
    // text method takes no type, and `mime` has no effect there.
    if (!(isBase64 ? bridge?.shareBase64File : bridge?.shareJsonFile)) return false;
    const answer = isBase64
      ? bridge?.shareBase64File?.(name, text, mime || "application/octet-stream")
      : bridge?.shareJsonFile?.(name, text);
    // A method that answers nothing counts as success; just a text starting with "ERROR" is a
    // failure.
    return !String(answer ?? "").startsWith("ERROR");
  } catch (error) {
    console.warn("[NativeIO] share failed", error);
    return false;
  }
}

/** Without the phone's printing the web view prints the page it shows. */
function printHtml(jobName: string, document: string): boolean {
  try {
    const bridge = androidShare();
    if (bridge?.printHtml) bridge.printHtml(jobName || "document", document);
    else window.print();
    return true;
  } catch (error) {
    console.warn("[NativeIO] print failed", error);
    return false;
  }
}

function openExportChooser(options: ExportOptions): void {
  const { title, fileName = "", content = "", mime, kind, isBase64, htmlForPdf } = options;
  const save = () => {
    const path = saveOnly(fileName, content, mime, kind, isBase64);
    alert(path ? `ذخیره شد:\n${path}` : "ذخیره ممکن نشد. اشتراک را امتحان کنید.");
  };
  // The sheet closes before the step runs, so the alert, print dialog or share sheet does not come
  // up over the chooser. `sheet` is declared further down, which works because it is read at the
  // click.
  const button = (label: string, step: () => void, look = "btn-neutral") =>
    html`<button type="button" class=${look} @click=${() => {
      sheet.close();
      step();
    }}>${label}</button>`;
  const sheet = listSheet(CHOOSER, () => ({
    title: title || "ذخیره یا ارسال",
    body: html`<p class="muted">فایلها در مسیر زیر ذخیره میشوند:<br><bdi dir="ltr">Download/Pelmaro/</bdi></p>
      <div class="stack">
        ${button("💾 ذخیره در پوشه پلمارو برق", save, "btn-primary")}
        ${htmlForPdf ? button("📄 چاپ / ذخیره PDF", () => printHtml(fileName || "invoice", htmlForPdf)) : nothing}
        ${button("📤 اشتراکگذاری", () => shareOnly(fileName, content, mime, isBase64))}
        ${cancelButton()}
      </div>`,
  }));
  sheet.open();
}

interface FileKind {
  kind: string;
  isBase64: boolean;
  title: string;
  usualMime: string;
}

/**
 * Fixes folder, encoding and title for one sort of file and returns the export function. Without
 * "save" or "share" as mode it opens the chooser and returns at once, so `saved` and `shared` say
 * nothing about what the user then picks. `usualMime` is filled in on that path alone.
 */
const exporter =
  ({ kind, isBase64, title, usualMime }: FileKind) =>
  (fileName: string, content: string, mime?: string, mode?: "save" | "share" | "ask"): ExportResult => {
    if (mode === "save") return { saved: saveOnly(fileName, content, mime, kind, isBase64), shared: false };
    if (mode === "share") return { saved: null, shared: shareOnly(fileName, content, mime, isBase64) };
    openExportChooser({ title, fileName, content, mime: mime || usualMime, kind, isBase64 });
    return { saved: null, shared: false, chooser: true };
  };

const hasAndroidShare = (): boolean => !!androidShare();

function isNative(): boolean {
  try {
    return !!phonePlugins().isNativePlatform?.();
  } catch {
    return false;
  }
}

/** Runs a request whose refusal or failure nobody needs to hear of. */
async function ask(request: () => unknown): Promise<void> {
  // The request is called inside the `try` and awaited, so an error thrown at once and a promise
  // rejected later are both swallowed.
  try {
    await request();
  } catch {
    // refused: the feature that needs it says so when it is used
  }
}

function askPermission(name: string): void {
  const { Permissions } = phonePlugins();
  void ask(() => {
    // The list form is tried when the call with `name` throws at once. A promise that is rejected
    // later goes to `ask` and brings no second try.
    try {
      return Permissions?.request?.({ name });
    } catch {
      return Permissions?.request?.({ permissions: [name] });
    }
  });
}

const askShell = () => void ask(() => androidShare()?.requestAppPermissions?.());

function requestLocationPermission(): void {
  void ask(() => phonePlugins().Geolocation?.requestPermissions?.());
  askPermission("location");
  askShell();
  const ignore = () => {};
  // Asking for a position is what makes the web view show its own question; the position is thrown
  // away. A rough fix up to ten minutes old will do, and the wait ends after eight seconds.
  void ask(() =>
    navigator.geolocation?.getCurrentPosition(ignore, ignore, {
      enableHighAccuracy: false,
      timeout: 8000,
      maximumAge: 600_000,
    }),
  );
}

function requestMicPermission(): void {
  askPermission("microphone");
  void ask(() => phonePlugins().Microphone?.requestPermissions?.());
  askShell();
  void ask(async () => {
    // The stream is opened just to bring up the question. Its tracks are stopped straight away, or
    // the microphone would stay in use.
    const stream = await navigator.mediaDevices?.getUserMedia({ audio: true });
    for (const track of stream?.getTracks() ?? []) track.stop();
  });
}

function requestPermissions(): boolean {
  // Tells whether the shell has a method to ask with, not what the user answered.
  const asked = !!androidShare()?.requestAppPermissions;
  askShell();
  requestLocationPermission();
  // The microphone follows 1.2 seconds later, so that its question does not start together with
  // the one for the position.
  setTimeout(requestMicPermission, 1200);
  return asked;
}

function ensureFolders(): string | null {
  try {
    return androidShare()?.ensureAppFolders?.() ?? null;
  } catch {
    return null;
  }
}

function makeFolders(): void {
  const answer = ensureFolders();
  // Marked only after a usable answer. With no bridge or an "ERROR" text the mark stays unset, and
  // the next start tries again.
  if (answer && !answer.startsWith("ERROR")) AppDB.put("pelmaro_folders_ok", 1, { refused: "" });
}

type Flag = "pelmaro_perms_asked" | "pelmaro_loc_asked" | "pelmaro_folders_ok";

const isMarked = (flag: Flag): boolean => AppDB.get(flag) === 1;

/** Asks for permissions once in the application's life, and creates the app folders until that has worked. */
function ensureFirstLaunchPermissions(): void {
  if (isMarked("pelmaro_perms_asked")) {
    if (!isMarked("pelmaro_folders_ok")) makeFolders();
    // The mark is written before the question is asked: if the store refuses it, nothing is asked,
    // instead of the same question at each start. This branch is reached, for example, when the
    // second write below was refused on the first launch.
    if (!isMarked("pelmaro_loc_asked") && AppDB.put("pelmaro_loc_asked", 1, { refused: "" })) {
      setTimeout(requestLocationPermission, 400);
    }
    return;
  }
  if (
    !AppDB.put("pelmaro_perms_asked", 1, { refused: "" }) ||
    !AppDB.put("pelmaro_loc_asked", 1, { refused: "" })
  )
    return;
  if (!isNative() && !hasAndroidShare() && !navigator.geolocation) {
    setTimeout(requestLocationPermission, 500);
    return;
  }
  setTimeout(() => {
    requestPermissions();
    makeFolders();
  }, 700);
}

/** The start-up step of the pages that work with files or the position: once a session the position is asked for. */
export function startNativeIO(): void {
  ensureFirstLaunchPermissions();
  try {
    // The mark lasts as long as the tab's session, so moving between pages does not ask again.
    if (sessionStorage.getItem("pelmaro_loc_session") === "1") return;
    sessionStorage.setItem("pelmaro_loc_session", "1");
  } catch {
    // without the session's memory it is asked on every page
  }
  setTimeout(requestLocationPermission, 900);
}

export const NativeIO = {
  isNative,
  hasAndroidShare,
  requestPermissions,
  requestLocationPermission,
  requestMicPermission,
  ensureFolders,
  ensureFirstLaunchPermissions,
  saveOnly,
  shareOnly,
  printHtml,
  openExportChooser,
  exportTextFile: exporter({
    kind: "Backups",
    isBase64: false,
    title: "خروجی فایل",
    usualMime: "application/json",
  }),
  exportBase64File: exporter({
    kind: "Images",
    isBase64: true,
    title: "خروجی تصویر",
    usualMime: "image/png",
  }),
  mapSubfolder,
  // Despite the name this tries the app's "Backups" folder first and Downloads second, as
  // `saveOnly` does.
  saveTextToDownloads: (name: string, text: string, mime?: string) =>
    saveOnly(name, text, mime || "application/json", "Backups"),
  saveBase64ToDownloads: (name: string, base64: string, mime?: string) =>
    saveOnly(name, base64, mime || "image/png", "Images", true),
  shareJson: (name: string, text: string) => shareOnly(name, text, "application/json"),
  shareBase64: (name: string, base64: string, mime?: string) =>
    shareOnly(name, base64, mime || "image/png", true),
};

publish("NativeIO", NativeIO);
