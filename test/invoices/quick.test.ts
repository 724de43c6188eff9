/*
 * Checks that a quick invoice gets its number and is set against money already paid, and that a
 * save which does not fit in the store leaves it as it was.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice } from "../../public/common/records.ts";
import { saveQuickInvoice } from "../../public/core/invoices/quick.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { phone, seed, stored } from "../store.ts";

const reza = { id: "reza", name: "رضا", phone: "" };

test("a quick invoice takes the next number and is charged at once", () => {
  const numbers = ["7", "12-3", "abc"];
  seed({
    customers: [reza],
    savedInvoices: numbers.map((number) => ({ id: number, number, total: 0 })),
    invoiceSettings: { nextNum: 40 },
  });
  Accounting.recordPayment("reza", { amount: 300, date: "2025-01-01" });
  assert.ok(saveQuickInvoice(reza, { title: "", amount: 500, media: [] }));
  const [invoice] = stored<Invoice[]>("savedInvoices");
  // The highest number in use is 12, read from the start of 12-3, so 13 follows; abc is passed
  // over, and the counter of 40 is neither used nor changed. The 300 paid earlier covers part of
  // the 500.
  assert.deepEqual(
    [invoice?.number, invoice?.title, invoice?.items?.[0]?.name, invoice?.paidAmount, invoice?.status],
    ["13", "فاکتور #13", "بابت خدمات", 300, "partial"],
  );
  assert.equal(Accounting.quickCustomerNet(reza), 200);
  assert.deepEqual(stored("invoiceSettings"), { nextNum: 40 });

  const before = ["savedInvoices", "ledger"].map((key) => phone.getItem(key));
  phone.limit = phone.size() + 50;
  assert.equal(saveQuickInvoice(reza, { title: "x", amount: 500, media: [] }), null);
  assert.deepEqual(
    ["savedInvoices", "ledger"].map((key) => phone.getItem(key)),
    before,
  );
});
