/*
 * Checks how the user's own worker record is brought in line with the profile. The first test runs
 * the sync on several profiles and then once more, to see that nothing is written twice. The
 * second has two records of the user and follows their id through attendance, ledger and jobs.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Worker } from "../../public/common/records.ts";
import { syncSelfWorkerFromProfile } from "../../public/core/workers/self.ts";
import { phone, seed, stored } from "../store.ts";

test("the user's worker follows the profile", () => {
  const self = { id: "wk_self", isSelf: true, name: "قدیمی", payType: "custom", wage: 5, phones: ["1"] };
  // Each pair is a profile and the fields expected from it. An empty phones list falls back to the
  // single phone or to the number the worker has, and empty numbers are skipped.
  const cases: [object, Partial<Worker>][] = [
    [{}, { name: "من (پلمارو)", role: "پلمارو", phones: ["1"], phone: "1", photo: null, wage: 5 }],
    [
      { firstName: " رضا ", lastName: "احمدی", phone: "0912", phones: [] },
      { name: "رضا احمدی", phones: ["0912"] },
    ],
    [
      { displayName: "رضا", tagline: "برقکار", phones: ["", "021"] },
      { role: "برقکار", phone: "021" },
    ],
  ];
  for (const [myProfile, expected] of cases) {
    seed({
      workers: [
        { id: "wk_1", name: "علی", sortOrder: 1 },
        { ...self, sortOrder: 0 },
      ],
      myProfile,
    });
    assert.ok(syncSelfWorkerFromProfile());
    const [first] = stored<Worker[]>("workers");
    // Laying the expected fields over the record must change nothing, so fields not named are left
    // open.
    assert.deepEqual({ ...first, ...expected }, first);
    // Counted from here, so that the writes of seeding and of the first sync don't matter.
    phone.writes = 0;
    syncSelfWorkerFromProfile();
    assert.equal(phone.writes, 0, "in line already");
  }
  seed({ workers: [{ id: "wk_1", name: "علی" }], myProfile: { name: "رضا" } });
  syncSelfWorkerFromProfile();
  assert.equal(stored<Worker[]>("workers").length, 1, "it is never made here");
});

test("of several records of the user one is left, with the days and pay of all", () => {
  const jobs = [
    {
      id: "j1",
      workerFixedPay: { __self__: 900 },
      workDays: [{ id: "d", date: "2025-06-10", assignments: [{ workerId: "__self__" }] }],
    },
  ];
  seed({
    workers: [{ id: "__self__", name: "من" }, { id: "wk_self" }],
    workerAttendance___self__: [{ id: "a_1" }],
    workerAttendance_wk_self: [{ id: "a_2" }],
    ledger: [
      { id: "l1", type: "wage", workerId: "__self__", refType: "worker", refId: "__self__", amount: 5 },
    ],
    jobs,
  });
  assert.ok(syncSelfWorkerFromProfile());
  assert.deepEqual(
    stored<Worker[]>("workers").map(({ id }) => id),
    ["wk_self"],
  );
  // The record that stays has its own days first, then those that were moved to it.
  assert.deepEqual(stored("workerAttendance_wk_self"), [{ id: "a_2" }, { id: "a_1" }]);
  assert.equal(phone.getItem("workerAttendance___self__"), null);
  const [row] = stored<{ workerId: string; refId: string }[]>("ledger");
  assert.deepEqual([row?.workerId, row?.refId], ["wk_self", "wk_self"]);
  // Compared as text: the id is replaced both as a key of workerFixedPay and in the assignments,
  // and nothing else may change, not even the order of fields.
  assert.equal(phone.getItem("jobs"), JSON.stringify(jobs).replaceAll("__self__", "wk_self"));
});
