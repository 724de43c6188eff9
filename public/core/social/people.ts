import { isObject } from "../../common/json.ts";
import { newestFirst } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import type { Profile } from "../../common/records.ts";
import { deviceId } from "../../common/role.ts";
import type { PackUser } from "../community/activity-pack.ts";
import { loadPosts, type PortfolioPost } from "../community/posts.ts";
import { storeRemarks } from "../community/remarks.ts";
import { AppDB } from "../store/db.ts";
import { findFriend, friendIdentity, loadFriends } from "./friends.ts";
import { myProfile } from "./profile.ts";

/** Other people, as far as this phone has met them: in posts, among the friends, in files, on the games' lists. */

export interface Person {
  /** The id that the page was opened with: a public id, an account's or a device's. */
  id: string;
  /** Once a server has told which public id stands for it. */
  publicId?: string;
  name: string;
  avatar: string;
  tagline: string;
  profile: Profile;
}

/** A person whose page was opened, by id in the directory of authors. */
export interface CommunityUser extends Partial<Person> {
  updatedAt?: string;
}

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
const firstText = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? "";

export const isMe = (id: string): boolean =>
  !!id && [deviceId(), myProfile().userId, myProfile().publicId].includes(id);

const directory = (): Record<string, CommunityUser> => {
  const users = AppDB.get("communityUsers");
  return isObject(users) && !Array.isArray(users) ? (users as Record<string, CommunityUser>) : {};
};

/** Everything known of somebody; the earlier source holds, but the user's own name for a friend comes first. */
export function personOf(id: string, hint: { name?: string; avatar?: string } = {}): Person {
  const known = own(directory(), id);
  const friend = findFriend(id, known?.publicId);
  const post = loadPosts().find((one) => one.authorId === id);
  const packs = packUsers(id);
  const packProfile: Profile = Object.assign({}, ...packs.map(({ profile }) => profile));
  const inPacks = (read: (user: PackUser) => unknown[]) => packs.flatMap(read);
  return {
    id,
    publicId: known?.publicId,
    name:
      firstText(
        friend?.alias,
        known?.name,
        friend?.name,
        post?.authorName,
        ...inPacks(({ displayName, profile }) => [displayName, profile?.displayName, profile?.name]),
        playerName(id),
        hint.name,
      ) || "کاربر",
    avatar: firstText(
      known?.avatar,
      friend?.avatar,
      post?.authorAvatar,
      ...inPacks(({ avatar, profile }) => [profile?.avatar, profile?.photo, avatar]),
      hint.avatar,
    ),
    tagline: firstText(known?.tagline, ...inPacks(({ profile }) => [profile?.tagline, profile?.bio])),
    profile: { ...(isObject(known?.profile) && known.profile), ...packProfile },
  };
}

function packUsers(id: string): PackUser[] {
  return AppDB.list("adminUserInbox").flatMap((pack) => {
    const user = isObject(pack) && isObject(pack.user) ? pack.user : undefined;
    return user && (user.deviceId || user.userId) === id ? [user] : [];
  });
}

function playerName(id: string): string {
  const games = AppDB.get("pelmaroGameLeaderboard");
  const entries = isObject(games) ? Object.values(games).flat().filter(isObject) : [];
  return textOf(entries.find(({ userId }) => userId === id)?.name);
}

/** All ids that somebody is known by. */
export const idsOf = ({ id, publicId }: Person): string[] => [id, publicId ?? ""].filter(Boolean);

/** Keeps the person for other screens' suggestions. The page does not depend on it. */
export function rememberPerson(person: Person): void {
  const users = directory();
  const entry = { ...own(users, person.id), ...person, updatedAt: new Date().toISOString() };
  storeRemarks({ communityUsers: { ...users, [person.id]: entry } });
}

export function phoneOf({ profile }: Person): string {
  const first: unknown = profile.phone || profile.phones?.[0];
  if (!isObject(first)) return textOf(first);
  return firstText(first.number, first.value);
}

/** The work samples that somebody shows to everyone, newest first. */
export function publicPostsOf(id: string): PortfolioPost[] {
  const shown = loadPosts().filter(
    (post) => post.authorId === id && (post.visibility === "public" || post.fromCommunity),
  );
  return newestFirst(shown, ({ createdAt }) => textOf(createdAt));
}

/** How many answers of somebody on the board were marked right. */
export function solverPoints(id: string): number {
  const scores = AppDB.get("pelmaro_solver_scores");
  return isObject(scores) ? Number(own(scores as Record<string, unknown>, id)) || 0 : 0;
}

/** People whom the user may know: authors of posts first, then those whose pages he opened. */
export function suggestions(): { key: string; name: string }[] {
  const friends = new Set(loadFriends().flatMap((friend) => [friend.key, friendIdentity(friend)]));
  const found = new Map<string, string>();
  const add = (key: unknown, name: unknown) => {
    const id = textOf(key);
    if (id && !isMe(id) && !friends.has(id) && !found.has(id)) found.set(id, textOf(name) || "کاربر");
  };
  for (const { authorId, authorName } of loadPosts()) add(authorId, authorName);
  for (const [id, user] of Object.entries(directory())) add(id, user?.name);
  return [...found].map(([key, name]) => ({ key, name }));
}
