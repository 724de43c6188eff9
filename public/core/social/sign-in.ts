/*
 * Turns a login into the phone's stored profile, or marks the user as a guest. `adoptAccount`
 * compares the stored user id with the account's, then claims the phone, hands over what lay under
 * the device's id and writes the merged profile. These steps run in one `AppDB.atomically` call,
 * and a refused claim ends it before any of the writes.
 */
import type { Profile } from "../../common/records.ts";
import { deviceId } from "../../common/role.ts";
import { commentsOf, likesOf, loadPosts, type PortfolioPost, reactorsOf } from "../community/posts.ts";
import { claimPhone } from "../exchange/slot/claim.ts";
import { handOverScores } from "../games/scores.ts";
import { AppDB } from "../store/db.ts";
import { changeProfile, myProfile } from "./profile.ts";
import { accountId, type Session } from "./session.ts";

/** Makes the profile that of the account which has signed in; false when the store refused. */
export function adoptAccount({ user }: Session): boolean {
  const { id, phone, name, email, role } = user ?? {};
  const known = myProfile();
  const isSame = !!id && known.userId === id;
  // With "u1" stored, signing in as "u2" or without an id counts as another's; a profile without
  // an id, or under the device's, is kept and built upon.
  const isAnothers = !isSame && !!known.userId && known.userId !== deviceId();
  const account: Partial<Profile> = {
    phone: phone ?? "",
    phones: phone ? [phone] : [],
    displayName: name ?? "",
    name: name ?? "",
    email: email ?? "",
  };
  return AppDB.atomically(() => {
    if (!claimPhone(accountId())) return false;
    // nothing of somebody else's profile becomes this user's
    if (isAnothers) AppDB.put("myProfile", {});
    if (id) {
      handOverPosts(deviceId(), id);
      handOverScores([deviceId(), "local"], id);
    }
    // `changeProfile` merges into what is stored, so another user's profile has to be emptied
    // before this, or his city and bio would stay.
    return markLoggedIn({
      ...account,
      // whoever signs in anew has told the phone more than the account knows
      ...(isSame && Object.fromEntries(Object.keys(account).flatMap((field) => filled(known, field)))),
      userId: id ?? "",
      role: role || "user",
      online: true,
    });
  });
}

/**
 * Gives one entry or none, for `flatMap` to join: with name "Sara" and phones [] stored, the name
 * overrides the account's, while the account's phones stand.
 */
const filled = (profile: Profile, field: string): [string, unknown][] => {
  const value = (profile as Record<string, unknown>)[field];
  return value && !(Array.isArray(value) && !value.length) ? [[field, value]] : [];
};

function markLoggedIn(fields: Partial<Profile>): boolean {
  return changeProfile({
    ...fields,
    loggedIn: true,
    subscription: "active",
    updatedAt: new Date().toISOString(),
  });
}

/**
 * Both fields have to change, since `isSignedIn` accepts either of them.
 */
export const continueAsGuest = (): boolean => changeProfile({ loggedIn: false, subscription: "guest" });

/** What the user posted, liked and wrote under the device's id before he had an account stays his own. */
function handOverPosts(from: string, to: string): void {
  const posts = loadPosts();
  const handed = posts.map((post) => handedOver(post, from, to));
  if (JSON.stringify(handed) !== JSON.stringify(posts)) AppDB.put("portfolio", handed);
}

function handedOver(post: PortfolioPost, from: string, to: string): PortfolioPost {
  const author = <T extends { authorId?: string }>(entry: T): T =>
    entry.authorId === from ? { ...entry, authorId: to } : entry;
  // Whoever liked a post both as device "d1" and as account "u1" counts once afterwards: ["d1",
  // "u1"] becomes ["u1"].
  const viewers = (ids: string[]) => [...new Set(ids.map((id) => (id === from ? to : id)))];
  const signs = Object.keys(post.reactions ?? {});
  return {
    ...author(post),
    ...(post.likes && { likes: viewers(likesOf(post)) }),
    ...(post.comments && { comments: commentsOf(post).map(author) }),
    ...(post.reactions && {
      reactions: Object.fromEntries(signs.map((sign) => [sign, viewers(reactorsOf(post, sign))])),
    }),
  };
}
