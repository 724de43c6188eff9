/**
 * The phone's side of the bridge on a desk, put into each page before its own scripts. Files go to the host, which
 * keeps them in a folder; sharing and printing use the browser's own.
 */
import { download } from "../public/common/download.ts";
import type { AndroidShare, PhonePlugins, PhotoRequest } from "../public/common/phone.ts";
import { chooseFile, PICTURE_FILES } from "../public/media/choose-file.ts";
import { encodeJpeg, loadElement, readAsDataUrl, release, scaled } from "../public/media/picture.ts";

/** Asks the host and waits: the bridge answers at once, as on the phone. */
function ask(operation: string, ...args: unknown[]): string {
  const request = new XMLHttpRequest();
  // The false makes the request synchronous, so `send` returns only once the answer is there, and
  // a network failure is thrown from it.
  request.open("POST", `/phone/${operation}`, false);
  request.setRequestHeader("Content-Type", "application/json");
  try {
    request.send(JSON.stringify(args));
  } catch {
    return "ERROR: the host does not answer";
  }
  // Refusals come back as text, not as exceptions: a 400 with "bad file name" gives "ERROR: bad
  // file name", and an empty body gives the status number instead.
  return request.status === 200 ? request.responseText : `ERROR: ${request.responseText || request.status}`;
}

/**
 * Offers the file to the browser's share dialog, and downloads it where files cannot be shared or
 * sharing fails.
 */
async function share(name: string, body: BlobPart, type: string): Promise<void> {
  const file = new File([body], name, { type });
  if (navigator.canShare?.({ files: [file] })) {
    try {
      return await navigator.share({ files: [file], title: name });
    } catch (error) {
      // The user closed the dialog, which must not end in a download; other errors fall through to
      // it.
      if ((error as Error).name === "AbortError") return;
    }
  }
  download(name, file);
}

/**
 * Drops a data URL's prefix, if there is one. `atob` gives one character for each byte, so the
 * character codes are the bytes.
 */
const bytes = (base64: string) =>
  Uint8Array.from(atob(base64.slice(base64.indexOf(",") + 1)), (character) => character.charCodeAt(0));

const bridge: AndroidShare = {
  ensureAppFolders: () => ask("ensureAppFolders"),
  requestAppPermissions: () => {},
  saveToAppFolder: (...args) => ask("saveToAppFolder", ...args),
  saveToAppFolderOverwrite: (...args) => ask("saveToAppFolderOverwrite", ...args),
  saveToDownloads: (...args) => ask("saveToDownloads", ...args),
  readFromAppFolder: (...args) => ask("readFromAppFolder", ...args),
  shareJsonFile: (name, text) => void share(name, text, "application/octet-stream"),
  shareBase64File: (name, base64, type) => void share(name, bytes(base64), type),
  printHtml(jobName, html) {
    const frame = document.createElement("iframe");
    frame.title = jobName;
    frame.style.cssText = "position:fixed;width:0;height:0;border:0";
    frame.srcdoc = html;
    // Printing waits for the load, since the frame has no content before. The frame stays in the
    // page until "afterprint", as removing it sooner would take away the document being printed.
    frame.onload = () => {
      frame.contentWindow?.addEventListener("afterprint", () => frame.remove());
      frame.contentWindow?.print();
    };
    document.body.append(frame);
  },
};

const backListeners: (() => void)[] = [];
// the Escape key stands for the phone's back button
window.addEventListener("keydown", (event) => {
  if (event.key === "Escape") for (const listener of backListeners) listener();
});

/**
 * Rejects with "CANCELLED" when no file is chosen. `quality` is a percentage while the encoder
 * takes a fraction: 65 becomes 0.65.
 */
async function takePhoto(camera: boolean, { maxSize, quality }: PhotoRequest): Promise<{ dataUrl: string }> {
  const file = await chooseFile({ accept: PICTURE_FILES, camera });
  if (!file) throw new Error("CANCELLED");
  const loaded = await loadElement(file).catch(() => null);
  // what the phone cannot show it hands over as it is
  if (!loaded) return { dataUrl: (await readAsDataUrl(file)) ?? "" };
  const dataUrl = encodeJpeg(scaled(loaded.img, maxSize), quality / 100);
  // Released only after encoding, which still draws from the loaded picture.
  release(loaded);
  return { dataUrl };
}

/**
 * Entries differ on purpose in shape: numbers with spaces or a dash, and some without a name, a
 * number or an address.
 */
const addressBook = [
  { name: "اکبر نجاری", phone: "0912 000 1001", address: "تهران، خیابان بهار" },
  { name: "شرکت آسمان", phone: "021-0000 1002", address: "" },
  { name: "لیلا صفری", phone: "0935 000 1003", address: "کرج، گوهردشت" },
  { name: "", phone: "0901 000 1004", address: "" },
  { name: "همسایه طبقه دوم", phone: "", address: "" },
];

const plugins: PhonePlugins = {
  PelmaroContacts: {
    requestPermissions: async () => ({}),
    getContacts: async () => ({ contacts: addressBook }),
  },
  App: {
    // The event's name is ignored: whatever is registered here runs on Escape, in the order of
    // registration.
    addListener: (_event, listener) => void backListeners.push(listener),
    // `replace` leaves no history entry for the page, so the browser's Back does not return to it.
    exitApp: () => location.replace("about:blank"),
  },
  PelmaroImages: {
    pickCamera: (request) => takePhoto(true, request),
    pickGallery: (request) => takePhoto(false, request),
  },
  Geolocation: {
    // Wraps the callback interface in a promise: it resolves with the coordinates alone and
    // rejects with the browser's own position error.
    current: ({ highAccuracy, timeout }) =>
      new Promise((resolve, reject) => {
        const found = ({ coords }: GeolocationPosition) => resolve(coords);
        const options = { enableHighAccuracy: highAccuracy, timeout };
        navigator.geolocation.getCurrentPosition(found, reject, options);
      }),
  },
};

Object.assign(window, { AndroidShare: bridge, PhonePlugins: plugins });
