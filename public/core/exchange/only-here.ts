import { deletionsToSend, postsToSend } from "../community/unsent.ts";
import { accountId } from "../social/session.ts";
import { AppDB } from "../store/db.ts";
import { hasRecords, loadWorkersList } from "../workers/store.ts";
import { exchangeOf } from "./slot/exchanged.ts";
import { guest } from "./workshop/guest.ts";
import { exchangedWith, getActiveId } from "./workshop/team-state.ts";

/** What this phone holds that no server has, as the user calls it. */

interface Kind {
  name: string;
  isThere(): boolean;
  /** Absent where no server keeps it. */
  isKept?(): boolean;
}

const slot = () => exchangeOf(accountId())?.keys;

/** Whether the user's backup slot holds what his workers worked and were paid. */
export const keepsDays = (): boolean => !!slot()?.workers;

/** Only the full backup carries these to another phone. */
const STAYS: readonly Kind[] = [
  {
    name: "روزهای کاری و پرداخت نیروها",
    isThere: () => loadWorkersList().some(({ id }) => hasRecords(id)),
    // the members of a workshop have its workers' days on their phones, and its server has them too
    isKept: () => (!guest() && keepsDays()) || exchangedWith(getActiveId())?.withRecords === true,
  },
  {
    name: "تنظیمات فاکتور",
    isThere: () => Object.keys(AppDB.get("invoiceSettings") ?? {}).length > 0,
    isKept: () => !!slot()?.invoiceSettings,
  },
  { name: "قراردادها", isThere: () => AppDB.list("contracts").length > 0 },
  { name: "پرسش و پاسخ", isThere: () => AppDB.list("pelmaro_qa_v2").length > 0 },
];

const UNSENT: readonly Kind[] = [
  { name: "نمونه کارهایی که هنوز فرستاده نشده", isThere: () => postsToSend().length > 0 },
  {
    name: "حذف نمونه کارها که هنوز به سرور نرسیده",
    isThere: () => deletionsToSend().length > 0,
  },
];

const unkept = () => STAYS.filter(({ isKept }) => !isKept?.());

export const onlyHere = (): string[] =>
  [...unkept(), ...UNSENT].filter(({ isThere }) => isThere()).map(({ name }) => name);

/** What the user's other phone may hold that his slot has not brought to this one. */
export const onlyElsewhere = (): string[] => unkept().map(({ name }) => name);
