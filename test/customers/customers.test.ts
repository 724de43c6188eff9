/*
 * Drives the customer list page in a browser, from sorting and search to the form, the trash and
 * the import of contacts. Each test opens the page on a store of its own, acts with clicks and
 * typed text, and then compares the names that are drawn, the messages collected in `dialogs` or
 * the records read back with `stored`. `dialogs` grows through a test, so a check on it depends on
 * the steps before it. The shared sample customers are stored in an order that neither direction
 * of sorting gives, so a list that was left unsorted would show.
 */
import assert from "node:assert/strict";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, phoneFolder, until, useBrowser } from "../browser.ts";
import { fullStore } from "../full-store.ts";

useBrowser();

/**
 * The records differ on purpose: one has a list of numbers and an old alias, one a single number
 * with a picture and tags, and one a name with markup in it. That last name has to come out as
 * plain text.
 */
const customers = [
  {
    id: "c_1",
    name: "پروین",
    phone: "0911",
    phones: ["0911", "0922"],
    address: "کرج",
    notes: "",
    lastAlias: "شرکت",
  },
  { id: "c_2", name: "آرش", phone: "0933", image: "data:image/png;base64,xx", tags: ["vip"] },
  { id: "c_3", name: "<b>یاسر</b>", phone: "", favorite: true },
];
/**
 * A favourite's star is part of the text that is read here. If markup in a name were taken as
 * HTML, its inner `<b>` would match as well and the list would hold one entry too many. Nothing is
 * waited for: the names are those drawn at this moment.
 */
const names = (page: Page) => page.locator("#customerList [data-key] b").allTextContents();
/**
 * The right click stands for a long press. Playwright refuses a click that matches several rows,
 * so `name` must occur in one row only.
 */
const hold = async (page: Page, name: string, action: string) => {
  await page.locator("[data-key]", { hasText: name }).click({ button: "right" });
  await page.click(`#contextMenu [data-action=${action}]`);
};

test("the list is sorted, searched and shown in three ways, and remembers how", async () => {
  const { page } = await open("customers", { store: { customers } });
  assert.deepEqual(await names(page), ["★ <b>یاسر</b>", "آرش", "پروین"]);
  await page.click("#sortToggle");
  // Only the other names change places; the favourite keeps the top in both directions.
  assert.deepEqual(await names(page), ["★ <b>یاسر</b>", "پروین", "آرش"]);
  await page.click("#viewToggle");
  // Nothing but storage outlives the reload, so the order and the grid must both have been saved.
  await page.reload();
  assert.deepEqual(await names(page), ["★ <b>یاسر</b>", "پروین", "آرش"]);
  assert.equal(await page.locator("#customerList").getAttribute("data-view"), "grid");

  await page.click("#searchToggle");
  // The address is searched too, but of several numbers only the first: 0922 is the second one of
  // a customer and finds nobody.
  for (const [text, found] of [
    ["کرج", ["پروین"]],
    ["0922", []],
    ["0933", ["آرش"]],
  ] as const) {
    await page.fill("#searchInput", text);
    assert.deepEqual(await names(page), found);
  }
  await page.fill("#searchInput", "هیچ");
  assert.equal(await page.locator("#customerList").innerText(), "نتیجهای پیدا نشد.");
  await page.click("#searchBar button");
  assert.equal((await names(page)).length, 3);
});

test("a customer is added and edited, and what the form does not show is kept", async () => {
  // The query opens the form without a click on the page.
  const { page, dialogs, stored } = await open("customers", { store: { customers }, query: "action=new" });
  await page.waitForSelector("#customerOverlay.open");
  await page.click("text=ذخیره");
  assert.deepEqual(dialogs, ["نام مشتری را وارد کنید"]);
  // The spaces around the name are cut off, and those inside the number below go too, while its
  // +98 stays as typed.
  await page.fill("#customerName", " نو ");
  await page.fill("#customerPhonesBox input", "+98 912 111 2233");
  await page.click("text=ذخیره");
  // A new customer is stored at the end, so the two that are edited below keep the first places.
  const [made] = (await stored<any[]>("customers")).slice(-1);
  assert.match(made.id, /^c_\d+_\d+$/);
  assert.deepEqual([made.name, made.phones, made.phone], ["نو", ["+989121112233"], "+989121112233"]);

  await hold(page, "پروین", "edit");
  assert.equal(await page.inputValue("#customerAlias"), "شرکت");
  // The field was filled from `lastAlias`, since the record has no `alias`. Emptying it stores an
  // empty `alias` and leaves `lastAlias` alone, so that both can be told apart afterwards.
  await page.fill("#customerAlias", "");
  // This takes off 0911. The single `phone` must follow the list and become 0922.
  await page.locator(".phone-row button").first().click();
  await page.click("text=ذخیره");
  await hold(page, "آرش", "edit");
  await page.click("#removeCustomerPhoto");
  await page.click("text=ذخیره");
  const [parvin, arash] = await stored<any[]>("customers");
  assert.deepEqual(
    [parvin.phones, parvin.phone, parvin.alias, parvin.lastAlias],
    [["0922"], "0922", "", "شرکت"],
  );
  // The tags have no field in the form and must survive it. The record had only `phone`; saving
  // gives it a `phones` list with that number.
  assert.deepEqual([arash.id, arash.image, arash.tags, arash.phones], ["c_2", "", ["vip"], ["0933"]]);
});

test("the profile's edit action opens the form once", async () => {
  // The index counts from zero and is stored as text, so "1" is the second customer.
  const { page } = await open("customers", { store: { customers, editCustomerIndex: "1" } });
  await page.waitForSelector("#customerOverlay.open");
  assert.equal(await page.inputValue("#customerName"), "آرش");
  // The key is used up by opening the form; if it stayed, the next visit would open the form
  // again.
  assert.equal(await page.evaluate(() => localStorage.getItem("editCustomerIndex")), null);
});

test("a full store keeps the form open and the list as it was", async () => {
  const { page, dialogs, stored } = await open("customers", { store: { customers } });
  await page.click("#newCustomer");
  await page.fill("#customerName", "نو");
  // Writing is broken only now, after the page has loaded with its customers. From here on each
  // `setItem` of the page throws as a full store does.
  await page.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException("full", "QuotaExceededError");
    };
  });
  await page.click("text=ذخیره");
  assert.deepEqual(dialogs, ["ذخیره نشد! فضای ذخیرهسازی پر شده."]);
  assert.equal(await page.locator("#customerOverlay.open").count(), 1);
  await page.click("#customerOverlay >> text=انصراف");
  await page.click("#importContacts");
  await page.click("#contactPickAll");
  await page.click("#contactPickConfirm");
  // The first message came from the form and the second from the import. A third would mean that
  // success was reported after the failure.
  assert.equal(dialogs.length, 2, "no word of contacts added");
  assert.equal((await names(page)).length, 3);
  assert.equal((await stored<any[]>("customers")).length, 3);
});

test("selected customers go to the trash with their ledger rows, the hidden ones too", async () => {
  const row = { type: "charge", amount: 5, date: "2025-01-01" };
  const ledger = [
    { id: "l1", customerId: "c_1", ...row },
    { id: "l2", customerId: "c_2", ...row },
    { ...row, id: "l3", customerId: "c_2", type: "payment", amount: 7 },
  ];
  const { page, dialogs, stored } = await open("customers", { store: { customers, ledger } });
  await hold(page, "پروین", "select");
  await page.keyboard.press("Escape");
  assert.ok(await page.locator("#bulkBar").isHidden(), "back ends the selection and stays on the page");
  await hold(page, "پروین", "select");
  // While a selection is on, a plain click adds the row to it.
  await page.locator("[data-key]", { hasText: "یاسر" }).click();
  assert.equal(await page.innerText("#bulkCount"), "۲ انتخابشده");
  await page.setViewportSize({ width: 320, height: 740 });
  assert.ok((await page.locator("#bulkCount").boundingBox())!.height < 32, "the count stands in one line");
  await page.click("#searchToggle");
  // The search hides both selected customers and shows only the one that is not selected. The
  // deletion has to go by the selection and not by what is drawn.
  await page.fill("#searchInput", "آرش");
  // The deletion needs this global, which may appear later than the list does.
  await page.waitForFunction(() => "AppTrash" in window);
  await page.click("#bulkDelete");
  assert.deepEqual(dialogs, ["2 مشتری به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)"]);
  assert.deepEqual(
    (await stored<any[]>("customers")).map(({ id }) => id),
    ["c_2"],
  );
  // Ledger rows are marked as voided and stay in the store. Only l1 belongs to a deleted customer.
  assert.deepEqual(
    (await stored<any[]>("ledger")).map(({ voided }) => !!voided),
    [true, false, false],
  );
  assert.equal((await stored<any[]>("appTrash")).length, 2);
  await hold(page, "آرش", "delete");
  // The 7 is the payment l3; the charge of 5 is not money received.
  assert.match(dialogs[1]!, /۷ تومان دریافتی این مشتری هم با او از حسابها و گزارشها حذف میشود/);
  assert.match(await page.innerText("#customerList"), /هنوز مشتری ثبت نکردی/);
});

test("contacts are chosen from the phone's own, and a second import finds them all there", async () => {
  const { page, dialogs, stored } = await open("customers");
  await page.click("#importContacts");
  await page.fill("#contactPickSearch", "صفری");
  // "All" means all that the search shows, which is one contact here. The choice outlasts the
  // change of the search, so the click on a second row makes two.
  await page.click("#contactPickAll");
  await page.fill("#contactPickSearch", "");
  await page.locator(".contact-row", { hasText: "اکبر" }).click();
  for (let again = 0; again < 2; again++) {
    // The second round picks all five contacts: three are new, and the two from the first round
    // are counted as duplicates.
    if (again) {
      await page.click("#importContacts");
      await page.click("#contactPickAll");
    }
    await page.click("#contactPickConfirm");
  }
  assert.deepEqual(dialogs, ["2 مخاطب اضافه شد.", "3 مخاطب اضافه شد.\n2 تکراری رد شد."]);
  assert.deepEqual(
    (await stored<any[]>("customers")).slice(0, 2).map(({ name, phone }) => [name, phone]),
    [
      ["لیلا صفری", "09350001003"],
      ["اکبر نجاری", "09120001001"],
    ],
  );
  await page.click("#exportAll");
  // Five pieces mean four seams between cards, so five customers were written: two from the first
  // import and three from the second.
  const file = await readFile(join(phoneFolder(), "Pelmaro/Contacts/pelmaro-customers.vcf"), "utf8");
  assert.equal(file.split("END:VCARD\r\nBEGIN:VCARD").length, 5);
});

test("the standard plugin's answers end the import, or pass it on to vCard files", async () => {
  const { page, dialogs } = await open("customers", { bridge: false, answers: [true, false] });
  // contacts of null stand for a plugin that cannot read them
  const withPlugin = (state: string, contacts: unknown) =>
    page.evaluate(`PhonePlugins = { Contacts: {
      requestPermissions: async () => ({ contacts: "${state}" }),
      getContacts: async () => ({ contacts: [...${JSON.stringify(contacts)}] }),
    } }`);
  // Waits for the newest message, so two calls in a row need different texts; the same text would
  // be met before the page had answered.
  const says = async (text: string) => {
    await page.click("#importContacts");
    await until(() => dialogs.at(-1) === text);
  };
  await withPlugin("denied", []);
  await says("اجازه دسترسی به مخاطبین داده نشد. از تنظیمات گوشی اجازه بده.");
  await withPlugin("granted", []);
  await says("مخاطبی در گوشی پیدا نشد.");

  await withPlugin("granted", null);
  // Listening starts before the click, or the event could be missed.
  const chooser = page.waitForEvent("filechooser");
  await says("دسترسی مستقیم به مخاطبین فعال نشد. فایل vCard مخاطبین را انتخاب کنید؟");
  const card = Buffer.from("BEGIN:VCARD\nFN:رضا\nTEL:09 1\nEND:VCARD");
  const file = (name: string) => ({ name, mimeType: "text/vcard", buffer: card });
  // Both files hold the same card, so one contact is added and the other counted as a duplicate.
  await (await chooser).setFiles([file("a.vcf"), file("b.vcf")]);
  await page.waitForSelector("[data-key]");
  assert.equal(dialogs.at(-1), "1 مخاطب از فایل اضافه شد.\n1 تکراری.");

  const given = [
    { name: { display: null, given: "سارا" }, phones: [{ number: "0 9" }], postalAddresses: [] },
  ];
  await withPlugin("granted", given);
  await page.click("#importContacts");
  assert.equal((await page.innerText(".contact-row")).replace(/\s+/g, ""), "سارا09");
});

test("a long list is drawn in portions, and searched whole", async () => {
  const { page } = await open("customers", {
    store: fullStore({ customers: 800, jobsEach: 0, invoicesEach: 0 }),
  });
  assert.ok((await names(page)).length < 200);
  // Each scroll to the end may bring one more portion, so it is repeated until all 800 rows are
  // there.
  await until(async () => {
    await page.evaluate(() => scrollTo(0, document.body.scrollHeight));
    return (await names(page)).length === 800;
  });
  await page.click("#searchToggle");
  await page.fill("#searchInput", "پلاک 799");
  assert.equal((await names(page)).length, 1);
});
