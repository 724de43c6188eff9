import { isObject } from "../../common/json.ts";
import type { Profile } from "../../common/records.ts";
import { deviceId } from "../../common/role.ts";
import { AppDB, type PutOptions } from "../store/db.ts";
import { sessionToken } from "./session.ts";

/** The user's own record. Whoever changes it changes fields of the record as it is stored at that moment. */

export function myProfile(): Profile {
  const profile: unknown = AppDB.get("myProfile");
  return isObject(profile) && !Array.isArray(profile) ? profile : {};
}

/** Lays fields over the stored profile; one that is undefined goes. False when the store refused. */
export function changeProfile(fields: Partial<Profile>, options: PutOptions = {}): boolean {
  return AppDB.put("myProfile", { ...myProfile(), ...fields }, options);
}

export const isSignedIn = ({ loggedIn, subscription }: Profile): boolean =>
  loggedIn === true || subscription === "active";

/** A server has ended the user's session: nothing is backed up until he signs in again. */
export const hasSignInEnded = (profile = myProfile()): boolean =>
  isSignedIn(profile) && profile.online === true && !sessionToken();

const trimmed = (text: unknown): string => (typeof text === "string" ? text.trim() : "");

export const fullNameOf = ({ firstName, lastName }: Profile): string =>
  [firstName, lastName].map(trimmed).filter(Boolean).join(" ");

export const displayNameOf = (profile: Profile): string =>
  trimmed(profile.displayName) || fullNameOf(profile) || trimmed(profile.name) || trimmed(profile.username);

/** Every number of a person. */
export const phonesOf = ({ phones, phone }: Pick<Profile, "phones" | "phone">): string[] =>
  (phones?.some(Boolean) ? phones : [phone ?? ""]).filter(Boolean);

/** Who acts on this phone: the account, or the device before the first sign-in. */
export const viewerId = (): string => myProfile().userId || deviceId();

/** What the user types into his profile. */
export interface ProfileForm {
  firstName: string;
  lastName: string;
  displayName: string;
  phones: string[];
  city: string;
  tagline: string;
  bio: string;
}

export function profileForm(profile = myProfile()): ProfileForm {
  const { firstName = "", lastName = "", city = "", tagline = "", bio = "" } = profile;
  const displayName = profile.displayName || profile.name || profile.username || "";
  return { firstName, lastName, displayName, phones: [...phonesOf(profile)], city, tagline, bio };
}

/** False when the store refused. */
export function saveProfileForm(form: ProfileForm): boolean {
  const phones = form.phones.map(trimmed).filter(Boolean);
  const fields = {
    firstName: trimmed(form.firstName),
    lastName: trimmed(form.lastName),
    displayName: trimmed(form.displayName),
    city: trimmed(form.city),
    tagline: trimmed(form.tagline),
    bio: trimmed(form.bio),
  };
  return changeProfile({
    ...fields,
    phones,
    phone: phones[0] ?? "",
    name: fields.displayName || fullNameOf(fields),
    username: fields.displayName || myProfile().username || "",
    updatedAt: new Date().toISOString(),
  });
}
