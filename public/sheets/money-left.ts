import { isRealCustomer } from "../common/ids.ts";
import { toman } from "../common/money.ts";
import { isolated } from "../common/texts.ts";
import { findCustomer } from "../core/customers/customers.ts";
import { Accounting, type DocumentType } from "../core/ledger/accounting.ts";

/**
 * Runs a save that may give a job or an invoice to another customer. What was taken for it in one sum with others stays
 * with the former one, and the user hears of it.
 */
export function tellingMoneyLeft<T>(type: DocumentType, id: string, save: () => T): T {
  const former = Accounting.documentOwner(type, id);
  const saved = save();
  if (!saved || !isRealCustomer(former) || Accounting.documentOwner(type, id) === former) return saved;
  const money = Accounting.moneyLeftWith(former, type, id);
  const document = type === "job" ? "کار" : "فاکتور";
  const name = isolated(findCustomer(former)?.name ?? "مشتری قبلی");
  if (money) {
    alert(
      `${toman(money)} از دریافتی این ${document} همراه کارها یا فاکتورهای دیگر ثبت شده بود و بستانکاری ${name} ماند.`,
    );
  }
  return saved;
}
