import { html } from "lit-html";
import { onlyHere } from "../core/exchange/only-here.ts";
import { hasOthersUnsent } from "../core/exchange/slot/claim.ts";
import { sendToWorkshop } from "../core/exchange/workshop/team-send.ts";
import { sendUnsent } from "../core/online/online.ts";
import { sessionToken } from "../core/social/session.ts";
import { AppBackup } from "../media/backup.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { sendOwn } from "./send-own.ts";

/** What is asked, and sent, before somebody signs out and his records go from the phone. */

const QUESTION = "از حساب کاربری خارج شوی؟\nاطلاعات محلی این دستگاه پاک میشود؛ اطلاعات سرور حذف نمیشود.";
const PATIENCE_MS = 20_000;

/** False when the user stays. */
export const mayLeave = async (): Promise<boolean> => (await agreesToLeave()) && sendBeforeLogout();

/** What no server holds is named, and the full backup comes first. */
function agreesToLeave(): Promise<boolean> {
  const lost = onlyHere();
  if (!lost.length) return Promise.resolve(confirm(QUESTION));
  return new Promise((resolve) => {
    let leaves = false;
    const leave = () => {
      leaves = true;
      question.close();
    };
    const keep = () => {
      question.close();
      AppBackup.exportFull();
    };
    const question = formSheet("leaveAccount", () => ({
      title: "از حساب کاربری خارج شوی؟",
      body: html`<p>اطلاعات محلی این دستگاه پاک میشود. اینها روی هیچ سروری نیست و فقط با پشتیبان کامل برمیگردد:</p>
        <ul>${lost.map((name) => html`<li>${name}</li>`)}</ul>
        <button class="btn-primary wide" type="button" @click=${keep}>اول پشتیبان کامل</button>`,
      actions: html`
        <button class="btn-danger" type="button" @click=${leave}>خروج</button>
        ${cancelButton()}`,
    }));
    question.open(() => resolve(leaves));
  });
}

const sheet = formSheet("lastBackup", () => ({
  title: "خروج از حساب",
  body: html`<p role="status">در حال فرستادن آخرین تغییرات به سرور…</p>`,
}));

/** What has gone to the workshop is noted in the backup, also when the workshop can't be reached. */
async function sendBooks(): Promise<boolean> {
  const isShared = await sendToWorkshop();
  return (await sendUnsent()) && isShared;
}

/** Sends what only this phone holds. When that fails the user decides. */
async function sendBeforeLogout(): Promise<boolean> {
  let stays = false;
  let isSent = false;
  if (sessionToken()) {
    sheet.open(() => {
      stays = true;
    });
    const patience = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE_MS, false));
    const all = Promise.all([sendBooks(), sendOwn()]).then((sent) => sent.every(Boolean));
    isSent = await Promise.race([all, patience]);
    // closed by hand: the user has thought better of it
    if (stays) return false;
    sheet.close();
  }
  return (
    (isSent && !hasOthersUnsent()) ||
    confirm("بخشی از اطلاعات به سرور نرسید و با خروج از این گوشی پاک میشود.\nبا این حال خارج میشوی؟")
  );
}
