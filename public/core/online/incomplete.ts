import { isPassing, messageOf } from "../../common/errors.ts";
import { getText, setText, takeText } from "../../common/texts.ts";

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

/** Why the server does not take the user's backup, in its words, and which of them he has read. */
const REFUSED = "pelmaro_backup_refused";
const REFUSED_TOLD = "pelmaro_backup_refused_told";

/** Hears how each sending has ended. A code, or a server that can't be reached, is nothing for the user. */
export function noteRefusal(error?: unknown): void {
  if (error === undefined) for (const key of [REFUSED, REFUSED_TOLD]) takeText(key);
  else if (!isPassing(error) && /[آ-ی]/.test(messageOf(error))) setText(REFUSED, messageOf(error));
}

export const untoldRefusal = (): string =>
  getText(REFUSED) === getText(REFUSED_TOLD) ? "" : getText(REFUSED);
export const refusalTold = (): void => void setText(REFUSED_TOLD, getText(REFUSED));
