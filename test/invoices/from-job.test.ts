/*
 * Checks that an invoice begun from a job sets the job's amount rather than adding to it, through
 * later edits, a change of customer and a second invoice. The same two scenarios run in both
 * builders: BUILDERS hides their different controls behind write, add and save. A scenario opens
 * the job, issues the invoice from its profile and reads the job's amount back after the save.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const store = {
  customers: [
    { id: "reza", name: "رضا احمدی", phone: "" },
    { id: "sara", name: "سارا", phone: "" },
  ],
  jobs: [{ id: "j1", customerId: "reza", title: "سیم کشی", amount: 5_000_000, status: "todo", kind: "job" }],
};
type Page = Awaited<ReturnType<typeof open>>["page"];

/** What the tests do in each builder. */
const BUILDERS = {
  modern: {
    // Works on the last line, so calling it after add changes the cable and not the job's line.
    async write(page: Page, name: string, price: string) {
      await page.locator(".line-open").last().click();
      await page.fill("#iName", name);
      await page.fill("#iPrice", price);
      await page.click("#itemSheet .btn-primary");
    },
    // Copies the job's line and then deletes the first one. The line left over must still count as
    // the job's, or the question would no longer suggest "replace".
    async add(page: Page) {
      // a copy of the job's line is the job's as well
      for (const action of ["کپی", "حذف"]) {
        await page.locator(".line-open").first().click({ button: "right" });
        await page.click(`.line-actions [title=${action}]`);
      }
      await page.click("text=آیتم جدید +");
      await page.fill("#iName", "کابل");
      await page.fill("#iPrice", "275000");
      await page.click("#itemSheet .btn-primary");
    },
    async save(page: Page) {
      await page.click("#invSaveBtn");
      await page.click("#saveSheet .btn-primary");
    },
  },
  nostalgic: {
    async write(page: Page, name: string, price: string) {
      await page.locator("tr .name").last().fill(name);
      await page.locator("tr [name=price]").last().fill(price);
    },
    async add(page: Page) {
      await page.click("text=+ افزودن آیتم جدید");
      await BUILDERS.nostalgic.write(page, "کابل", "275000");
    },
    save: (page: Page) => page.click("#saveBtn"),
  },
};

for (const [invoiceBuilderMode, builder] of Object.entries(BUILDERS)) {
  test(`an invoice begun from its job takes the place of the job's amount, whatever its line says: ${invoiceBuilderMode}`, async () => {
    const { page, stored } = await open("jobs", {
      query: "open=j1",
      store: { ...store, invoiceBuilderMode },
    });
    const jobs = page.url();
    const begin = async () => {
      await page.locator("#jobProfile").getByText("صدور فاکتور").click();
      await page.waitForURL(/invoice_(select|nostalgic)\.html/);
      await page.locator("body:not([aria-busy])").waitFor({ state: "attached" });
    };
    // Reads the choice that is already marked before confirming it, since the suggested answer is
    // what is tested.
    const answered = async () => {
      await builder.save(page);
      const answer = await page.locator("[name=jobRaiseChoice]:checked").inputValue();
      await page.click("#jobRaiseSheet .btn-primary");
      await page.waitForURL(/invoices_list/);
      return [answer, (await stored("jobs"))[0].amount];
    };
    await begin();
    await builder.write(page, "سیم کشی دو طبقه", "4800000");
    // the draft waits while he is elsewhere
    await page.goto(jobs);
    await begin();
    await builder.add(page);
    // 4,800,000 as rewritten plus 275,000. A draft refilled from the job would give 5,275,000, and
    // adding to the job 10,075,000.
    assert.deepEqual(await answered(), ["replace", 5_075_000]);

    const [{ id }] = await stored("savedInvoices");
    const edit = async () => {
      await page.evaluate((edited) => localStorage.setItem("editInvoiceId", edited), id);
      // The address is the same for both builders, so with the nostalgic mode the page itself has
      // to lead on to that sheet.
      await page.goto(jobs.replace(/jobs.*/, "invoice_select.html?edit=1"));
      await page.locator("body:not([aria-busy])").waitFor({ state: "attached" });
    };
    await edit();
    await builder.write(page, "کابل مسی", "300000");
    // 4,800,000 + 300,000 takes the place of the earlier 5,075,000.
    assert.deepEqual(await answered(), ["replace", 5_100_000]);

    // saved for the wrong customer, and put right
    const give = async (name: string) => {
      await edit();
      // One selector for both builders, as the party's field has a different id in each.
      await page.click("#partyDisplay, #partySummary");
      await page.locator("#partySheet").getByText(name).click();
      await page.click("#partyConfirmBtn");
    };
    await give("سارا");
    await builder.save(page);
    await page.waitForURL(/invoices_list/);
    // The job is not the new customer's, so no question is expected and the amount returns to the
    // 5,000,000 from before the invoice.
    assert.equal((await stored("jobs"))[0].amount, 5_000_000);
    await give("رضا");
    assert.deepEqual(await answered(), ["replace", 5_100_000]);
  });

  test(`a quote and then the final invoice charge the job once: ${invoiceBuilderMode}`, async () => {
    const { page, stored } = await open("jobs", {
      query: "open=j1",
      store: { ...store, invoiceBuilderMode },
    });
    const jobs = page.url();
    for (const isFinal of [false, true]) {
      await page.goto(jobs);
      await page.locator("#jobProfile").getByText("صدور فاکتور").click();
      await page.waitForURL(/invoice_(select|nostalgic)\.html/);
      await page.locator("body:not([aria-busy])").waitFor({ state: "attached" });
      if (isFinal) await builder.add(page);
      await builder.save(page);
      await page.click("#jobRaiseSheet .btn-primary");
      await page.waitForURL(/invoices_list/);
    }
    // The quote puts in 5,000,000 and the final invoice 5,275,000 in its place; charging both
    // would give 10,275,000.
    assert.equal((await stored("jobs"))[0].amount, 5_275_000);
  });
}
