/*
 * Exercises the record services, the audit, the sending queue and the error log against one
 * storage that the tests can inspect and limit. A save through a service writes the record and
 * also queues it for sending, so several tests look at the list and the queue together. The
 * storage is seeded anew before each test, and a test that needs records of its own seeds once
 * more.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import "../../public/core/ledger/accounting.ts";
import { PelmaroErrors, recordError } from "../../public/core/self-test/error-log.ts";
import { PelmaroIntegrity } from "../../public/core/self-test/integrity.ts";
import { PelmaroRepository } from "../../public/core/self-test/repository.ts";
import { PelmaroDomain } from "../../public/core/self-test/schema.ts";
import { redact } from "../../public/core/self-test/security.ts";
import { SERVICES } from "../../public/core/self-test/services.ts";
import { PelmaroSync } from "../../public/core/self-test/sync-queue.ts";
import { runChecks } from "../../public/settings/tests/run.ts";
import { phone, seed, stored } from "../store.ts";

const { CustomerService, JobService, PaymentService } = SERVICES;
beforeEach(() => seed());

test("the self-test passes and leaves the stored records alone", () => {
  seed({ customers: [{ id: "own" }], ledgerVersion: "3" });
  // Values are compared by position, so a record left behind or a changed order of keys fails as
  // much as a changed value.
  const before = [...Array(phone.length).keys()].map((i) => phone.getItem(phone.key(i)!));
  const lines = runChecks();
  assert.deepEqual(
    lines.filter(({ look }) => look === "bad"),
    [],
  );
  assert.equal(lines.at(-2)?.text, "نتیجه: 10 / 10 تست موفق");
  assert.deepEqual(
    [...Array(phone.length).keys()].map((i) => phone.getItem(phone.key(i)!)),
    before,
  );
});

test("a refused write, or a failed transaction, changes neither the list nor the queue", () => {
  // The name is trimmed, and the first phone that is not empty becomes the customer's main one.
  CustomerService.save({ id: "c1", name: " رضا ", phones: ["", "0912"] });
  assert.deepEqual(
    [CustomerService.get("c1")?.name, CustomerService.get("c1")?.phone, PelmaroSync.pending().length],
    ["رضا", "0912", 1],
  );
  // With the limit at the present size, a write that makes the storage grow is refused, as the
  // ninefold name does. The limit is raised again below, or the later saves would fail for the
  // wrong reason.
  phone.limit = phone.size();
  assert.throws(
    () => CustomerService.save({ id: "c1", name: "نامی که جا نمیشود ".repeat(9) }),
    /storage write failed/,
  );
  assert.equal(CustomerService.get("c1")?.name, "رضا");
  phone.limit = 5_000_000;

  // The error does not leave the transaction but comes back as ok: false, with both the new
  // customer and the deletion undone, in the list and in the queue.
  const { ok } = PelmaroRepository.transaction(undefined, () => {
    CustomerService.save({ id: "c2", name: "سارا" });
    CustomerService.delete("c1");
    throw new Error("stop");
  });
  assert.equal(ok, false);
  assert.deepEqual([CustomerService.list().length, PelmaroSync.pending().length], [1, 1]);
});

test("amounts are read in any digits, and what is no amount is refused or 0", () => {
  assert.equal(JobService.save({ amount: "۱٬۲۰۰٬۰۰۰" }).amount, 1_200_000);
  assert.equal(JobService.save({ amount: "1,200" }).amount, 1200);
  assert.equal(JobService.save({ amount: "زیاد" }).amount, 0);
  // A payment without an amount is an error, while a payment of 0 is accepted; for a job, an
  // unreadable amount simply becomes 0.
  assert.throws(() => PaymentService.save({ customerId: "c" }), /مبلغ پرداخت نامعتبر است/);
  assert.equal(PaymentService.save({ amount: 0 }).amount, 0);
});

test("the audit names each faulty row and each repeated id", () => {
  seed({
    ledger: [{ id: "a", amount: "word" }, { id: "b", amount: "1,000", date: 5 }, null],
    payments: [{ id: "p", allocations: "" }],
    jobs: [{ id: 1 }, { id: "1" }],
    workers: "{",
    expenses: "{}",
  });
  const { errors, duplicates, keys } = PelmaroDomain.audit();
  // The errors come in the audit's own order of collections, not in the seeded one. The amount
  // "1,000" passes as money, and a collection that cannot be read gives one error for the whole of
  // it.
  assert.deepEqual(errors, [
    "payments[0]: allocations must be array",
    "ledger[0]: amount must be money",
    "ledger[1]: date must be date",
    "ledger[2]: record must be object",
    "workers: invalid JSON",
    "expenses: not an array",
  ]);
  // The ids 1 and "1" are the same once compared as text, though both rows are valid on their own.
  assert.deepEqual([duplicates, keys.jobs], [["jobs:1"], { count: 2, valid: 2 }]);
  const report = PelmaroIntegrity.run();
  assert.deepEqual(report.errors, ["jobs: duplicate id 1"]);
});

test("the queue sends one by one, once, and keeps what was not taken and what came meanwhile", async (t) => {
  seed({ pelmaro_session: { token: "t" } });
  for (const id of ["a", "b", "c"])
    PelmaroSync.enqueue({ id, type: "delete", collection: "jobs", recordId: id });
  const sent: string[] = [];
  t.mock.method(globalThis, "fetch", async (_: unknown, { body }: { body: string }) => {
    const { id } = JSON.parse(body);
    sent.push(id);
    // This arrives while "a" is still being sent; a flush that wrote back the list it began with
    // would lose it.
    if (id === "a") PelmaroSync.enqueue({ id: "d", type: "delete", collection: "jobs", recordId: "d" });
    return new Response("{}", { status: id === "c" ? 500 : 200 });
  });
  // Two flushes at once must not send anything twice. "a" and "b" are taken, "c" is refused with
  // 500, and "d" waits for a later flush, so two remain.
  const results = await Promise.all([PelmaroSync.flush(), PelmaroSync.flush()]);
  assert.deepEqual(results[0], { ok: false, count: 2, remaining: 2 });
  assert.deepEqual(sent, ["a", "b", "c"]);
  assert.deepEqual(
    PelmaroSync.pending().map(({ id }) => id),
    ["c", "d"],
  );
  assert.equal(stored<{ remaining: number }>("pelmaro_sync_meta_v1").remaining, 2);

  // A network's welcome page answers with status 200 too, so the status alone must not count as
  // taken.
  t.mock.method(globalThis, "fetch", async () => new Response("<html>به شبکه هتل خوش آمدید"));
  assert.equal((await PelmaroSync.flush()).count, 0);
});

test("no password or token reaches a log", () => {
  // The value appears bare, after a bearer word, in quotes with spaces and commas, in JSON escaped
  // within JSON, and as the last part of a dotted token.
  for (const text of [
    "password=geheim1, x",
    "Authorization: Bearer geheim1.b-c",
    "sent with bearer geheim1",
    '{"accessToken":"geheim1","a":1}',
    '{"token": "ge heim1, geheim1"}',
    String.raw`{"body":"{\"token\":\"geheim1\"}"}`,
    "TOKEN = geheim1}",
    "got eyJhbGciOi.eyJzdWIi.geheim1 back",
  ]) {
    assert.doesNotMatch(redact(text), /geheim1/, text);
  }
  assert.equal(redact("nothing here"), "nothing here");
  for (let i = 0; i < 51; i++) recordError(new Error(`token=geheim1 ${i}`), "window");
  assert.equal(PelmaroErrors.list().length, 50);
  assert.doesNotMatch(JSON.stringify(PelmaroErrors.list()), /geheim1/);
  // The list runs from oldest to newest, and the first of the 51 errors has been dropped, so
  // number 1 leads.
  assert.match(PelmaroErrors.list()[0]!.message, / 1$/);
});
