/*
 * Registers the HTTP routes by which people get a public id, find each other, become friends and
 * exchange messages, all kept in the store's tables. Requests, links and messages are filed under
 * public ids, while a session knows only the user id, so the signed-in routes other than
 * registration first turn the caller into a public id. Accepting a request calls `befriend`, and
 * sending a message asks `areFriends`. The message helpers stand apart from the routes and need
 * only the store.
 */
import { phoneKey } from "../../public/common/phone-number.ts";
import { Refusal } from "../fields.ts";
import { newestFairly } from "../shares.ts";
import { MOST_KEPT, NEWEST_KEPT } from "../takes.ts";
import { firstText, now, type Router } from "./http.ts";
import type { People } from "./people.ts";
import type { DirectMessage, FriendRequest, SentMessage } from "./records.ts";
import { type PackStore, upper } from "./store.ts";

/**
 * Goes out with status 429 from `makeRoom`. The sender takes a request back through the reject
 * route, which admits both sides.
 */
const MANY_REQUESTS = "درخواستهای دوستی بیجواب تو زیاد است. چند تا را پس بگیر و دوباره امتحان کن.";

/** Public ids, friend requests, and messages between friends. */
export function socialRoutes({ open, signedIn }: Router, store: PackStore, known: People): void {
  const { users, directory, requests, links, dms, newId } = store;
  const { addMessage } = messages(store);
  const { find, enter, publicIdOf, nameOf, areFriends, befriend } = known;

  signedIn("POST /online/social/register", ({ given, caller }) => {
    const slot = users.get(caller.id);
    // What the request gives stands first for the name but last for the phone, behind the
    // session's and the stored one.
    const name = firstText(given.name, slot?.name, caller.name).trim().slice(0, 80);
    const phone = phoneKey(firstText(caller.phone, slot?.phone, given.phone)).slice(0, 24);
    const { publicId } = enter(caller.id, name, phone);
    return { publicId, name };
  });

  const lookup = (query: string) => {
    const person = find(query);
    if (!person) throw new Refusal("USER_NOT_FOUND", 404);
    // Somebody found without a public id is answered with the query itself in its place.
    return { user: { publicId: person.publicId || query, name: person.name } };
  };
  open("GET /online/social/lookup", ({ given: { q, id } }) => lookup(q || id));
  open("GET /online/social/lookup/:q", ({ given: { q } }) => lookup(q));

  signedIn("POST /online/social/friends/request", ({ given, caller }) => {
    const person = find(given.toPublicId);
    if (!person) throw new Refusal("USER_NOT_FOUND");
    const from = publicIdOf(caller.id);
    if (!from) throw new Refusal("NO_PUBLIC_ID");
    if (person.userId === caller.id) throw new Refusal("SELF");
    // somebody known by a backup alone is entered now: the request must reach the id of the first registration
    const to = publicIdOf(person.userId) || enter(person.userId, person.name, person.phone).publicId;
    // The requests under an id include those received, hence the test of `from`.
    const pending = requests
      .under(from)
      .find((one) => one.from === from && one.to === to && one.status === "pending");
    if (pending) return { request: pending };
    if (areFriends(from, to)) return { already: true };
    // Only a new row needs room, so this follows both early returns; it comes before the row is
    // stored because it may refuse.
    makeRoom(from);
    const id = newId("fr", requests);
    const request: FriendRequest = {
      id,
      from,
      to,
      fromName: nameOf(caller, given.name),
      toName: person.name || to,
      status: "pending",
      at: now(),
    };
    requests.set(id, request);
    return { request };
  });

  // Counts only what this person has sent. Pending requests are never removed here: too many of
  // them refuse the new one, while answered ones make way.
  const makeRoom = (from: string): void => {
    const own = requests.under(`by ${from}`);
    const answered = own.filter(({ status }) => status !== "pending");
    if (own.length - answered.length >= MOST_KEPT.requests) throw new Refusal(MANY_REQUESTS, 429);
    if (answered.length < NEWEST_KEPT.answeredRequests) return;
    // Half the limit stays, so this does not run again at the next request. Were the limit 100,
    // then 100 answered rows would lose their first 50.
    requests.remove(answered.slice(0, -NEWEST_KEPT.answeredRequests / 2).map(({ id }) => id));
  };

  signedIn("GET /online/social/friends", ({ caller }) => {
    const me = publicIdOf(caller.id);
    const pending = requests.under(me).filter((request) => request.status === "pending");
    return {
      friends: links.under(me).map(({ a, b }) => {
        // A link has no direction: the friend is whichever end is not the caller.
        const id = a === me ? b : a;
        return { id, key: id, publicId: id, name: directory.get(id)?.name || id };
      }),
      incoming: pending
        .filter(({ to }) => to === me)
        .map(({ id, from, fromName, to, status, at }) => ({
          id,
          fromId: from,
          fromName,
          toId: to,
          status,
          at,
        })),
      outgoing: pending
        .filter(({ from }) => from === me)
        .map(({ id, to, toName, status, at }) => ({ id, toId: to, toName, status, at })),
      me,
    };
  });

  signedIn("POST /online/social/friends/accept", ({ given: { id }, caller }) => {
    const request = requests.get(id);
    const me = publicIdOf(caller.id);
    // An unknown id, somebody else's request and a rejected one all get the same answer.
    if (!request || !me || request.to !== me || request.status === "rejected") {
      throw new Refusal("NOT_FOUND");
    }
    // Accepting twice succeeds without befriending again.
    if (request.status === "accepted") return {};
    requests.set(request.id, { status: "accepted" });
    befriend(request.from, request.to);
    return {};
  });

  signedIn("POST /online/social/friends/reject", ({ given: { id }, caller }) => {
    const request = requests.get(id);
    const me = publicIdOf(caller.id);
    // The recipient declines by this route and the sender withdraws. Afterwards the request can no
    // longer be accepted.
    if (!request || !me || (request.to !== me && request.from !== me)) throw new Refusal("NOT_FOUND");
    requests.set(request.id, { status: "rejected" });
    return {};
  });

  signedIn("POST /online/social/dm", ({ given, caller }) => {
    // Brings the id into the form used for comparing: " ab12 " becomes "AB12".
    const to = upper(given.toPublicId);
    const text = given.text.trim();
    if (!text) throw new Refusal("empty");
    const from = publicIdOf(caller.id);
    if (!from || !areFriends(from, to)) throw new Refusal("NOT_FRIENDS");
    return { message: addMessage({ from, to, name: nameOf(caller, given.name), text }) };
  });

  signedIn("GET /online/social/dm", ({ given, caller }) => {
    const me = publicIdOf(caller.id);
    const peer = upper(given.peer);
    // A caller without a public id gets an empty list, not an error.
    const mine = me ? dms.under(me) : [];
    // Without a peer all the caller's conversations are wanted. One side of each row is the caller
    // already, so finding the peer on either side is enough.
    const wanted = mine.filter(({ from, to }) => !peer || from === peer || to === peer);
    return { messages: newestFairly(wanted, 400, ({ from }) => from) };
  });
}

export function messages({ dms, newId }: PackStore) {
  return {
    addMessage(sent: SentMessage): DirectMessage {
      const id = newId("dm", dms);
      // The time stands after the spread, so nothing in `sent` can replace it.
      const message = dms.set(id, { id, ...sent, at: now() });
      dms.cap(5000, 4000);
      return message;
    },

    // Compares `messageId`, which is a field apart from the row's own `id`.
    hasMessage: (from: string, messageId: string): boolean =>
      dms.under(from).some((message) => message.from === from && message.messageId === messageId),

    // Seen messages and those without a file yield an empty list, which `flatMap` drops.
    unseenFiles: (from: string): string[] =>
      dms.under(from).flatMap((message) => (message.from === from && !message.seen && message.fileUrl) || []),

    /** Every message of one to the other counts as delivered and seen. */
    markSeen(from: string, to: string): void {
      for (const message of dms.under(to)) {
        // Rows already seen are not written again, and messages in the other direction stay as
        // they are.
        if (message.from === from && !message.seen) dms.set(message.id, { delivered: true, seen: true });
      }
    },
  };
}
