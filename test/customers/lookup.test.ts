import assert from "node:assert/strict";
import { test } from "node:test";
import { finderOf } from "../../public/common/search.ts";
import {
  changeCustomer,
  createCustomerProfile,
  findCustomer,
  findCustomerByPhone,
  getCustomerPhonesArr,
  sortCustomers,
  suggestCustomers,
} from "../../public/core/customers/customers.ts";
import { phone, seed, stored } from "../store.ts";

const reza = { id: "c_1", name: "رضا احمدی", phone: "0912 111-2233", phones: ["0912 111-2233", "021"] };

test("a customer is found by the first number, however it is written", () => {
  // The customer without a number stands first, so an empty search that matched an empty number
  // would return him.
  seed({ customers: [{ id: "c_0", name: "بی شماره", phone: "" }, reza] });
  for (const same of ["(0912) 1112233", "۰۹۱۲۱۱۱۲۲۳۳", "+98 912 111 2233"]) {
    assert.equal(findCustomerByPhone(same)?.id, "c_1", same);
  }
  // 021 is a second number and identifies nobody; text without a digit counts as no number.
  for (const other of ["021", "", "  - "]) assert.equal(findCustomerByPhone(other), null);
});

test("numbers are read from every form that records hold them in", () => {
  // A filled `phones` list wins over `phone`, and empty entries drop out. An empty list falls back
  // to `phone`, and an empty `phone` gives no number at all.
  for (const [customer, numbers] of [
    [{ phones: ["1", "", "2"], phone: "9" }, ["1", "2"]],
    [{ phones: [{ number: "1" }, { value: "2" }, { phone: "3" }] }, ["1", "2", "3"]],
    [{ phones: [], phone: "9" }, ["9"]],
    [{ phone: "" }, []],
  ] as const) {
    seed({ customers: [{ id: "c", ...customer }] });
    assert.deepEqual(getCustomerPhonesArr(findCustomer("c")!), numbers);
  }
});

test("a new number becomes the first of the customer's numbers", () => {
  seed({ customers: [reza, { id: "c_2", name: "مریم", phone: "1" }] });
  changeCustomer("c_1", { name: "رضا", phone: "0935" });
  changeCustomer("c_2", { phone: "2" });
  // 0935 takes the place of the old first number and 021 stays behind it. A record without a
  // `phones` list does not get one.
  assert.deepEqual(stored("customers"), [
    { id: "c_1", name: "رضا", phone: "0935", phones: ["0935", "021"] },
    { id: "c_2", name: "مریم", phone: "2" },
  ]);
  // With no room left the write fails, and the lookup below must still find the old number.
  phone.limit = 0;
  assert.equal(changeCustomer("c_2", { phone: "3" }), null);
  assert.equal(findCustomerByPhone("2")?.id, "c_2", "a refused change leaves the page's copy as it was");
});

test("words are found written apart, together and with a half-space, in both forms of their letters", () => {
  for (const name of ["سیم کشی كريمي", "سیم\u200cکشی کریمی", "سیمکشی کریمی ۲"]) {
    for (const typed of ["سیم کشی", "سیم\u200cکشی", "سيمكشي", "کریمی"]) {
      assert.ok(finderOf(typed)!(null, name), `${typed} in ${name}`);
    }
  }
  // Text of nothing but spaces and half-spaces gives no finder, so a caller has to check for null.
  assert.equal(finderOf(" \u200c"), null);
});

test("a number finds its customer however it is stored and copied, also half typed", () => {
  // The last form lacks the leading zero, so neither the zero nor the country code may decide.
  const ways = ["09121112233", "۰۹۱۲ ۱۱۱ ۲۲۳۳", "+98 912 111 2233", "(0912) 111-2233", "9121112233"];
  for (const kept of ways) {
    for (const typed of [...ways, "+989121112233", "00989121112233", "+98912111", "0912111"]) {
      assert.ok(finderOf(typed)!("رضا", kept), `${typed} in ${kept}`);
    }
    for (const other of ["+989121112234", "09131112233"]) assert.ok(!finderOf(other)!("رضا", kept), other);
  }
});

test("suggestions are the first eight in stored order", () => {
  const many = Array.from({ length: 10 }, (_, i) => ({ id: `c_${i}`, name: `Ali ${i}`, phone: "" }));
  // The first record does not match and takes up none of the eight places. Ten match, in spite of
  // spaces and small letters.
  seed({ customers: [{ ...reza, id: "c_r" }, ...many] });
  assert.deepEqual(
    suggestCustomers(" ali ").map(({ id }) => id),
    many.slice(0, 8).map(({ id }) => id),
  );
  assert.deepEqual(suggestCustomers("  "), []);
});

test("favourites come first in both directions, and equal names keep their order", () => {
  const list = [
    { id: "1", name: "پروین" },
    { id: "2", name: "آرش" },
    { id: "3", name: "یاسر", favorite: true },
    { id: "4", name: "آرش" },
  ];
  const order = (descending: boolean) => sortCustomers(list, descending).map(({ id }) => id);
  assert.deepEqual(order(false), ["3", "2", "4", "1"]);
  // Turning the ascending list round would give 4 before 2; equal names must stay 2, 4 here too.
  assert.deepEqual(order(true), ["3", "1", "2", "4"]);
});

test("an unreadable list is never written over by a new customer", () => {
  seed({ customers: "[{broken" });
  createCustomerProfile("", " 1 ");
  const [made] = stored<{ name: string; phone: string }[]>("customers");
  assert.deepEqual([made!.name, made!.phone], ["مشتری", "1"]);
  // The broken text is set aside under a key of its own before the new list is written.
  assert.equal(phone.getItem("pelmaro_damaged_customers"), "[{broken");
});
