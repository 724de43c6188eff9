import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import type { Profile } from "../../common/records.ts";
import { deviceId } from "../../common/role.ts";
import { displayNameOf, myProfile } from "../social/profile.ts";
import { AppDB } from "../store/db.ts";

/** What a user said and showed in public, on its way to the administrator and back: as files, without a server. */

export const PACK_TYPE = "user-activity-pack";
export const BROADCAST_TYPE = "community-broadcast";

/** As it comes from a file: whoever reads a part of it checks its form. */
export interface Activity {
  itemComments?: unknown;
  priceTips?: unknown;
  itemReactions?: unknown;
  portfolio?: unknown;
  bugReports?: unknown;
  gameLeaderboard?: unknown;
  gameScores?: unknown;
}

/** What an activity file says of its sender. */
export interface PackUser {
  deviceId?: string;
  userId?: string;
  displayName?: string;
  avatar?: string;
  photo?: string;
  tagline?: string;
  profile?: Profile;
}

export interface ActivityPack {
  type?: string;
  at?: string;
  user?: PackUser;
  activity?: Activity;
  [field: string]: unknown;
}

const mapOf = (key: string): Json => {
  const value = AppDB.anyValue(key);
  return isObject(value) && !Array.isArray(value) ? value : {};
};

const posts = (): Json[] => AppDB.anyList("portfolio").filter(isObject);

export function buildUserPack() {
  const profile = myProfile();
  const displayName = displayNameOf(profile) || "کاربر";
  const itemComments = mapOf("itemComments");
  const priceTips = mapOf("priceTips");
  const portfolio = posts()
    .filter(({ visibility }) => visibility === "public")
    .map(reduced);
  return {
    app: "pelmaro",
    type: PACK_TYPE,
    version: 2,
    at: new Date().toISOString(),
    user: {
      deviceId: deviceId(),
      displayName,
      profile: { displayName, name: profile.displayName || profile.name || "" },
    },
    activity: {
      itemComments,
      priceTips,
      itemReactions: mapOf("itemReactions"),
      portfolio,
      bugReports: AppDB.anyList("bugReports"),
      gameLeaderboard: mapOf("pelmaroGameLeaderboard"),
      gameScores: mapOf("pelmaroGameScores"),
    },
    meta: {
      commentKeys: Object.keys(itemComments).length,
      tipKeys: Object.keys(priceTips).length,
      posts: portfolio.length,
      privacy: "public-activity-only",
    },
  };
}

/** The pictures stay on the phone, and so does who likes the post or is allowed to see it. */
const reduced = (post: Json) => ({
  id: post.id,
  title: post.title || post.name || "",
  caption: post.caption || post.desc || "",
  image: post.image || post.img || post.photo || "",
  at: post.at || post.createdAt || "",
  author: post.author || "",
});

/** Letters of Persian names stay; what no file name may hold goes. */
export const packFileName = (displayName: string): string =>
  `pelmaro-user-${displayName.replace(/[^\w\u0600-\u06ff-]+/g, "_").slice(0, 24)}-${Date.now()}.json`;

export const buildCommunityBroadcast = () => ({
  app: "pelmaro",
  type: BROADCAST_TYPE,
  version: 1,
  at: new Date().toISOString(),
  portfolio: posts().filter(({ visibility, fromCommunity }) => visibility === "public" || !!fromCommunity),
  itemComments: mapOf("itemComments"),
  priceTips: mapOf("priceTips"),
  itemReactions: mapOf("itemReactions"),
});

export interface Author {
  id: string;
  name: string;
  avatar: string;
  tagline: string;
}

/** Who made a pack, by the first field that says so. */
export function authorOf({ user = {} }: ActivityPack): Author {
  const profile = isObject(user.profile) ? user.profile : {};
  const first = (...values: unknown[]) => idText(values.find((value) => idText(value)));
  return {
    id: first(user.deviceId, user.userId, profile.userId) || "unknown",
    name: first(user.displayName, profile.displayName, profile.name) || "کاربر",
    avatar: first(profile.avatar, profile.photo, user.avatar, user.photo),
    tagline: first(profile.tagline, profile.bio, profile.about, user.tagline),
  };
}
