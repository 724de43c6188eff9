import { published } from "../common/publish.ts";
import { AppDB } from "../core/store/db.ts";
import { replaceStore } from "../core/store/whole-store.ts";
import { replacePage } from "./links.ts";
import { loadLater } from "./on-demand.ts";

/**
 * What belongs to the device and not to the account: the look, the local accounts, the first-launch marks; and the way
 * to records that a shared workshop has replaced, which are on no server.
 */
const KEPT_KEYS = [
  "dashTheme",
  "dashProDay",
  "appAccounts",
  "pelmaro_api_config",
  "apiBaseUrl",
  "appVersion",
  "pelmaro_install_id",
  "pelmaro_perms_asked",
  "pelmaro_folders_ok",
  "pelmaro_loc_asked",
  "pelmaro_team_former",
];

/**
 * Signs out and clears this device's records, once the user agrees and the server has what it keeps of them; answers
 * whether that happened.
 */
export async function logout(): Promise<boolean> {
  const { mayLeave } = await loadLater();
  if (!(await mayLeave())) return false;
  for (const step of [clearRecords, startLogoutSession, leaveAccount, AppDB.invalidate]) {
    try {
      step();
    } catch (error) {
      reportError(error);
    }
  }
  replacePage("login", { loggedout: "1" });
  return true;
}

function clearRecords(): void {
  replaceStore(new Map(), (key) => KEPT_KEYS.includes(key));
}

function startLogoutSession(): void {
  sessionStorage.clear();
  sessionStorage.setItem("pelmaro_logout_in_progress", "1");
}

const leaveAccount = () => published<{ logout(): void }>("PelmaroAuth")?.logout();
