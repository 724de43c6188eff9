import { idText } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import { contentMark, type Marks, marksOf, type Rows, rowMark, sameMarks } from "./rows.ts";

/** What two phones have changed in the accounts without knowing of each other. */

export interface JoinedKey {
  key: string;
  /** The rows as they were on the phone, and as they are in the slot. */
  device: Rows;
  slot: Rows;
  /** The slot as it was last exchanged. */
  last: Marks | null;
}

export interface Conflicts {
  customers: readonly string[];
  /** Payments that one side had deleted or changed. */
  payments: readonly string[];
}

/** Null when only one side changed: its records agree with each other. */
export function conflictsIn(keys: readonly JoinedKey[]): Conflicts | null {
  const hasChanged = (side: "device" | "slot") =>
    keys.some((one) => !sameMarks(marksOf(one[side]), one.last ?? new Map()));
  if (!hasChanged("device") || !hasChanged("slot")) return null;
  const payments = keys.find(({ key }) => key === "payments");
  return {
    customers: [...new Set(keys.flatMap((one) => differing(one).flatMap(([, row]) => customersOf(row))))],
    payments: payments ? differing(payments).map(([id]) => id) : [],
  };
}

/** The rows in which the sides differ, as each of them has them. */
function differing({ device, slot }: JoinedKey): [string, unknown][] {
  const marks = [marksOf(device), marksOf(slot)] as const;
  return [...device, ...slot].filter(([id, row]) =>
    marks.some((side) => side.get(rowMark(id)) !== contentMark(row)),
  );
}

function customersOf(row: unknown): string[] {
  const { customerId, customerIds } = isObject(row) ? row : {};
  return [customerId, ...(Array.isArray(customerIds) ? customerIds : [])].map(idText).filter(Boolean);
}
