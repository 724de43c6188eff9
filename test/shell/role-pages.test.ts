/*
 * Opens the admin page with a stored user role and checks that it leads home and leaves the role
 * unchanged.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("a role page leads home, and changes nothing where the build fixes the role", async () => {
  const { page } = await open("admin", { store: { appRole: "user" } });
  await page.waitForURL("**/app.html");
  assert.equal(await page.evaluate(() => localStorage.getItem("appRole")), "user");
});
