import assert from "node:assert/strict";
import { test } from "node:test";
import { mapLink, webMapLink } from "../../public/common/position.ts";
import type { Customer, Job, LedgerEntry } from "../../public/common/records.ts";
import { finderOf } from "../../public/common/search.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { ensureCustomerForJob, giveJobCustomer } from "../../public/core/jobs/job-customer.ts";
import { emptyDraft, phoneOwnerInTheWay, storeNewJob } from "../../public/core/jobs/new-job.ts";
import { jobPayState } from "../../public/core/jobs/pay-state.ts";
import { displayCustomer, findJob, jobBg, jobPhone, jobPosition } from "../../public/core/jobs/record.ts";
import { attendanceOf, plannedSpanDays } from "../../public/core/jobs/workdays.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { type JobFilter, listedJobs, matchesSearch } from "../../public/jobs/listing.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const reza = { id: "c_1", name: "رضا", phone: "0912 345-6789" };
const job = (fields: Partial<Job> = {}): Job => ({ id: "j1", title: "سیم کشی", ...fields });
const draft = (fields: Partial<ReturnType<typeof emptyDraft>> = {}) => ({
  ...emptyDraft("job", "2025-06-10"),
  title: "سیم کشی",
  ...fields,
});
const charges = (customerId: string) =>
  stored<LedgerEntry[]>("ledger")
    .filter((row) => row.customerId === customerId && row.type === "charge" && !row.voided)
    .map((row) => row.amount);

test("a new job is filed under the customer that the form means", async (t) => {
  const cases: [string, Parameters<typeof draft>[0], Partial<Customer>, number][] = [
    [
      "picked, whatever is typed",
      { pickedId: "c_1", customerName: "علی", customerPhone: "1" },
      { id: "c_1" },
      1,
    ],
    [
      "the same phone, spaced otherwise",
      { customerName: "رضا", customerPhone: "(0912)3456789" },
      { id: "c_1" },
      1,
    ],
    ["a known name without a phone makes another customer", { customerName: "رضا" }, { name: "رضا" }, 2],
    ["nobody named", {}, { name: "مشتری ناشناس", phone: "" }, 2],
  ];
  for (const [name, fields, expected, count] of cases) {
    await t.test(name, () => {
      seed({ customers: [reza] });
      assert.equal(phoneOwnerInTheWay(draft(fields)), null);
      const saved = storeNewJob(draft(fields))!;
      const customers = stored<Customer[]>("customers");
      const customer = customers.find(({ id }) => id === saved.customerId);
      assert.deepEqual({ ...customer, ...expected }, customer);
      assert.equal(customers.length, count);
    });
  }
});

test("a phone known under another name: the customer is renamed, or a second one made", () => {
  const typed = draft({ customerName: "علی", customerPhone: "09123456789" });
  const known = { ...reza, phones: [reza.phone, "021"] };
  seed({ customers: [known] });
  assert.equal(phoneOwnerInTheWay(typed)?.id, "c_1");
  assert.equal(phoneOwnerInTheWay({ ...typed, customerName: "" })?.id, "c_1");
  assert.equal(storeNewJob(typed, "rename")?.customerId, "c_1");
  assert.deepEqual(stored("customers"), [
    { ...known, name: "علی", phone: "09123456789", phones: ["09123456789", "021"] },
  ]);

  seed({ customers: [known] });
  const saved = storeNewJob({ ...typed, customerName: "" }, "new");
  const [first, second] = stored<Customer[]>("customers");
  assert.deepEqual(first, known);
  assert.deepEqual([second?.id, second?.name, second?.phone], [saved?.customerId, "مشتری", "09123456789"]);
});

test("a new job charges its customer; one without a price, a cancelled one and an appointment don't", () => {
  const cases: [Parameters<typeof draft>[0], Partial<Job>, number[]][] = [
    [{ amount: 1_200_000 }, { amount: 1_200_000, endUnknown: true, scheduledEnd: null }, [1_200_000]],
    [{ amount: 500, contractPrice: true }, { amount: 0, contractPrice: true }, []],
    [{ amount: 500, status: "cancelled" }, { amount: 500, completedAt: null }, []],
    [{ amount: 500, status: "done" }, { completedAt: "2025-06-10" }, [500]],
    [
      { amount: 500, kind: "appointment", status: "done" },
      {
        kind: "appointment",
        amount: 0,
        status: "todo",
        endUnknown: false,
        scheduledEnd: "2025-06-10",
        completedAt: null,
      },
      [],
    ],
  ];
  for (const [fields, expected, charged] of cases) {
    seed({ customers: [reza], ledger: [] });
    const saved = storeNewJob(draft({ pickedId: "c_1", ...fields }))!;
    assert.deepEqual({ ...saved, ...expected }, saved);
    assert.deepEqual(charges("c_1"), charged);
  }
});

test("a full store keeps nothing of a job it can't hold, and says so", () => {
  seed({ customers: [reza], jobs: [job()], ledger: [] });
  const before = ["customers", "jobs", "ledger"].map((key) => phone.getItem(key));
  phone.limit = before.join("").length + 700;
  const large = draft({ customerName: "علی", amount: 500, description: "شرح ".repeat(400) });
  assert.equal(storeNewJob(large), null);
  assert.deepEqual(
    ["customers", "jobs", "ledger"].map((key) => phone.getItem(key)),
    before,
  );
  assert.equal(alerts.length, 1);
  phone.limit = 5_000_000;
  storeNewJob(large);
  assert.equal(stored<Job[]>("jobs").length, 2);
});

test("the accounts follow when a job is cancelled or goes to another customer", () => {
  const ali = { id: "c_2", name: "علی", phone: "021" };
  seed({ customers: [reza, ali], ledger: [] });
  const { id } = storeNewJob(draft({ pickedId: "c_1", amount: 500 }))!;
  changeJob(id, (changed) =>
    giveJobCustomer(changed, { customerName: "رضا", customerPhone: "021", pickedId: null }),
  );
  assert.deepEqual([charges("c_1"), charges("c_2")], [[], [500]]);
  assert.equal(findJob(id)?.guestName, "علی");
  assert.equal(
    stored<Customer[]>("customers")[1]?.name,
    "علی",
    "the former customer's name is not written onto him",
  );

  changeJob(id, (changed) => void (changed.status = "cancelled"));
  assert.deepEqual(charges("c_2"), []);
  changeJob(id, (changed) => void (changed.status = "todo"));
  assert.deepEqual(charges("c_2"), [500]);
});

test("the customer sheet's phone", async (t) => {
  const known = { ...reza, phones: [reza.phone, "021"] };
  const edit = (fields: Partial<Job>, typed: { customerName: string; customerPhone: string }) => {
    seed({ customers: [known], jobs: [job(fields)] });
    changeJob("j1", (changed) => giveJobCustomer(changed, { pickedId: null, ...typed }));
    return { customers: stored<Customer[]>("customers"), job: stored<Job[]>("jobs")[0]! };
  };
  await t.test("emptied, it takes the customer's first number away", () => {
    const { customers } = edit({ customerId: "c_1" }, { customerName: "رضا", customerPhone: "" });
    assert.deepEqual(customers, [{ ...known, phone: "021", phones: ["021"] }]);
  });
  await t.test("of nobody, on a job without a customer, makes one", () => {
    const { customers, job } = edit({ customerId: "anon" }, { customerName: "", customerPhone: "0935" });
    assert.deepEqual(
      [customers[1]?.name, customers[1]?.phone, job.customerId],
      ["مشتری", "0935", customers[1]?.id],
    );
  });
  await t.test("changes nothing when the job's customer is gone", () => {
    const { customers, job } = edit({ customerId: "c_9" }, { customerName: "علی", customerPhone: "0935" });
    assert.deepEqual([customers.length, job.customerId], [1, "c_9"]);
  });
});

test("two customers with one number are not taken for each other", () => {
  const ali = { ...reza, id: "c_2", name: "علی" };
  seed({ customers: [reza, ali], jobs: [job({ customerId: "c_2" })] });
  const typed = { customerName: "علی", customerPhone: "09123456789" };
  changeJob("j1", (changed) => giveJobCustomer(changed, { pickedId: null, ...typed }));
  assert.equal(findJob("j1")?.customerId, "c_2");
  assert.equal(phoneOwnerInTheWay(draft(typed)), null);
  assert.equal(storeNewJob(draft(typed))?.customerId, "c_2");
});

test("a payment finds or makes the customer of a job without one", () => {
  seed({
    customers: [reza],
    jobs: [job({ guestPhone: "09123456789" }), job({ id: "j2", guestName: " سارا " })],
  });
  assert.equal(ensureCustomerForJob(findJob("j1")!), "c_1");
  const made = ensureCustomerForJob(findJob("j2")!);
  assert.equal(displayCustomer(findJob("j2")!), "سارا");
  assert.equal(stored<Job[]>("jobs")[1]?.customerId, made);
});

test("the list: filters, search and order", () => {
  const today = new Date();
  const day = (offset: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset, 12).toLocaleDateString("en-CA");
  const jobs: Job[] = [
    job({ id: "undated" }),
    job({ id: "old", status: "new", scheduledAt: day(-3), description: "تابلو" }),
    job({ id: "today", status: "done", scheduledAt: day(0) }),
    job({ id: "off", status: "cancelled", scheduledAt: day(0) }),
    job({ id: "queued", status: "todo", scheduledAt: day(2) }),
  ];
  seed({ jobs });
  const ids = (filter: JobFilter, sort = "date-desc") => listedJobs(filter, sort).map(({ id }) => id);
  assert.deepEqual(ids("all"), ["queued", "today", "off", "old", "undated"]);
  assert.deepEqual(ids("all", "date-asc"), ["old", "today", "off", "queued", "undated"]);
  assert.deepEqual(ids("today"), ["today"]);
  assert.deepEqual(ids("todo"), ["queued", "old", "undated"]);
  assert.deepEqual(ids("new"), ["old", "undated"]);
  assert.deepEqual(ids("cancelled"), ["off"]);
  assert.deepEqual(
    jobs.filter((one) => matchesSearch(one, finderOf("تابلو")!)).map(({ id }) => id),
    ["old"],
  );
});

test("what other writers left in a record does no harm", () => {
  assert.equal(jobBg(job({ color: "red;background:url(x)", status: "done" })), "#dcfce7");
  assert.equal(jobBg(job({ color: "#F3E8FF" })), "#F3E8FF");
  assert.equal(jobBg(job({ status: "constructor" as never })), "#ffffff");
  seed({
    jobs: [
      { id: "a", lat: "", lng: 51 },
      { id: "b", lat: "35.7", lng: 51.4 },
    ],
  });
  assert.equal(jobPosition(findJob("a")!), null);
  assert.deepEqual(jobPosition(findJob("b")!), { lat: 35.7, lng: 51.4 });
  assert.equal(jobPhone(job({ guestPhone: "۰۹۱۲" })), "0912");
  assert.equal(jobPhone(job({ guestPhone: "+98 912-345" })), "+98912345");
  seed({ customers: [reza] });
  const wrongThen = job({ customerId: reza.id, guestPhone: "0935" });
  assert.equal(jobPhone(wrongThen), "09123456789", "put right on the customer since");
});

test("pay state of a job", async (t) => {
  const cases: [string, Partial<Job>, { amount: number; discount?: number } | null, string][] = [
    ["nothing to pay", { amount: 0 }, null, "none"],
    ["nothing paid", { amount: 1000 }, null, "unpaid"],
    ["a part", { amount: 1000 }, { amount: 400 }, "partial"],
    ["all", { amount: 1000 }, { amount: 1000 }, "paid"],
    ["the rest forgiven", { amount: 1000 }, { amount: 700, discount: 300 }, "paid_discount"],
  ];
  for (const [name, fields, paid, expected] of cases) {
    await t.test(name, () => {
      seed({ customers: [reza], jobs: [job({ customerId: "c_1", ...fields })], ledger: [] });
      if (paid) {
        const { amount, discount } = paid;
        const settlement = discount ? "discount" : "partial";
        const share = {
          type: "job" as const,
          refId: "j1",
          amount,
          settlement,
          discountAmount: discount,
        } as const;
        Accounting.recordPayment("c_1", { amount, allocations: [share] });
      }
      assert.equal(jobPayState(findJob("j1")!), expected);
    });
  }
});

test("planned days count both ends, in either order", () => {
  const span = (scheduledAt: string, scheduledEnd: string | null, endUnknown = false) =>
    plannedSpanDays(job({ scheduledAt, scheduledEnd, endUnknown }));
  assert.equal(span("2025-06-10", "2025-06-10"), 1);
  assert.equal(span("2025-06-10", "2025-06-08"), 3);
  assert.equal(span("2025-06-10", "2025-06-12", true), null);
  assert.equal(span("2025-06-10", null), null);
});

test("attendance: days of any age and form, and workers who never came", () => {
  const rows = attendanceOf(
    job({
      workerIds: ["w3"],
      workDays: [
        { id: "d1", date: "2025-06-10", assignments: [{ workerId: "w1", dayType: "half" }] },
        { id: "d2", date: "2025-06-11", assignments: [{ workerId: "w1", mode: "time", hours: 4 }] },
        { id: "d3", date: "2025-06-12", workerIds: ["w2"], dayType: null },
      ],
    }),
  );
  assert.deepEqual(
    rows.map(({ workerId, full, half, hourly, hours, units }) => [
      workerId,
      full,
      half,
      hourly,
      hours,
      units,
    ]),
    [
      ["w1", 0, 1, 1, 4, 1],
      ["w2", 1, 0, 0, 0, 1],
      ["w3", 0, 0, 0, 0, 0],
    ],
  );
});

test("map addresses hold the position, on a map of the shop's choice too", () => {
  seed();
  assert.equal(mapLink(35.7, 51.4), "geo:35.7,51.4?q=35.7,51.4");
  assert.match(webMapLink(35.7, 51.4), /^https:.*\?q=35\.7%2C51\.4$/);
  seed({ webMapAddress: "https://map.example/find?lang=fa" });
  assert.equal(webMapLink(35.7, 51.4), "https://map.example/find?lang=fa&q=35.7%2C51.4");
  seed({ webMapAddress: "javascript:alert(1)//" });
  assert.match(webMapLink(35.7, 51.4), /^https:/);
});
