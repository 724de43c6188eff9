import { published } from "./publish.ts";

/** Which build this is. */
export interface AppBuild {
  readonly variant: "user" | "admin";
  readonly lockedRole: "user" | "admin" | "";
  readonly versionName: string;
  readonly bridgeFile: string;
  readonly chatWsUrl: string;
}

/** The build record, which the page's head defines before any module runs. */
export const appBuild = (): AppBuild | undefined => published<AppBuild>("APP_BUILD");
