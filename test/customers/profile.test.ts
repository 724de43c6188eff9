/*
 * Follows a customer's money on the profile page: payments are entered, changed and deleted in the
 * browser, and the balance, the dialogs and the stored records must agree afterwards. All tests
 * but the last start from one shared store in which the customer owes 1,000,000 toman, made up of
 * two jobs and an invoice. Once the payment overlay is gone, the store can be read. The later
 * tests cover the photographed slip, finding and calling the customer, and how an advance is shown
 * after it has paid a job.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

const customers = [
  { id: "sara", name: "سارا", phone: "0935 000" },
  { id: "reza", name: "رضا", phones: ["0912 111", "0912 222"], phone: "0912 111" },
];
/**
 * The dates decide the order of payment: old is from January, the invoice from February and new
 * from March, so the invoice falls between the two jobs.
 */
const jobs: Partial<Job>[] = [
  {
    id: "old",
    customerId: "reza",
    title: "سیم کشی",
    amount: 300_000,
    scheduledAt: "2025-01-01",
    status: "done",
  },
  {
    id: "new",
    customerId: "reza",
    title: "نصب لوستر",
    amount: 200_000,
    scheduledAt: "2025-03-01",
    status: "todo",
  },
];
const savedInvoices: Partial<Invoice>[] = [
  {
    id: "inv",
    number: 7,
    customerId: "reza",
    customerName: "رضا",
    total: 500_000,
    date: "2025-02-01",
    items: [],
  },
];
/**
 * viewCustomer is a position in customers, kept as text: "1" is reza. Expected balances below rest
 * on these amounts, 300,000 + 200,000 + 500,000.
 */
const store = { customers, jobs, savedInvoices, payments: [], ledger: [], viewCustomer: "1" };
/**
 * A voided entry can still stand in the ledger, so a plain count by type would include payments
 * that no longer hold.
 */
const active = (rows: LedgerEntry[], type: string) => rows.filter((row) => row.type === type && !row.voided);

test("a payment fills the oldest debts, and the account follows", async () => {
  const { page, dialogs, stored } = await open("customer_view", { store });
  const balance = page.locator(".sum-card").first();
  assert.match(await balance.innerText(), /۱٬۰۰۰٬۰۰۰ تومان\s+مانده \(بدهکار\)/);

  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "600000");
  // Of 600,000 the older job takes its full 300,000 and the invoice the other 300,000 of its
  // 500,000; nothing reaches the March job, so it has no line.
  assert.deepEqual(await page.locator(".alloc-line .amount").allInnerTexts(), [
    "۳۰۰٬۰۰۰ تومان",
    "۳۰۰٬۰۰۰ تومان",
  ]);
  // The invoice's missing 200,000 is forgiven, which leaves 1,000,000 - 600,000 - 200,000 =
  // 200,000 owed.
  await page.getByText("مابقی تخفیف / تسویه").click();
  // The text matches more than one element, and a click on several matches would throw; last picks
  // the one furthest down in the document.
  await page.getByText("ثبت واریزی").last().click();
  await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
  // splice(0) hands over the dialogs and empties the array, so the next check sees only what came
  // after.
  assert.deepEqual(dialogs.splice(0), ["واریزی ثبت شد."]);
  assert.match(await balance.innerText(), /۲۰۰٬۰۰۰ تومان/);
  const [payment] = await stored<Payment[]>("payments");
  // No date was typed, so this is the day the form filled in by itself.
  assert.equal(payment?.date, "2025-06-10");
  assert.deepEqual(
    payment?.allocations?.map((share) => [share.refId, share.amount, share.settlement, share.discountAmount]),
    [
      ["old", 300_000, "full", 0],
      ["inv", 300_000, "discount", 200_000],
    ],
  );

  // what is over becomes credit when so chosen
  await page.click("#newPaymentBtn");
  // Only 200,000 is still owed, so 50,000 is left over and the balance changes sides.
  await page.fill("#paymentAmount", "250000");
  await page.getByText("بستانکار مشتری").click();
  await page.getByText("ثبت واریزی").last().click();
  await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
  assert.deepEqual(dialogs.splice(0), ["واریزی ثبت شد.\nمازاد بهعنوان بستانکاری لحاظ شد."]);
  assert.match(await balance.innerText(), /۵۰٬۰۰۰ تومان\s+مانده \(بستانکار\)/);

  // and a deposit with no debt open is credit without a choice
  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "70000");
  await page.getByText("ثبت واریزی").last().click();
  await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
  assert.match(await balance.innerText(), /۱۲۰٬۰۰۰ تومان\s+مانده \(بستانکار\)/);
  // Neither surplus may be booked as a bonus: 50,000 + 70,000 stands as credit of 120,000.
  assert.deepEqual(active(await stored("ledger"), "bonus"), []);
});

test("a payment is changed, moved to the trash, and deleted for good", async () => {
  const { page, dialogs, stored } = await open("customer_view", { store });
  const balance = page.locator(".sum-card").first();
  const pay = async (amount: string) => {
    await page.click("#newPaymentBtn");
    await page.fill("#paymentAmount", amount);
    await page.getByText("ثبت واریزی").last().click();
    await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
    // Clears the messages of this payment, as the test looks at balances and records instead.
    dialogs.length = 0;
  };
  await pay("400000");
  await page.click("[data-tab=payments]");
  await page.click("#tabContent article");
  // The edit replaces the amount and adds nothing to it: with 100,000 in place of 400,000 the debt
  // is 900,000.
  await page.fill("#editPayAmount", "100000");
  await page.getByRole("button", { name: "ذخیره" }).click();
  assert.match(await balance.innerText(), /۹۰۰٬۰۰۰ تومان/);
  await page.click("#tabContent article");
  await page.getByRole("button", { name: "حذف واریزی" }).click();
  assert.match(await balance.innerText(), /۱٬۰۰۰٬۰۰۰ تومان/);
  // The deleted payment is kept as one entry in the trash, while the debt is back at its full
  // height.
  assert.equal((await stored("appTrash")).length, 1);

  // A second payment is deleted by the other way, from the list of receipts, and must also bring
  // the debt back to 1,000,000.
  await pay("400000");
  await page.getByText("کل دریافتی").click();
  await page.locator("#receiptsOverlay").getByRole("button", { name: "حذف" }).click();
  assert.match(await page.locator("#receiptsOverlay").innerText(), /واریزی ثبت نشده/);
  assert.match(await balance.innerText(), /۱٬۰۰۰٬۰۰۰ تومان/);
  assert.deepEqual(await stored("payments"), []);
});

test("a payment on one invoice, its rest forgiven", async () => {
  const { page, dialogs, stored } = await open("customer_view", { store });
  await page.click("[data-tab=invoices]");
  await page.click(".inv-card", { button: "right" });
  await page.getByRole("button", { name: "ثبت / اصلاح پرداخت" }).click();
  // A locator looks its element up at each use, so this one also serves the overlay that is opened
  // a second time below.
  const amount = page.locator("#invPayAmount");
  assert.equal(await amount.inputValue(), "500,000");
  await amount.fill("400000");
  // 400,000 is less than the invoice's 500,000, so the box for the full sum may not stay ticked.
  assert.equal(await page.isChecked("#invPayFull"), false);
  await page.getByText("مابقی تخفیف داده شد").click();
  await page.getByRole("button", { name: "ذخیره" }).click();
  await page.waitForFunction(() => !document.querySelector("#invPayOverlay"));
  assert.deepEqual(dialogs, ["پرداخت ثبت شد."]);
  assert.match(await page.innerText(".inv-card"), /تسویه با تخفیف/);
  // The forgiven 100,000 has a ledger entry of its own and is not added to the payment, whose
  // amount stays at 400,000.
  assert.equal(active(await stored("ledger"), "discount")[0]?.amount, 100_000);
  const [payment] = await stored<Payment[]>("payments");
  assert.deepEqual([payment?.amount, payment?.note, payment?.method], [400_000, "پرداخت فاکتور 7", "cash"]);

  // nothing is left of it to pay
  await page.click(".inv-card", { button: "right" });
  await page.getByRole("button", { name: "ثبت / اصلاح پرداخت" }).click();
  await page.getByText("تسویه کل مبلغ").click();
  await amount.fill("400000");
  await page.getByRole("button", { name: "ذخیره" }).click();
  // The dialogs were not cleared, so the last one is awaited; the refused sum must leave the first
  // payment as the only one.
  await until(() => dialogs.at(-1) === "مبلغ معتبر وارد کنید");
  assert.equal((await stored("payments")).length, 1);
});

test("the photographed slip goes to the media store and stays with its payment", async () => {
  const { page, stored } = await open("customer_view", { store });
  // A screenshot is a real PNG at hand, which the picture editor can decode.
  const photo = { name: "slip.png", mimeType: "image/png", buffer: await page.screenshot() };
  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "50000");
  await page.setInputFiles("#paymentOverlay input[type=file]", photo);
  await page.getByRole("button", { name: "تأیید" }).click();
  await page.waitForSelector("#paymentOverlay .proof-picture[src^=blob]");
  await page.getByText("ثبت واریزی").last().click();
  await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
  const [payment] = await stored<Payment[]>("payments");
  // The payment holds a reference beginning with media: and not the picture's data; its ledger
  // entry must carry the same one.
  assert.match(payment?.proofImage ?? "", /^media:/);
  assert.equal(active(await stored("ledger"), "payment")[0]?.proofImage, payment?.proofImage);
  await page.click("[data-tab=payments]");
  // A click on the row opens the edit form, as an earlier test uses it, so a click on the picture
  // must open the viewer and stop there.
  await page.click("#tabContent .proof-picture[src^=blob]");
  await page.waitForSelector("#pelmaroMediaViewer");
  assert.equal(await page.locator("#editPayOverlay").count(), 0);
});

test("the profile finds its customer, and calls him", async () => {
  // With two customers the positions are 0 and 1, so "2" points behind the end: a message, then
  // back to the list.
  const lost = await open("customer_view", { store: { ...store, viewCustomer: "2" } });
  await lost.page.waitForURL(/customers/);
  assert.deepEqual(lost.dialogs, ["مشتری پیدا نشد"]);

  // The single answer false dismisses the question that comes up because this customer has two
  // numbers.
  const { page, dialogs } = await open("customer_view", { store, answers: [false] });
  await page.click("#callCustomerBtn");
  assert.deepEqual(dialogs, ["کدام شماره؟\n1) 0912 111\n2) 0912 222"]);
  // the list has changed under the open page: it stays with its customer
  await page.evaluate(() => {
    const all = JSON.parse(localStorage.getItem("customers")!);
    // Dropping the first customer moves reza from position 1 to 0. A page that trusted the old
    // position would find nobody there.
    localStorage.setItem("customers", JSON.stringify(all.slice(1)));
    // The browser sends no storage event to the window that made the change, so the page is told
    // by hand.
    dispatchEvent(new Event("pelmaro-data-changed"));
  });
  await page.click("#editCustomerBtn");
  await page.waitForURL(/customers/);
  assert.equal(await page.evaluate(() => localStorage.getItem("viewCustomer")), "0");
});

test("an advance that has since paid a job names it, and a direction mark in its title turns no amount", async () => {
  // U+202E turns the text after it from right to left. The isolate marks expected around the
  // title, U+2068 and U+2069, end its effect before the amount.
  const title = "نصب \u202eLED";
  const { page } = await open("customer_view", {
    store: {
      customers: [customers[0]],
      jobs: [{ id: "j", title, customerId: customers[0]!.id, amount: 500_000, status: "done" }],
      payments: [
        { id: "p", customerId: customers[0]!.id, amount: 200_000, date: "2025-06-01", ledgerId: "led_p" },
      ],
      ledger: [
        {
          id: "led_p",
          paymentId: "p",
          type: "payment",
          customerId: customers[0]!.id,
          amount: 200_000,
          date: "2025-06-01",
        },
      ],
      viewCustomer: "0",
    },
  });
  await page.click("[data-tab=payments]");
  // The advance of 200,000 names no job until this call spends it on the 500,000 job.
  await page.evaluate((id) => (globalThis as any).Accounting.applyCustomerCredit(id), customers[0]!.id);
  await page.evaluate("refreshPage()");
  await page.getByText(`کار \u2068${title}\u2069 ۲۰۰٬۰۰۰ تومان`).waitFor();
  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "100000");
  // 500,000 - 200,000 leaves 300,000; the 100,000 being typed is not yet taken off.
  await page.getByText(`\u2068${title}\u2069 — مانده ۳۰۰٬۰۰۰ تومان`).waitFor();
});
