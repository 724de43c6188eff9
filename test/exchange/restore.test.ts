/*
 * Puts a member's phone back to an earlier backup while it is sending, then checks that both
 * phones still list the four jobs.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { AppDB } from "../../public/core/store/db.ts";
import { buildPayload, checkBackup, restoreBackup } from "../../public/media/full-backup.ts";
import { workshop } from "./phones.ts";

test("a member who goes back while he sends to the workshop deletes nothing newer there", async () => {
  let meanwhile = () => {};
  // The extra arrow looks `meanwhile` up at call time, so the function assigned later is the one
  // that runs.
  const pair = workshop("", () => meanwhile());
  const exchangeOn = async (...names: ("a" | "b")[]) => {
    for (const name of names) {
      pair.take(name);
      await pair.exchange();
    }
  };
  const addJob = (id: string) => AppDB.append("jobs", { id, title: id, amount: 70, status: "todo" });
  pair.take("a");
  addJob("first");
  await exchangeOn("a", "b");
  // Taken with b in hand, before "sent" is added there.
  const file = checkBackup(JSON.parse(JSON.stringify(buildPayload())));
  addJob("sent");
  pair.take("a");
  addJob("manager's");
  await exchangeOn("a", "b", "a", "b");
  addJob("just typed");
  meanwhile = () => {
    // Disarms itself first, so that later sends in the same exchanges do not restore again.
    meanwhile = () => {};
    restoreBackup(file);
  };
  await exchangeOn("b", "a", "b", "a");
  for (const name of ["a", "b"] as const) {
    pair.take(name);
    const ids = AppDB.list("jobs").map(({ id }) => id);
    assert.deepEqual(
      ["first", "sent", "manager's", "just typed"].filter((id) => !ids.includes(id)),
      [],
      name,
    );
  }
});
