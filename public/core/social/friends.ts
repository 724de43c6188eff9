import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { AppDB } from "../store/db.ts";
import { isBlocked } from "./blocked.ts";
import { myProfile, viewerId } from "./profile.ts";

/** The phone's copies of the friends and of the requests between people. The server's lists replace them. */

export interface FriendEntry {
  id: string;
  /** The public id; "demo" for the chat's test contact. */
  key?: string;
  publicId?: string;
  name?: string;
  /** What the user calls the friend on this phone. */
  alias?: string;
  avatar?: string;
  online?: boolean;
  addedAt?: string;
  note?: string;
}

export interface FriendRequest {
  id: string;
  fromId?: string;
  fromName?: string;
  fromAvatar?: string;
  toId?: string;
  toName?: string;
  toAvatar?: string;
  status?: string;
  at?: string;
}

export interface FriendLists {
  friends?: FriendEntry[];
  incoming?: FriendRequest[];
  outgoing?: FriendRequest[];
}

export const friendIdentity = ({ publicId, key, id }: FriendEntry): string => idText(publicId || key || id);

export const friendLabel = ({ alias, name }: FriendEntry): string => alias || name || "دوست";

const records = <T>(value: unknown): T[] => (Array.isArray(value) ? value.filter(isObject) : []) as T[];

/** Each friend once, in the stored order. */
function distinct(entries: FriendEntry[]): FriendEntry[] {
  const taken = new Set([""]);
  return entries.filter((entry) => {
    const identity = friendIdentity(entry);
    return !taken.has(identity) && taken.add(identity);
  });
}

export const loadFriends = (): FriendEntry[] => distinct(records(AppDB.list("appFriends")));
export const saveFriends = (friends: FriendEntry[]): boolean => AppDB.put("appFriends", friends);

/** The friend that one of the ids stands for, of whichever kind it is. */
export const findFriend = (...ids: (string | undefined)[]): FriendEntry | undefined =>
  loadFriends().find(({ key, id, publicId }) => ids.some((one) => one && [key, id, publicId].includes(one)));

export const sentRequests = (): FriendRequest[] => records(AppDB.list("friendRequestsOut"));
export const saveSentRequests = (requests: FriendRequest[]): boolean =>
  AppDB.put("friendRequestsOut", requests);

export const isPending = ({ status }: FriendRequest): boolean => (status || "pending") === "pending";

const storedIncoming = (): FriendRequest[] => records(AppDB.list("friendRequestsIn"));

/** The requests that wait for the user's answer. */
export const receivedRequests = (): FriendRequest[] =>
  storedIncoming().filter((request) => isPending(request) && isWelcome(request));

/** False for one's own requests, under whichever own id, and for those of blocked people. */
function isWelcome({ fromId = "" }: FriendRequest): boolean {
  const own = [myProfile().publicId, viewerId()].map((id) => id?.toUpperCase());
  return !own.includes(fromId.toUpperCase()) && !isBlocked(fromId);
}

/** Answers a received request on this phone alone; the request, or undefined when it is gone. */
export function markRequest(id: string, status: "accepted" | "rejected"): FriendRequest | undefined {
  const requests = storedIncoming();
  const request = requests.find((one) => idText(one.id) === id);
  if (!request) return undefined;
  const marked = requests.map((one) => (idText(one.id) === id ? { ...one, status } : one));
  return AppDB.put("friendRequestsIn", marked) ? request : undefined;
}

/** Puts somebody first among the friends, unless he is there. */
export function addFriend(publicId: string, name: string): boolean {
  if (findFriend(publicId)) return true;
  const friend = {
    id: publicId,
    key: publicId,
    publicId,
    name,
    alias: "",
    addedAt: new Date().toISOString(),
  };
  return saveFriends([friend, ...loadFriends()]);
}

/** Takes the server's lists over; the names that the user gave his friends stay. */
export function applyFriends(answer: FriendLists | Json): void {
  const { friends, incoming, outgoing } = answer;
  if (Array.isArray(friends)) {
    const aliases = new Map(loadFriends().map((friend) => [friendIdentity(friend), friend.alias]));
    const named = distinct(records<FriendEntry>(friends)).map((friend) => {
      const alias = aliases.get(friendIdentity(friend));
      return alias ? { ...friend, alias } : friend;
    });
    AppDB.put("appFriends", named, { refused: "" });
  }
  if (Array.isArray(incoming)) {
    AppDB.put("friendRequestsIn", records<FriendRequest>(incoming).filter(isWelcome), { refused: "" });
  }
  if (Array.isArray(outgoing)) AppDB.put("friendRequestsOut", records(outgoing), { refused: "" });
}
