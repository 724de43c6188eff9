/*
 * Checks links and the hand-over to the invoice without a browser: the HTML is read from the disk,
 * and the functions are called directly on a seeded store.
 */
import assert from "node:assert/strict";
import { readdirSync, readFileSync } from "node:fs";
import { test } from "node:test";
import { bottomBar } from "../../public/shell/bottom-bar.ts";
import { pageAddress, pushInvoiceDraft } from "../../public/shell/links.ts";
import { PAGES, type PageName } from "../../public/shell/pages.ts";
import { phone, seed, stored } from "../store.ts";

test("every link written into a page's body leads to a page of the application", () => {
  // The path is relative, so the tests have to be started from the project's root.
  const bodies = readdirSync("public", { recursive: true, encoding: "utf8" }).filter((file) =>
    file.endsWith(".html"),
  );
  // Only a bare page name right after the quote matches; addresses with a scheme or a folder are
  // passed over.
  const links = bodies.flatMap((file) =>
    [...readFileSync(`public/${file}`, "utf8").matchAll(/href="([\w-]+)\.html/g)].map(([, page]) => ({
      file,
      page,
    })),
  );
  // Were nothing found, the check below would pass on an empty list.
  assert.ok(links.length > 10);
  assert.deepEqual(
    links.filter(({ page }) => !Object.hasOwn(PAGES, page!)),
    [],
  );
});

test("a page lights the tab of its area", () => {
  // Reads the lit tab out of the bar's HTML, and gives undefined where no tab is lit.
  const lit = (page: PageName) => /item (?:center )?on" data-bn="(\w+)"/.exec(bottomBar(page))?.[1];
  assert.deepEqual(
    (["app", "customer_view", "invoice_select", "games", "settings", "worker_view"] as const).map(lit),
    ["home", "customers", "invoices", "games", undefined, undefined],
  );
});

test("an address carries what was given, whatever it holds", () => {
  const address = pageAddress("chat", { peer: "a&b=c", name: "علی رضا", avatar: "" });
  const { pathname, searchParams } = new URL(address, "http://phone/");
  assert.equal(pathname, "/chat.html");
  assert.deepEqual(
    [...searchParams],
    [
      ["peer", "a&b=c"],
      ["name", "علی رضا"],
    ],
  );
});

test("a price reaches the invoice draft whole or not at all", () => {
  seed({ invoice: [{ name: "سیم" }] });
  assert.ok(pushInvoiceDraft({ name: "کلید", price: 5 }, { name: "پریز", price: 7 }));
  // The invoice keeps its earlier line, while the draft list holds just the two new ones.
  assert.deepEqual(
    ["invoice", "invoiceDraftItems"].map((key) => stored<{ name: string }[]>(key).map(({ name }) => name)),
    [
      ["سیم", "کلید", "پریز"],
      ["کلید", "پریز"],
    ],
  );
  assert.equal(stored<{ name: string }>("pendingInvoiceItem").name, "پریز");

  // Leaves room for only 40 more, too little for this push. It has to report false, and the
  // invoice stays at its three lines.
  phone.limit = phone.size() + 40;
  assert.equal(pushInvoiceDraft({ name: "فیوز", price: 9 }), false);
  assert.equal(stored<unknown[]>("invoice").length, 3);
});
