/*
 * Changes the form of the shared `page` directly and calls render to show the result and keep the
 * draft.
 */
import { groupPrice, readMoney } from "../../common/money.ts";
import { page, render } from "./page.ts";

/** What the page changes by itself, without a sheet. */

export function copyItem(index: number): void {
  const line = page.form.items[index];
  // The copy goes right below its source as an object of its own, so editing one leaves the
  // other's fields alone.
  if (line) page.form.items.splice(index + 1, 0, { ...line });
  render();
}

/** Answers whether the line is gone. */
export function removeItem(index: number): boolean {
  if (!confirm("حذف آیتم؟")) return false;
  page.form.items.splice(index, 1);
  render();
  return true;
}

export function moveItem(index: number, step: -1 | 1): void {
  const { items } = page.form;
  const [line, other] = [items[index], items[index + step]];
  // At either end the neighbour is undefined, so the first line cannot move up nor the last one
  // down.
  if (!line || !other) return;
  items[index] = other;
  items[index + step] = line;
  render();
}

export function clearParty(): void {
  // The linked job is left as it is; only the party is emptied.
  Object.assign(page.form, { customerId: "", customerName: "", customerIds: [], alias: "" });
  render();
}

export function editInvDiscount() {
  if (page.settings.discountEnabled === false) return alert("تخفیف در تنظیمات فاکتور غیرفعال است");
  const typed = prompt(`تخفیف کل فاکتور (${page.form.currency}):`, groupPrice(page.form.invDiscount) || "0");
  // null means the prompt was cancelled, which keeps the old discount; a negative entry becomes 0.
  if (typed === null) return;
  page.form.invDiscount = Math.max(0, readMoney(typed));
  render();
}
