/*
 * Plays through the catalogue pages in a browser: the list with its menus, the forms for items,
 * and the page of a single item. The official list is stored under categories and the user's own
 * under userCategories, and wageSpace says which of the two is open. The tests click as a user
 * would, then compare the names on the page, the dialogs that came up and what was stored. The
 * dialogs are compared in order, so an extra question fails a test too.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import type { CatalogFolder } from "../../public/common/records.ts";
import { open, useBrowser } from "../browser.ts";
import { fullCatalogue } from "../full-store.ts";

useBrowser();

/**
 * The first item's name holds a tag and quotes, which must show up as plain text wherever a page
 * writes it.
 */
const cats = (): CatalogFolder[] => [
  { id: "f1", parentId: null, name: "کلید", items: [{ id: "i1", name: '<b>"تکپل"', price: "85,000" }] },
  { id: "f2", parentId: null, name: "لوستر", items: [] },
];
/**
 * Names are read from the b elements, so a name that was put in as markup would add one of its own
 * and spoil the list.
 */
const names = (page: Page) => page.locator(".fm-list b").allTextContents();
const bar = async (page: Page) => (await page.locator("#bottomButtons").innerText()).split(/\s*\n\s*/);
const tap = (page: Page, action: string, id?: string) =>
  page.click(`[data-fm-action="${action}"]${id ? `[data-id="${id}"]` : ""}`);
/**
 * The menu has to be opened on the card first. The action is then looked for inside the menu
 * alone, as a button elsewhere on the page may carry the same one.
 */
const menu = async (page: Page, id: string, action: string) => {
  await tap(page, "ctx", id);
  await page.click(`#fmContextMenu [data-fm-action="${action}"]`);
};

test("a user reads the official list, marks what he likes, and copies it", async () => {
  const { page, dialogs, stored } = await open("category_manager", { store: { categories: cats() } });
  assert.deepEqual(await bar(page), ["لیست رسمی فقطخواندنی · نگهداشتن روی آیتم برای منو"]);
  await tap(page, "open-folder", "f1");
  assert.deepEqual(await names(page), ['<b>"تکپل"']);
  await tap(page, "ctx", "i1");
  // In the official list the menu has nothing that would change the item: no edit, cut or delete.
  assert.deepEqual(await page.locator("#fmContextMenu button").allTextContents(), [
    "علامتگذاری",
    "مشاهده",
    "🧾 افزودن به فاکتور",
    "➕ افزودن به فضای من",
    "علاقهمندی",
  ]);
  await page.click('#fmContextMenu [data-fm-action="favorite"]');
  await menu(page, "i1", "copy-to-mine");
  await tap(page, "go-up");
  // The favourites stand before the folders at the top, and the count of one comes from the mark
  // just set.
  assert.deepEqual(await names(page), ["مورد علاقهها", "کلید", "لوستر"]);
  assert.equal(await page.locator(".fm-list small").first().textContent(), "1 آیتم");
  assert.deepEqual(dialogs, ["به علاقهمندیهای شما اضافه شد (محلی)", "آیتم به فضای من اضافه شد."]);
  await tap(page, "space-mine");
  assert.deepEqual(await names(page), ["مورد علاقهها", "وارد شده از لیست رسمی"]);

  // Going straight to a form with an official item set as the open one must not get round the
  // rule: both forms tell the user and lead back to the list.
  for (const form of ["new_item", "edit_item"]) {
    await page.evaluate(() => {
      Object.assign(localStorage, {
        wageSpace: "main",
        openFolderSpace: "main",
        openFolder: "f1",
        openItemId: "i1",
      });
    });
    // Emptied so that the match below sees the message of this form and not an earlier dialog.
    dialogs.length = 0;
    await page.goto(page.url().replace(/[^/]+$/, `${form}.html`));
    await page.waitForURL(/category_manager/);
    assert.match(dialogs.join(), /^در لیست رسمی امکان ویرایش/);
  }
  // Neither the favourite nor the copy has left a trace in the official list.
  assert.deepEqual(await stored("categories"), cats());
});

test("folders are made, moved, deleted and brought back to where the user was", async () => {
  const store = { userCategories: cats(), wageSpace: "mine" };
  const { page, dialogs, stored } = await open("category_manager", { store });
  await tap(page, "new-folder");
  // A blank name is refused and the form stays open, so the next lines can fill in the same field
  // again.
  await page.fill("#fmFolderEditName", "  ");
  await page.click("#fmFolderEditSave");
  await page.fill("#fmFolderEditName", "پریز");
  await page.click("#fmFolderEditSave");
  await menu(page, "f1", "cut");
  await tap(page, "open-folder", "f2");
  await tap(page, "paste");
  await tap(page, "toggle-select-mode");
  // Escape plays the part of going back: the first press ends the selection, and the next one
  // leaves the folder.
  await page.keyboard.press("Escape");
  assert.deepEqual(await names(page), ["کلید"], "back first ends the selection");
  // The page's clock is moved on by half a second, so that the second press does not follow right
  // on the first.
  await page.clock.runFor(500);
  await page.keyboard.press("Escape");
  // Three names are the favourites, the new folder and f2. The moved f1 now lies inside f2 and no
  // longer shows at the top.
  await page.waitForFunction(() => document.querySelectorAll(".fm-list b").length === 3);
  assert.deepEqual(await names(page), ["مورد علاقهها", "پریز", "لوستر"]);
  await menu(page, "f2", "delete");
  await page.locator("[data-id=f2]").first().waitFor({ state: "detached" });
  assert.deepEqual(await names(page), ["مورد علاقهها", "پریز"]);
  // f2 takes the folder that was moved into it along, so of three stored folders just the new one
  // is left.
  assert.equal((await stored<CatalogFolder[]>("userCategories")).length, 1);
  assert.deepEqual(dialogs, [
    "نام پوشه را وارد کنید",
    "برای انتقال آماده است — پوشه مقصد را باز کنید و بچسبانید.",
    "انتقال انجام شد: 1 مورد.",
    "به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)",
  ]);
});

test("an item is added and edited, and the list shows it in its folder", async () => {
  // The list starts inside the empty folder f2, and the one prepared answer goes to the question
  // for the new unit.
  const store = { userCategories: cats(), wageSpace: "mine", openFolder: "f2" };
  const { page, stored, dialogs } = await open("category_manager", { store, answers: ["حلقه"] });
  await tap(page, "new-item");
  await page.fill("#itemName", "نصب");
  await page.fill("#itemPrice", "۱۵۰۰۰۰۰");
  await page.click("[title=واحدها]");
  await page.click("text=افزودن واحد جدید");
  // Both clicks happen in one go, before the page can leave. The locator for the small text
  // accepts a single match, so an item saved twice would fail there.
  await page.evaluate(() => {
    const save = document.querySelector<HTMLElement>("#saveItem")!;
    save.click();
    save.click();
  });
  await page.click(".fm-list [data-fm-action=ctx]");
  assert.match(String(await page.locator(".fm-list small").textContent()), /^1,500,000 تومان \/ حلقه$/);
  await page.click("#fmContextMenu [data-fm-action=edit-item]");
  await page.click("[title=ماشینحساب]");
  // The last key takes a digit away instead of multiplying: 7 and 000 make 7000, and × leaves 700,
  // the price expected below.
  for (const key of ["7", "000", "×"]) await page.click(`.calculator-keys >> text="${key}"`);
  await page.click("text=تایید");
  await page.fill("#itemDesc", "با قاب");
  await page.click("#saveItem");
  await page.waitForSelector(".fm-list small");
  // The id is made when saving and cannot be known here, so it is taken out before comparing. The
  // description is stored twice, as desc and as note.
  const { id, favorite, ...item } = (await stored<CatalogFolder[]>("userCategories"))[1]!.items![0]!;
  assert.deepEqual(item, {
    name: "نصب",
    price: "700",
    unit: "حلقه",
    desc: "با قاب",
    note: "با قاب",
    image: null,
  });
  assert.deepEqual(dialogs, ["واحد جدید:"], "what is saved is not asked about");
});

test("an item takes comments, price tips and the way to an invoice", async () => {
  // This comment is filed under the folder's and the item's name, not under an id, and has to
  // appear on the item's page all the same.
  const old = { id: "c1", text: "قدیمی", author: "م", at: "2020-01-01", reactions: {} };
  const { page, dialogs, stored } = await open("item_view", {
    store: {
      userCategories: cats(),
      wageSpace: "mine",
      openItemId: "i1",
      itemViewTab: "prices",
      itemComments: { 'کلید||<b>"تکپل"': [old] },
    },
    answers: [false],
  });
  // Sent while the field is still empty, which brings the first of the two dialogs checked at the
  // end.
  await page.click("#sendTip");
  await page.fill("#tipPrice", "۹۰۰۰۰");
  await page.click("#sendTip");
  await page.click("text=👍");
  // The s flag lets the dot run over line breaks, as the price and the reaction stand on different
  // lines.
  assert.match(await page.locator("#itemFeedback article").innerText(), /90,000 تومان.*👍 1/s);
  await page.click("[data-tab=comments]");
  await page.fill("#commentText", "خوب");
  await page.click("#sendComment");
  await page.locator("article", { hasText: "قدیمی" }).locator("text=🔥").click();
  // The older comment stays first, and the reaction went to that one, so a single chip is active.
  assert.deepEqual(await page.locator("#itemFeedback .item-description").allTextContents(), ["قدیمی", "خوب"]);
  assert.equal(await page.locator("#itemFeedback .chip.active").innerText(), "🔥 1");

  await page.click("#itemToInvoice");
  assert.equal(await page.inputValue("#invoicePrice"), "85,000");
  // Persian digits and decimal sign are typed in; the row must hold the number 2.5, and the price
  // 85,000 as a number as well.
  await page.fill("#invoiceCount", "۲٫۵");
  await page.click("#addToInvoiceSheet .btn-primary");
  const [row] = await stored<any[]>("invoice");
  assert.deepEqual(
    [row.name, row.price, row.count, row.unit, row.itemId],
    ['<b>"تکپل"', 85_000, 2.5, "عدد", "i1"],
  );
  assert.deepEqual(dialogs, ["یک قیمت معتبر وارد کنید", "به فاکتور اضافه شد.\nرفتن به ساخت فاکتور؟"]);
});

test("a search through 3,000 items answers at once", async () => {
  const { page } = await open("category_manager", { store: { categories: fullCatalogue() } });
  // Input and count happen in one call inside the page, so no timer can run between them: the
  // result must be drawn before the event handler returns.
  const drawn = await page.evaluate(() => {
    const input = document.querySelector<HTMLInputElement>("#fmSearchInput")!;
    input.value = "نوع";
    input.dispatchEvent(new Event("input", { bubbles: true }));
    return document.querySelectorAll("[data-fm-card]").length;
  });
  // Far fewer cards than there are items may be drawn, but more than a handful, so that the list
  // is not simply empty.
  assert.ok(drawn > 5 && drawn < 60, String(drawn));
});

test("first prices go into one folder, and the list opens it", async () => {
  const { page, dialogs, stored } = await open("category_manager", {
    store: { wageSpace: "mine" },
    answers: Array(3).fill("عمومی"),
  });
  // Every round starts outside a folder, so each save asks for a folder name and gets the same
  // answer. Three questions must still end in one folder with three items.
  for (const name of ["کلید", "پریز", "لوستر"]) {
    await tap(page, "new-item");
    await page.fill("#itemName", name);
    await page.click("#saveItem");
    // Seeing the name proves that the list has opened the folder the item went into.
    await page.getByText(name, { exact: true }).waitFor();
    // the next one begins at the top again
    await tap(page, "go-up");
  }
  assert.equal(dialogs.length, 3);
  const folders = await stored<CatalogFolder[]>("userCategories");
  assert.deepEqual(
    folders.map(({ name, items }) => [name, items?.length]),
    [["عمومی", 3]],
  );
});
