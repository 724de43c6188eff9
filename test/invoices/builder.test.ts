/*
 * Drives the modern invoice page in a browser and checks that the sum on screen, the stored
 * invoice, the customer's ledger and the job's amount agree. A test seeds the store through
 * builder, works the page by its selectors and reads the outcome back with stored. Dialogs take
 * their replies from answers in order and leave their texts in dialogs, so a new step that raises
 * a dialog shifts the replies behind it. Several tests walk on to other pages over the same
 * localStorage, because drafts and edits have to survive that.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice } from "../../public/common/records.ts";
import { type OpenChoice, open, until, useBrowser } from "../browser.ts";

useBrowser();

const customers = [
  { id: "reza", name: "رضا احمدی", phone: "09120000001" },
  { id: "sara", name: "سارا کریمی", phone: "09120000002", lastAlias: "شرکت نور" },
];
/**
 * The base of the job sums below: adding 165,000 gives 1,665,000, and adding 170,000 gives
 * 1,670,000.
 */
const jobs = [
  { id: "j1", customerId: "reza", title: "سیم کشی", amount: 1_500_000, status: "todo", kind: "job" },
];
/**
 * The price is text with a comma, so the page has to parse it before it can count 85,000 × 2 =
 * 170,000.
 */
const row = { name: "کابل", price: "85,000", unit: "متر", count: 2 };
/**
 * The sums agree: 2 × 50,000 less 10,000 is 90,000. The tests also lean on what it lacks, namely a
 * job, a tax and a roundCut.
 */
const savedInvoice: Invoice = {
  id: "inv_9",
  number: "55",
  title: "تعمیر",
  customerId: "reza",
  customerIds: ["reza"],
  customerName: "رضا احمدی",
  realCustomerName: "رضا احمدی",
  date: "2025-05-01",
  dueDate: "2025-05-11",
  items: [{ name: "کلید", price: 50_000, unit: "عدد", count: 2, qty: 2, discount: 0 }],
  discount: 10_000,
  total: 90_000,
  media: [{ kind: "image", name: "x", mime: "image/png", size: 1 }],
  builder: "modern",
};
/**
 * The merged store comes after the spread of choice, or choice.store would push the defaults out.
 * Within it a key given by a test replaces the default whole: savedInvoices: [] leaves no saved
 * invoice at all.
 */
const builder = (choice: OpenChoice = {}) =>
  open("invoice_select", {
    ...choice,
    store: { customers, jobs, savedInvoices: [savedInvoice], ...choice.store },
  });
type Opened = Awaited<ReturnType<typeof builder>>;

/**
 * Give an answer just when the question about the job's amount is due. Without one the sheet is
 * not expected, and if it did open, the wait for the next page would time out.
 */
async function save({ page }: Opened, answer?: string) {
  await page.click("#invSaveBtn");
  await page.click("#saveSheet .btn-primary");
  if (answer) {
    await page.check(`[name=jobRaiseChoice][value=${answer}]`);
    await page.click("#jobRaiseSheet .btn-primary");
  }
  await page.waitForURL(/(app|invoices_list)\.html/);
}

test("an invoice from the catalogue's rows to the customer's account", async () => {
  // the catalogue writes one addition to three places
  const opened = await builder({
    store: {
      ...{ invoice: [row], invoiceDraftItems: [row], pendingInvoiceItem: row },
      savedInvoices: [savedInvoice, { ...savedInvoice, id: "inv_8", number: "۱۰۰۱" }],
    },
    answers: ["20000"],
  });
  const { page, stored } = opened;
  assert.equal(await page.locator(".inv-line").count(), 1);
  // The row waits in three keys yet must become one line. This key has to be empty after the load,
  // or the same row could be taken up again.
  assert.equal(await stored("invoiceDraftItems"), null);

  await page.click("#partyDisplay");
  await page.fill("#partySearch", "سارا");
  await page.click("#custPickList .pick-row:has-text('سارا')");
  assert.equal(await page.inputValue("#partyAlias"), "شرکت نور");
  await page.click("#partyConfirmBtn");
  assert.equal(await page.textContent("#partyDisplay"), "شرکت نور (سارا کریمی)");

  await page.click("text=آیتم جدید +");
  await page.fill("#iName", "نصب");
  // Persian digits are typed in two notations: the comma is a decimal sign here, giving 2.5, while
  // the slash in the price below parts the thousands, giving 100,000.
  await page.fill("#iCount", "۲،۵");
  await page.click("#iPrice");
  await page.keyboard.type("۱۰۰/۰۰۰");
  assert.equal(await page.inputValue("#iPrice"), "100,000");
  await page.check("#iDiscPercentMode");
  await page.fill("#iDiscPercent", "10");
  await page.click("#itemSheet .btn-primary");
  await page.click("#invDiscRow");
  // 170,000 for the row, plus 2.5 × 100,000 less 10 % = 225,000, makes 395,000; the 20,000 from
  // the prompt leaves 375,000.
  assert.equal(await page.textContent("#vPayable"), "۳۷۵٬۰۰۰ تومان");

  await save(opened);
  const invoice = (await stored<Invoice[]>("savedInvoices")).at(-1)!;
  // The number follows the highest one saved, although that is text in Persian digits: ۱۰۰۱ leads
  // to 1002, and nextNum then stands at 1003. The line's 25,000 and the invoice's 20,000 are kept
  // in separate fields.
  assert.deepEqual(
    [invoice.number, invoice.total, invoice.discount, invoice.lineDiscount, invoice.customerName],
    [1002, 375_000, 20_000, 25_000, "شرکت نور"],
  );
  const charges = await stored<{ refId: string; amount: number }[]>("ledger");
  assert.deepEqual(
    charges.filter(({ refId }) => refId === invoice.id).map(({ amount }) => amount),
    [375_000],
  );
  assert.equal(await stored("invoice"), null);
  assert.equal((await stored("invoiceSettings")).nextNum, 1003);
});

test("what the builder shows as payable is what is saved, owed and put into the job", async () => {
  const opened = await builder({
    query: "jobId=j1",
    store: { invoice: [row], invoiceSettings: { roundEnabled: true, roundAmount: 5000 } },
  });
  const { page, stored } = opened;
  const sums = async () => [await page.textContent("#vRound"), await page.textContent("#vPayable")];
  // roundAmount is taken off as it stands: 170,000 is already a multiple of 5,000 and still
  // becomes 165,000.
  assert.deepEqual(await sums(), ["۵٬۰۰۰ تومان", "۱۶۵٬۰۰۰ تومان"]);
  await save(opened, "add");
  assert.equal((await stored("jobs"))[0].amount, 1_665_000);
  const [older, invoice] = await stored<Invoice[]>("savedInvoices");
  assert.deepEqual([older?.total, invoice?.total, invoice?.roundCut], [90_000, 165_000, 5000]);

  // The rounding setting is still on, but a saved invoice without a roundCut must open at its own
  // 90,000, not at 85,000.
  await page.evaluate(() => localStorage.setItem("editInvoiceId", "inv_9"));
  await page.goto(page.url().replace(/[^/]*$/, "invoice_select.html?edit=1"));
  assert.deepEqual(await sums(), ["۰ تومان", "۹۰٬۰۰۰ تومان"]);
});

test("an edit keeps what was typed while other screens are open, and never touches the new invoice's draft", async () => {
  const opened = await builder({
    query: "edit=1",
    store: { editInvoiceId: "inv_9", invoice: [row], invoiceJobId: "j1" },
    answers: [false, "5000"],
  });
  const { page, stored } = opened;
  assert.equal(await page.textContent("#vPayable"), "۹۰٬۰۰۰ تومان");
  // invoiceJobId belongs to the draft of the new invoice, so the edit must not show that job as
  // its own.
  assert.equal(await page.textContent("#jobLinkDisplay"), "بدون اتصال به کار");
  assert.equal(await stored("invoiceEditDrafts"), null, "nothing was changed yet");
  await page.click("[aria-label='ویرایش تیتر، تاریخ و شماره']");
  await page.fill("#tTitle", "تعمیر آسانسور");
  await page.check("#swTax");
  await page.click("#titleSheet .text-btn:has-text('ذخیره')");
  await page.click("#invDiscRow");
  // Comparing the whole content catches any edited field that the reload fails to bring back, not
  // just the title, tax and discount.
  const before = await page.textContent("#mainContent");
  await page.reload();
  assert.equal(await page.textContent("#mainContent"), before);

  await save(opened);
  const invoices = await stored<Invoice[]>("savedInvoices");
  assert.equal(invoices.length, 1);
  const { number, title, total, dueDate, media } = invoices[0]!;
  // The discount is now 5,000 instead of 10,000, so 100,000 − 5,000 = 95,000, and 9 % tax makes
  // 103,550. The due date and the media were not touched and must come through the save.
  assert.deepEqual(
    [number, title, total, dueDate, media?.length],
    ["55", "تعمیر آسانسور", Math.round(95_000 * 1.09), "2025-05-11", 1],
  );
  assert.deepEqual(await stored("invoice"), [row]);
});

test("a new invoice never starts as an old one, nor with another's party or discount", async () => {
  // editInvoiceId is left over here: without edit=1 in the address it must not turn the new
  // invoice into an edit of inv_9.
  const opened = await builder({ store: { editInvoiceId: "inv_9", invoice: [row] }, answers: ["5000"] });
  const { page, stored } = opened;
  await page.click("#invDiscRow");
  assert.equal(await page.textContent("#vInvDisc"), "۵٬۰۰۰ تومان");
  await page.reload();
  assert.equal(await page.textContent("#vInvDisc"), "۵٬۰۰۰ تومان");
  // the jobs screen puts its own row in the place of the draft's
  await page.evaluate(() => {
    localStorage.setItem("invoice", JSON.stringify([{ name: "سیم کشی", price: 1_500_000, count: 1 }]));
    localStorage.setItem("invoiceJobId", "j1");
  });
  // The pattern replaces the query if there is one and otherwise matches the empty end of the
  // address, so the job id is set in both cases.
  await page.goto(page.url().replace(/\?.*|$/, "?jobId=j1"));
  // The discount belonged to the rows that were replaced, so it goes with them, and the party now
  // comes from the job.
  assert.equal(await page.textContent("#vInvDisc"), "۰ تومان");
  assert.equal(await page.textContent("#partyDisplay"), "رضا احمدی");
  await save(opened, "replace");
  assert.equal((await stored("savedInvoices")).length, 2);
  // The invoice comes to 1,500,000, the same as the job, so replacing leaves the amount as it was;
  // adding would have made it 3,000,000.
  assert.equal((await stored("jobs"))[0].amount, 1_500_000);
});

test("back on the job amount question keeps the two apart, and leaves one invoice", async () => {
  const { page, stored } = await builder({ query: "jobId=j1", store: { invoice: [row] } });
  await page.click("#invSaveBtn");
  await page.click("#saveSheet .btn-primary");
  assert.match((await page.textContent("#jobRaiseSheet"))!, /مبلغ جدید کار: ۱٬۶۷۰٬۰۰۰ تومان/);
  // Going back must not drop the save: the invoice is stored with the choice "keep", and the job
  // stays at 1,500,000.
  await page.evaluate(() => (globalThis as any).BackNav.goBack());
  await page.waitForURL(/(app|invoices_list)\.html/);
  const invoices = await stored<Invoice[]>("savedInvoices");
  assert.deepEqual(
    invoices
      .slice(1)
      .map(({ jobId, jobLinkChoice, separateCharge }) => [jobId, jobLinkChoice, separateCharge]),
    [["j1", "keep", true]],
  );
  assert.equal((await stored("jobs"))[0].amount, 1_500_000);
});

test("a tap into a line's fields changes nothing; what is typed replaces what stood there", async () => {
  const line = { ...row, price: 85_000, discount: 5000 };
  const { page } = await builder({ store: { invoice: [line] } });
  const shown = () => page.textContent(".line-text small");
  const before = await shown();
  await page.click(".line-open");
  for (const id of ["iCount", "iDisc", "iUnit", "iName"]) await page.tap(`#${id}`);
  // The page runs on Playwright's clock, so timers started by the taps fire when it is moved on.
  // Without this step a late change to a field would go unseen.
  await page.clock.runFor(300);
  await page.click("#itemSheet .btn-primary");
  assert.equal(await shown(), before);

  await page.click(".line-open");
  await page.tap("#iCount");
  await page.keyboard.type("3");
  await page.tap("#iUnit");
  await page.click("#unitSuggestBox >> text=رول");
  await page.click("#itemSheet .btn-primary");
  // The typed 3 has to replace the 2; had it been put beside it, the line would begin with 23 or
  // 32.
  assert.match((await shown())!, /^۳ رول × /);

  await page.click(".line-open");
  await page.click("#itemSheet .btn-danger");
  assert.equal(await page.locator(".inv-line").count(), 0);
});

test("whoever cuts a link, or deletes the invoice, is told what stays in the job's amount", async () => {
  // Marks the invoice as already added to the job's amount, which is what makes the page warn when
  // the link is cut.
  const inJob = { jobId: "j1", linkedJobId: "j1", jobAmountApplied: true, jobAmountMode: "add" };
  const store = { editInvoiceId: "inv_9", savedInvoices: [{ ...savedInvoice, ...inJob }] };
  // The replies in order: refuse the first cut, so the link stays; agree to the second; refuse the
  // deletion in the list.
  const { page, dialogs } = await builder({ query: "edit=1", store, answers: [false, true, false] });
  await page.click("#jobLinkClearBtn");
  await until(() => /در مبلغ کار میماند/.test(dialogs.join()));
  assert.match((await page.textContent("#jobLinkDisplay"))!, /سیم کشی/);
  await page.click("#jobLinkClearBtn");
  await page.locator("#jobLinkClearBtn").waitFor({ state: "detached" });

  // The cut was never saved, so the stored invoice is still tied to the job and the list has to
  // warn about its amount too.
  await page.goto(page.url().replace(/invoice_select.*/, "invoices_list.html"));
  await page.locator("[data-key=inv_9]").click({ button: "right" });
  await page.click("#contextMenu [data-action=delete]");
  await until(() => /سطل زباله.*در مبلغ کار میماند/s.test(dialogs.at(-1)!));
});

test("the catalogue picker adds priced items with the keypad's quantity", async () => {
  const categories = [
    { id: "f1", name: "برق", items: [{ id: "a", name: "کلید", price: "125,000", unit: "عدد" }] },
    { id: "f2", name: "سیم", parentId: "f1", items: [{ id: "b", name: "افشان" }] },
  ];
  const { page } = await builder({ store: { categories, savedInvoices: [] }, answers: [true] });
  await page.click("text=انتخاب کالا +");
  await page.click("#catalogList .pick-row:has-text('کلید')");
  assert.equal(await page.inputValue("#qtyCustomPrice"), "125,000");
  // The erase key takes away one digit: 22 becomes 2, and the point and 5 make 2.5.
  for (const key of ["2", "2", "پاک کردن", ".", "5"]) await page.click(`.keypad [aria-label="${key}"]`);
  assert.equal(await page.textContent("#qtyDisplay"), "2.5");
  await page.click("#qtySheet .btn-primary");
  assert.equal(await page.textContent("#toast"), "«کلید» به فاکتور اضافه شد");
  await page.click("#catBrowseBtn");
  await page.click("#catalogList .pick-row");
  await page.click("#catalogList .pick-row:has-text('سیم')");
  await page.click("#catalogList .pick-row:has-text('افشان')");
  await page.click("#qtySheet .btn-primary");
  // Going back climbs one level at a time, from the subfolder to its parent, the folder list and
  // the start. A title is read before the click that leaves it.
  for (const title of ["سیم", "برق", "پوشهها", "انتخاب کالا"]) {
    assert.equal(await page.textContent("#catalogTitle"), title);
    await page.click("#catalogSheet .back-btn");
  }
  // 2.5 × 125,000 = 312,500. The second item has no price, so it adds a line but no money.
  assert.equal(await page.textContent("#vPayable"), "۳۱۲٬۵۰۰ تومان");
  assert.equal(await page.locator(".inv-line").count(), 2);
});

test("on a full store nothing typed is lost: the page says so, stays, and saves once there is room", async () => {
  const opened = await builder({ store: { invoice: [row], savedInvoices: [] } });
  const { page, stored, dialogs } = opened;
  await page.evaluate(() => {
    // Fills the store to the brim: pieces start at 4,194,304 characters and are halved down to 1,
    // and the loop ends when the shift gives 0. The inner loop ends when setItem throws; the key
    // takes the current length, so each piece that fits gets a new name.
    for (let size = 1 << 22; size; size >>= 1) {
      try {
        while (true) localStorage.setItem(`filler${localStorage.length}`, "x".repeat(size));
      } catch {
        // the next smaller piece may fit
      }
    }
  });
  await page.click("text=آیتم جدید +");
  await page.fill("#iName", "نصب و راه اندازی");
  await page.fill("#iPrice", "100000");
  await page.click("#itemSheet .btn-primary");
  await until(() => /حافظه دستگاه پر است/.test(dialogs.join()));
  for (const button of ["#invBackBtn", "#invPreviewBtn"]) {
    // Emptied in place because the helper goes on pushing to this same array; the message read
    // next is then from this button.
    dialogs.length = 0;
    await page.click(button);
    assert.match(dialogs.at(-1)!, /حافظه دستگاه پر است/);
  }
  await page.click("#invSaveBtn");
  dialogs.length = 0;
  await page.click("#saveSheet .btn-primary");
  await until(() => dialogs.length);
  assert.match(page.url(), /invoice_select/);
  // The failed save must leave both lines on the page and no half-written invoice in the store.
  assert.deepEqual([await page.locator(".inv-line").count(), await stored("savedInvoices")], [2, []]);

  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith("filler")) localStorage.removeItem(key);
  });
  await save(opened);
  // 170,000 for the row and 100,000 for the line typed while the store was full.
  assert.deepEqual(
    (await stored<Invoice[]>("savedInvoices")).map(({ total }) => total),
    [270_000],
  );
});

test("a rial invoice goes from one builder to the other, is saved as it is sent, and edited after it", async () => {
  const { page, stored } = await builder({
    store: {
      ...{ savedInvoices: [], jobs: [] },
      invoice: [row],
      invoiceCustomerId: "sara",
      invoiceSettings: { currency: "ریال" },
    },
  });
  // the catalogue's prices are toman
  assert.equal(await page.textContent("#vPayable"), "۱٬۷۰۰٬۰۰۰ ریال");
  const address = (name: string) => new URL(name, page.url()).href;
  // The draft has to hold its own currency: with the setting now on toman, the pages below must
  // still show rial.
  await page.evaluate(() => localStorage.setItem("invoiceSettings", JSON.stringify({ currency: "تومان" })));
  for (const name of [
    "invoice_nostalgic.html",
    "invoice_select.html?mode=modern",
    "invoice_nostalgic.html",
  ]) {
    await page.goto(address(name));
    assert.match((await page.textContent("#mainContent"))!, /قابل پرداخت\s*(1,700,000|۱٬۷۰۰٬۰۰۰) ریال/, name);
  }
  assert.equal(await page.inputValue("[name=price]"), "850,000");

  await page.click("#viewBtn");
  await page.waitForURL(/invoice_view/);
  // Stands in for the Android bridge and keeps the printed HTML where the test can read it.
  await page.evaluate("AndroidShare.printHtml = (name, html) => { window.printed = html; }");
  const print = async () => {
    await page.click("#exportButton");
    await page.click("text=چاپ / ذخیره PDF");
    await page.waitForFunction("window.printed");
    assert.match(await page.evaluate<string>("printed"), /۱٬۷۰۰٬۰۰۰ ریال/);
  };
  await print();
  await print();
  const [invoice, ...others] = await stored<Invoice[]>("savedInvoices");
  // Printing saves the invoice, and printing twice must still leave one.
  assert.deepEqual(
    [invoice?.total, invoice?.currency, invoice?.customerId, others],
    [1_700_000, "ریال", "sara", []],
  );
  const owed = async () => (await stored<{ amount: number }[]>("ledger")).map(({ amount }) => amount);
  // The ledger is kept in toman whatever the invoice's currency: 1,700,000 rial are owed as
  // 170,000.
  assert.deepEqual(await owed(), [170_000]);

  await page.click("text=بازگشت به ساخت فاکتور");
  await page.waitForURL(/invoice_nostalgic.*edit=1/);
  await page.fill("[name=qty]", "3");
  await page.click("#saveBtn");
  await page.waitForURL(/invoices_list/);
  await page.locator("#invoiceList", { hasText: "۲۵۵٬۰۰۰ تومان" }).waitFor();
  // Three pieces at 85,000 toman are 255,000. The edit rewrites the one charge; a second beside it
  // would bill the customer twice.
  assert.deepEqual([(await stored("savedInvoices")).length, await owed()], [1, [255_000]]);
});
