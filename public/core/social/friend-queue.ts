import { isPassing, messageOf } from "../../common/errors.ts";
import { idText, newId, takenIn } from "../../common/ids.ts";
import type { Json } from "../../common/json.ts";
import { oneRun } from "../../common/one-run.ts";
import { AppDB } from "../store/db.ts";
import { applyFriends, type FriendRequest, isPending, saveSentRequests, sentRequests } from "./friends.ts";
import { idsOf, type Person, personOf, rememberPerson } from "./people.ts";
import { displayNameOf, myProfile, viewerId } from "./profile.ts";
import type { UserReport } from "./reports.ts";
import { sessionToken } from "./session.ts";
import { PelmaroSocial } from "./social-net.ts";

/**
 * What the user does about other people, whether or not a server can be reached: it stands on the phone at once and
 * waits in a queue until it has gone out.
 */

export type FriendSyncAction =
  | { type: "friend_request"; request: FriendRequest }
  | { type: "friend_request_cancel"; toId: string; fromId: string; at: string }
  | { type: "friend_request_accept" | "friend_request_reject" | "friend_remove"; id: string }
  | { type: "user_report"; report: UserReport }
  | { type: "post_report"; [field: string]: unknown };

const KEY = "friendSyncQueue";
const MOST_ACTIONS = 100;

/** The newest stands first. */
export const queueAction = (action: FriendSyncAction): boolean =>
  AppDB.put(KEY, [action, ...AppDB.list(KEY)].slice(0, MOST_ACTIONS), { refused: "" });

const isTo =
  (person: Person) =>
  ({ toId }: FriendRequest): boolean =>
    idsOf(person).includes(toId ?? "");

export const hasPendingRequest = (person: Person): boolean =>
  sentRequests().some((request) => isTo(person)(request) && isPending(request));

/** Asks somebody to be a friend; false when the store refused. */
export function requestFriend(person: Person): boolean {
  const { id, name, avatar } = person;
  const others = sentRequests().filter((request) => !isTo(person)(request));
  const profile = myProfile();
  const request: FriendRequest = {
    id: newId("fro", takenIn(others)),
    toId: id,
    toName: name,
    toAvatar: avatar,
    fromId: viewerId(),
    fromName: displayNameOf(profile) || "کاربر",
    fromAvatar: profile.avatar || profile.photo || "",
    at: new Date().toISOString(),
    status: "pending",
  };
  if (!saveSentRequests([request, ...others])) return false;
  queueAction({ type: "friend_request", request });
  void sendQueued();
  return true;
}

export function withdrawRequest(person: Person): boolean {
  const toId = person.id;
  const left = sentRequests().filter((request) => !isTo(person)(request) || !isPending(request));
  if (!saveSentRequests(left)) return false;
  queueAction({ type: "friend_request_cancel", toId, fromId: viewerId(), at: new Date().toISOString() });
  void sendQueued();
  return true;
}

/** Answers a received request at the server as soon as that can be reached. */
export function answerRequest(id: string, answer: "accept" | "reject"): Promise<boolean> {
  queueAction({ type: `friend_request_${answer}`, id });
  return sendQueued();
}

/** Ends a friendship at the server as soon as that can be reached. */
export function endFriendship(publicId: string): Promise<boolean> {
  queueAction({ type: "friend_remove", id: publicId });
  return sendQueued();
}

/** Brings the phone's lists to what the server has, once that has what waits here. */
export async function takeFriends(): Promise<void> {
  if (!sessionToken() || !(await sendQueued())) return;
  const answer = await PelmaroSocial.list();
  // to somebody who has no account yet
  const waiting = new Set(AppDB.list(KEY).map((one) => one.type === "friend_request" && one.request.id));
  const asked = sentRequests().filter(({ id }) => waiting.has(id));
  applyFriends({ ...answer, outgoing: answer.outgoing && [...asked, ...answer.outgoing] });
}

/** Answers that would be the same the next time. */
const FINAL = ["SELF", "NOT_FOUND"];

/** Sends what waits, oldest first; false when the server cannot be reached, and then the rest goes on waiting. */
export const sendQueued = oneRun(async (): Promise<boolean> => {
  const waiting = AppDB.list(KEY).filter(({ type }) => idText(type).startsWith("friend_"));
  if (!sessionToken()) return !waiting.length;
  for (const action of waiting.reverse()) {
    try {
      await sendAction(action);
    } catch (error) {
      const reason = messageOf(error);
      // whoever has no account yet may get one
      if (reason === "USER_NOT_FOUND") continue;
      if (!FINAL.includes(reason)) return false;
    }
    const sent = JSON.stringify(action);
    AppDB.put(
      KEY,
      AppDB.list(KEY).filter((one) => JSON.stringify(one) !== sent),
      { refused: "" },
    );
  }
  return true;
});

async function sendAction(action: FriendSyncAction): Promise<void> {
  if (action.type === "friend_request_accept") return void (await PelmaroSocial.accept(action.id));
  if (action.type === "friend_request_reject") return void (await PelmaroSocial.reject(action.id));
  if (action.type === "friend_remove") return removeAtServer(action.id);
  const id = String(action.type === "friend_request" ? action.request.toId : (action as Json).toId);
  const { user } = await PelmaroSocial.lookup(id);
  const publicId = user?.publicId ?? id;
  // the server's lists name people by that id alone
  if (publicId !== id) rememberPerson({ ...personOf(id), publicId });
  if (action.type === "friend_request") await PelmaroSocial.request(publicId);
  else await withdrawAtServer(publicId);
}

async function removeAtServer(publicId: string): Promise<void> {
  const { ok, message } = await PelmaroSocial.remove(publicId);
  const refusal = new Error(String(message));
  // any other would be the same the next time
  if (ok === false && isPassing(refusal)) throw refusal;
}

/** The server's pending requests to somebody are taken back. */
async function withdrawAtServer(publicId: string): Promise<void> {
  const { outgoing } = await PelmaroSocial.list();
  for (const { id, toId } of outgoing ?? []) {
    if (toId?.toUpperCase() === publicId.toUpperCase()) await PelmaroSocial.reject(id);
  }
}
