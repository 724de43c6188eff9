import { newId, takenIn } from "../../common/ids.ts";
import { AppDB } from "../store/db.ts";
import { displayNameOf, myProfile, viewerId } from "./profile.ts";

/** What the user reports of another, kept for the administrator. */
export interface UserReport {
  id: string;
  targetId: string;
  targetName: string;
  fromId: string;
  fromName: string;
  text: string;
  /** A picture as a data address. */
  proof: string | null;
  at: string;
  status: "open";
}

const MOST_REPORTS = 200;

/** Null when the store refused, which the user has been told. */
export function reportUser(
  target: { id: string; name: string },
  text: string,
  proof: string | null,
): UserReport | null {
  const reports = AppDB.list("userReports");
  const report: UserReport = {
    id: newId("rep", takenIn(reports)),
    targetId: target.id,
    targetName: target.name,
    fromId: viewerId(),
    fromName: displayNameOf(myProfile()) || "من",
    text,
    proof,
    at: new Date().toISOString(),
    status: "open",
  };
  return AppDB.put("userReports", [report, ...reports].slice(0, MOST_REPORTS)) ? report : null;
}
