import { idText } from "../../common/ids.ts";
import type { Json } from "../../common/json.ts";
import type { Payment } from "../../common/records.ts";
import { withNewer } from "../exchange/trashed.ts";
import { storeRecords, withRecords } from "../exchange/worker-records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import { RECORD_KEYS, type TrashedKey, type TrashPayload } from "./entries.ts";

/**
 * A record that another phone has given back lacks what was put right here before the deletion: it gets that from the
 * trash. `isThere` answers the record as it is back, if it is. False when the store has no room.
 */
export function takeNewer(
  payload: TrashPayload,
  isThere: (key: TrashedKey, deleted?: never) => unknown,
): boolean {
  return (Object.keys(RECORD_KEYS) as (keyof typeof RECORD_KEYS)[]).every((type) => {
    const key = RECORD_KEYS[type];
    const back = isThere(key, payload[type] as never) as Json | undefined;
    if (!back) return true;
    const [here, deleted] =
      type === "worker" ? bothWithRecords(back, payload) : [back, payload[type] as unknown as Json];
    const newer = withNewer(key, here, deleted, payload.known);
    if (JSON.stringify(newer) === JSON.stringify(here)) return true;
    const [record] = storeRecords([newer]) ?? [];
    const all = (AppDB.list(key) as unknown[]).map((one) => (one === back ? record : one));
    if (!record || !AppDB.putAny(key, all, { refused: "" })) return false;
    return type !== "payment" || bookAgain(record as unknown as Payment);
  });
}

type WithId = { id?: unknown };

/** A worker as he is here and as he was deleted, each with his days and pay; those that only the trash has come later. */
function bothWithRecords(worker: Json, payload: TrashPayload): [here: Json, deleted: Json] {
  const here = withRecords(worker);
  const lists = Object.entries(here.records as Record<string, WithId[]>).map(([kind, list]) => {
    const there = new Set(list.map(({ id }) => idText(id)));
    return [kind, ((payload[kind] ?? []) as WithId[]).filter((one) => there.has(idText(one?.id)))];
  });
  return [here, { ...payload.worker, records: Object.fromEntries(lists) }];
}

/** A row that is void still is made to say the same once the exchange is settled. */
function bookAgain(payment: Payment): boolean {
  const { id, ledgerId = `led_${id}`, tipAmount = 0, allocations, jobId, invoiceId, date, method } = payment;
  const amount = payment.amount - tipAmount;
  return (
    Accounting.resizeTips(payment, tipAmount) &&
    Accounting.editPaymentEntry(ledgerId, { amount, allocations, jobId, invoiceId, date, method })
  );
}
