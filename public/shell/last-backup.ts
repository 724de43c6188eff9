import { html } from "lit-html";
import { sendUnsent } from "../core/online/online.ts";
import { sendToWorkshop } from "../core/social/team-send.ts";
import { formSheet } from "../ui/drawn-sheet.ts";
import { sendOwn } from "./send-own.ts";

const PATIENCE_MS = 20_000;

const sheet = formSheet("lastBackup", () => ({
  title: "خروج از حساب",
  body: html`<p role="status">در حال فرستادن آخرین تغییرات به سرور…</p>`,
}));

/**
 * Sends what only this phone holds, before its records go. When that fails the user decides; false when he stays.
 * Loaded only when somebody signs out.
 */
export async function sendBeforeLogout(): Promise<boolean> {
  let stays = false;
  sheet.open(() => {
    stays = true;
  });
  const patience = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE_MS, false));
  const all = Promise.all([sendUnsent(), sendToWorkshop(), sendOwn()]).then((sent) => sent.every(Boolean));
  const isSent = await Promise.race([all, patience]);
  // closed by hand: the user has thought better of it
  if (stays) return false;
  sheet.close();
  return (
    isSent ||
    confirm("بخشی از اطلاعات به سرور نرسید و با خروج از این گوشی پاک میشود.\nبا این حال خارج میشوی؟")
  );
}
