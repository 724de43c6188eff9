import { publish } from "../common/publish.ts";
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
