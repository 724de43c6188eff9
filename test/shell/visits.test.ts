/*
 * Tests where the back button leads, using page names and seeded records instead of a browser.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { BackNav } from "../../public/shell/back-nav.ts";
import { stepBack, visit } from "../../public/shell/visits.ts";
import { phone, seed } from "../store.ts";

const files = (names: string) =>
  names
    .split(" ")
    .filter(Boolean)
    .map((name) => `${name}.html`);

test("back returns to the last screen that is no form, or else to the parent", () => {
  // From invoice_view the step skips invoice_select, a form. With no earlier screen left, the
  // parent becomes both the target and the new stack.
  for (const [screen, visited, target, left] of [
    ["customer_view", "app customers customer_view", "customers", "app customers"],
    ["invoice_view", "app invoices_list invoice_select invoice_view", "invoices_list", "app invoices_list"],
    ["worker_view", "worker_view", "workers", "workers"],
    ["workers", "workers", "app", "app"],
    ["chat", "", "app", "app"],
  ] as const) {
    const step = stepBack(files(visited), `${screen}.html`);
    assert.deepEqual(step, { target: `${target}.html`, stack: files(left) }, screen);
  }
});

test("a return to an earlier screen forgets what came after it, and the list stays short", () => {
  assert.deepEqual(
    visit(files("app customers customer_view jobs"), "customers.html"),
    files("app customers"),
  );
  // Forty entries and a new one still make forty.
  assert.equal(visit(Array(40).fill("app.html"), "jobs.html").length, 40);
});

test("in the price list back climbs the folders before it leaves", () => {
  seed({
    openFolder: "b",
    openFolderSpace: "mine",
    userCategories: [
      { id: "a", name: "a" },
      { id: "b", parentId: "a", name: "b" },
    ],
  });
  // Each call changes the stored folder, so the three calls below depend on their order: from b to
  // a, from a to the top, and then out to the home page.
  const up = () => [BackNav.logicalParent("category_manager.html"), phone.getItem("openFolder")];
  assert.deepEqual(
    [up(), up(), up()],
    [
      ["category_manager.html", "a"],
      ["category_manager.html", null],
      ["app.html", null],
    ],
  );
});
