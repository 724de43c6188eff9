/** Two phones that exchange their records, of which one is in hand. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after } from "node:test";
import { openTeams } from "../../host/accounts/teams.ts";
import type { Json } from "../../public/common/json.ts";
import { pullBackup, pushBackup } from "../../public/core/exchange/slot/backup.ts";
import { enterWorkshop, exchange } from "../../public/core/exchange/workshop/team-exchange.ts";
import { hasExchanged } from "../../public/core/exchange/workshop/team-state.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { phone, seed } from "../store.ts";

/**
 * Each workshop makes its team folder inside this one, so a single removal after the tests clears
 * them together.
 */
const folder = mkdtempSync(join(tmpdir(), "pairs-"));
after(() => rmSync(folder, { recursive: true, force: true }));

export type Name = "a" | "b";

export interface Pair {
  take(name: Name): void;
  exchange(): Promise<unknown>;
}

/** Each phone's store, while the other is in hand. */
function stores(start: (name: Name) => Json): (name: Name) => void {
  const texts = new Map<Name, Json>();
  let current: Name | undefined;
  return (name) => {
    // On the first call no phone is in hand, so nothing is saved. Later the storage is copied
    // before `texts` is read below, so taking the same phone twice in a row keeps its newest
    // records.
    if (current) {
      const keys = Array.from({ length: phone.length }, (_, i) => phone.key(i)!);
      texts.set(current, Object.fromEntries(keys.map((key) => [key, phone.getItem(key)])));
    }
    current = name;
    seed(texts.get(name) ?? start(name));
  };
}

const session = (id: string) => ({ pelmaro_session: { token: "t", user: { id } }, ledgerVersion: 3 });

/** The phones of a manager and a member, or those of the manager `user`. `meanwhile` runs while one waits for an answer. */
export function workshop(user = "", meanwhile = () => {}): Pair {
  const teams = openTeams(mkdtempSync(join(folder, "teams-")));
  const team = teams.create(user || "u_a", "").id;
  // Without a given user, "u_b" joins by invite code; a given manager is already in the team he
  // created.
  if (!user) teams.join("u_b", teams.mine("u_a").find(({ id }) => id === team)!.inviteCode);
  const take = stores((name) => session(`u_${name}`));
  const server = {
    pull: async (since: string) => JSON.parse(JSON.stringify(teams.pull(user, team, since))),
    async send(collection: string, operation: object, since: string) {
      teams.apply(user, team, JSON.parse(JSON.stringify({ ...operation, collection, since })));
      // Runs once the server has applied the operation but before the sender hears of it, so a
      // test can change the phone between the two.
      meanwhile();
    },
  };
  return {
    take: (name) => {
      user = `u_${name}`;
      take(name);
    },
    exchange: () =>
      user === "u_b" && !hasExchanged(team)
        ? enterWorkshop(team, server, async () => () => AppDB.put("pelmaro_team_guest", { user, copy: "" }))
        : exchange(team, server),
  };
}

/** The phones of one user, who visits his workshop's page now and then. */
export function bothWays(): Pair {
  // Only `own` swaps the storage. The workshop's `user` stays "u", because its `take` is not
  // called.
  const [own, shared] = [slot(), workshop("u")];
  let exchanges = 0;
  return {
    take: own.take,
    async exchange() {
      await own.exchange();
      // The third, sixth and ninth exchange skip the workshop and touch the slot alone.
      if (++exchanges % 3 === 0) return;
      await shared.exchange();
      await own.exchange();
    },
  };
}

export function slot(): Pair {
  let held = { collections: {}, at: null as string | null };
  let clock = 0;
  const server = {
    // A phone that names the current stamp gets empty collections; an empty slot, whose stamp is
    // null, is returned as it is.
    pull: async ({ since }: { since: string }) =>
      structuredClone(held.at && held.at === since ? { ...held, collections: {} } : held),
    async push({ since, collections }: { since: string | null; collections: Json }) {
      // A push must name the stamp it last saw, which is why `exchange` pulls before it pushes.
      if (since !== held.at) throw new Error("SLOT_CHANGED");
      const at = new Date(++clock).toISOString();
      // Pushed collections replace those of the same name and the others stay.
      held = structuredClone({ collections: { ...held.collections, ...collections }, at });
      return { at };
    },
  };
  return {
    take: stores(() => session("u")),
    async exchange() {
      await pullBackup(server);
      await pushBackup(server);
    },
  };
}
