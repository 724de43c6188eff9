/*
 * Takes one snapshot of the records when the export panel opens and hands that same text to
 * saving, sharing and copying. On the way back, a picked file and a pasted text meet in
 * `restoreText`; `restore` then has the content checked before a record is touched and chooses
 * between adding what is missing and returning to the file's state. Both choices run through
 * `carryOut`, which reports the outcome and reloads the page. `wantsMissing` links the two ends:
 * `importPick` sets it, and `restore` reads it once a text has arrived.
 */
import { html, type TemplateResult } from "lit-html";
import { copyText } from "../common/clipboard.ts";
import { downloadText } from "../common/download.ts";
import { messageOf } from "../common/errors.ts";
import { faDigits } from "../common/money.ts";
import { phonePlugins } from "../common/phone.ts";
import { publish } from "../common/publish.ts";
import { AppDB } from "../core/store/db.ts";
import {
  cancelButton,
  choiceButton,
  closeButton,
  formSheet,
  listSheet,
  saveButton,
} from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { closeSheet } from "../ui/sheets.ts";
import {
  backupFileName,
  bringMissing,
  buildPayload,
  type CheckedBackup,
  checkBackup,
  hasSlot,
  restoreBackup,
} from "./full-backup.ts";
import { NativeIO } from "./native-io.ts";

/** The panels of the full backup: save, share or copy it, and restore it from a file or a pasted text. */

const PANEL = "appBackupOverlay";
const PICKER = "appFullBackupFileInput";
const JSON_TYPE = "application/json";

interface BackupFile {
  name: string;
  text: string;
}

const button = (label: string, action: () => void, look = "btn-neutral"): TemplateResult =>
  html`<button type="button" class=${look} @click=${action}>${label}</button>`;

/**
 * Records changed while the panel is open do not get into the text; that takes a new opening. If
 * the backup cannot be built, an alert says why and no panel opens.
 */
function exportFull(): void {
  let file: BackupFile;
  let keyCount: number;
  try {
    const backup = buildPayload();
    keyCount = backup.keyCount;
    file = { name: backupFileName(), text: JSON.stringify(backup) };
  } catch (error) {
    alert(`خطا در ساخت پشتیبان:\n${messageOf(error)}`);
    return;
  }
  // Characters are counted, not bytes, so this is a rough figure. 2560 characters show as 3, and
  // 300 would round to 0 but are raised to 1.
  const size = Math.max(1, Math.round(file.text.length / 1024));
  const told = { text: "", good: true };
  // `sheet` is declared further down, which works because the buttons call this after it exists.
  // `told` is changed in place, since the panel's drawing function reads that very object.
  const say: Say = (text, good = true) => {
    Object.assign(told, { text, good });
    sheet.draw();
  };
  const sheet = listSheet(PANEL, () => ({
    title: "تهیه پشتیبان کامل",
    body: html`<p class="muted">
        ${keyCount} کلید · حدود ${size} کیلوبایت<br>مسیر: <bdi dir="ltr">Download/Pelmaro/Backups/</bdi><br>نام فایل:
        <bdi dir="ltr">${file.name}</bdi>
      </p>
      <p class="muted">عکسها، فیلمها، صداها و فایلهای پیوست در این پشتیبان نیستند و روی همین گوشی میمانند.</p>
      <div class="stack">
        ${button("💾 ذخیره در پوشه پلمارو", () => save(file, say), "btn-primary")}
        ${button("📤 اشتراکگذاری", () => void share(file, say))}
        ${button("کپی متن پشتیبان", () => void copy(file, say))}
        ${closeButton()}
        <output class="note-line ${told.good ? "" : "warn"}">${told.text}</output>
      </div>`,
  }));
  sheet.open();
}

/** Shows the outcome in the panel, as a success or a warning. */
type Say = (text: string, good?: boolean) => void;

function save({ name, text }: BackupFile, say: Say): void {
  say("در حال ذخیره…");
  const path = NativeIO.saveOnly(name, text, JSON_TYPE, "Backups");
  // An empty path means that nothing was saved.
  if (!path) {
    say("ذخیره ممکن نشد. از اشتراک استفاده کنید.", false);
    return;
  }
  say(`ذخیره شد:\n${path}`);
  alert(`پشتیبان ذخیره شد:\n${path}`);
}

/**
 * Falls back step by step: a share menu, then a download, then the advice to copy the text. The
 * download is told as a warning, for it replaces the sharing that was asked for.
 */
async function share(file: BackupFile, say: Say): Promise<void> {
  say("در حال باز کردن منوی اشتراک…");
  if (await openShare(file)) say("منوی اشتراک باز شد — تلگرام یا Files را انتخاب کن.");
  else if (downloadText(file.name, file.text, JSON_TYPE)) say("اشتراک ممکن نشد؛ دانلود امتحان شد.", false);
  else say("لطفاً «کپی متن» را بزن و در تلگرام برای Saved Messages بفرست.", false);
}

/** The first way to share that this phone or web view has decides. */
async function openShare({ name, text }: BackupFile): Promise<boolean> {
  // The phone's own bridge comes first, then the plugins, then the browser's sharing. Where both
  // plugins exist, a failure of theirs ends in false and the browser's sharing is not tried.
  if (NativeIO.shareOnly(name, text, JSON_TYPE)) return true;
  const { Filesystem, Share } = phonePlugins();
  try {
    if (Filesystem && Share) {
      // The share below passes on an address and not the text, so the file has to be written
      // before its address is asked for.
      await Filesystem.writeFile({
        path: name,
        data: text,
        directory: "CACHE",
        encoding: "utf8",
        recursive: true,
      });
      const { uri } = await Filesystem.getUri({ path: name, directory: "CACHE" });
      await Share.share({
        title: name,
        text: name,
        ...(uri && { url: uri }),
        dialogTitle: "ذخیره یا ارسال پشتیبان",
      });
      return true;
    }
    if (!navigator.share) return false;
    const files = [new File([text], name, { type: JSON_TYPE })];
    // A browser without `canShare`, or one that refuses such a file, gets the backup as plain text
    // instead.
    await navigator.share(navigator.canShare?.({ files }) ? { files, title: name } : { title: name, text });
    return true;
  } catch {
    return false;
  }
}

async function copy({ text }: BackupFile, say: Say): Promise<void> {
  if (await copyText(text)) say("کپی شد. در تلگرام Saved Messages پیست کن یا در فایل ذخیره کن.");
  else say("کپی ممکن نشد.", false);
}

/** The user has come for what his new phone lacks: he isn't asked. */
let wantsMissing = false;

/**
 * The flag is set anew at each call, so a plain opening clears an earlier "missing". It then holds
 * until the next call, also for a file given straight to `importFile`.
 */
function importPick(wanted?: "missing"): void {
  wantsMissing = wanted === "missing";
  importPanel.open();
}

const importPanel = listSheet(PANEL, () => ({
  title: "بازیابی پشتیبان",
  body: html`<p class="muted">فایل <b><bdi dir="ltr">.json</bdi></b> را انتخاب کن یا متن را بچسبان.</p>
    <div class="stack">
      ${button("انتخاب فایل پشتیبان", () => filePicker().click(), "btn-primary")}
      ${button("چسباندن متن پشتیبان", openPastePanel)}
      ${closeButton()}
    </div>`,
}));

/**
 * One hidden input stays in the page and is found again by its id, so its handler is attached just
 * once.
 */
function filePicker(): HTMLInputElement {
  const known = document.getElementById(PICKER);
  if (known) return known as HTMLInputElement;
  const picker = document.createElement("input");
  picker.type = "file";
  picker.id = PICKER;
  picker.accept = `.json,${JSON_TYPE},text/plain,*/*`;
  picker.hidden = true;
  picker.onchange = () => {
    // Must be read before the value is cleared, which also empties `files`.
    const file = picker.files?.[0];
    // the same file can then be chosen again
    picker.value = "";
    if (file) void importFile(file);
  };
  document.body.append(picker);
  return picker;
}

/**
 * The field and the restore button work on this same object, so it is emptied in place and not
 * replaced.
 */
const pasted = { text: "" };

const pastePanel = formSheet(PANEL, () => ({
  title: "چسباندن متن پشتیبان",
  body: html`<div dir="ltr">${field("", pasted, "text", { placeholder: "متن پشتیبان", lines: 8 })}</div>`,
  actions: [saveButton("بازیابی", () => restoreText(pasted.text, "JSON نامعتبر:")), cancelButton()],
}));

function openPastePanel(): void {
  pasted.text = "";
  pastePanel.open();
}

async function importFile(file: Blob): Promise<void> {
  let text: string;
  try {
    text = await file.text();
  } catch {
    alert("خواندن فایل ممکن نشد.");
    return;
  }
  restoreText(text, "خواندن فایل ناموفق بود:");
}

/**
 * `unreadable` heads the message for a text that is no JSON, as it differs between a file and a
 * paste. A text such as `null` or `12` does parse and is turned down by `checkBackup`.
 */
function restoreText(text: string, unreadable: string): void {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch (error) {
    alert(`${unreadable}\n${messageOf(error)}`);
    return;
  }
  restore(file);
}

function restore(file: unknown): void {
  let backup: CheckedBackup;
  try {
    backup = checkBackup(file);
  } catch (error) {
    alert(messageOf(error));
    return;
  }
  // The slot is looked at first: even after `importPick("missing")`, a phone without one goes to
  // `goBack` and its confirmations.
  if (!hasSlot()) goBack(backup);
  else if (wantsMissing) bring(backup);
  else askWhich(backup);
}

function askWhich(backup: CheckedBackup): void {
  const choice = (label: string, outcome: string, act: typeof bring) =>
    choiceButton(label, outcome, () => {
      // This closes the question alone; the panel it was asked from has another id and is closed
      // by `carryOut` after a success.
      question.close();
      act(backup);
    });
  const question = formSheet("restoreChoice", () => ({
    title: "با این پشتیبان چه کنم؟",
    body: html`<div class="stack">
      ${choice("آنچه کم است را بیاور", "کارهای جدیدتر و سطل زباله میماند. مشتری، کار و فاکتور حذفشده برنمیگردد.", bring)}
      ${choice("به وضعیت این پشتیبان برگرد", "هر چه در پشتیبان هست، حتی اگر حذف شده باشد، همانطور که بود روی همه گوشیهایت برمیگردد.", goBack)}</div>`,
    actions: cancelButton(),
  }));
  question.open();
}

const bring = (backup: CheckedBackup): void =>
  carryOut((lessened) => {
    // The number of records moved to the trash; at 0 the sentence about them is left out.
    const trashed = bringMissing(backup, lessened);
    const gone = trashed ? `\n${faDigits(trashed)} مورد که در این پشتیبان حذف شده بود به سطل زباله رفت.` : "";
    return `آنچه کم بود اضافه شد. مشتری، کار و فاکتوری که حذف کرده بودی برنگشت.${gone}`;
  });

/**
 * The second question appears only after a yes to the first, and a no to either leaves the records
 * alone. The number asked about is the file's own count, while the result counts keys written;
 * they can differ, as sign-in keys are dropped and the exchange state may be added.
 */
function goBack(backup: CheckedBackup): void {
  const sure =
    confirm(
      `همه دادههای فعلی با این پشتیبان جایگزین شود؟\n\nکلیدها: ${backup.keyCount}\nتاریخ: ${backup.exportedAt}`,
    ) && confirm("تأیید نهایی: دادههای فعلی پاک میشوند.");
  if (sure) carryOut((lessened) => `${restoreBackup(backup, lessened)} کلید بارگذاری شد.`);
}

/** `store` answers what it has done, in the user's words. */
function carryOut(store: (lessened: Set<string>) => string): void {
  try {
    const lessened = new Set<string>();
    // Has to run before `givenUp`, because it fills `lessened`. If it throws, the panel stays open
    // and the page is not reloaded.
    const done = store(lessened);
    closeSheet(PANEL);
    alert(`بازیابی انجام شد.\n${done}\n${givenUp(lessened)}صفحه تازه میشود.`);
    setTimeout(() => location.reload(), 300);
  } catch (error) {
    alert(`بازیابی ناموفق:\n${messageOf(error)}`);
  }
}

const HOLDERS: Record<string, string> = {
  payments: "واریزیها",
  ledger: "واریزیها",
  jobs: "کارها",
  savedInvoices: "فاکتورها",
  portfolio: "نمونه کارها",
  appChatMessages: "گفتگوها",
};

/** Empty where nothing went but what can be fetched again. */
function givenUp(keys: ReadonlySet<string>): string {
  // Keys without an entry in `HOLDERS` drop out, and the set names a place once: `payments`,
  // `ledger` and `jobs` give two places, not three.
  const places = new Set([...keys].flatMap((key) => HOLDERS[key] ?? []));
  if (!places.size) return "";
  return `حافظه دستگاه کم بود؛ بعضی عکسها و فایلهای ${[...places].join("، ")} جا نشد. خود فایل پشتیبان را نگه دارید.\n`;
}

export const AppBackup = { exportFull, importPick, importFile, buildPayload };

publish("AppBackup", AppBackup);
publish("__appDbInvalidateAfterRestore", () => AppDB.invalidate());
