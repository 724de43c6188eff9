import { isPassing, messageOf } from "../../../common/errors.ts";
import { getText, setText, takeText } from "../../../common/texts.ts";

/** What the exchange with the online service has left for the user to decide or know; the home screen tells him. */

/** Set on a new phone that the backup slot has filled, until its user has read what only the full backup brings. */
export const INCOMPLETE = "pelmaro_phone_incomplete";
/** Set while the phone has no room for what others sent; "told" once the user has heard of it. */
export const WAITS_FOR_ROOM = "pelmaro_backup_waits";
/** Set while an official price list waits for the user to give up his own for it. */
export const OFFICIAL_WAITS = "pelmaro_official_waits";

export function noteWaiting(waits: boolean): void {
  if (!waits) takeText(WAITS_FOR_ROOM);
  else if (!localStorage.getItem(WAITS_FOR_ROOM)) setText(WAITS_FOR_ROOM, "1");
}

/** Why the server does not take what this phone sends there, in its words; with "_told" added, what the user has read. */
const REFUSED = { backup: "pelmaro_backup_refused", workshop: "pelmaro_workshop_refused" };
const told = (key: string): string => `${key}_told`;

/** Hears how each sending has ended. A code, or a server that can't be reached, is nothing for the user. */
export function noteRefusal(error?: unknown, by: keyof typeof REFUSED = "backup"): void {
  const key = REFUSED[by];
  if (error === undefined) for (const one of [key, told(key)]) takeText(one);
  else if (!isPassing(error) && /[آ-ی]/.test(messageOf(error))) setText(key, messageOf(error));
}

const untold = (): string | undefined =>
  Object.values(REFUSED).find((key) => getText(key) !== getText(told(key)));

export const untoldRefusal = (): string => getText(untold() ?? "");

export function refusalTold(): void {
  const key = untold();
  if (key) setText(told(key), getText(key));
}
