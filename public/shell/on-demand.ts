import { publish } from "../common/publish.ts";
import { getText, takeText } from "../common/texts.ts";
import {
  INCOMPLETE,
  OFFICIAL_WAITS,
  untoldRefusal,
  WAITS_FOR_ROOM,
} from "../core/exchange/slot/incomplete.ts";
import { SHUT_OUT } from "../core/exchange/workshop/guest.ts";
import { hasSignInEnded } from "../core/social/profile.ts";
import { SESSION_ENDED } from "../core/social/session.ts";
import { AppDB } from "../core/store/db.ts";
import type { AppBackup } from "../media/backup.ts";
import { DAMAGE_TOLD, ENDED_TOLD } from "./told.ts";

export const loadLater = () => import("./later.ts");

type Backup = typeof AppBackup;

/** Stands in for the backup until that is asked for; it then takes this place itself. */
export function publishBackup(): void {
  publish("AppBackup", {
    exportFull: async () => (await loadLater()).AppBackup.exportFull(),
    importPick: async () => (await loadLater()).AppBackup.importPick(),
    importFile: async (...file: Parameters<Backup["importFile"]>) =>
      (await loadLater()).AppBackup.importFile(...file),
    buildPayload: async () => (await loadLater()).AppBackup.buildPayload(),
  });
}

/** The home screen tells once of what the account lacks; also when that happens while it is open. */
export function startAccountNotes(): void {
  const look = async () => {
    const ended = hasSignInEnded();
    if (!ended) takeText(ENDED_TOLD);
    const waits =
      getText(OFFICIAL_WAITS) ||
      getText(INCOMPLETE) ||
      getText(WAITS_FOR_ROOM) === "1" ||
      getText(SHUT_OUT) === "1" ||
      untoldRefusal();
    if (ended ? getText(ENDED_TOLD) : !waits) return;
    const { tellOfAccount } = await loadLater();
    tellOfAccount();
  };
  setTimeout(look, MENDED_AFTER_MS);
  for (const event of [SESSION_ENDED, "pelmaro-data-changed"]) window.addEventListener(event, look);
}

/** By then the safe copy has put back what it has. */
const MENDED_AFTER_MS = 800;

export function startLostRecords(): void {
  setTimeout(async () => {
    if (!AppDB.lostKeys().length && !getText(DAMAGE_TOLD)) return;
    const { tellOfLostRecords } = await loadLater();
    tellOfLostRecords();
  }, MENDED_AFTER_MS);
}
