import { randomBytes } from "node:crypto";
import { Refusal } from "../fields.ts";
import { type Caller, firstText, now } from "./http.ts";
import type { DirectoryEntry } from "./records.ts";
import { idKey, linkKey, nameKey, numberKey, type PackStore, profileOf, upper } from "./store.ts";

const KEPT_ID = /^PM-[A-Z0-9]{6,12}$/;
const DRAWS = 30;

export type People = ReturnType<typeof people>;

/** Who is who: public ids, finding a person, friendships. */
export function people({ users, directory, links }: PackStore) {
  const publicIdOf = (userId: string): string =>
    upper(users.get(userId)?.publicId) || (directory.under(`user ${userId}`)[0]?.publicId ?? "");

  const isFree = (publicId: string, userId: string): boolean => {
    const owner = directory.get(publicId)?.userId;
    if (owner !== undefined && owner !== userId) return false;
    return users.keysUnder(`public ${publicId}`).every((holder) => holder === userId);
  };

  const newPublicId = (userId: string): string => {
    for (let draw = 0; draw < DRAWS; draw++) {
      const publicId = `PM-${randomBytes(4).toString("hex").toUpperCase()}`;
      if (!directory.get(publicId) && isFree(publicId, userId)) return publicId;
    }
    throw new Refusal("ID_GENERATION_FAILED", 500);
  };

  return {
    publicIdOf,

    /** Gives a user a public id, or keeps the one that is the user's alone; a user id in its form becomes it. */
    enter(userId: string, name: string, phone: string): DirectoryEntry {
      const slot = users.get(userId);
      const kept = upper(slot?.publicId || userId).replace(/\s/g, "");
      const publicId = KEPT_ID.test(kept) && isFree(kept, userId) ? kept : newPublicId(userId);
      const entry = { userId, publicId, name, phone };
      const stale = directory.under(`user ${userId}`).filter((one) => one.publicId !== publicId);
      directory.remove(stale.map((one) => one.publicId));
      if (!slot) users.set(userId, { collections: new Map(), at: null, phone, name, publicId });
      else if (slot.publicId !== publicId || slot.name !== name || slot.phone !== phone) {
        users.set(userId, { publicId, name, phone });
      }
      const known = directory.get(publicId);
      if (known?.name !== name || known.phone !== phone) directory.set(publicId, entry);
      return entry;
    },

    /** The person with this public id, user id or phone number, else with this name. */
    find(query: string): DirectoryEntry | null {
      const wanted = upper(query);
      if (!wanted) return null;
      const number = /^[\d۰-۹٠-٩\s()+-]+$/.test(wanted) ? numberKey(wanted) : idKey(wanted);
      const entry = directory.get(wanted) ?? directory.under(idKey(wanted))[0] ?? directory.under(number)[0];
      if (entry) return entry;
      const userId = users.keysUnder(idKey(wanted))[0] ?? users.keysUnder(number)[0];
      if (userId === undefined) return directory.under(nameKey(wanted))[0] ?? null;
      const slot = users.get(userId)!;
      const profile = profileOf(slot);
      return {
        userId,
        publicId: firstText(slot.publicId, profile.publicId, userId),
        name: firstText(profile.displayName, profile.name, slot.name),
        phone: firstText(slot.phone, profile.phone),
      };
    },

    /** What others call the person; nobody's phone number stands for a name. */
    nameOf(caller: Caller, given?: string): string {
      const publicId = publicIdOf(caller.id);
      // an account that was made by a code has its name from the registration alone
      return firstText(given, caller.name, directory.get(publicId)?.name, publicId);
    },

    areFriends: (a: string, b: string): boolean => !!(links.get(linkKey(a, b)) ?? links.get(linkKey(b, a))),

    befriend: (a: string, b: string): void => {
      if (!links.get(linkKey(a, b))) links.set(linkKey(a, b), { a, b, at: now() });
    },

    /** From either side. */
    endFriendship(a: string, b: string): void {
      links.remove([linkKey(a, b), linkKey(b, a)]);
    },
  };
}
