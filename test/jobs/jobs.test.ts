/*
 * Checks the rules behind jobs without a browser: whose job it is, what it charges, how it is
 * listed, paid, dialled and shown. The functions under test work on a shared store, so a case
 * seeds it first, calls them, and then reads the stored records back. Much of it turns on one
 * path: typed name and number become a list of possible answers, the first is taken unless another
 * is chosen, and storing it changes the customer, the job and the ledger together.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { dialable } from "../../public/common/phone-number.ts";
import { mapLink, webMapLink } from "../../public/common/position.ts";
import type { Customer, Job, LedgerEntry } from "../../public/common/records.ts";
import { finderOf } from "../../public/common/search.ts";
import type { Meant } from "../../public/core/customers/meant.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { ensureCustomerForJob, giveJobCustomer, whoIsMeantFor } from "../../public/core/jobs/job-customer.ts";
import { emptyDraft, storeNewJob, whoIsMeantIn } from "../../public/core/jobs/new-job.ts";
import { jobPayState } from "../../public/core/jobs/pay-state.ts";
import { displayCustomer, findJob, jobBg, jobPhone, jobPosition } from "../../public/core/jobs/record.ts";
import { attendanceOf, plannedSpanDays } from "../../public/core/jobs/workdays.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { type JobFilter, listedJobs, matchesSearch } from "../../public/jobs/listing.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const reza = { id: "c_1", name: "رضا", phone: "0912 345-6789" };
/**
 * Has no customer, status, date or amount unless a test gives them, so it also stands for a sparse
 * record.
 */
const job = (fields: Partial<Job> = {}): Job => ({ id: "j1", title: "سیم کشی", ...fields });
const draft = (fields: Partial<ReturnType<typeof emptyDraft>> = {}) => ({
  ...emptyDraft("job", "2025-06-10"),
  title: "سیم کشی",
  ...fields,
});
/**
 * Leaves voided rows out, so a charge that was taken back disappears here even if its row is still
 * in the ledger. The amounts keep the ledger's order.
 */
const charges = (customerId: string) =>
  stored<LedgerEntry[]>("ledger")
    .filter((row) => row.customerId === customerId && row.type === "charge" && !row.voided)
    .map((row) => row.amount);

/**
 * Puts an answer into one line for comparing: customer c_1 with the change { phone: "0999" }
 * becomes "c_1 phone=0999", and an answer without a customer starts with "new". The fields come in
 * the order in which the change holds them, so that order is compared too.
 */
const inWords = ({ customer, change }: Meant) =>
  [customer?.id ?? "new", ...Object.entries(change).map(([field, value]) => `${field}=${value}`)].join(" ");
/** Types it for a stored job; the ticked answer is taken where there is a question. */
const edit = (id: string, customerName: string, customerPhone: string) => {
  // The first answer is the ticked one. With pickedId null only the job's present customer and the
  // typed text decide.
  const [meant] = whoIsMeantFor(findJob(id)!, { customerName, customerPhone, pickedId: null });
  changeJob(id, (changed) => giveJobCustomer(changed, meant!));
};

test("who is meant by a name and a number, in both forms", async (t) => {
  const ali = { id: "c_2", name: "علی", phone: "0935" };
  const namesake = { id: "c_3", name: "علی", phone: "0936" };
  // Carries the placeholder name and no number, so whoever types a real name for him may be
  // completing the record and not naming somebody else.
  const unnamed = { id: "c_4", name: "مشتری ناشناس", phone: "" };
  // the fields hold رضا and his number, or those of whoever else was picked
  const cases: [string, string, string, string[], Customer?][] = [
    ["nothing changed", "رضا", reza.phone, ["c_1"]],
    ["a number written otherwise", "رضا", "+989123456789", ["c_1 phone=+989123456789"]],
    ["another number", "رضا", "0999", ["c_1 phone=0999"]],
    ["another name and another number", "سارا", "0999", ["new name=سارا phone=0999"]],
    ["another name, the number taken out", "مریم", "", ["new name=مریم"]],
    ["somebody's name, written whole", "پروین", reza.phone, ["c_5"]],
    ["his name and his number", "پروین", "0937", ["c_5"]],
    ["his name and a number of nobody", "پروین", "0999", ["new name=پروین phone=0999", "c_5 phone=0999"]],
    [
      "the name of one who has no number, and a number of nobody",
      unnamed.name,
      "0999",
      ["c_4 phone=0999", `new name=${unnamed.name} phone=0999`],
    ],
    ["his number below the former name", "رضا", "0937", ["c_5", "c_1 phone=0937"]],
    ["a new name for his number", "سارا", "0937", ["c_5 name=سارا phone=0937", "new name=سارا phone=0937"]],
    [
      "one's name and another's number",
      "پروین",
      "0935",
      ["c_2", "c_5 phone=0935", "new name=پروین phone=0935"],
    ],
    ["a name that two have", "علی", reza.phone, ["c_2", "c_3", "new name=علی"]],
    ["a name that two have, with a number", "علی", "0936", ["c_3"]],
    ["one who was stored without name and number", "سارا", "0999", ["c_4 name=سارا phone=0999"], unnamed],
  ];
  // A row without a fifth entry starts from Reza as the customer picked so far.
  for (const [what, customerName, customerPhone, expected, picked = reza] of cases) {
    await t.test(what, () => {
      const customers = [reza, ali, namesake, unnamed, { id: "c_5", name: "پروین", phone: "0937" }];
      seed({ customers, jobs: [job({ customerId: picked.id })] });
      const typed = { customerName, customerPhone, pickedId: picked.id };
      // The order of the answers matters as well as their content, since the first is what gets
      // stored if the user just confirms. The stored job brings its own customer, so pickedId is
      // null here, while the draft below needs it.
      assert.deepEqual(whoIsMeantFor(findJob("j1")!, { ...typed, pickedId: null }).map(inWords), expected);
      // the new job's form reads an emptied number as one that wasn't typed, and asks before it renames
      if (customerPhone && picked === reza) {
        assert.deepEqual(whoIsMeantIn(draft(typed)).map(inWords), expected);
      }
    });
  }
});

test("a changed name corrects a job's customer; for a new job the tap may have been a slip", () => {
  seed({ customers: [reza], jobs: [job({ customerId: "c_1" })] });
  const typed = { customerName: "رضا کریمی", customerPhone: reza.phone, pickedId: "c_1" };
  // The stored job is known to be Reza's, so a longer name with his number is a correction and
  // leaves no question. In a draft he was only tapped from a list, so a second answer offers a new
  // customer.
  assert.deepEqual(whoIsMeantFor(findJob("j1")!, typed).map(inWords), ["c_1 name=رضا کریمی"]);
  const answers = ["c_1 name=رضا کریمی", "new name=رضا کریمی"];
  assert.deepEqual(whoIsMeantIn(draft(typed)).map(inWords), answers);
  // With the number emptied the answers stay the same and contain no phone change: a draft never
  // takes a customer's number away.
  assert.deepEqual(whoIsMeantIn(draft({ ...typed, customerPhone: "" })).map(inWords), answers);
});

test("a new job for whom nobody was picked", async (t) => {
  // No pickedId is given, so the typed text alone has to find Reza. A number that differs only in
  // brackets, spaces or hyphens is his and changes nothing if the name fits too; under another
  // name, or without one, it leads to two answers.
  const cases: [string, Parameters<typeof draft>[0], string[]][] = [
    ["a known number, spaced otherwise", { customerName: "رضا", customerPhone: "(0912)3456789" }, ["c_1"]],
    ["a known name, written whole", { customerName: "رضا" }, ["c_1"]],
    ["nobody named", {}, ["new name=مشتری ناشناس"]],
    [
      "a known number under another name",
      { customerName: "علی", customerPhone: "09123456789" },
      ["c_1 name=علی phone=09123456789", "new name=علی phone=09123456789"],
    ],
    [
      "a known number without a name",
      { customerPhone: "09123456789" },
      ["c_1 name=رضا phone=09123456789", "new name= phone=09123456789"],
    ],
  ];
  for (const [name, fields, expected] of cases) {
    await t.test(name, () => {
      seed({ customers: [reza] });
      assert.deepEqual(whoIsMeantIn(draft(fields)).map(inWords), expected);
    });
  }
});

test("what was typed for a new job's customer is stored with him, and dialled", () => {
  const known = { ...reza, phones: [reza.phone, "021"] };
  // The second object holds just the fields that should differ from the known customer. An unknown
  // number replaces the first one and 021 stays behind it; 021 itself moves to the front without
  // being doubled; an empty one changes nothing. His own number spaced otherwise replaces the
  // first entry in its new spelling.
  for (const [fields, expected] of [
    [
      { pickedId: "c_1", customerName: "رضا", customerPhone: "0999" },
      { phone: "0999", phones: ["0999", "021"] },
    ],
    [
      { pickedId: "c_1", customerName: "رضا", customerPhone: "021" },
      { phone: "021", phones: ["021", reza.phone] },
    ],
    [{ pickedId: "c_1", customerName: "رضا", customerPhone: "" }, {}],
    [
      { customerName: "علی", customerPhone: "0912 3456789" },
      { name: "علی", phone: "0912 3456789", phones: ["0912 3456789", "021"] },
    ],
  ] as const) {
    seed({ customers: [known] });
    // No answer is passed, so the first one is used. In the last case that renames Reza, which is
    // why one customer is still expected.
    const saved = storeNewJob(draft(fields))!;
    assert.deepEqual(stored("customers"), [{ ...known, ...expected }]);
    assert.equal(jobPhone(saved), dialable({ ...known, ...expected }.phone));
  }
  // Seeded again because the loop has changed the customer.
  seed({ customers: [known] });
  const unnamed = draft({ customerPhone: "09123456789" });
  // Index 1 is the answer that makes a new customer. He was given no name, so he is stored as
  // "مشتری", and the known one with the same number stays untouched.
  const saved = storeNewJob(unnamed, whoIsMeantIn(unnamed)[1]);
  const [first, second] = stored<Customer[]>("customers");
  assert.deepEqual(first, known);
  assert.deepEqual([second?.id, second?.name, second?.phone], [saved?.customerId, "مشتری", "09123456789"]);
});

test("a job that goes to another customer takes nothing of the former one along", () => {
  const ali = { id: "c_2", name: "علی", phone: "021" };
  seed({ customers: [reza, ali], ledger: [] });
  // Two jobs for Reza, of which only the second moves. The 300 that stays shows that a move
  // touches no charge but its own.
  const ids = [300, 500].map((amount) => storeNewJob(draft({ pickedId: "c_1", amount }))!.id);
  edit(ids[1]!, "سارا", "0999");
  const [, , sara] = stored<Customer[]>("customers");
  assert.deepEqual([sara!.name, sara!.phone], ["سارا", "0999"]);
  assert.deepEqual([charges("c_1"), charges(sara!.id)], [[300], [500]]);
  // 0999 is Sara's number, left standing while the name was changed. The name therefore decides,
  // and Ali must keep his 021.
  edit(ids[1]!, "علی", "0999");
  assert.deepEqual([charges("c_1"), charges(sara!.id), charges("c_2")], [[300], [], [500]]);
  edit(ids[1]!, "رضا", reza.phone);
  assert.deepEqual(charges("c_1"), [300, 500]);
  // Sara was added behind them and is cut off by the slice. Neither of the first two may have
  // picked up a name or number on the way.
  assert.deepEqual(stored<Customer[]>("customers").slice(0, 2), [reza, ali], "both are as they were");
});

test("a new job charges its customer; one without a price, a cancelled one and an appointment don't", () => {
  // Columns: what is typed, what the stored job has to hold, and the live charges. A contract
  // price stores the amount as 0, a cancelled job keeps its 500 but charges nothing, and a done
  // one gets the draft's date as completedAt. An appointment drops both price and status and ends
  // on the day it starts.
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
    // Laying the expected fields over the saved job must change nothing. This compares only those
    // fields, and still fails if one of them is missing from the job.
    assert.deepEqual({ ...saved, ...expected }, saved);
    assert.deepEqual(charges("c_1"), charged);
  }
});

test("a full store keeps nothing of a job it can't hold, and says so", () => {
  seed({ customers: [reza], jobs: [job()], ledger: [] });
  const before = ["customers", "jobs", "ledger"].map((key) => phone.getItem(key));
  // Leaves room for 700 characters more, while the description alone has 4 × 400 = 1,600. The
  // draft names an unknown customer as well, so the comparison below also shows that he isn't left
  // behind without his job.
  phone.limit = before.join("").length + 700;
  const large = draft({ customerName: "علی", amount: 500, description: "شرح ".repeat(400) });
  assert.equal(storeNewJob(large), null);
  assert.deepEqual(
    ["customers", "jobs", "ledger"].map((key) => phone.getItem(key)),
    before,
  );
  assert.equal(alerts.length, 1);
  // The same draft goes through once there is room, so the failed try has not spoiled it.
  phone.limit = 5_000_000;
  storeNewJob(large);
  assert.equal(stored<Job[]>("jobs").length, 2);
});

test("the accounts follow when a job is cancelled and taken up again", () => {
  seed({ customers: [reza], ledger: [] });
  const { id } = storeNewJob(draft({ pickedId: "c_1", amount: 500 }))!;
  // void keeps the arrow function from returning the assigned status.
  changeJob(id, (changed) => void (changed.status = "cancelled"));
  assert.deepEqual(charges("c_1"), []);
  changeJob(id, (changed) => void (changed.status = "todo"));
  // One charge of 500, not two: the row from before the cancelling must not count again.
  assert.deepEqual(charges("c_1"), [500]);
});

test("the customer sheet's phone", async (t) => {
  const known = { ...reza, phones: [reza.phone, "021"] };
  const typed = (fields: Partial<Job>, name: string, phone: string) => {
    seed({ customers: [known], jobs: [job(fields)] });
    edit("j1", name, phone);
    return { customers: stored<Customer[]>("customers"), job: stored<Job[]>("jobs")[0]! };
  };
  await t.test("emptied, it takes the customer's first number away", () => {
    // Here an emptied number does mean removal, unlike in a new job's form. The next one, 021,
    // moves up and becomes the main number.
    const { customers } = typed({ customerId: "c_1" }, "رضا", "");
    assert.deepEqual(customers, [{ ...known, phone: "021", phones: ["021"] }]);
  });
  await t.test("of nobody, on a job without a customer, makes one", () => {
    // No stored customer has the id anon, and the job counts as having none. Compare the next
    // case, where an unknown id is kept.
    const { customers, job } = typed({ customerId: "anon" }, "", "0935");
    assert.deepEqual(
      [customers[1]?.name, customers[1]?.phone, job.customerId],
      ["مشتری", "0935", customers[1]?.id],
    );
  });
  await t.test("stays on the job when its customer is gone", () => {
    // c_9 is not among the customers. The job keeps that id and takes the typed name and number as
    // guest fields, and nobody new is made.
    const { customers, job } = typed({ customerId: "c_9" }, "علی", "0935");
    assert.deepEqual(
      [customers.length, job.customerId, job.guestName, job.guestPhone],
      [1, "c_9", "علی", "0935"],
    );
  });
});

test("two customers with one number are not taken for each other", () => {
  // Copies Reza's number along. Reza stands first in the list, so a search by number alone would
  // hand Ali's job to him; the name has to settle it.
  const ali = { ...reza, id: "c_2", name: "علی" };
  seed({ customers: [reza, ali], jobs: [job({ customerId: "c_2" })] });
  edit("j1", "علی", "09123456789");
  assert.equal(findJob("j1")?.customerId, "c_2");
  const typed = draft({ customerName: "علی", customerPhone: "09123456789" });
  assert.deepEqual(whoIsMeantIn(typed).map(inWords), ["c_2"]);
});

test("a payment finds or makes the customer of a job without one", () => {
  // j1 leads to Reza by its number, written without his space and hyphen. j2 has just a name with
  // spaces around it, so a customer is made under the trimmed name and the job is linked to him.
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
  // Noon keeps the date clear of clock changes around midnight, and a day outside the month rolls
  // over by itself. The en-CA locale writes the date as YYYY-MM-DD, the form that jobs store.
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
  // The undated job comes last in both directions. The two jobs of today keep their stored order
  // both ways, so turning the sort round is not the same as reversing the list.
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
  // Only a proper colour may reach the style; with this one the background falls back to that of
  // the status done.
  assert.equal(jobBg(job({ color: "red;background:url(x)", status: "done" })), "#dcfce7");
  assert.equal(jobBg(job({ color: "#F3E8FF" })), "#F3E8FF");
  // A plain object inherits a property called constructor, so a bare lookup by status would return
  // a function in place of a colour.
  assert.equal(jobBg(job({ status: "constructor" as never })), "#ffffff");
  // Number("") is 0, so the empty lat must be refused before it is converted, or the job would
  // land on the equator. A number written as text is accepted.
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
      // Without a payment the ledger stays as seeded. The fully paid case is recorded with the
      // settlement "partial" too, so the state has to come from the sums: 1000 of 1000 is paid,
      // and 700 with 300 forgiven is paid_discount.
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
  // The tenth to the tenth is one day, and the tenth back to the eighth is 2 + 1 = 3. An end
  // marked unknown gives null even if a date is stored.
  assert.equal(span("2025-06-10", "2025-06-10"), 1);
  assert.equal(span("2025-06-10", "2025-06-08"), 3);
  assert.equal(span("2025-06-10", "2025-06-12", true), null);
  assert.equal(span("2025-06-10", null), null);
});

test("attendance: days of any age and form, and workers who never came", () => {
  // Three forms of a day: a half day, hours, and a bare list of workers whose missing dayType
  // counts as full. For w1 the half day and the 4 hours add up to one unit. w3 is only assigned to
  // the job and still gets a row of zeros.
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
  // The comma is encoded as %2C in the query of a web address, while the geo link keeps it plain.
  assert.match(webMapLink(35.7, 51.4), /^https:.*\?q=35\.7%2C51\.4$/);
  seed({ webMapAddress: "https://map.example/find?lang=fa" });
  // The shop's address already has a query, so the position is joined with & and lang stays.
  assert.equal(webMapLink(35.7, 51.4), "https://map.example/find?lang=fa&q=35.7%2C51.4");
  // Such an address would run as script when opened, so it must not be used; the link is a https
  // one again.
  seed({ webMapAddress: "javascript:alert(1)//" });
  assert.match(webMapLink(35.7, 51.4), /^https:/);
});
