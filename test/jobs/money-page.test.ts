/*
 * Follows a job's money through the page: price, payments, linked invoices, discount, cancelling
 * and a change of customer. The tests click through the sheets as a user would and then work out
 * from the stored ledger, jobs and payments whether the sums still agree. The first one is a
 * single long account in which a step builds on the balance left by the one before, so its steps
 * can't be reordered.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

test("a job's money from the deposit to the last toman, and its end", async () => {
  // Belongs to nobody yet, so it can be offered to the job of a customer who is made only during
  // the test.
  const invoice = { id: "inv_1", title: "لوازم برقی", customerId: "", total: 500_000, date: "2025-06-09" };
  const { page, stored, dialogs } = await open("jobs", { store: { savedInvoices: [invoice] } });
  // Charges less payments and discounts, without voided rows, for the first customer. A result
  // below zero is credit. The ledger is read anew on each call.
  const owed = async () => {
    const [customer] = await stored<Customer[]>("customers");
    const sum = (rows: LedgerEntry[], type: string) =>
      rows.reduce((total, row) => total + (row.type === type && !row.voided ? row.amount : 0), 0);
    const rows = (await stored<LedgerEntry[]>("ledger")).filter((row) => row.customerId === customer?.id);
    return sum(rows, "charge") - sum(rows, "payment") - sum(rows, "discount");
  };
  const profile = page.locator("#jobProfile");
  const pay = async (amount: string) => {
    await profile.getByText("+ ثبت پرداخت").click();
    await page.locator("#jobPayAmount").fill(amount);
    // The exact match tells this button from "+ ثبت پرداخت" on the profile.
    await page.locator("#jobPayOverlay").getByText("ثبت پرداخت", { exact: true }).click();
  };
  // Linking asks whether the invoice raises the job's amount; the answer is the text of the button
  // to press.
  const link = async (answer: string) => {
    await profile.getByText("اتصال به فاکتور").click();
    await page.locator("#invoicePicker").getByText("لوازم برقی").click();
    await page.locator("#jobRaiseSheet").getByText(answer, { exact: true }).click();
  };

  await page.click("#newJob");
  await page.locator("[name=customerName]").fill("رضا");
  await page.getByPlaceholder("عنوان کار *").fill("تابلو برق");
  await page.locator("#jobFormSheet").getByText("ذخیره", { exact: true }).click();
  await page.locator(".job-tile").click();
  // Typed in Persian digits, and paid before the job has a price. The 2,000,000 that follow leave
  // 1,700,000 owed.
  await pay("۳۰۰۰۰۰");
  await page.locator(".amount-box [name=amount]").fill("2000000");
  await page.getByText("ذخیره مبلغ").click();
  assert.equal(await owed(), 1_700_000);

  await link("ذخیره");
  assert.equal(await owed(), 2_200_000);
  // The invoice is linked already with its 500,000, so going through the picker again and backing
  // out must leave 2,200,000.
  await link("انصراف");
  assert.equal(await owed(), 2_200_000, "nothing is charged twice");

  await pay("2300000");
  // The message about the credit may come after the click returns. As long as there is no dialog
  // the pattern is tried on undefined, which doesn't match.
  await until(() => /بستانکاری/.test(dialogs.at(-1)!));
  assert.equal(await owed(), -100_000);
  await profile.getByText("دریافتی").click();
  // The payment of 300,000 has a card too, so the card is found by its amount, in Persian digits
  // and separators as the sheet shows it.
  await page.locator("#jobPaymentsSheet .card", { hasText: "۲٬۳۰۰٬۰۰۰" }).getByText("ویرایش").click();
  await page.locator("#jobPayAmount").fill("1000000");
  await page.getByText("ذخیره تغییرات").click();
  await profile.getByText("باقیمانده").click();
  // The job stands at 2,500,000 and 300,000 + 1,000,000 are paid, so 1,200,000 becomes the
  // discount and the balance 0.
  await page.getByText("تبدیل به تخفیف").click();
  await page.locator("#jobRemainPanel").getByText("تأیید").click();
  await profile.getByText("تسویه با تخفیف").first().waitFor();
  assert.equal(await owed(), 0);

  // cancelling the profile keeps what the customer's account holds the other half of
  await profile.getByText("انصراف").click();
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, 2_500_000);
  await page.locator(".job-tile").getByText("تسویه با تخفیف").waitFor();

  await page.locator(".job-tile").click();
  await profile.getByText("وضعیت کار").click();
  await page.locator("#jobStatusSheet").getByText("کنسل").click();
  // The job's own 2,000,000 and the discount no longer count: 500,000 for the invoice less
  // 1,300,000 paid is -800,000.
  assert.equal(await owed(), -800_000, "the invoice stays, the rest is credit");
});

test("a job's own money goes with it to another customer, and the user hears of what stays", async () => {
  const customers = [
    { id: "reza", name: "رضا" },
    { id: "sara", name: "سارا" },
  ];
  const jobs = ["یک", "دو"].map((title) => {
    const amount = 1_000_000;
    return { id: title, customerId: "reza", title, amount, status: "todo", scheduledAt: "2025-06-10" };
  });
  const share = (refId: string, amount: number) => ({ type: "job", refId, amount });
  const receipt = { customerId: "reza", date: "2025-06-10", method: "cash" };
  // Payment p is for the first job alone and can move with it. Payment q is shared by both jobs,
  // so it has to stay with Reza, including the 200,000 meant for the job that leaves.
  const payments = [
    { ...receipt, id: "p", amount: 400_000, allocations: [share("یک", 400_000)] },
    { ...receipt, id: "q", amount: 500_000, allocations: [share("یک", 200_000), share("دو", 300_000)] },
  ];
  const { page, stored, dialogs } = await open("jobs", { store: { customers, jobs, payments } });
  await page.locator(".job-tile", { hasText: "یک" }).click();
  await page.locator("#jobProfile").getByRole("button", { name: "مشتری رضا" }).click();
  const sheet = page.locator("#jobCustomerSheet");
  // Only the start of the name, so that Sara is picked from the suggestions and not by a full
  // match.
  await sheet.locator("[name=customerName]").fill("سار");
  await sheet.locator(".suggestions button").click();
  await sheet.getByText("ذخیره", { exact: true }).click();
  await until(() => dialogs.length);
  // The escapes are the Unicode isolates around the name, which keep its direction from disturbing
  // the sentence.
  assert.match(dialogs[0]!, /^۲۰۰٬۰۰۰ تومان از دریافتی این کار .* بستانکاری \u2068رضا\u2069 ماند\.$/);
  const owners = (await stored<Payment[]>("payments")).map(({ customerId }) => customerId);
  assert.deepEqual(owners, ["sara", "reza"]);
});

test("a new invoice for a job takes its customer along, not the last one's", async () => {
  const customers = [{ id: "c_1", name: "رضا" }];
  const jobs = [{ id: "j1", title: "تابلو", customerId: "c_1", amount: 900_000, description: "طبقه دوم" }];
  // What an invoice for another customer has left in storage. The job's customer must replace it.
  const left = { invoiceCustomerId: "c_2", invoiceCustomerName: "علی", invoiceCustomerAlias: "آقا" };
  const { page } = await open("jobs", { store: { customers, jobs, ...left }, query: "open=j1" });
  await page.locator("#jobProfile").getByText("صدور فاکتور").click();
  await page.waitForURL(/invoice_select\.html\?jobId=j1/);
  await page.getByText("رضا").first().waitFor();
  await page.getByText("تابلو").first().waitFor();
  // Counting doesn't wait, so it comes after the job's own customer and title have appeared; on an
  // empty page it would pass for nothing.
  assert.equal(await page.getByText("علی", { exact: true }).count(), 0);
});

test("an amount typed but not stored yet counts when an invoice is linked", async () => {
  const jobs = [{ id: "j1", title: "تابلو", customerId: "c_1" }];
  const savedInvoices = [{ id: "i", title: "لوازم", customerId: "c_1", total: 500_000, date: "2025-06-09" }];
  const store = { customers: [{ id: "c_1", name: "رضا" }], jobs, savedInvoices };
  const { page, stored } = await open("jobs", { store, query: "open=j1" });
  // Filled in but not saved. Linking has to take up this 2,000,000 first, or the stored amount
  // would come to 500,000 alone.
  await page.locator(".amount-box [name=amount]").fill("۲۰۰۰۰۰۰");
  await page.locator("#jobProfile").getByText("اتصال به فاکتور").click();
  await page.locator("#invoicePicker").getByText("لوازم").click();
  await page.locator("#jobRaiseSheet").getByText("ذخیره", { exact: true }).click();
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, 2_500_000);
});

test("saving the amount sheet as it opened keeps what an invoice has made of a contract's job", async () => {
  const store = {
    customers: [{ id: "c_1", name: "رضا" }],
    jobs: [{ id: "j1", title: "تابلو", customerId: "c_1", amount: 1_500_000, contractPrice: true }],
  };
  const { page, stored } = await open("jobs", { store, query: "open=j1" });
  const profile = page.locator("#jobProfile");
  await profile.getByText("مبلغ کل").click();
  // The job has contractPrice set and yet an amount of 1,500,000, so the box opens unticked.
  // Saving the sheet untouched must then keep the amount.
  assert.equal(await page.locator("#jobAmountSheet [name=contractPrice]").isChecked(), false);
  await page.locator("#jobAmountSheet").getByText("ذخیره", { exact: true }).click();
  await page.locator("#jobAmountSheet").waitFor({ state: "hidden" });
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, 1_500_000);
});

test("a price typed and taken back leaves a job that was worth less than nothing as it was", async () => {
  const link = { jobId: "j1", linkedJobId: "j1", jobAmountMode: "add", jobAmountApplied: true };
  const invoice = { id: "i", customerId: "c_1", total: 150_000, date: "2025-06-09", ...link };
  // The amount can't go below 0, so the missing 50,000 stand beside it as shortfall. The cancel
  // has to bring back both, not just the 0.
  const job = { id: "j1", title: "تابلو", customerId: "c_1", amount: 0, shortfall: 50_000 };
  const store = {
    customers: [{ id: "c_1", name: "رضا" }],
    jobs: [{ ...job, invoiceParts: [{ id: "i", total: 150_000 }] }],
    savedInvoices: [invoice],
  };
  const { page, stored } = await open("jobs", { store, query: "open=j1" });
  await page.locator(".amount-box [name=amount]").fill("700000");
  await page.getByText("ذخیره مبلغ").click();
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, 700_000);
  await page.locator("#jobProfile").getByText("انصراف", { exact: true }).click();
  await page.locator("#jobProfile").waitFor({ state: "detached" });
  // Passed as a string because Accounting exists in the page and not in this module. The account
  // has to come out even again, with nothing left of the 700,000.
  assert.equal(await page.evaluate(`Accounting.repairCustomer({ id: "c_1" }).net`), 0);
});
