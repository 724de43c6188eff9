import { isObject, type Json } from "../../common/json.ts";
import type { Profile } from "../../common/records.ts";
import { AppDB } from "../db.ts";
import { deviceId } from "../role.ts";
import { changeProfile } from "./profile.ts";
import type { Session } from "./session.ts";

/** Makes the profile that of the account which has signed in; false when the store refused. */
export function adoptAccount({ user }: Session): boolean {
  const { id, phone, name, email, role } = user ?? {};
  return AppDB.atomically(() => {
    if (id) handOverPosts(deviceId(), id);
    return markLoggedIn({
      phone: phone ?? "",
      phones: phone ? [phone] : [],
      displayName: name ?? "",
      name: name ?? "",
      email: email ?? "",
      userId: id ?? "",
      role: role || "user",
      online: true,
    });
  });
}

function markLoggedIn(fields: Partial<Profile>): boolean {
  return changeProfile({
    ...fields,
    loggedIn: true,
    subscription: "active",
    updatedAt: new Date().toISOString(),
  });
}

export const continueAsGuest = (): boolean => changeProfile({ loggedIn: false, subscription: "guest" });

/** What the user posted, liked and wrote under the device's id before he had an account stays his own. */
function handOverPosts(from: string, to: string): void {
  const posts = AppDB.list("portfolio");
  const handed = posts.map((post) => (isObject(post) ? handedOver(post, from, to) : post));
  if (JSON.stringify(handed) !== JSON.stringify(posts)) AppDB.setSync("portfolio", handed);
}

function handedOver(post: Json, from: string, to: string): Json {
  const author = <T>(entry: T): T =>
    isObject(entry) && entry.authorId === from ? { ...entry, authorId: to } : entry;
  const viewers = (ids: unknown[]) => [...new Set(ids.map((id) => (id === from ? to : id)))];
  const { likes, reactions, comments } = post;
  return {
    ...author(post),
    ...(Array.isArray(likes) && { likes: viewers(likes) }),
    ...(Array.isArray(comments) && { comments: comments.map(author) }),
    ...(isObject(reactions) && {
      reactions: Object.fromEntries(
        Object.entries(reactions).map(([sign, ids]) => [sign, Array.isArray(ids) ? viewers(ids) : ids]),
      ),
    }),
  };
}
