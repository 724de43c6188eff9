/*
 * Tests building, checking and restoring a full backup directly on the test store, without a page.
 * buildPayload gathers the stored texts, checkBackup refuses what is no full backup, and
 * restoreBackup writes the checked result and answers with the number of keys. phone is the raw
 * storage whose limit can be lowered, while anyStore and AppDB work above it. A write made through
 * them may have to be flushed before phone shows it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { AppDB } from "../../public/core/store/db.ts";
import { backupFileName, buildPayload, checkBackup, restoreBackup } from "../../public/media/full-backup.ts";
import { anyStore, phone, seed } from "../store.ts";

/** Without what the phone notes of a file until its user signs in. */
const contents = () =>
  Object.fromEntries(
    Array.from({ length: phone.length }, (_, i) => phone.key(i)!)
      .filter((key) => key !== "pelmaro_restored_file")
      .map((key) => [key, phone.getItem(key)]),
  );
const backupOf = (data: Record<string, unknown>) => checkBackup({ type: "full-backup", data });

test("a restored backup gives back the same texts, and leaves the device its own session and server", () => {
  // theme is no JSON on purpose, and customers has a space that a fresh stringify would drop: the
  // backup must carry the texts themselves. bn_depth and the two session keys are expected to be
  // left out.
  seed({
    customers: '[{"id": "c1"}]',
    theme: "not json",
    bn_depth: "4",
    pelmaro_session: "old",
    authSession: "x",
  });
  anyStore.set("jobs", [{ id: "j1" }]);
  const backup = JSON.parse(JSON.stringify(buildPayload()));
  assert.deepEqual(backup.keys, ["customers", "theme", "jobs"]);
  assert.deepEqual(backup.data, { customers: '[{"id": "c1"}]', theme: "not json", jobs: '[{"id":"j1"}]' });

  backup.data.pelmaro_session = "foreign";
  backup.data.pelmaro_api_config = "foreign";
  backup.data.chatWsUrl = "wss://foreign";
  seed({ payments: "[]", bn_depth: "7", pelmaro_session: "mine", pelmaro_api_config: "my server" });
  // This write comes just before the restore. The flush further down must not bring it back over
  // the restored store.
  anyStore.set("payments", [{ id: "late" }]);
  // The backup now holds six keys, but the session, the server's address and the chat's address
  // are passed over while this device has a session. That leaves three.
  assert.equal(restoreBackup(checkBackup(backup)), 3);
  AppDB.flush();
  const restored = { customers: '[{"id": "c1"}]', theme: "not json", jobs: '[{"id":"j1"}]' };
  assert.deepEqual(contents(), {
    bn_depth: "7",
    pelmaro_session: "mine",
    pelmaro_api_config: "my server",
    ...restored,
  });
  assert.deepEqual(AppDB.list("jobs"), [{ id: "j1" }]);

  // Without a session the server settings are taken from the backup. The foreign session itself is
  // still not taken.
  seed({ pelmaro_api_config: "nobody is signed in" });
  restoreBackup(checkBackup(backup));
  assert.deepEqual(contents(), { pelmaro_api_config: "foreign", chatWsUrl: "wss://foreign", ...restored });
});

test("a backup that does not fit leaves the store exactly as it was", () => {
  seed({ customers: "c".repeat(500), jobs: "j".repeat(300), bn_depth: "1" });
  const before = contents();
  // The present store fits in 900, but the new texts need over 1000 for customers and jobs alone.
  // What was already replaced when the room ran out has to be put back, bn_depth included.
  phone.limit = 900;
  assert.throws(() =>
    restoreBackup(backupOf({ bn_depth: "22222", customers: "n".repeat(700), jobs: "x".repeat(300) })),
  );
  assert.deepEqual(contents(), before);
});

test("a full phone's backup also fits beside a session, at the cost of old pictures and never of amounts", () => {
  const proofImage = "data:image/jpeg;base64,".padEnd(2000, "A");
  const payments = [1, 2, 3, 4].map((id) => ({ id: `p${id}`, amount: id, proofImage }));
  seed({ customers: [{ id: "c" }], payments, workers: [{ id: "w" }] });
  const backup = checkBackup(JSON.parse(JSON.stringify(buildPayload())));
  // The limit is exactly the size of the store that was backed up. The session comes on top of it,
  // so the restore lacks only the few characters that the session takes.
  const limit = phone.size();
  seed({ pelmaro_session: "a session of this phone" });
  phone.limit = limit;
  const lessened = new Set<string>();
  assert.equal(restoreBackup(backup, lessened), 3);
  assert.deepEqual([...lessened], ["payments"]);
  // One picture of 2000 characters gives more room than the session needs, so only the first
  // payment loses its proof, and its amount stays. The set passed in names the key that was cut
  // down.
  assert.deepEqual(
    AppDB.list("payments").map((payment) => [payment.amount, !!payment.proofImage]),
    [
      [1, false],
      [2, true],
      [3, true],
      [4, true],
    ],
  );
  assert.deepEqual(AppDB.list("workers"), [{ id: "w" }]);
  assert.equal(phone.getItem("pelmaro_session"), "a session of this phone");
});

test("a key that cannot be read fails the backup", () => {
  seed({ customers: "[]" });
  const { getItem } = phone;
  // A backup that left out the unreadable key would look complete, so the error has to come
  // through. The real getItem is put back even if the assertion fails, as the other tests use the
  // same phone.
  phone.getItem = () => {
    throw new Error("damaged");
  };
  try {
    assert.throws(buildPayload, /damaged/);
  } finally {
    phone.getItem = getItem;
  }
});

test("files that are no full backup are refused with their message", () => {
  // A wage list gets a message of its own instead of the general one, and a value that is not text
  // is reported with its key, here jobs.
  for (const [file, message] of [
    [{ type: "wage-list", categories: [] }, /فقط لیست دستمزد/],
    [{ type: "full-backup" }, /فرمت معتبر نیست/],
    [{ type: "other", data: {} }, /فرمت معتبر نیست/],
    [null, /فرمت معتبر نیست/],
    [{ type: "full-backup", data: { customers: "[]", jobs: [] } }, /بازیابی ناموفق:\n.*jobs/],
  ] as const) {
    assert.throws(() => checkBackup(file), message);
  }
  assert.equal(backupOf({ a: "1" }).keyCount, 1);
  assert.equal(backupOf({}).exportedAt, "—");
  // Months count from 0 in Date, so 2 is March and gives 03; each part is filled up to two digits.
  assert.equal(backupFileName(new Date(2025, 2, 4, 5, 6, 7)), "pelmaro-backup-20250304-050607.json");
});
