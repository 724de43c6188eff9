import { idText } from "../../common/ids.ts";
import { todayLocal } from "../../common/jalali.ts";
import { faExact } from "../../common/money.ts";

/** Why the rows of a customer in the trash are void. */
export const CUSTOMER_DELETED = "customer_deleted";
/** Why the row of a receipt is void whose money has all become a tip: it counts again with any more money. */
export const ALL_TIP = "all_tip";

export const formatMoney = (amount: number): string => `${faExact(amount)} تومان`;

export const todayISO = (): string => todayLocal();

/** The day part of a stored moment. */
export const dayOf = (moment?: string | null): string => String(moment ?? "").slice(0, 10);

/** Names a document in the maps of the ledger. */
export const refKey = (type: unknown, id: unknown): string => `${type}:${idText(id)}`;

export const sum = <T>(items: readonly T[], amount: (item: T) => number | null | undefined): number =>
  items.reduce((total, item) => total + (amount(item) ?? 0), 0);
