import { isUser, setRole } from "../../common/role.ts";
import { getText } from "../../common/texts.ts";

/** Gives a new device its role, which a build may have fixed, and marks the page with it. */
export function markRole(): void {
  if (!getText("appRole")) setRole("admin");
  document.body.classList.add(isUser() ? "role-user" : "role-admin");
}
