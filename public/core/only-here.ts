import { deletionsToSend, postsToSend } from "./community/unsent.ts";
import { AppDB } from "./db.ts";
import { exchangedWith, getActiveId } from "./social/team-state.ts";
import { hasRecords, loadWorkersList } from "./workers/store.ts";

/** What this phone holds that no server has, as the user calls it. Only the full backup carries it to another phone. */
const KINDS: readonly (readonly [name: string, isThere: () => boolean])[] = [
  ["روزهای کاری و پرداخت نیروها", () => !sharesDays() && loadWorkersList().some(({ id }) => hasRecords(id))],
  ["قراردادها", () => AppDB.list("contracts").length > 0],
  ["انعامها", () => AppDB.list("customerBonuses").length > 0],
  ["تنظیمات فاکتور", () => Object.keys(AppDB.get("invoiceSettings") ?? {}).length > 0],
  ["پرسش و پاسخ", () => AppDB.list("pelmaro_qa_v2").length > 0],
  ["نمونه کارهایی که هنوز فرستاده نشده", () => postsToSend().length > 0],
  ["حذف نمونه کارها که هنوز به سرور نرسیده", () => deletionsToSend().length > 0],
];

export const onlyHere = (): string[] => KINDS.filter(([, isThere]) => isThere()).map(([name]) => name);

/** The members of a workshop have its workers' days on their phones, and its server has them too. */
const sharesDays = (): boolean => exchangedWith(getActiveId())?.withRecords === true;
