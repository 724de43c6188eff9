import type { AppBuild } from "../common/app-build.ts";

/** The build record. The administrator's copy is built with the variant "admin" and no locked role. */

declare const __VARIANT__: "user" | "admin" | undefined;
declare const __VERSION__: string | undefined;
declare const __CHAT_WS_URL__: string | undefined;

const variant = typeof __VARIANT__ === "undefined" ? "user" : (__VARIANT__ ?? "user");

const APP_BUILD: AppBuild = Object.freeze({
  variant,
  lockedRole: variant === "user" ? "user" : "",
  versionName: (typeof __VERSION__ === "undefined" ? "" : __VERSION__) || "0.0.0",
  bridgeFile: "bridge-store.json",
  chatWsUrl: typeof __CHAT_WS_URL__ === "undefined" ? "" : (__CHAT_WS_URL__ ?? ""),
});

Object.defineProperty(globalThis, "APP_BUILD", { value: APP_BUILD, enumerable: true });
