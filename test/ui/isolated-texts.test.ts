import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";
import { fullCatalogue, fullCrew, fullStore } from "../full-store.ts";

useBrowser();

const LATIN = "Zed (7)";
const OF_RECORDS = [
  ...["name", "title", "jobTitle", "customerName", "guestName", "alias"],
  ...["description", "address", "notes", "note", "role", "unit"],
];

/** Every text that a user may have typed is a Latin name that ends in a bracket. */
const named = (value: unknown, key = ""): unknown => {
  if (typeof value === "string") return OF_RECORDS.includes(key) ? LATIN : value;
  if (Array.isArray(value)) return value.map((one) => named(one));
  if (!value || typeof value !== "object") return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, named(one, name)]));
};

test("a Latin name turns nothing around it, on any page", async () => {
  const records = fullStore({ customers: 3 });
  const store = {
    ...(named({ ...records, categories: fullCatalogue(), ...fullCrew() }) as object),
    appFriends: [{ id: "PM-A1", key: "PM-A1", name: LATIN }],
    viewCustomer: "0",
    viewInvoiceId: records.savedInvoices[0]!.id,
  };
  const pages = [
    ...["app", "customers", "customer_view", "jobs", `jobs?open=${records.jobs[0]!.id}`, "category_manager"],
    ...[
      "invoices_list",
      "invoice_view",
      `invoice_select?jobId=${records.jobs[0]!.id}`,
      "workers",
      "worker_view?id=wk_1700000000000",
      ...["friends", "user_profile?id=PM-A1"],
    ],
  ];
  for (const address of pages) {
    const [name = "", query] = address.split("?");
    const { page, context } = await open(name, { query, store });
    await page.getByText("Zed").first().waitFor({ state: "attached" });
    const loose = await page.evaluate(() => {
      const found: string[] = [];
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const { textContent, parentElement } = texts.currentNode;
        const own = textContent?.replace(/\u2068[^\u2069]*\u2069/g, "") ?? "";
        if (!own.includes("Zed") || !parentElement || parentElement.closest("bdi, option, script")) continue;
        // a heading that is nothing but the name finds its direction in it
        const alone = getComputedStyle(parentElement).unicodeBidi === "plaintext" && own.startsWith("Zed");
        if (!alone) found.push(parentElement.outerHTML);
      }
      return found;
    });
    assert.deepEqual(loose, [], address);
    await context.close();
  }
});
