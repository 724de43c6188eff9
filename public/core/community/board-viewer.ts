import { own } from "../../common/own.ts";
import type { Profile } from "../../common/records.ts";
import { deviceId } from "../../common/role.ts";
import { changeProfile, myProfile } from "../social/profile.ts";
import { AppDB } from "../store/db.ts";

/** Who writes on the questions' board of this phone, and what his right answers have earned. */

interface OlderProfile extends Profile {
  id?: string;
  image?: string;
}

const idsOf = ({ id, userId, phone, displayName }: OlderProfile): string[] =>
  [id, userId, phone, displayName].filter(Boolean).map(String);

export const boardId = (): string => idsOf(myProfile())[0] ?? "local";

/** Whatever the user has written under, before and after he had a profile and an account. */
export const ownBoardIds = (): ReadonlySet<string> => new Set([...idsOf(myProfile()), "local", deviceId()]);

/** The author's fields of a new entry. */
export function byViewer(): { author: string; authorId: string; authorAvatar: string; at: string } {
  const { displayName, name, username, avatar, photo, image }: OlderProfile = myProfile();
  return {
    author: (displayName || name || username || "").trim() || "کاربر",
    authorId: boardId(),
    authorAvatar: avatar || photo || image || "",
    at: new Date().toISOString(),
  };
}

const SCORES = "pelmaro_solver_scores";

/** Right answers of the user himself, under whichever of his ids. */
export function ownPoints(): number {
  const scores = AppDB.get(SCORES, {});
  const counts = [...ownBoardIds()].map((id) => Number(own(scores, id)) || 0);
  return Math.max(Number(myProfile().solverScore) || 0, ...counts);
}

/** One point more or less for the author of a right answer; false when the store refused. */
function changePoints(author: string, step: 1 | -1, name = ""): boolean {
  const scores = AppDB.get(SCORES, {});
  const ownIds = ownBoardIds();
  const isOwn = ownIds.has(author);
  const before = isOwn ? ownPoints() : Number(own(scores, author)) || 0;
  const count = Math.max(0, before + step);
  // the user's points stand the same under each of his ids: a new one does not begin again
  const ids = isOwn ? [author, ...[...ownIds].filter((id) => own(scores, id) !== undefined)] : [author];
  const changed = {
    ...scores,
    ...Object.fromEntries(ids.map((id) => [id, count])),
    ...(name && { [`${author}__name`]: name }),
  };
  return (
    AppDB.put(SCORES, changed, { refused: "" }) &&
    (!isOwn ||
      changeProfile({ solverScore: count, ...(step > 0 && { solverTitle: "مشکلگشا" }) }, { refused: "" }))
  );
}

export const addSolverPoint = (author: string | null | undefined, name: string): boolean =>
  !author || changePoints(author, 1, name);

export const revokeSolverPoint = (author: string | null | undefined): boolean =>
  !author || changePoints(author, -1);
