import type { Role } from "../common/role.ts";
import { AppMode } from "./app-mode.ts";
import { replacePage } from "./links.ts";
import { startScreen } from "./screen.ts";

/** A role page: takes the role and makes way for the home page. Where the build fixes the role it only leads home. */
export function enterRole(role: Role): void {
  startScreen(() => {
    if (AppMode.setRole(role)) replacePage("app");
    else alert("نقش ذخیره نشد — حافظه دستگاه پر است.");
  });
}
