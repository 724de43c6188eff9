import { publish } from "../common/publish.ts";
import { getText } from "../common/texts.ts";
import { AppDB } from "../core/db.ts";
import type { AppBackup } from "../media/backup.ts";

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

/** The unreadable keys of which the user has heard. */
export const DAMAGE_TOLD = "pelmaro_damage_told";
/** By then the safe copy has put back what it has. */
const MENDED_AFTER_MS = 800;

export function startLostRecords(): void {
  setTimeout(async () => {
    if (!AppDB.lostKeys().length && !getText(DAMAGE_TOLD)) return;
    const { tellOfLostRecords } = await loadLater();
    tellOfLostRecords();
  }, MENDED_AFTER_MS);
}
