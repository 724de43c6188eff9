/*
 * Writes a plain text report on the stored records, the store's cache and the published services
 * into the page. `runDiag` gathers it from three functions that each return lines, and runs once
 * on loading and again on each click. The error log and the sync are started before the first
 * report.
 */
import "../../core/ledger/accounting.ts";
import { messageOf } from "../../common/errors.ts";
import { publish, published } from "../../common/publish.ts";
import { startErrorLog } from "../../core/self-test/error-log.ts";
import { PelmaroRepository } from "../../core/self-test/repository.ts";
import { SERVICES } from "../../core/self-test/services.ts";
import { startSync } from "../../core/self-test/sync-queue.ts";
import { AppDB } from "../../core/store/db.ts";
import { byId } from "../../ui/dom.ts";

/** The start page for trying the application by hand, with a report of the stored records. */

function auditLines(): string[] {
  // Structural errors are counted in one line and duplicates in another, then each audited key
  // gets its number of records and of valid ones.
  const { errors, duplicates, keys } = PelmaroRepository.audit();
  return [
    errors.length ? `⚠ خطاهای ساختاری: ${errors.length}` : "✓ ساختار داده معتبر است",
    `تکراریها: ${duplicates.length}`,
    ...Object.entries(keys).map(([key, { count, valid }]) => `${key}: ${count} رکورد / ${valid} معتبر`),
  ];
}

function storeLines(): string[] {
  const { storageKB, cachedKeys, pendingWrites } = AppDB.stats();
  return [`Storage: ${storageKB} KB | cache: ${cachedKeys} | pending: ${pendingWrites}`];
}

function moduleLines(): string[] {
  // Asks at the time of the report whether the name is published, so a later click can show a
  // different mark.
  const mark = (name: string) => `${name}:${published(name) ? "✓" : "✗"}`;
  return [
    `Accounting: ${published("Accounting") ? "✓ loaded" : "✗ missing"}`,
    `Services: ${Object.keys(SERVICES).map(mark).join(" | ")}`,
  ];
}

function runDiag(): void {
  // Passes the functions uncalled, so that each runs inside the `try` below.
  const parts: readonly (readonly [name: string, lines: () => string[]])[] = [
    ["Audit", auditLines],
    ["DB", storeLines],
    ["Services", moduleLines],
  ];
  const lines = parts.flatMap(([name, linesOf]) => {
    try {
      return linesOf();
    } catch (error) {
      // A part that throws leaves one line with its name, and the other parts are still reported.
      return [`✗ ${name}: ${messageOf(error)}`];
    }
  });
  byId("out").textContent = lines.join("\n");
}

startErrorLog();
startSync();
publish("runDiag", runDiag);
byId("runDiag").onclick = runDiag;
runDiag();
