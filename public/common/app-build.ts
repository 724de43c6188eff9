import type { AppBuild } from "../shell/app-build-config.ts";
import { published } from "./publish.ts";

/** The build record, which the page's head defines before any module runs. */
export const appBuild = (): AppBuild | undefined => published<AppBuild>("APP_BUILD");
