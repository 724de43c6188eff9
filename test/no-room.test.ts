/*
 * Fills the browser's local storage to the brim and then does what a user would do: save forms,
 * open records, delete customers, take a payment. `fill` takes the room, `records` reads the raw
 * texts of the main lists, and comparing these before and after shows that a failed action has
 * written nothing by halves. The last test is the opposite case, where other people's comments
 * make way for a payment.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, until, useBrowser } from "./browser.ts";

useBrowser();

/**
 * Compared as raw texts, and `null` for a key that isn't there, so even a newly made empty trash
 * would be noticed.
 */
const ROWS = ["customers", "jobs", "savedInvoices", "payments", "ledger", "appTrash"];
const store = {
  customers: [
    { id: "reza", name: "رضا", phone: "0912" },
    { id: "sara", name: "سارا", phone: "0935" },
  ],
  jobs: [{ id: "lamp", customerId: "reza", title: "لوستر", amount: 300_000, status: "todo", kind: "job" }],
  savedInvoices: [
    { id: "inv", number: 7, customerId: "reza", title: "لوازم", total: 500_000, date: "2025-02-01" },
    { id: "older", customerId: "sara", title: "قدیمی", total: 1, date: "2024-02-01" },
  ],
  payments: [],
  ledger: [],
};

/**
 * What one page leaves for the next to open. The actions that only change the page have to write
 * such a key, and that is the write that fails.
 */
const HANDED = { viewCustomer: "0", viewInvoiceId: "inv" };

/** Takes the last character of room. */
const fill = (page: Page) =>
  page.evaluate(() => {
    // Starts with four million characters and halves the piece whenever it no longer fits, trying
    // the same size again after a success. It ends when not even a new key with a single character
    // finds room, as half of 1 is rounded down to 0.
    for (let size = 2 ** 22, n = 0; size >= 1; ) {
      try {
        localStorage.setItem(`filler_${n}`, "x".repeat(size));
        n++;
      } catch {
        size = Math.floor(size / 2);
      }
    }
  });
const records = (page: Page) => page.evaluate((keys) => keys.map((key) => localStorage.getItem(key)), ROWS);

/** `kept`: the form's field that still holds what was typed. Without it the action only opens another page. */
const ACTIONS: {
  page: string;
  begin?: [name: string, value: string][];
  open?: string[];
  act: string;
  /**
   * Has to be the last field named in `begin`, because its content is compared with the last value
   * typed.
   */
  kept?: string;
  said: RegExp;
}[] = [
  {
    page: "customers",
    open: ["#newCustomer"],
    begin: [["#customerName", "نو"]],
    act: "#customerOverlay .btn-primary",
    kept: "#customerName",
    said: /^ذخیره نشد!/,
  },
  { page: "customers", act: ".customer-card >> nth=1", said: /^ذخیره نشد!/ },
  {
    page: "customer_view",
    open: ["#newPaymentBtn"],
    begin: [["#paymentAmount", "600,000"]],
    act: "#paymentOverlay .btn-primary",
    kept: "#paymentAmount",
    said: /^ذخیره کامل نشد/,
  },
  {
    page: "customer_view",
    open: ["#newInvoiceBtn"],
    begin: [["#quickInvAmount", "600,000"]],
    act: "#quickInvOverlay .btn-primary",
    kept: "#quickInvAmount",
    said: /^ذخیره فاکتور انجام نشد/,
  },
  { page: "customer_view", act: "#editCustomerBtn", said: /^ذخیره نشد!/ },
  {
    page: "jobs",
    open: ["#newJob"],
    begin: [
      ["[name=customerName]", "تازه"],
      ["[name=title]", "کار نو"],
    ],
    act: "#jobFormSheet .sheet-actions .btn-primary",
    kept: "[name=title]",
    said: /^ذخیره کامل نشد/,
  },
  {
    page: "jobs",
    open: [".job-tile", "text=+ ثبت پرداخت"],
    begin: [["#jobPayAmount", "20,000"]],
    act: "#jobPayOverlay .btn-primary",
    kept: "#jobPayAmount",
    said: /^ذخیره کامل نشد/,
  },
  { page: "invoices_list", act: "[data-key=inv]", said: /^ذخیره نشد!/ },
  { page: "invoice_view", act: "text=ویرایش", said: /^ذخیره نشد!/ },
];

test("where the store has no room the form stays with its content, and no page opens on something else", async () => {
  const { page, dialogs } = await open("customer_view", {
    store: { ...store, ...HANDED },
  });
  for (const { page: name, open: taps = [], begin = [], act, kept, said } of ACTIONS) {
    // All actions share one page and one store, so the filling of the action before is cleared
    // away and the handed keys are set again before the next page opens.
    await page.evaluate((handed) => {
      for (const key of Object.keys(localStorage))
        if (key.startsWith("filler_")) localStorage.removeItem(key);
      Object.assign(localStorage, handed);
    }, HANDED);
    await page.goto(new URL(`${name}.html`, page.url()).href);
    for (const tap of taps) await page.click(tap);
    for (const [field, value] of begin) await page.fill(field, value);
    const before = await records(page);
    // With the old values in place, writing "1" over "0" would need no more room and would
    // succeed. Removed before the filling, each such write needs room that isn't there.
    await page.evaluate((keys) => {
      for (const key of keys) localStorage.removeItem(key);
    }, Object.keys(HANDED));
    await fill(page);
    // Emptied in place, since the page goes on adding to this same array.
    dialogs.length = 0;
    await page.click(act);
    await until(() => dialogs.length);
    // Gives a second message or a late change of page the time to happen, so that the following
    // checks would catch it.
    await page.clock.runFor(100);
    const label = `${name}: ${act}`;
    assert.equal(dialogs.length, 1, `${label}: ${dialogs}`);
    assert.match(dialogs[0]!, said, label);
    assert.match(page.url(), new RegExp(`/${name}\\.html`), label);
    if (kept) assert.equal(await page.inputValue(kept), begin.at(-1)![1], label);
    // No list may have been written while another one failed: a new job, for example, mustn't
    // leave its new customer behind.
    assert.deepEqual(await records(page), before, label);
  }
});

test("where the trash has no room, several customers go for good together, or none does", async () => {
  // Four questions in turn: delete, yes; for good, as the trash has no room, no; and on the second
  // try yes to both.
  const { page, dialogs } = await open("customers", { store, answers: [true, false, true, true] });
  await page.click("[data-key]", { button: "right" });
  await page.click("[data-action=select]");
  await page.click("[data-key] >> nth=1");
  const before = await records(page);
  await fill(page);
  await page.click("#bulkDelete");
  await until(() => dialogs.length > 1);
  await page.clock.runFor(200);
  assert.equal(dialogs.length, 2, dialogs.join());
  assert.match(dialogs[1]!, /سطل زباله جا ندارد.*\n.*برای همیشه/);
  // The refusal leaves both customers untouched; deleting the first before asking would show here.
  assert.deepEqual(await records(page), before);
  assert.equal(await page.locator("[data-key].selected").count(), 2);

  // The selection has survived the refusal, so the second try needs no new choice.
  await page.click("#bulkDelete");
  await page.waitForFunction(() => localStorage.getItem("customers") === "[]");
  // Even now nothing was put into the trash, not even one of the two.
  assert.equal(await page.evaluate(() => localStorage.getItem("appTrash")), null);
  assert.equal(dialogs.length, 4, dialogs.join());
});

test("a payment is taken on a phone that others' texts have filled", async () => {
  // Hours beyond 23 roll over into the following days, so each remark is an hour newer than the
  // one before and c_399 is the newest.
  const remarks = Array.from({ length: 400 }, (_, n) => ({
    ...{ id: `c_${n}`, text: "گران است ".repeat(50), deviceId: "u2", remote: true },
    at: new Date(Date.UTC(2025, 0, 1, n)).toISOString(),
  }));
  const { page, dialogs, stored } = await open("customer_view", {
    store: { ...store, ...HANDED, itemComments: { "id||1": remarks } },
  });
  await fill(page);
  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "600,000");
  await page.click("#paymentOverlay .btn-primary");
  await page.waitForFunction(() => localStorage.getItem("payments") !== "[]");
  assert.equal((await stored("payments"))[0].amount, 600_000);
  const left = (await stored("itemComments"))["id||1"];
  // Some remarks had to go, but fewer than a hundred of the 400: only as much is given up as the
  // payment needs, and the newest stays.
  assert.ok(left.length > 300 && left.length < 400, `${left.length}`);
  assert.equal(left.at(-1).id, "c_399");
  assert.deepEqual(
    dialogs.filter((text) => /حافظه/.test(text)),
    [],
  );
});
