/*
 * Drives the classic invoice sheet in a browser, alone and in turns with the modern builder, and
 * checks what reaches the store and the paper. Both builders take up the rows waiting under
 * invoice, and what is written on one page has to be found on the other. A new invoice and an edit
 * keep separate drafts; the edit=1 in the address decides which one opens, with editInvoiceId
 * naming the invoice. Most tests start through classic, which seeds customers, a job and one saved
 * invoice, then leave the page and return to see what lasted.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice } from "../../public/common/records.ts";
import { type OpenChoice, open, useBrowser } from "../browser.ts";

useBrowser();

const customers = [
  { id: "reza", name: "رضا احمدی", phone: "09120000001", address: "کرج" },
  { id: "sara", name: "سارا کریمی", phone: "09120000002" },
];
const jobs = [
  { id: "j1", customerId: "reza", title: "سیم کشی", amount: 1_000_000, status: "todo", kind: "job" },
];
/**
 * The sums agree: 2 × 50,000 less 10,000 is 90,000, 9 % of that is 8,100, and together they are
 * 98,100. The number 1007 makes 1008 the next one, and the note is there to show that an edit does
 * not lose it.
 */
const saved: Invoice = {
  id: "inv_9",
  number: 1007,
  title: "تعمیر",
  customerId: "sara",
  customerIds: ["sara"],
  customerName: "سارا کریمی",
  date: "2025-05-01",
  items: [
    { name: "کلید", price: 50_000, unit: "عدد", count: 2, qty: 2, discount: 0, note: "سفید", showNote: true },
  ],
  subtotal: 100_000,
  discount: 10_000,
  tax: 8100,
  taxPercent: 9,
  total: 98_100,
  builder: "modern",
};
/**
 * As store is written after the spread of choice, a test can replace single keys and keep the
 * other defaults.
 */
const classic = (choice: OpenChoice = {}) =>
  open("invoice_nostalgic", {
    ...choice,
    store: { customers, jobs, savedInvoices: [saved], ...choice.store },
  });

test("a new invoice asks for the builder, takes the customer and job handed over, and counts in their accounts", async () => {
  // Starts at the modern page on purpose: it has to lead to the chooser, and jobId must stay in
  // the address through both steps, or the invoice would lose its job.
  const { page, dialogs, stored } = await open("invoice_select", {
    query: "jobId=j1",
    store: {
      ...{ customers, jobs, savedInvoices: [saved], invoiceBuilderChooserHide: "" },
      ...{ invoiceCustomerId: "reza", invoiceCustomerName: "رضا احمدی", editInvoiceId: "inv_9" },
      invoice: [{ name: "کابل", price: "85,000", unit: "متر", count: 2 }],
    },
  });
  await page.waitForURL(/invoice_builder_chooser\.html\?jobId=j1/);
  await page.check("#dontShow");
  await page.click(".nostalgia");
  await page.waitForURL(/invoice_nostalgic\.html\?jobId=j1/);
  assert.equal(await page.textContent("#partySummary"), "رضا احمدی");
  // One above the saved 1007. The leftover editInvoiceId has no effect, since the address lacks
  // edit=1.
  assert.equal(await page.inputValue("#invNumber"), "1008");

  await page.fill("[name=qty]", "۲٫۵");
  await page.click("text=+ افزودن آیتم جدید");
  await page.fill("tr:last-child [name=price]", "۱۲۳۰۰");
  await page.click("#saveBtn");
  // The second row has a price but no name. The save must stop there and name the row, and pop
  // clears the message away.
  assert.match(dialogs.pop()!, /^ردیف 2 /);
  await page.fill("tr:last-child .name", "پریز");
  await page.click("#saveBtn");
  await page.locator("#jobRaiseSheet.open").waitFor();
  // Leaving the question with Escape counts as "keep": the invoice is saved with its job, and the
  // amounts stay apart.
  await page.keyboard.press("Escape");
  await page.waitForURL(/invoices_list/);

  const invoices = await stored<Invoice[]>("savedInvoices");
  const made = invoices.filter(({ id }) => id !== "inv_9");
  // 2.5 × 85,000 = 212,500 and 12,300 make 224,800. The number comes from the sheet's field and is
  // stored as text, unlike the saved 1007.
  assert.deepEqual(
    made.map(({ number, total, customerId, jobId, jobLinkChoice }) => [
      number,
      total,
      customerId,
      jobId,
      jobLinkChoice,
    ]),
    [["1008", 224_800, "reza", "j1", "keep"]],
  );
  assert.equal((await stored("invoiceSettings")).builderMode, "nostalgic");
  assert.equal(await stored("nostalgicInvoiceDraft"), null);
});

test("an edit and a new invoice keep a draft each, and what is not touched stays as it was", async () => {
  const { page, stored } = await classic({ store: { editInvoiceId: "inv_9" }, query: "edit=1" });
  assert.match((await page.textContent("#totalsBox"))!, /قابل پرداخت\s*98,100 تومان/);
  await page.fill("#invTitle", "فاکتور خدمات");
  // The same page without edit=1, which stands for a new invoice.
  const address = page.url().replace("?edit=1", "");

  await page.goto(address);
  assert.equal(await page.inputValue("#invTitle"), "فاکتور فروش");
  await page.fill(".name", "تازه");

  // Names the invoice anew before the edit is opened again, so the test does not depend on what
  // the visits before left in this key.
  await page.evaluate(() => localStorage.setItem("editInvoiceId", "inv_9"));
  await page.goto(`${address}?edit=1`);
  assert.equal(await page.inputValue("#invTitle"), "فاکتور خدمات");
  await page.click("#saveBtn");
  await page.waitForURL(/invoices_list/);
  const [invoice] = await stored<Invoice[]>("savedInvoices");
  const { title, total, discount, tax, items, customerId } = invoice!;
  // Just the title was changed, so the discount, the tax, the line's note and the customer must be
  // those of the saved invoice, although the sheet computed and wrote it anew.
  assert.deepEqual(
    { title, total, discount, tax, note: items?.[0]?.note, customerId },
    { title: "فاکتور خدمات", total: 98_100, discount: 10_000, tax: 8100, note: "سفید", customerId: "sara" },
  );

  // Saving the edit must clear its own draft and not the one of the new invoice.
  await page.goto(address);
  assert.equal(await page.inputValue(".name"), "تازه");
});

test("an invoice begun in one builder goes on in the other, and no line is lost", async () => {
  // The one answer is for the discount prompt, which opens later, on the modern page.
  const { page, stored } = await classic({
    store: { invoice: [{ name: "کابل", price: 85_000, count: 2 }] },
    answers: ["20000"],
  });
  await page.click("text=+ افزودن آیتم جدید");
  await page.fill("tr:last-child .name", "پریز");
  await page.click("#partySummary");
  await page.click("text=رضا احمدی");
  await page.click("#partyConfirmBtn");
  await page.fill("#buyerNames input", "خانه رضا");
  await page.fill("#buyerPhones input", "02634");
  await page.selectOption("#dMonth", "1");
  const address = (name: string) => new URL(name, page.url()).href;
  await page.goto(address("invoice_select.html?mode=modern"));
  // The second line has a name and no price yet; it must cross over all the same.
  assert.deepEqual(await page.locator(".line-text b").allTextContents(), ["کابل", "پریز"]);
  assert.match((await page.textContent("#partyDisplay"))!, /خانه رضا/);
  // Choosing the first month changes the month alone, and the day stays at 20.
  assert.match((await page.textContent("#invDateLabel"))!, /1404\/01\/20/);
  await page.click("#invDiscRow");

  // the catalogue adds behind what waits
  await page.evaluate(() => {
    // Reads the rows back before writing, so the new one lands behind those the builder left
    // there.
    const rows = JSON.parse(localStorage.invoice);
    localStorage.invoice = JSON.stringify([...rows, { name: "کلید", price: 1 }]);
  });
  await page.goto(address("invoice_nostalgic.html"));
  const names = await page
    .locator(".name")
    .evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));
  assert.deepEqual(names, ["کابل", "پریز", "کلید"]);
  assert.equal(await page.inputValue("#dMonth"), "1");
  // The name written for the buyer is text on the sheet; the customer chosen in the book is still
  // the same one.
  assert.equal(await page.textContent("#partySummary"), "رضا احمدی");
  assert.equal(await page.inputValue("#buyerPhones input"), "02634");
  // 170,000 for the cable, 0 for the unpriced line and 1 for the added one, less the 20,000 given
  // on the modern page, make 150,001.
  assert.match((await page.textContent("#totalsBox"))!, /قابل پرداخت\s*150,001 تومان/);

  // Both clicks run in a single call inside the page, so the second comes before the page can move
  // on. Two separate Playwright clicks would leave time for that and prove less.
  await page.evaluate(() => {
    const save = document.querySelector<HTMLElement>("#saveBtn")!;
    save.click();
    save.click();
  });
  await page.waitForURL(/invoices_list/);
  assert.equal((await stored("savedInvoices")).length, 2, "a second tap saves no second invoice");
});

test("party, catalogue items and units are picked; a preview leads back to the sheet", async () => {
  const categories = [
    { id: "f", name: "نصب", items: [{ id: "i", name: "نصب لوستر", price: 900_000, unit: "دستگاه" }] },
  ];
  const second = { id: "ali", name: "علی", phones: ["02188", "+98 912 333 4455"] };
  const { page, dialogs } = await classic({ store: { categories, customers: [...customers, second] } });
  await page.click("#partySummary");
  // Persian digits with a leading zero have to find +98 912 333 4455, so both sides must be
  // brought to one form before they are compared.
  await page.fill("#partySearch", "۰۹۱۲۳۳۳");
  assert.match((await page.textContent("#custPickList"))!, /علی/);
  await page.fill("#partySearch", "");
  await page.click("text=رضا احمدی");
  await page.click("#partyConfirmBtn");
  assert.equal(await page.inputValue("#buyerAddresses input"), "کرج");
  // what the former party left does not stay on the next one's invoice
  await page.click("#partySummary");
  await page.click("text=سارا کریمی");
  await page.click("#partyConfirmBtn");
  assert.equal(await page.inputValue("#buyerAddresses input"), "");

  // The suggestion matches a word inside the item's name, not just its beginning.
  await page.fill(".name", "لوستر");
  await page.click(".suggest button");
  assert.equal(await page.inputValue("[name=price]"), "900,000");
  await page.fill("[aria-label=واحد]", "قوطی");
  await page.click("#invNumber");
  // The complaint about an unknown unit comes after a delay once the field is left, so the clock
  // has to be moved on before dialogs is read.
  await page.clock.runFor(300);
  assert.match(dialogs.join(), /این واحد در لیست نیست/);
  await page.tap("[aria-label=واحد]");
  await page.tap("[aria-label=واحدها]");
  await page.clock.runFor(300);
  await page.click(".suggest >> text=بسته");
  assert.equal(await page.inputValue("[aria-label=واحد]"), "بسته");

  await page.selectOption("#dMonth", "1");
  // Two clicks bring the button to the settled state, as the text checked below shows.
  await page.click("#statusBtn");
  await page.click("#statusBtn");
  await page.click("#viewBtn");
  await page.waitForURL(/invoice_view/);
  await page.click("text=بازگشت به ساخت فاکتور");
  await page.waitForURL(/invoice_nostalgic/);
  assert.equal(await page.inputValue(".name"), "نصب لوستر");
  const dateAndState = async () => [await page.inputValue("#dMonth"), await page.textContent("#statusBtn")];
  assert.deepEqual(await dateAndState(), ["1", "تسویه شده"]);
  // The draft itself lasts, with its month, but after 48 hours its settled mark must be gone.
  await page.clock.fastForward("48:00:00");
  await page.reload();
  assert.deepEqual(await dateAndState(), ["1", "تسویه نشده"], "days later a new invoice is unpaid");
});

test("a draft takes over a seller and a card put right in the settings, and keeps what was written on the sheet", async () => {
  // bizPhoneIdx counts from zero, so 1 picks "026".
  const { page } = await classic({
    store: { invoiceSettings: { bizPhones: ["021", "026"], bizPhoneIdx: 1 } },
  });
  const seller = () => page.inputValue("#sellerNames input");
  assert.deepEqual([await seller(), await page.inputValue("#sellerPhones input")], ["پلمارو", "026"]);
  await page.fill("#payAccount", "777");
  await page.evaluate(() => {
    localStorage.setItem(
      "invoiceSettings",
      JSON.stringify({ bizName: "برق نور", payCard: "6037", payAccount: "1" }),
    );
  });
  await page.reload();
  // The name and the card were never touched on the sheet and follow the settings. The account was
  // typed there, so 777 wins over the 1 now in the settings.
  assert.deepEqual(
    [await seller(), await page.inputValue("#payCard"), await page.inputValue("#payAccount")],
    ["برق نور", "6037", "777"],
  );
  await page.fill(".name", "کابل");
  await page.fill("[name=price]", "1000");
  // From here on the card is the sheet's own as well, and the paper must show 5022, not 6037.
  await page.fill("#payCard", "5022");
  await page.click("#viewBtn");
  await page.waitForURL(/invoice_view/);
  await page.locator("#doc", { hasText: /برق نور.*کارت: 5022\s*حساب: 777/s }).waitFor();
});

test("a draft of an older version, which lacks later fields, goes on in the modern builder", async () => {
  // The draft has three fields and no lines, date or buyer lists. The party comes from it, while
  // the payable 170,000 comes from the row under invoice.
  const { page } = await open("invoice_select", {
    store: {
      customers,
      invoice: [{ name: "کابل", price: 85_000, count: 2 }],
      nostalgicInvoiceDraft: { title: "تعمیر", customerId: "reza", customerName: "رضا احمدی" },
    },
  });
  assert.equal(await page.textContent("#partyDisplay"), "رضا احمدی");
  assert.equal(await page.textContent("#vPayable"), "۱۷۰٬۰۰۰ تومان");
});

// The same steps with both replies to the question whether the money was received: yes books a
// payment and keeps the invoice settled, no books none and makes it unpaid.
for (const { answer, status, received } of [
  { answer: true, status: "تسویه شده", received: [1_250_000] },
  { answer: false, status: "تسویه نشده", received: [] },
]) {
  test(`a sheet marked as settled, the money ${answer ? "" : "not "}received; all that is filled in is on paper and there again`, async () => {
    // Builds a catalogue of one folder with one item. The name is the same in both catalogues, so
    // the price alone tells them apart.
    const item = (id: string, price: string) => [
      { id: `f${id}`, name: id, items: [{ id, name: "نصب لوستر", price }] },
    ];
    const { page, dialogs, stored } = await classic({
      store: {
        categories: item("official", "900,000"),
        userCategories: item("own", "1,200,000"),
        invoiceSettings: { footer: "سپاس\nضمانت یک سال", footerEnabled: true },
      },
      answers: [answer],
    });
    await page.click("#partySummary");
    await page.click("text=رضا احمدی");
    await page.click("#partyConfirmBtn");
    await page.fill(".name", "لوستر");
    // The user's own item must stand before the official one, because the click below takes the
    // first.
    assert.deepEqual(await page.locator(".suggest .muted").allTextContents(), [" — 1,200,000", " — 900,000"]);
    await page.locator(".suggest button").first().click();
    await page.click("[name=price]");
    // Dots part the thousands here and are not decimal signs, and the typing replaces the
    // suggested 1,200,000.
    await page.keyboard.type("۱.۲۵۰.۰۰۰");
    assert.equal(await page.inputValue("[name=price]"), "1,250,000");
    // Adds an entry to a list on the sheet and fills the last input, so the one already there
    // stays.
    const second = async (list: string, text: string) => {
      await page.click(`#${list} [aria-label=افزودن]`);
      await page.locator(`#${list} input`).last().fill(text);
    };
    await second("buyerNames", "شرکت نور");
    await second("buyerPhones", "02634");
    await second("buyerAddresses", "تهران");
    await second("sellerPhones", "02188");
    await page.click("#statusBtn");
    await page.click("#statusBtn");

    // Drops the invisible marks that isolate text direction (U+2068 and U+2069); left in, they
    // would break the plain text comparisons below.
    const paper = async () =>
      page
        .locator("#doc .invoice-box")
        .innerText()
        .then((text) => text.replace(/[\u2068\u2069]/g, ""));
    await page.click("#viewBtn");
    await page.waitForURL(/invoice_view/);
    assert.match(await paper(), /تسویه نشده/, "nothing has been received yet");
    await page.click("text=بازگشت به ساخت فاکتور");
    await page.waitForURL(/invoice_nostalgic/);
    await page.click("#saveBtn");
    await page.waitForURL(/invoices_list/);
    assert.match(dialogs.join(), /۱٬۲۵۰٬۰۰۰ تومان از مشتری دریافت شده/);
    const payments = await stored<{ amount: number }[] | null>("payments");
    // With the answer no, the payments key may never have been written; stored then gives null,
    // which counts as an empty list.
    assert.deepEqual(
      (payments ?? []).map(({ amount }) => amount),
      received,
    );

    const id = (await stored<Invoice[]>("savedInvoices")).find((one) => one.id !== "inv_9")!.id;
    const address = (name: string) => new URL(name, page.url()).href;
    // The id is handed over as an argument because the function runs in the page, where the test's
    // variables do not exist.
    await page.evaluate((invoice) => localStorage.setItem("viewInvoiceId", invoice), id);
    await page.goto(address("invoice_view.html"));
    const printed = await paper();
    for (const text of [
      status,
      "رضا احمدی، شرکت نور",
      "09120000001، 02634",
      "کرج، تهران",
      "02188",
      "سپاس\nضمانت یک سال",
    ]) {
      assert.ok(printed.includes(text), `${text} in ${printed}`);
    }

    await page.evaluate((invoice) => localStorage.setItem("editInvoiceId", invoice), id);
    await page.goto(address("invoice_nostalgic.html?edit=1"));
    const values = (list: string) =>
      page.locator(`#${list} input`).evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));
    // The lists must come back as separate entries, although the paper joins them into one line.
    assert.deepEqual(await values("buyerNames"), ["رضا احمدی", "شرکت نور"]);
    assert.deepEqual(await values("buyerPhones"), ["09120000001", "02634"]);
    assert.equal(await page.textContent("#statusBtn"), status);
  });
}
