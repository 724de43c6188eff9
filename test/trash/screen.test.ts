/*
 * Checks the trash page in a browser: seeded entries are shown as cards, buttons restore or erase
 * them, and the resulting store and dialogs are compared. `entry` places each expiry relative to
 * `NOW`, so the remaining times on the cards are predictable.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { NOW, open, useBrowser } from "../browser.ts";

useBrowser();

const HOUR = 3_600_000;
const entry = (id: string, type: string, label: string, hoursLeft: number, payload = {}) => {
  const expiresAt = Date.parse(NOW) + hoursLeft * HOUR;
  return { id, type, refId: id, label, payload, deletedAt: expiresAt - 24 * HOUR, expiresAt };
};

test("what was deleted can be brought back or removed for good", async () => {
  const customer = { id: "c1", name: "<b>رضا</b>" };
  const { page, dialogs, stored } = await open("trash", {
    store: {
      customers: [],
      ledger: [{ id: "a", customerId: "c1", voided: true, voidReason: "customer_deleted" }],
      appTrash: [
        entry("c1", "customer", customer.name, 23.95, { customer }),
        entry("g", "generic", "", 0.52),
        entry("old", "job", "کار", -1),
      ],
    },
  });
  const texts = await page.locator("#list .card").allInnerTexts();
  // Three entries are seeded, but the one that expired an hour ago has no card. The others round
  // down: 23.95 hours show as 23, and 0.52 hours, or 31.2 minutes, as 31.
  assert.equal(texts.length, 2);
  assert.match(texts[0]!, /مشتری\s+<b>رضا<\/b>.*حذف: ۱۴۰۴.*23 ساعت مانده/s);
  assert.match(texts[1]!, /سایر\s+بدون عنوان.*31 دقیقه مانده/s);

  // The last card goes first: its generic entry cannot be restored and stays, so the failure is
  // seen before the customer returns.
  await page.getByText("بازیابی", { exact: true }).last().click();
  await page.getByText("بازیابی", { exact: true }).first().click();
  assert.deepEqual(await stored("customers"), [customer]);
  assert.equal((await stored("ledger"))[0].voided, false);
  await page.getByText("حذف قطعی").click();
  await page.getByText("سطل خالی است").waitFor();
  assert.deepEqual(dialogs, [
    "این مورد بازیابی شود؟",
    "بازیابی ناموفق بود",
    "این مورد بازیابی شود؟",
    "بازیابی شد",
    "برای همیشه حذف شود؟ دیگر قابل برگشت نیست.",
  ]);
});

test("an invoice in the trash names its customer", async () => {
  const appTrash = [entry("i", "invoice", "#12 نصب", 5, { invoice: { id: "i", customerId: "c1" } })];
  const { page } = await open("trash", { store: { appTrash, customers: [{ id: "c1", name: "رضا احمدی" }] } });
  await page.getByText("رضا احمدی").waitFor();
});
