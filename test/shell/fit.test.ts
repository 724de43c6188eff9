/*
 * Lays pages out on screens 320 to 360 pixels wide and measures what the browser really draws:
 * sideways scrolling, sums outside their box, numbers and dates torn over lines, controls that are
 * covered or cut off. The records at the top are shared, so a test that needs others spreads them
 * into a new store and leaves them unchanged. Later tests go through `narrow`, which shrinks the
 * window before it loads the page under test, so the layout starts at the small width. The
 * measuring callbacks run inside the page and can use nothing from this module's scope.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const name = "شرکت تأسیسات برقی و ساختمانی محمدرضا عبدالحسینزاده خراسانی و برادران";
const amount = 987_654_321_000;
const unbroken = "آپارتمانسازیبدونفاصلهخیلیطولانیبرایآزمایشعرض";
const customer = { id: "c1", name, phone: "09121112233", address: name, alias: name };
const item = { name, price: amount, unit: "دستگاه", count: 3, qty: 3, discount: 0 };
/**
 * The job and the invoice hang on the customer by the id c1. The invoice's total is the item's
 * price times its quantity of 3, that is 2,962,962,963,000.
 */
const store = {
  customers: [customer],
  jobs: [{ id: "j1", customerId: "c1", title: name, amount, status: "todo", scheduledAt: "2025-06-10" }],
  savedInvoices: [
    {
      id: "i1",
      number: 7,
      customerId: "c1",
      customerName: name,
      title: name,
      total: 3 * amount,
      items: [item],
    },
  ],
  payments: [],
  ledger: [],
  invoice: [item],
  viewCustomer: "0",
};

/** Sums that leave their box or the screen, or whose digits are torn over two lines. */
const misplaced = () =>
  [...document.querySelectorAll<HTMLElement>(".amount, .sum")].flatMap((sum) => {
    // A range is set by offsets within a text node, and a sum may be spread over nested elements,
    // so the text nodes are visited one by one.
    const text = document.createTreeWalker(sum, NodeFilter.SHOW_TEXT);
    const faults: string[] = [];
    while (text.nextNode()) {
      const { data } = text.currentNode as Text;
      // One run takes Latin or Persian digits with their separators: "۱٬۲۰۰ ت" gives a run of five
      // characters, and the unit after it may wrap without being a fault.
      for (const { index, 0: digits } of data.matchAll(/[\d۰-۹٬,]+/g)) {
        const range = document.createRange();
        range.setStart(text.currentNode, index);
        range.setEnd(text.currentNode, index + digits.length);
        // Text yields one rectangle for each line it stands on, so a second one means a torn
        // number.
        const lines = range.getClientRects();
        // Measured against the parent, because a sum that grows with its own text would seem to
        // fit itself.
        const box = sum.parentElement!.getBoundingClientRect();
        const { left, right, width } = range.getBoundingClientRect();
        // A width of zero means the text is not drawn, as in a hidden part. One pixel of tolerance
        // absorbs fractions: in a box that ends at 310, a right edge of 310.6 passes and 311.5
        // does not.
        if (width && (lines.length > 1 || left < box.left - 1 || right > box.right + 1)) faults.push(data);
      }
    }
    return faults;
  });

test("long names and large sums fit a narrow screen", async () => {
  const { page } = await open("about", { store });
  await page.setViewportSize({ width: 320, height: 640 });
  for (const address of [
    "app",
    "customers",
    "customer_view",
    "jobs",
    "jobs.html?open=j1",
    "invoices_list",
    "invoice_select",
  ]) {
    // An address with a query already has its ending. Resolving against the current page swaps the
    // last part of the path, so the loop can go on from whichever page it is on.
    await page.goto(new URL(address.includes("?") ? address : `${address}.html`, page.url()).href);
    // Without this wait an empty page would pass both checks. The name need only be attached,
    // since it may stand in a part that is not visible.
    await page
      .locator(`text=${name.slice(0, 20)}`)
      .first()
      .waitFor({ state: "attached" });
    // The scroll width is never below the window's, so exactly 320 means that nothing makes the
    // page scroll sideways.
    assert.equal(await page.evaluate(() => document.documentElement.scrollWidth), 320, address);
    assert.deepEqual(await page.evaluate(misplaced), [], address);
  }
});

/**
 * `more` replaces whole lists of the store: customers given here stand instead of the shared one,
 * not beside it.
 */
const narrow = async (address: string, more: Record<string, unknown> = {}) => {
  const { page } = await open("about", { store: { ...store, ...more } });
  await page.setViewportSize({ width: 320, height: 568 });
  await page.goto(new URL(address.includes(".") ? address : `${address}.html`, page.url()).href);
  return page;
};

test("a name without a blank leaves the customers' cards on the screen", async () => {
  const page = await narrow("customers", {
    customers: [
      { ...customer, name: unbroken },
      { id: "c2", name: unbroken },
    ],
  });
  await page.locator("#viewToggle").click();
  await page.locator("[data-view=grid] .customer-card").first().waitFor();
  assert.equal(await page.evaluate(() => document.documentElement.scrollWidth), 320);
});

test("large text tears no label or card number apart, and leaves the round tab whole", async () => {
  const card = "6037 9912 3456 7890";
  const page = await narrow("invoice_select", {
    customers: [{ ...customer, name: "رضا", notes: `کارت ${card} ملت` }],
  });
  // Counts the different heights at which the text's pieces begin. Tops of 100.2 and 100.4 round
  // to one line, while another piece at 120 makes two.
  const linesOf = (text: string) =>
    page
      .getByText(text, { exact: true })
      .last()
      .evaluate((element) => {
        const range = document.createRange();
        range.selectNodeContents(element);
        return new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size;
      });
  // The style belongs to the loaded document, so it has to be added again after each navigation.
  const enlarge = () => page.addStyleTag({ content: "html { -webkit-text-size-adjust: 130% !important }" });
  await page.locator("#vPayable").waitFor();
  await enlarge();
  assert.equal(await linesOf("قابل پرداخت"), 1);
  const [tab, buttons] = [page.locator(".ic-wrap"), page.locator("#bottomButtons")];
  const { y } = (await tab.boundingBox())!;
  const above = (await buttons.boundingBox())!;
  assert.ok(y >= above.y + above.height, "the buttons cover the tab");

  await page.goto(new URL("customer_view.html", page.url()).href);
  await page.getByText(card).waitFor();
  await enlarge();
  // The exact match finds the number only in an element of its own, apart from the words around it
  // in the note.
  assert.equal(await linesOf(card), 1);
});

test("a date among other facts is not torn over two lines", async () => {
  // The guests' names grow step by step, which moves the date along the line towards the place
  // where it could break.
  const page = await narrow("invoice_select", {
    customers: [{ ...customer, name: "فاطمه محمدی" }],
    jobs: ["رضا", "رضا احمد", "رضا احمدی", "فاطمه محمدی", "فاطمه محمدی نیا"].map((guestName, i) => ({
      ...{ id: `j${i}`, guestName, title: "تعویض تابلو", amount: 4_319_000, status: "todo" },
      scheduledAt: "2025-06-12",
    })),
  });
  await page.getByText("بدون اتصال به کار").click();
  const dates = page.locator(".pick-row bdi").getByText("۱۴۰۴/۳/۲۲");
  await dates.last().waitFor();
  assert.deepEqual(
    await dates.evaluateAll((all) => all.map((date) => date.getClientRects().length)),
    [1, 1, 1, 1, 1],
  );
});

test("a field shows the beginning of a long Latin name, and its label stands at the right", async () => {
  const page = await narrow("friends");
  await page.getByText("افزودن", { exact: true }).click();
  const field = page.getByLabel("نام", { exact: true });
  await field.fill("Schneider Electric International Maintenance GmbH & Co. KG");
  // Filling leaves the caret at the end of the text, so the field is left before looking at which
  // part it shows.
  await field.blur();
  const firstShown = await field.evaluate((input) => {
    const { left, top, height } = input.getBoundingClientRect();
    // Asks which character lies 14 pixels inside the left edge. Offset 0 is the start of the name;
    // a field scrolled to its end would give a larger one.
    return document.caretPositionFromPoint(left + 14, top + height / 2)?.offset;
  });
  assert.equal(firstShown, 0);
  const rights = await page.locator(".field-label").evaluateAll((labels) =>
    labels.map((label) => {
      // The text is measured and not the label's box, which could span the row whichever side the
      // words stand on.
      const range = document.createRange();
      range.selectNodeContents(label);
      return Math.round(range.getBoundingClientRect().right);
    }),
  );
  assert.equal(new Set(rights).size, 1);
});

test("a tick of the checklist is hit beside its box too", async () => {
  const page = await narrow("jobs.html?action=new");
  await page.getByText("افزودن بند").click();
  const tick = page.getByLabel("انجام شد").first();
  // The position counts from the tick's own top left corner, so the tap lands 31 pixels below its
  // top edge.
  await tick.click({ position: { x: 12, y: 31 } });
  assert.equal(await tick.isChecked(), true);
});

test("what a page is opened for is in sight on a low screen", async () => {
  const items = Array.from({ length: 9 }, (_, i) => ({ id: `f${i}`, parentId: null, name: `پوشه ${i}` }));
  const page = await narrow("worker_view.html?id=w1", {
    workers: [{ id: "w1", name: "محمدرضا عبدالحسینی", payType: "daily", wage: amount }],
    workerAttendance_w1: [{ id: "a1", date: "2025-06-09", dayType: "full", hours: 8 }],
    categories: items,
  });
  /** The places that are there to be hit: not cut off, and nothing of the page's bars over them. */
  const free = (selector: string) =>
    page.locator(selector).evaluateAll(
      (all) =>
        all.filter((element) => {
          const { left, right, top, bottom } = element.getBoundingClientRect();
          // Tries two points on the middle line, one pixel inside the top and the bottom. Outside
          // the window `elementFromPoint` gives null, which no element contains: on a screen 568
          // high, a box from 500 to 580 is not counted.
          return [top + 1, bottom - 1].every((y) =>
            element.contains(document.elementFromPoint((left + right) / 2, y)),
          );
        }).length,
    );
  // `evaluateAll` does not wait for elements, so counting too early would give 0.
  await page.locator("#attendanceForm select").first().waitFor();
  assert.equal(await free("#attendanceForm .date-selects select"), 3);
  assert.equal(await free(".ic-wrap"), 1, "the round tab is whole");

  await page.setViewportSize({ width: 360, height: 640 });
  await page.goto(new URL("category_manager.html", page.url()).href);
  await page.locator(".fm-row").first().waitFor();
  // Of the nine folders at least five must be wholly in sight; the others may lie further down.
  assert.ok((await free(".fm-row .fm-main")) >= 5);
  assert.equal(await free(".ic-wrap"), 1, "the round tab is whole");
});
