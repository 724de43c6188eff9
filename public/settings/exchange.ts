/*
 * Builds two cards, one for the full backup and one for passing wage lists and activity files
 * between administrator and user. The outcome of an exchange lives in `message` and `failed`,
 * outside the template, so it is still there when the page is rendered again. Each exchange button
 * hands its action a `say`, which sets both and calls the caller's `draw`. The role decides which
 * buttons appear.
 */
import { html, type TemplateResult } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { getRole, isUser } from "../common/role.ts";
import { BridgeSync } from "../media/bridge-sync.ts";
import { CommunitySync } from "../shell/community-sync.ts";
import { openPage } from "../shell/links.ts";
import { loadLater } from "../shell/on-demand.ts";

/** The full backup, and the files that go between the administrator's copy and the users' copies. */

let message = "";
let failed = false;

/**
 * Without `ok` a text counts as good news, so progress lines show without the warning look.
 */
type Say = (text: string, ok?: boolean) => void;

/**
 * Both buttons wait for `loadLater()` before they reach `AppBackup`, and neither writes to the
 * status line below.
 */
export const backup = (): TemplateResult => html`
  <section class="card">
    <h3>پشتیبان کامل دادهها</h3>
    <p class="muted">همه دادههای برنامه در یک فایل JSON روی گوشی ذخیره میشود.</p>
    <div class="buttons">
      <button id="backupExport" class="btn-primary" type="button" @click=${async () => (await loadLater()).AppBackup.exportFull()}>تهیه پشتیبان</button>
      <button id="backupImport" class="btn-neutral" type="button" @click=${async () => (await loadLater()).AppBackup.importPick()}>بازیابی از فایل</button>
    </div>
  </section>`;

export function exchange(draw: () => void): TemplateResult {
  const say: Say = (text, ok = true) => {
    message = text;
    failed = !ok;
    draw();
  };
  const button = (id: string, label: string, action: (say: Say) => void) => {
    const run = () => {
      try {
        // Catches what the action throws while it runs; the file pickers report later, through
        // their callbacks.
        action(say);
      } catch (error) {
        say(messageOf(error), false);
      }
    };
    return html`<button id=${id} class="btn-neutral" type="button" @click=${run}>${label}</button>`;
  };
  return html`
    <section class="card">
      <h3>همگامسازی آفلاین مدیر ↔ کاربر</h3>
      <p class="muted">مدیر لیست دستمزد را برای کاربر میفرستد. کاربر نظر، پیشنهاد قیمت و نمونه کار میگذارد و فعالیتش را
        برای مدیر میفرستد. مدیر آن را در فضای فعالیت کاربران میبیند، اعمال یا حذف میکند و لیست را دوباره میفرستد.</p>
      <div class="stack">
        ${isUser() ? "" : button("bridgePushBtn", "📤 ارسال لیست دستمزد (مدیر)", pushList)}
        ${button("bridgePullWageBtn", "📥 دریافت لیست دستمزد از فایل", pickList)}
        ${
          isUser()
            ? button("userExportBtn", "📤 ارسال فعالیتهای من برای مدیر", (say) => {
                const { ok, detail } = CommunitySync.exportUserActivity();
                say(detail, ok);
              })
            : [
                button("adminImportBtn", "📥 دریافت فایل فعالیت کاربر", pickActivity),
                button("adminActivityBtn", "👁 فضای فعالیت کاربران", () => openPage("admin_activity")),
              ]
        }
      </div>
      <p id="bridgeStatus" class="note-line ${failed ? "warn" : ""}" role="status">${message}</p>
    </section>`;
}

function pushList(say: Say): void {
  const { ok, detail } = BridgeSync.pushFull();
  // The detail that came back wins; the fixed words fill in when it is empty.
  say(detail || (ok ? "ارسال شد" : "خطا"), ok);
}

function pickList(say: Say): void {
  say("فایل لیست دستمزد را انتخاب کنید…");
  void BridgeSync.pickAndImport(getRole(), ({ ok, detail }) => {
    // The line is updated before `alert` blocks the page.
    say(detail || (ok ? "اعمال شد" : "ناموفق"), ok);
    if (ok) alert("لیست دستمزد اعمال شد");
  });
}

function pickActivity(say: Say): void {
  say("فایل فعالیت کاربر را انتخاب کنید…");
  void CommunitySync.pickFile((file) => {
    // Without a file there is nothing to import, so the status line gets the reason, or "لغو" if
    // none came.
    if (!file.ok) return say(file.detail || "لغو", false);
    const { ok, detail } = CommunitySync.importUserPack(file.raw);
    say(detail, ok);
    // Asked only after a successful import; declining stays here with the result on the line.
    if (ok && confirm(`${detail}\nبرو به فضای فعالیت کاربران؟`)) openPage("admin_activity");
  });
}
