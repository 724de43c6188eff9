/*
 * Lets two phones log one worker's hours on the same day at different jobs, and checks that
 * overlapping hours are paid once. `play` turns a short step text into job changes, and `on` takes
 * a phone, plays steps, exchanges and reads the wage. Changes on a wait unsent while b exchanges
 * its own, so the two have to be merged.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Worker } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay, removeDay } from "../../public/core/jobs/day-log.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { measuredDay } from "../../public/core/workers/days.ts";
import { slot, workshop } from "./phones.ts";

const hourly: Worker = { id: "w", name: "", payType: "hourly", wage: 100 };
const date = "2025-06-10";

/** Steps as "V 08-17, V off"; hours that are there already are the same presence. */
function play(steps: string): void {
  for (const step of steps.split(", ").filter(Boolean)) {
    const [id, hours] = step.split(" ") as [string, string];
    const [from, to] = hours.split("-").map((hour) => `${hour}:00`) as [string, string];
    changeJob(id, (job) => {
      if (hours === "off") for (const day of job.workDays ?? []) removeDay(job, day);
      else {
        const assignments = [{ workerId: "w", ...measuredDay([{ from, to }]) }];
        logDay(job, { date, assignments, note: "", replaces: true });
      }
    });
  }
}

test("two phones change a day that jobs share, each the hours of another job", async (t) => {
  let time = 1_750_000_000_000;
  // Each reading is a millisecond later than the one before, on whichever phone, so no two changes
  // share a time.
  t.mock.method(Date, "now", () => ++time);
  // At 100 an hour, V 08-17 covers K 15-17, so the first row owes 900 for nine hours; with V off,
  // K's two hours leave 200.
  const cases: [both: string, a: string, b: string, owed: number, then: string, left: number][] = [
    ["", "V 08-17", "K 15-17", 900, "V off", 200],
    ["", "V 08-14", "K 12-17", 900, "V off", 500],
    ["", "V 08-12, L 13-17", "K 10-15", 900, "K off", 800],
    ["V 08-17", "K 15-17", "V off", 200, "K off", 0],
    ["V 08-17", "K 15-17", "L 16-19", 1100, "V off", 400],
    ["V 08-17, K 15-17", "V off", "K off", 0, "", 0],
    ["V 08-17, K 15-17", "V 08-15", "K 14-16", 800, "V off", 200],
    ["V 08-17, K 15-17", "V off", "L 16-19", 400, "L off", 200],
    ["V 08-17", "K 08-17", "L 08-17", 900, "", 900],
  ];
  const roads = [slot, workshop].flatMap((begin) => [
    { begin, workDays: [] },
    // others were on K that day before
    { begin, workDays: [{ id: "wd_0", date }] },
  ]);
  for (const { begin, workDays } of roads) {
    for (const [both, a, b, owed, then, left] of cases) {
      const pair = begin();
      const on = async (name: "a" | "b", steps: string) => {
        pair.take(name);
        play(steps);
        await pair.exchange();
        return accountOf(hourly).wage;
      };
      pair.take("a");
      AppDB.put("workers", [hourly]);
      AppDB.put(
        "jobs",
        ["V", "K", "L"].map((id) => ({ id, title: id, status: "todo", ...(id === "K" && { workDays }) })),
      );
      await on("a", both);
      await on("b", "");
      // Played without an exchange, so b still works from the old state.
      pair.take("a");
      play(a);
      const wages = [await on("b", b), await on("a", ""), await on("b", "")];
      const what = `${begin.name}: ${both} | ${a} | ${b}`;
      // The first wage is left out, since b has not yet received what a did.
      assert.deepEqual(wages.slice(1), [owed, owed], what);
      assert.equal(await on("a", then), left, `${what}, then ${then}`);
    }
  }
});
