/*
 * Builds one report from the local store and the server's health route. The local half asks two
 * published objects, and whatever they throw becomes an error in the report instead of ending the
 * run. The server half follows and adds warnings only, so ok speaks of the local records and stays
 * true when the server cannot be reached.
 */
import { messageOf } from "../../common/errors.ts";
import { publish, published } from "../../common/publish.ts";
import type { PelmaroAPIConfig } from "../social/api-config.ts";
import type { AppDB } from "../store/db.ts";
import type { IntegrityReport, PelmaroIntegrity } from "./integrity.ts";

/** One report of the stored records and the server. Loaded by its address, beside what it asks. */

export interface HealthReport {
  ok: boolean;
  local: { storageKB: number; integrity: IntegrityReport | null };
  api: { status?: number; ok?: boolean; configured?: boolean };
  errors: string[];
  warnings: string[];
}

async function run(): Promise<HealthReport> {
  const local: HealthReport["local"] = { storageKB: 0, integrity: null };
  const errors: string[] = [];
  const warnings: string[] = [];
  try {
    // Where published finds no object, the size stays 0 or the integrity null, and no error is
    // added.
    local.storageKB = published<typeof AppDB>("AppDB")?.storageSizeKB() ?? 0;
    local.integrity = published<typeof PelmaroIntegrity>("PelmaroIntegrity")?.run() ?? null;
    errors.push(...(local.integrity?.errors ?? []));
  } catch (error) {
    errors.push(`local: ${messageOf(error)}`);
  }
  const api = await askServer(warnings);
  return { ok: !errors.length, local, api, errors, warnings };
}

async function askServer(warnings: string[]): Promise<HealthReport["api"]> {
  const config = published<typeof PelmaroAPIConfig>("PelmaroAPIConfig");
  if (!config?.get().baseUrl) return { configured: false };
  try {
    const { status, ok } = await fetch(config.url("health"), { cache: "no-store" });
    // An HTTP error status such as 503 does not make fetch reject, so it is noticed here; the
    // catch is for a request that got no answer.
    if (!ok) warnings.push(`API health returned ${status}`);
    return { status, ok };
  } catch {
    warnings.push("API unavailable");
    return { configured: true, ok: false };
  }
}

publish("PelmaroHealth", { run });
