/*
 * Turns the paid mark of an already stored invoice into a cash payment on the customer's account.
 * It works out what is still open, asks the user how much was received, and saves a payment with a
 * share for this invoice. Refusing, or giving no positive amount, saves nothing.
 */
import { isRealCustomer } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import { readMoney, toman } from "../../common/money.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { invoicePaidDisc, savePayment } from "../../core/ledger/receipts.ts";
import { shareOf } from "../../core/ledger/share-out.ts";

/**
 * The classic sheet marks an invoice as paid, whole or in part. On a customer's account that takes a payment: without
 * one the invoice stays open.
 */
export function takeMarked(id: string): void {
  const invoice = findInvoice(id);
  if (!invoice || !isRealCustomer(invoice.customerId)) return;
  const { payStatus, customerId, number } = invoice;
  const { paid, remain } = invoicePaidDisc(invoice);
  // With 500 due and 200 paid, the mark "paid" asks about the remaining 300, while "partial" asks
  // nothing, because a part is already recorded.
  if (!remain || !(payStatus === "paid" || (payStatus === "partial" && !paid))) return;
  const amount = payStatus === "paid" ? askWhole(remain) : askPart(remain);
  if (amount <= 0) return;
  savePayment({
    customerId,
    amount,
    date: todayUtc(),
    method: "cash",
    note: `پرداخت فاکتور #${number ?? ""}`,
    allocations: [shareOf("invoice", id, remain, amount)],
  });
}

const askWhole = (remain: number): number =>
  confirm(
    `فاکتور ذخیره شد و وضعیت آن «تسویه شده» است.\n${toman(remain)} از مشتری دریافت شده؟\n\nبا «لغو» این مبلغ در حساب مشتری باز میماند.`,
  )
    ? remain
    : 0;

/**
 * Fractions are cut off, so an answer below 1 becomes 0 and saves no payment.
 */
const askPart = (remain: number): number =>
  Math.trunc(
    readMoney(
      prompt(
        `فاکتور ذخیره شد و وضعیت آن «پرداخت جزئی» است.\nچه مبلغی از ${toman(remain)} دریافت شده؟ (تومان)`,
        "",
      ),
    ),
  );
