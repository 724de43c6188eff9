/*
 * Exercises the invoice view and the invoice list in a browser, from paging and printing to
 * payments, job links, previews and filters. Tests build invoices with bill, seed them through
 * start, act on the page, then check the screen, the recorded dialogs and the store. The invoice
 * to show is chosen by the stored viewInvoiceId, and native sharing is watched by replacing
 * functions on AndroidShare before the click that uses them.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice } from "../../public/common/records.ts";
import { type OpenChoice, open, until, useBrowser } from "../browser.ts";

useBrowser();

const customers = [{ id: "reza", name: "رضا احمدی", phone: "0912" }];
/**
 * The second job belongs to sara, so a job picker for reza's invoice has something to leave out.
 */
const jobs = [
  { id: "j1", customerId: "reza", title: "سیم کشی", amount: 1_000_000, status: "todo", kind: "job" },
  { id: "j2", customerId: "sara", title: "کار دیگری", status: "todo", kind: "job" },
];
/**
 * One line of 300,000 for reza, with nothing paid. The overrides are spread last and total is not
 * computed, so a test that changes items must give a matching total if it depends on the sum.
 */
const bill = (id: string, more: Partial<Invoice> = {}): Invoice => ({
  id,
  number: id,
  title: `فاکتور ${id}`,
  customerId: "reza",
  customerIds: ["reza"],
  customerName: "رضا احمدی",
  date: "2025-05-01",
  items: [{ name: "کلید", price: 300_000, unit: "عدد", count: 1, qty: 1, discount: 0 }],
  total: 300_000,
  separateCharge: true,
  accountingMode: "separate",
  builder: "modern",
  ...more,
});
/**
 * The merged store comes after the spread of choice, which would otherwise replace it whole.
 * Inside it choice.store is last, so a test can add keys or swap the shared ones, as jobs: []
 * does.
 */
const start = (name: string, savedInvoices: Invoice[], choice: OpenChoice = {}) =>
  open(name, { ...choice, store: { customers, jobs, savedInvoices, ...choice.store } });

test("a long invoice lies on sheets: each row once, the sums on the last, printed as shown", async () => {
  // Descriptions repeat 0 to 8 times, so rows differ in height and pages cannot be filled by
  // counting rows alone. The number in each name, the second word, later proves that no row was
  // lost, doubled or moved.
  const items = Array.from({ length: 80 }, (_, i) => ({
    name: `ردیف ${i + 1} ${"شرح بلند ".repeat(i % 9)}`,
    price: 1000,
    unit: "عدد",
    count: 1,
    qty: 1,
    discount: 0,
  }));
  for (const template of ["simple", "official", "a5_card"]) {
    const { page, context } = await start("invoice_view", [bill("7", { items, total: 80_000 })], {
      store: { viewInvoiceId: "7", invoiceSettings: { template, payInfo: "کارت: 6037" } },
    });
    // Table templates hold the name in the second cell, block templates in a bold heading; the
    // selector accepts either, so one check serves all three templates.
    const rows = await page
      .locator(".a4-page .inv-items :is(tbody:first-of-type td:nth-child(2), .inv-block > b)")
      .allTextContents();
    assert.deepEqual(
      rows.map((name) => Number(name.split(" ")[1])),
      items.map((_, i) => i + 1),
    );
    const sheets = page.locator(".a4-page");
    const count = await sheets.count();
    for (const once of ["قابل پرداخت", "6037"]) assert.equal(await page.getByText(once).count(), 1, once);
    // The s flag lets the dot cross line breaks. The payable sum has to stand on the last sheet,
    // followed by its page number, for example "3 / 3" when there are three sheets.
    assert.match((await sheets.last().textContent())!, new RegExp(`قابل پرداخت.*${count} / ${count}`, "s"));

    await page.evaluate("AndroidShare.printHtml = (name, html) => { window.printed = [name, html]; }");
    await page.click("#exportButton");
    await page.click("text=چاپ / ذخیره PDF");
    const [name, html] = await page.evaluate<[string, string]>("printed");
    assert.equal(name, "فاکتور #7");
    // The HTML handed to the bridge is laid out in a page of its own, so it must bring along every
    // style it needs to give the same number of sheets.
    const paper = await context.newPage();
    await paper.setContent(html);
    // the page prints itself where the phone cannot
    for (const printing of [paper, page]) {
      const printed = await printing.pdf({ preferCSSPageSize: true });
      // Latin1 turns each byte into one character, so the PDF can be searched as text. The word
      // boundary keeps "/Type /Pages", the page tree, from being counted as a page.
      assert.equal(printed.toString("latin1").match(/\/Type\s*\/Page\b/g)?.length, count);
    }
  }
});

test("the invoice becomes one picture; when that fails, it stays as it was and can be printed", async () => {
  // The ampersand and angle brackets would break the picture's markup if they were put in
  // unescaped.
  const line = { name: "کلید & <پریز>", price: 1000, unit: "عدد", count: 1, qty: 1, discount: 0 };
  const items = Array.from({ length: 30 }, () => line);
  const { page, dialogs } = await start("invoice_view", [bill("7", { items })], {
    store: { viewInvoiceId: "7" },
  });
  // The stub returns "x" as the saved path, which is why the first dialog asserted below ends with
  // it.
  await page.evaluate("AndroidShare.saveToAppFolder = (...file) => { window.saved = file; return 'x'; }");
  const picture = async (label: string) => {
    await page.click("#exportButton");
    await page.click(`text=${label}`);
  };
  await picture("ذخیره تصویر");
  await page.waitForFunction("window.saved");
  // Decoding the saved address proves that it is a readable image and gives its real size. This
  // has to happen before decode is replaced further down, since the test uses the same method.
  const [folder, name, width, height] = await page.evaluate(async () => {
    const [folder, name, address] = (window as unknown as { saved: string[] }).saved;
    const image = new Image();
    image.src = address!;
    await image.decode();
    return [folder, name, image.width, image.height];
  });
  assert.deepEqual([folder, name, width], ["Invoices", "فاکتور_7.png", 1588]);
  assert.ok(Number(height) > 2 * 2246, "all sheets, below each other");

  const before = await page.innerHTML("#doc");
  // From here each decode rejects, which makes the second picture fail. Accepting the offer to
  // print must then reach printHtml, and the document's markup must equal the copy taken just
  // before.
  await page.evaluate("Image.prototype.decode = () => Promise.reject(new Error('no room'))");
  await page.evaluate("AndroidShare.printHtml = () => { window.printed = true; }");
  await picture("ارسال تصویر");
  await page.waitForFunction("window.printed");
  assert.deepEqual(dialogs, ["تصویر فاکتور ذخیره شد:\nx", "ثبت تصویر از قالب ممکن نشد.\nچاپ سیستم باز شود؟"]);
  assert.equal(await page.innerHTML("#doc"), before);
});

test("a payment that forgives the rest settles the invoice, and can be corrected", async () => {
  const { page, dialogs, stored } = await start("invoice_view", [bill("7")], {
    store: { viewInvoiceId: "7" },
    answers: ["200000"],
  });
  // Of 300,000 only 250,000 is paid and the rest is marked as a discount, so 250,000 + 50,000
  // closes the invoice.
  await page.click("#bottomButtons .btn-primary");
  await page.uncheck("#payFull");
  await page.fill("#payAmount", "250000");
  await page.check("[name=payRest][value=discount]");
  await page.click("#payOverlay .btn-primary");
  assert.match((await page.textContent("#doc"))!, /تسویه (شده|با تخفیف)/);
  const [invoice] = await stored<Invoice[]>("savedInvoices");
  assert.deepEqual([invoice?.paidAmount, invoice?.settledDiscount], [250_000, 50_000]);

  // With a payment on record the same button corrects it: it prompts for a new amount, and 200,000
  // replaces the 250,000 rather than being added to it.
  await page.click("#bottomButtons .btn-primary");
  assert.deepEqual(dialogs, ["تسویه ثبت شد.", "مبلغ جدید (تومان)", "پرداخت ویرایش شد."]);
  assert.equal((await stored("savedInvoices"))[0].paidAmount, 200_000);
});

test("what is paid beyond an invoice is its customer's credit; nobody has none", async () => {
  // Both rounds pay 350,000 on a 300,000 invoice. With a customer the whole payment is kept and
  // 50,000 of it is credit; without one nobody can hold the credit, so just the 300,000 owed is
  // recorded.
  for (const [customerId, said] of [
    ["reza", "تسویه ثبت شد.\nمازاد بهعنوان بستانکاری لحاظ شد."],
    ["", "تسویه ثبت شد.\nفاکتور مشتری ندارد؛ فقط باقیمانده آن (۳۰۰٬۰۰۰ تومان) ثبت شد."],
  ] as const) {
    const party = { customerId, customerIds: customerId ? [customerId] : [] };
    const { page, dialogs, stored } = await start("invoice_view", [bill("7", party)], {
      store: { viewInvoiceId: "7", jobs: [] },
      answers: ["320000"],
    });
    await page.click("#bottomButtons .btn-primary");
    await page.uncheck("#payFull");
    await page.fill("#payAmount", "350000");
    await page.click("#payOverlay .btn-primary");
    // Taking the dialogs out also empties the array, so the correction's prompt is at index 0
    // again.
    assert.deepEqual(dialogs.splice(0), [said]);
    const amount = async () => (await stored("payments"))[0].amount;
    assert.equal(await amount(), customerId ? 350_000 : 300_000);
    if (!customerId) continue;

    await page.click("#bottomButtons .btn-primary");
    assert.equal(dialogs[0], "مبلغ جدید (تومان)\n۵۰٬۰۰۰ تومان از این مبلغ بستانکاری مشتری است.");
    // The answer replaces the whole payment, credit included: 320,000 leaves 20,000 above the
    // invoice's total.
    assert.equal(await amount(), 320_000);
  }
});

test("a payment over two invoices is corrected on one of them", async () => {
  // One payment of 600,000 is split evenly over both invoices. Neither bill is seeded with a
  // paidAmount, so the 300,000 expected on invoice 8 has to come from its allocation.
  const shares = ["7", "8"].map((refId) => ({ type: "invoice", refId, amount: 300_000 }));
  const payment = { id: "p", customerId: "reza", amount: 600_000, date: "2025-05-02", allocations: shares };
  const { page, dialogs, stored } = await start("invoice_view", [bill("7"), bill("8")], {
    store: { viewInvoiceId: "7", jobs: [], payments: [payment] },
    answers: ["200000"],
  });
  await page.click("#bottomButtons .btn-primary");
  // The prompt names the whole payment and this invoice's share, because the new amount applies to
  // the share alone.
  assert.match(dialogs[0]!, /^مبلغ جدید برای این فاکتور \(تومان\)\n.*۶۰۰٬۰۰۰ تومان.*۳۰۰٬۰۰۰ تومان/);
  const paid = (await stored<Invoice[]>("savedInvoices")).map(({ paidAmount }) => paidAmount);
  assert.deepEqual(paid, [200_000, 300_000]);
});

test("an invoice is linked to one of its customer's jobs, and deleted", async () => {
  const { page, dialogs, stored } = await start("invoice_view", [bill("7")], {
    store: { viewInvoiceId: "7" },
  });
  await page.click("#moreButton");
  await page.click("text=اتصال به کار");
  // Just j1 is offered, since j2 has another customer.
  assert.equal(await page.locator("#jobLinkList input").count(), 1);
  await page.check("#jobLinkList input");
  await page.click("#jobLinkConfirmBtn");
  await page.click("#jobRaiseSheet .btn-primary");
  await until(() => dialogs.length);
  assert.deepEqual(dialogs, ["اتصال و محاسبه حساب انجام شد"]);
  // Linking raises the job by the invoice's total: 1,000,000 + 300,000.
  assert.equal((await stored("jobs"))[0].amount, 1_300_000);

  await page.click("#moreButton");
  await page.click("text=حذف فاکتور");
  // Deleting leads to the list; waiting for that page keeps the store from being read too early.
  await page.waitForURL(/invoices_list/);
  assert.deepEqual(await stored("savedInvoices"), []);
});

test("a builder's preview is shown for its own id alone, and leads back", async () => {
  const { page } = await start("invoice_view", [bill("7")], { store: { viewInvoiceId: "gone" } });
  // Session storage belongs to the tab and survives a reload, so the preview is there on both
  // loads. The first still asks for "gone" and must report it missing instead of falling back to
  // the preview.
  await page.evaluate(
    (text) => sessionStorage.setItem("previewInvoice", text),
    JSON.stringify(bill("preview")),
  );
  await page.reload();
  assert.match((await page.textContent("#doc"))!, /فاکتور پیدا نشد\..*gone/s);
  await page.evaluate(() => localStorage.setItem("viewInvoiceId", "preview"));
  await page.reload();
  assert.ok(await page.locator("#moreButton").isHidden());
  await page.click("text=بازگشت به ساخت فاکتور");
  await page.waitForURL(/invoice_select/);
  // Going back uses the preview up, so it cannot turn up again later.
  assert.equal(await page.evaluate(() => sessionStorage.getItem("previewInvoice")), null);
});

test("the list tells what is due and what is paid, and narrows, searches and sorts by it", async () => {
  const nobody = { customerId: "", customerIds: [], customerName: "" };
  // Each invoice stands for one state. "late" and "today" differ by one day to pin the overdue
  // limit, "settled" closes by 200,000 + 100,000, and "empty" has neither sum nor date.
  const savedInvoices = [
    bill("late", { dueDate: "2025-06-09", number: 1502 }),
    bill("today", { dueDate: "2025-06-10", total: 500_000, date: "2025-05-09" }),
    bill("part", { ...nobody, dueDate: "2025-06-01", paidAmount: 1000 }),
    bill("settled", { ...nobody, paidAmount: 200_000, settledDiscount: 100_000 }),
    bill("empty", { total: 0, date: "" }),
  ];
  const { page, stored } = await start("invoices_list", savedInvoices, { query: "filter=overdue" });
  const shown = () =>
    page
      .locator("#invoiceList [data-key]")
      .evaluateAll((rows) => rows.map((r) => (r as HTMLElement).dataset.key));
  assert.deepEqual(await shown(), ["late"]);
  // A part payment puts "part" under partial and not overdue, although its card carries both
  // badges. In "all" the newest date comes first, equal dates keep their stored order, and the
  // undated one is last.
  for (const [filter, ids] of Object.entries({
    unpaid: ["today", "empty"],
    partial: ["part"],
    paid: ["settled"],
    all: ["today", "late", "part", "settled", "empty"],
  })) {
    await page.click(`#filterChips [data-f=${filter}]`);
    assert.deepEqual(await shown(), ids, filter);
  }
  const badges = await page.locator("#invoiceList .inv-card-head").allTextContents();
  assert.match(badges[2]!, /سررسید گذشته\s+پرداخت جزئی/);
  assert.match(badges[3]!, /بسته\s+تسویه با تخفیف/);

  await page.click("#searchToggle");
  await page.fill("#searchInput", "بدون طرف");
  assert.deepEqual(await shown(), ["part", "settled"]);
  // Persian digits match the stored 1502, and a piece of the number is enough.
  await page.fill("#searchInput", "۵۰۲");
  assert.deepEqual(await shown(), ["late"]);
  await page.click("#searchToggle");
  // Closing the search brings all five back. After four taps, those with a customer come before
  // those without, each group in stored order.
  for (let taps = 0; taps < 4; taps++) await page.click("#sortToggle");
  assert.deepEqual(await shown(), ["late", "today", "empty", "part", "settled"]);

  await page.locator("[data-key=late]").click({ button: "right" });
  await page.click("#contextMenu [data-action=delete]");
  await page.locator("[data-key=late]").waitFor({ state: "detached" });
  assert.deepEqual(await shown(), ["today", "empty", "part", "settled"]);
  assert.equal((await stored("savedInvoices")).length, 4);
});

// Without the bridge the browser prints by itself; a receipt must come out as a single page in
// each thermal template.
test("a plain browser prints a receipt on one strip", async () => {
  for (const template of ["thermal80", "thermal58", "thermal_min"]) {
    const store = { viewInvoiceId: "7", invoiceSettings: { template } };
    const { page } = await start("invoice_view", [bill("7")], { bridge: false, store });
    await page.locator(".inv-thermal").waitFor();
    const paper = (await page.pdf({ preferCSSPageSize: true })).toString("latin1");
    assert.equal(paper.match(/\/Type\s*\/Page\b/g)?.length, 1, template);
  }
});
