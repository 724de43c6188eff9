import { appBuild } from "./app-build.ts";
import { newId } from "./ids.ts";
import { getText, setText } from "./texts.ts";

/**
 * Which role this device plays. It only shapes the screens: whoever holds the device can change it, so nothing may
 * treat it as a right on a server.
 */
export type Role = "user" | "admin";

const asRole = (text: unknown): Role | null => (text === "user" || text === "admin" ? text : null);

export function getRole(): Role {
  const build = appBuild();
  const locked = asRole(build?.lockedRole) ?? (build?.variant === "user" ? "user" : null);
  return locked ?? asRole(getText("appRole")) ?? "admin";
}

/** Answers false only when the role could not be stored. */
export function setRole(role: string): boolean {
  return !!appBuild()?.lockedRole || setText("appRole", role === "user" ? "user" : "admin");
}

export const isUser = (): boolean => getRole() === "user";
export const isAdmin = (): boolean => !isUser();

/** This device's id, made on first use. */
export function deviceId(): string {
  const known = getText("deviceUserId");
  if (known) return known;
  const id = newId("d", undefined, 1_000_000_000);
  setText("deviceUserId", id);
  return id;
}
