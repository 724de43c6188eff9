import { idText } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import { receiptsInTrash } from "../trash/restore.ts";
import { type Exchanged, hasChanged } from "./marks.ts";
import { holds, type Rows } from "./rows.ts";

/** What two phones have changed in the accounts without knowing of each other. */

export interface JoinedKey {
  key: string;
  /** The rows as they were on the phone, and as they are on the other side. */
  device: Rows;
  other: Rows;
  /** What both last had in common. */
  last: Exchanged | null;
}

export interface Conflicts {
  customers: readonly string[];
  /** Payments that one side had deleted or changed. */
  payments: readonly string[];
  /** Customers whom one side had deleted while the other had new money or work of theirs; with their record, if known. */
  wanted: readonly (readonly [id: string, record: unknown])[];
  /** Of the receipts in this phone's trash, those that the other phone has deleted too. */
  deleted: readonly string[];
}

const DOCUMENTS: readonly string[] = ["payments", "jobs", "savedInvoices"];

const NOTHING: Exchanged = { get: () => undefined, size: 0 };

/** Null when only one side changed: its records agree with each other. */
export function conflictsIn(keys: readonly JoinedKey[]): Conflicts | null {
  const bothChanged = (["device", "other"] as const).every((side) =>
    keys.some((one) => hasChanged(one[side], one.last ?? NOTHING)),
  );
  if (!bothChanged) return null;
  const payments = keys.find(({ key }) => key === "payments");
  return {
    customers: [...new Set(keys.flatMap((one) => differing(one).flatMap(([, row]) => customersOf(row))))],
    payments: payments ? differing(payments).map(([id]) => id) : [],
    wanted: [...wantedIn(keys, "device", "other"), ...wantedIn(keys, "other", "device")],
    deleted: payments ? receiptsInTrash().filter((id) => isDeletedThere(payments, id)) : [],
  };
}

function wantedIn(keys: readonly JoinedKey[], side: "device" | "other", deleter: "device" | "other") {
  const customers = keys.find(({ key }) => key === "customers");
  if (!customers) return [];
  // where the other side has sent nothing both are the phone's rows, and what is new is its own
  const isNew = ({ device, other, last }: JoinedKey, id: string) =>
    !last?.get(id) && (device === other ? side === "device" : !{ device, other }[deleter].has(id));
  const isThere = (id: string) =>
    customers[side].has(id) ||
    (side === "other" && customers.other === customers.device && !!customers.last?.get(id));
  const added = keys
    .filter(({ key }) => DOCUMENTS.includes(key))
    .flatMap((one) => [...one[side]].filter(([id]) => isNew(one, id)));
  return [...new Set(added.flatMap(([, row]) => customersOf(row)))]
    .filter((id) => isThere(id) && !customers[deleter].has(id))
    .map((id) => [id, customers[side].get(id)] as const);
}

const isDeletedThere = ({ device, other, last }: JoinedKey, id: string): boolean =>
  !!last?.get(id) && other !== device && !other.has(id);

/** The rows in which the sides differ, as each of them has them. */
const differing = ({ device, other }: JoinedKey): [string, unknown][] => [
  ...[...device].filter(([id, row]) => !holds(other, id, row)),
  ...[...other].filter(([id, row]) => !holds(device, id, row)),
];

function customersOf(row: unknown): string[] {
  const { customerId, customerIds } = isObject(row) ? row : {};
  return [customerId, ...(Array.isArray(customerIds) ? customerIds : [])].map(idText).filter(Boolean);
}
