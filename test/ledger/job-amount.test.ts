/*
 * Plays short histories of jobs, invoices, payments and deletions on a freshly seeded store and
 * checks what customer "c" owes at the end. A history is a table row: a title, the steps, and the
 * balance expected; the stories also give the price of job "j". The cases hand Accounting a fixed
 * choice, while the stories fill in the invoice form and, through answered, take the choice the
 * app proposes. The loops then take the balance again after fitJobAmounts and after a trip through
 * the trash, and it must not move. Seeding has to come first, since the other helpers look up job
 * "j".
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Invoice, Job } from "../../public/common/records.ts";
import {
  findInvoice,
  type InvoiceForm,
  invoiceForm,
  invoiceRecord,
} from "../../public/core/invoices/invoice.ts";
import { jobQuestion, saveInvoice } from "../../public/core/invoices/save.ts";
import { standingOf } from "../../public/core/invoices/standing.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { amountToBill, storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { Accounting, type LinkChoice } from "../../public/core/ledger/accounting.ts";
import { editPayment } from "../../public/core/ledger/receipts.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { seed } from "../store.ts";

/** Jobs "j" and "k" of one customer, and what they and their invoices come to, step by step. */
const open = (j: number, k = 0) => {
  // The title is the id, so an invoice line named "j" bears the job's own title. That is what
  // issue writes unless a story passes another name.
  const job = (id: string, amount: number) =>
    ({ id, title: id, customerId: "c", amount, status: "todo" }) as Job;
  // Job "k" is seeded with amount 0 unless a second price is given, so it adds nothing to the
  // balance until a history links or moves an invoice to it.
  seed({
    customers: [{ id: "c", name: "رضا" } as Customer],
    jobs: [job("j", j), job("k", k)],
    ledgerVersion: "3",
  });
};
/**
 * The stored record is spread first, so saving an id again keeps whatever fields Accounting left
 * on it, while customer, date, total and job are overwritten. With no choice passed, Accounting
 * has to go by what is already stored.
 */
const bill = (id: string, total: number, choice?: LinkChoice, jobId = "j") =>
  Accounting.saveInvoice(
    { ...AppDB.findById("savedInvoices", id), id, customerId: "c", date: "2025-01-01", total, jobId },
    choice,
  );
/**
 * Stands for a total typed by hand: only the job's amount changes here, and no invoice is saved
 * along with it.
 */
const price = (amount: number) => changeJob("j", (job) => void Object.assign(job, { amount }));
/**
 * The job has to be in the store, as its trash entry is needed for the restore. A restore that
 * fails ends the test here instead of showing up later as a wrong balance.
 */
const throughTrash = (id: string) =>
  assert.ok(AppTrash.restore(AppTrash.softDeleteJob(AppDB.findById("jobs", id))!.id));

const cases: [what: string, steps: () => void, owed: number][] = [
  [
    "a price typed after an invoice of the same sum took its place",
    () => {
      // The invoice stands in for the job's 500, and the typed 700 then stands in for both. Adding
      // them up would give 1200.
      open(500);
      bill("i", 500, "replace");
      price(700);
    },
    700,
  ],
  [
    "a final invoice as large as the job and its material together",
    () => {
      // The job goes from 500 to 800 with the material added. The final 800 then replaces that
      // whole sum, so neither the 500 nor the 300 is charged beside it.
      open(500);
      bill("i", 300, "add");
      bill("final", 800, "replace");
    },
    800,
  ],
  [
    "an invoice cut off, its total taken out by hand, and linked to another job",
    () => {
      // Job "j" ends at its typed 500. The invoice moves its 300 to "k", which goes from 800 to
      // 1100, and 500 + 1100 = 1600. If "j" still held the 300 as well, the customer would owe
      // 1900.
      open(500, 800);
      bill("i", 300, "add");
      Accounting.unlinkInvoiceFromJob("i");
      price(500);
      Accounting.linkInvoiceByChoice("i", "k", "add");
    },
    1600,
  ],
  [
    "an invoice saved again under a job that has no amount any more",
    () => {
      // The two invoices bring the job to 300 + 200 = 500. Once the amount is emptied, saving the
      // first one again must still count both, neither dropping the 200 nor adding the 300 twice.
      open(400);
      bill("i", 300, "replace");
      bill("more", 200, "add");
      changeJob("j", (job) => void Object.assign(job, { amount: 0, contractPrice: true }));
      bill("i", 300, "replace");
    },
    500,
  ],
  [
    "a price typed below its invoice, which is lowered too far and put right",
    () => {
      // The job stands at 800 until 100 is typed. Lowering the invoice by 150 would take it to
      // -50, so it stops at 0. Raising the invoice by the same 150 has to lead back to 100, not to
      // 150, so the part cut off at zero must not be lost.
      open(500);
      bill("i", 300, "add");
      price(100);
      bill("i", 150);
      assert.equal(Accounting.quickCustomerNet({ id: "c" }), 0);
      bill("i", 300);
    },
    100,
  ],
];

for (const [what, steps, owed] of cases) {
  test(`what a job comes to: ${what}`, () => {
    steps();
    // A function and not a value, because each check has to repair and count the account again
    // after the step before it.
    const net = () => Accounting.repairCustomer({ id: "c" }).net;
    assert.equal(net(), owed);
    Accounting.fitJobAmounts();
    assert.equal(net(), owed, "after an exchange");
    // Both jobs make the trip, since one case moves an invoice to "k", and its sum has to survive
    // a delete and restore too.
    for (const id of ["j", "k"]) throughTrash(id);
    assert.equal(net(), owed, "after the trash");
  });
}

/** What the user does, and answers as it is ticked. */
const line = (sum: number, ofJob = false) =>
  ({
    name: "کار",
    price: sum,
    count: 1,
    qty: 1,
    unit: "عدد",
    discount: 0,
    ...(ofJob && { ofJob: "j" }),
  }) as const;
const answered = (record: Invoice, store: (choice?: LinkChoice) => unknown) => {
  const jobId = record.jobId!;
  // The question is put before anything is stored, because storing changes the job's amount from
  // which the offered sums are worked out.
  const question = jobQuestion(record);
  // Without a question the record is stored with no choice at all, and only the success of the
  // store call is checked.
  if (!question) return assert.ok(store());
  // The answer is the one proposed, as for a user who accepts what is ticked. The sum belonging to
  // it is kept so that it can be compared with the stored amount.
  const shown = question[question.proposed === "add" ? "amountIfAdd" : "amountIfReplace"];
  assert.ok(store(question.proposed));
  // The job is read again by id, since the store call may have put another record in its place. A
  // job that is gone would throw here, so a story that writes after removeJob relies on there
  // being no question.
  assert.equal(AppDB.findById("jobs", jobId)!.amount, shown, "the sum shown is the sum stored");
};
/** Writes the invoice, or writes it anew. Begun from the job its first line is the job's, whatever it costs by now. */
const write = (
  id: string,
  sums: number[],
  { fromJob = false, taxPercent = 0, ...more }: Partial<InvoiceForm> & { fromJob?: boolean } = {},
) => {
  // An id already stored is corrected through the form filled from its record. An unknown id
  // starts as a new invoice of customer "c" on job "j".
  const stored = findInvoice(id);
  // Only the first line is marked as the job's own, so in [5800, 275] the 5800 is the job and the
  // 275 is an extra.
  const items = sums.map((sum, i) => line(sum, fromJob && !i));
  // The order of the spreads matters: items and tax replace what the stored form holds, and the
  // further options come last. A caller can therefore pass an empty list of sums and give its own
  // items. Tax falls back to 0 when it is not passed, even for an invoice stored with tax.
  const form = { ...invoiceForm(stored ?? { id, customerId: "c", jobId: "j" }), items, taxPercent, ...more };
  const record = invoiceRecord(id, form, {}, stored);
  answered(record, (choice) => saveInvoice(record, choice));
};
const fromJob = { fromJob: true };
/** "صدور فاکتور": the job's line under its title, as it comes unless another price is typed, and further lines. */
const issue = (
  id: string,
  { at = amountToBill(AppDB.findById("jobs", "j")!), name = "j", more = [] as number[], taxPercent = 0 } = {},
) => write(id, [], { items: [{ ...line(at, true), name }, ...more.map((sum) => line(sum))], taxPercent });
/**
 * The items are taken from the stored invoice, so only its job changes. It goes through write, so
 * both the job it reaches and the way back put the question again.
 */
const move = (id: string, jobId: string) =>
  write(id, [], { items: invoiceForm(findInvoice(id)!).items, jobId });
/**
 * The lines already there stay as they are stored, and the new one goes at the end without the
 * mark of the job's line.
 */
const withMore = (id: string, sum: number) =>
  write(id, [], { items: [...invoiceForm(findInvoice(id)!).items, line(sum)] });
/**
 * Both saves use the same sums, so job "j" has to come out as it was and "k" must keep nothing of
 * them.
 */
const onWrongJob = (id: string, sums: number[]) => {
  write(id, sums, { jobId: "k" });
  write(id, sums, { jobId: "j" });
};
/**
 * The record given to answered already names the job, so that the question is worked out as if the
 * link existed. What is stored is the link alone, under the choice that was proposed.
 */
const link = (id: string) =>
  answered({ ...findInvoice(id)!, jobId: "j", linkedJobId: "j" }, (choice) =>
    Accounting.linkInvoiceByChoice(id, "j", choice!),
  );
/**
 * Gives back the trash entry, whose id the restoring stories need; the invoice's own id is not
 * what restore takes.
 */
const remove = (id: string) => AppTrash.softDeleteInvoice(findInvoice(id)!);
const pay = (amount: number) =>
  storeJobPayment(AppDB.findById("jobs", "j")!, { amount, date: "2025-02-01", method: "cash", note: "" });

/** A quote for the job's 60000, and the final invoice with 3500 more. */
const final = () => {
  // For a job of 60000 these come to 60000 and 63500. The second is meant to take the place of the
  // first, so many stories below expect 63500 where counting both would give 123500.
  issue("first");
  issue("second", { more: [3500] });
};
const status = (status: Job["status"]) => changeJob("j", (job) => void Object.assign(job, { status }));
const removeJob = () => AppTrash.softDeleteJob(AppDB.findById("jobs", "j"))!;
const forCustomer = (customerId: string) => changeJob("j", (job) => void Object.assign(job, { customerId }));
/**
 * Sets the usual tax for new prices only. A story still passes taxPercent to the invoices it
 * writes, because write puts in 0 otherwise.
 */
const taxed = (taxPercent: number) => AppDB.putAny("invoiceSettings", { taxEnabled: true, taxPercent });

const stories: [what: string, job: number, steps: () => void, owed: number][] = [
  [
    "its invoice, then a total typed and the invoice corrected to it",
    5000,
    () => {
      write("i", [5000], fromJob);
      price(4500);
      // The typed 4500 already holds the 500 that this correction takes off. Taking it off again
      // would leave 4000.
      write("i", [4500], fromJob);
    },
    4500,
  ],
  [
    "the same upwards",
    5000,
    () => {
      write("i", [5000], fromJob);
      price(7000);
      write("i", [7000], fromJob);
    },
    7000,
  ],
  [
    "no price, an invoice, less typed, and the invoice corrected to that",
    0,
    () => {
      write("i", [300]);
      price(250);
      write("i", [250]);
    },
    250,
  ],
  [
    "the same upwards",
    0,
    () => {
      write("i", [5000]);
      price(7000);
      write("i", [7000]);
    },
    7000,
  ],
  [
    "no price, material, the work priced, and the material corrected",
    0,
    () => {
      write("i", [300]);
      price(5300);
      // Unlike the stories before it, the invoice is not corrected to the typed total, so its
      // change is new: 5300 + 50 = 5350.
      write("i", [350]);
    },
    5350,
  ],
  ["its own line deleted, and the work itemised", 5000, () => write("i", [2000, 3000]), 5000],
  ["the same with tax", 5000, () => write("i", [2000, 3000], { taxPercent: 9 }), 5450],
  ["work and wire in one invoice written by hand", 5000, () => write("i", [5000, 800]), 5800],
  [
    "issued twice by mistake, the copy deleted, and a line more on the first",
    5000,
    () => {
      issue("first");
      issue("copy");
      remove("copy");
      withMore("first", 800);
    },
    5800,
  ],
  [
    "the same, but the copy deleted last",
    5000,
    () => {
      issue("first");
      issue("copy");
      // The first invoice grows while its copy still stands. Deleting the copy afterwards must not
      // take the 800 away, so both orders end at 5800.
      withMore("first", 800);
      remove("copy");
    },
    5800,
  ],
  [
    "issued twice by mistake, the copy deleted, and wire by hand",
    5000,
    () => {
      issue("first");
      issue("copy");
      remove("copy");
      write("wire", [800]);
    },
    5800,
  ],
  [
    "the final invoice deleted, and the quote corrected",
    60000,
    () => {
      final();
      remove("second");
      // With the final invoice gone the quote counts again, and correcting it from 60000 to 61000
      // moves the job with it. The 3500 of the deleted invoice is not kept.
      write("first", [61000], fromJob);
    },
    61000,
  ],
  [
    "the final invoice deleted, and wire by hand",
    60000,
    () => {
      final();
      remove("second");
      // The wire is added to the quote's 60000. The 3500 went away with the deleted invoice,
      // otherwise this would be 64300.
      write("wire", [800]);
    },
    60800,
  ],
  [
    "its only invoice deleted, and wire by hand",
    60000,
    () => {
      issue("first");
      remove("first");
      write("wire", [800]);
    },
    60800,
  ],
  [
    "the final invoice deleted, and issued as it comes",
    60000,
    () => {
      final();
      remove("second");
      // The price is left to amountToBill, and the result keeps the 3500 of the deleted invoice.
      // This differs from wire written by hand after the same deletion, which starts from 60000.
      issue("anew");
    },
    63500,
  ],
  [
    "the final invoice, bargained down to above the first price",
    60000,
    () => {
      final();
      issue("third", { at: 62000 });
    },
    62000,
  ],
  [
    "the same, to just the first price",
    60000,
    () => {
      final();
      issue("third", { at: 60000 });
    },
    60000,
  ],
  [
    "the final invoice, a deposit, and one for just the rest",
    60000,
    () => {
      final();
      pay(20000);
      // 43500 is just what is unpaid of 63500 after 20000, and it is charged on top instead of
      // being taken as a new price: 63500 + 43500 - 20000 = 87000.
      issue("third", { at: 43500 });
    },
    87000,
  ],
  [
    "issued, wire by hand, and one for all, bargained down",
    5000,
    () => {
      issue("first");
      write("wire", [800]);
      issue("all", { at: 5600 });
    },
    5600,
  ],
  [
    "half of it, wire by hand, and one for all the work at the agreed price",
    5000,
    () => {
      issue("half", { at: 2500 });
      write("wire", [800]);
      // At the agreed price the invoice stands for all the work, so it takes the place of the half
      // but leaves the wire alone: 5000 + 800.
      issue("all", { at: 5000 });
    },
    5800,
  ],
  [
    "the final invoice deleted, one for extra work, and the job deleted",
    5000,
    () => {
      issue("first");
      issue("second", { more: [800] });
      remove("second");
      // The replacement is smaller than the job and counts as extra work beside the first invoice:
      // 5000 + 2000. Deleting the job must not bring back the 800 of the removed invoice.
      issue("more", { at: 2000 });
      removeJob();
    },
    7000,
  ],
  [
    "a quote, the final invoice and other work, all received on the job, and the job deleted",
    28000,
    () => {
      issue("first");
      issue("second", { more: [2000] });
      // The other name makes this work of its own: 30000 from the final invoice and 5000 here are
      // the 35000 received. Once the job is gone the replaced quote of 28000 must not come back as
      // a debt.
      issue("third", { at: 5000, name: "k" });
      pay(35000);
      removeJob();
    },
    0,
  ],
  [
    "two halves, wire by hand, and a final invoice that names all the work and the wire",
    5000,
    () => {
      issue("half", { at: 2500 });
      issue("other half");
      write("wire", [800]);
      // It names all the work and the wire, so it takes the place of three invoices at once. Of
      // 2500, 2500 and 800 nothing is counted beside its 5800.
      issue("all", { at: 5000, more: [800] });
    },
    5800,
  ],
  [
    "issued twice, the first deleted, restored and corrected, and the job deleted",
    5000,
    () => {
      issue("first");
      issue("copy");
      assert.ok(AppTrash.restore(remove("first")!.id));
      withMore("first", 300);
      removeJob();
    },
    5300,
  ],
  [
    "its invoice, wire on another, and a final one that names the work, the wire and a line more",
    5000,
    () => {
      issue("i");
      write("wire", [700]);
      // The work and the wire are already charged at 5000 and 700; only the line of 300 is new,
      // which makes 6000.
      issue("all", { at: 5000, more: [700, 300] });
    },
    6000,
  ],
  [
    "a final invoice, deleted and written anew under another name",
    60000,
    () => {
      final();
      remove("second");
      // Another name does not make this extra work, since it follows a deleted final invoice: it
      // takes the place of the 60000 quote. Without such a deletion, larger work of another name
      // is added, as in the story that ends at 11000.
      issue("anew", { at: 64000, name: "k" });
    },
    64000,
  ],
  [
    "material, one invoice for all, deleted and written anew with a line more",
    5000,
    () => {
      write("i", [800]);
      issue("all");
      remove("all");
      write("anew", [5000, 800, 600]);
    },
    6400,
  ],
  [
    "its invoice deleted, and wire on one written by hand",
    60000,
    () => {
      issue("i");
      remove("i");
      write("wire", [800]);
      issue("anew");
    },
    60800,
  ],
  [
    "issued, and again in detail",
    10000,
    () => {
      issue("first");
      // The same 10000 split in two lines, 7000 and 3000. Its first line is below the price, but
      // the total shows that it is the whole job again.
      issue("second", { at: 7000, more: [3000] });
    },
    10000,
  ],
  [
    "half of it, and one for all the work, bargained down",
    10000,
    () => {
      issue("half", { at: 5000 });
      issue("all", { at: 9400 });
    },
    9400,
  ],
  [
    "two stages with names of their own, and one for all the work, bargained down",
    10000,
    () => {
      issue("half", { at: 5000, name: "stage" });
      issue("other half", { name: "last stage" });
      // The stages bear names of their own, and the invoice under the job's title still replaces
      // both, ending at 9400 and not at 19400.
      issue("all", { at: 9400 });
    },
    9400,
  ],
  [
    "issued, wire and sockets on another, and a final one that names them all",
    10000,
    () => {
      issue("first");
      write("apart", [840, 330]);
      issue("all", { at: 10000, more: [840, 330] });
    },
    11170,
  ],
  [
    "wire and sockets, and a final one that names the work, both and a line more",
    10000,
    () => {
      write("apart", [840, 330]);
      issue("all", { at: 10000, more: [840, 330, 290] });
    },
    11460,
  ],
  [
    "issued twice by mistake, the copy deleted, wire by hand, and one for all as it comes",
    10000,
    () => {
      issue("first");
      issue("copy");
      remove("copy");
      write("wire", [800]);
      issue("all");
    },
    10800,
  ],
  [
    "a second invoice from the job for extra work",
    5000,
    () => {
      write("i", [5000], fromJob);
      // The first invoice covers the whole price already, so 2000 more is extra work. In the next
      // story the first covers only half, and the second 2500 fills up the price.
      write("more", [2000], fromJob);
    },
    7000,
  ],
  [
    "by stages, both from the job",
    5000,
    () => {
      write("i", [2500], fromJob);
      write("more", [2500], fromJob);
    },
    5000,
  ],
  [
    "its invoice, more typed, and the extra invoiced",
    5000,
    () => {
      write("i", [5000], fromJob);
      price(7000);
      // The typed 7000 made room for this invoice beforehand: 5000 + 2000 fits into it, so nothing
      // is added.
      write("more", [2000]);
    },
    7000,
  ],
  [
    "the same, and both corrected",
    5000,
    () => {
      write("i", [5000], fromJob);
      price(7000);
      write("more", [2000]);
      write("i", [5200], fromJob);
      write("more", [2300]);
    },
    7500,
  ],
  [
    "material first, then the work's own invoice",
    5000,
    () => {
      write("i", [800]);
      write("work", [5000]);
    },
    5800,
  ],
  [
    "the same, and the work corrected",
    5000,
    () => {
      write("i", [800]);
      write("work", [5000]);
      write("work", [5200]);
    },
    6000,
  ],
  [
    "material, its invoice deleted and written anew",
    5000,
    () => {
      write("i", [800]);
      remove("i");
      write("anew", [850]);
    },
    5850,
  ],
  [
    "material, the link cut by mistake and made again",
    5000,
    () => {
      write("i", [800]);
      Accounting.unlinkInvoiceFromJob("i");
      link("i");
    },
    5800,
  ],
  [
    "its invoice, extra work, and the first one corrected",
    5000,
    () => {
      write("i", [5000], fromJob);
      write("more", [2000], fromJob);
      write("i", [5200], fromJob);
    },
    7200,
  ],
  [
    "material, then one invoice for all",
    500,
    () => {
      write("i", [300]);
      write("all", [800]);
    },
    800,
  ],
  [
    "the same, a total typed, the invoice corrected to it, and more material",
    500,
    () => {
      write("i", [300]);
      write("all", [800]);
      price(750);
      write("all", [750]);
      write("more", [120]);
    },
    870,
  ],
  [
    "material, the work added to its invoice",
    5000,
    () => {
      write("i", [300]);
      // The same invoice now holds the work as well, so it has to give 5300. Adding the new total
      // to a job of 5000 would charge the work twice.
      write("i", [300, 5000]);
    },
    5300,
  ],
  [
    "material, then from the job, with a line more",
    5000,
    () => {
      write("i", [800]);
      // The job's line of 5800 already contains the 800 of material, so only the 275 is new: 5800
      // + 275 = 6075.
      write("work", [5800, 275], fromJob);
    },
    6075,
  ],
  [
    "material deleted, the rest settled, and other material",
    5000,
    () => {
      write("i", [800]);
      remove("i");
      // The payment settles the job at 5000 + 800, although the invoice over 800 is deleted. Both
      // later invoices are therefore added to 5800, and 6500 - 5800 leaves 700.
      pay(5800);
      write("more", [300]);
      write("again", [400]);
    },
    700,
  ],
  [
    "its invoice deleted, and written anew for less",
    5000,
    () => {
      write("i", [5000], fromJob);
      remove("i");
      write("anew", [4800]);
    },
    4800,
  ],
  [
    "material deleted, the total put right by hand, and other material",
    5000,
    () => {
      write("i", [800]);
      remove("i");
      price(5000);
      write("more", [300]);
    },
    5300,
  ],
  [
    "the same, and the new one put on a wrong job and back",
    5000,
    () => {
      write("i", [5000], fromJob);
      remove("i");
      write("anew", [4800]);
      onWrongJob("anew", [4800]);
    },
    4800,
  ],
  [
    "material, the work itemised, put on a wrong job and back",
    5000,
    () => {
      write("i", [800]);
      write("work", [5800], fromJob);
      // 5500 for the itemised work includes the material, as 5800 did before. The trip to the
      // other job must not make the 800 count apart.
      write("work", [2000, 3500]);
      onWrongJob("work", [2000, 3500]);
    },
    5500,
  ],
  [
    "its invoice, extra work, less typed, and the extra work corrected to that",
    5000,
    () => {
      write("i", [5000], fromJob);
      write("more", [2000]);
      price(6900);
      // 7000 was typed down to 6900, and this correction by 100 only catches up with it. The next
      // one, from 1900 to 1950, is a real change and gives 6950.
      write("more", [1900]);
      write("more", [1950]);
    },
    6950,
  ],
  [
    "material written anew for the same, then the work corrected",
    5000,
    () => {
      write("i", [5000], fromJob);
      write("more", [723]);
      remove("more");
      write("anew", [723]);
      write("i", [5100], fromJob);
    },
    5823,
  ],
  [
    "material, the work's invoice, a deposit, and the material written anew",
    5000,
    () => {
      write("i", [518]);
      write("work", [5000], fromJob);
      pay(2000);
      remove("i");
      // The deposit does not settle the job, so the new material still takes the place of the
      // deleted 518: 5000 + 609 - 2000 = 3609.
      write("anew", [609]);
    },
    3609,
  ],
  [
    "no price, less typed, the invoice corrected to that, put on a wrong job and back",
    0,
    () => {
      write("i", [5000]);
      price(4500);
      write("i", [4500]);
      onWrongJob("i", [4500]);
    },
    4500,
  ],
  [
    "no price, the work, material, a total typed, and the work corrected to it",
    0,
    () => {
      write("work", [5000]);
      write("i", [354]);
      price(5609);
      // The invoices came to 5354, and the typed 5609 is 255 more. Correcting the work from 5000
      // to 5255 is that same 255, so the total stays.
      write("work", [5255]);
    },
    5609,
  ],
  [
    "an invoice deleted by mistake",
    5000,
    () => {
      write("i", [5000, 800]);
      assert.ok(AppTrash.restore(remove("i")!.id));
      write("i", [5000, 900]);
    },
    5900,
  ],
  [
    "a quote, a deposit, and the final invoice with a line more",
    60000,
    () => {
      issue("i");
      pay(20000);
      issue("final", { more: [3500] });
    },
    43500,
  ],
  [
    "the same, and the quote deleted",
    60000,
    () => {
      issue("i");
      pay(20000);
      issue("final", { more: [3500] });
      // The quote had already been replaced, so deleting it changes neither the 63500 nor the
      // 20000 received.
      remove("i");
    },
    43500,
  ],
  [
    "issued, paid, and issued for a copy",
    2800,
    () => {
      issue("i");
      pay(2800);
      issue("copy");
    },
    0,
  ],
  [
    "issued twice, and the copy deleted",
    1800,
    () => {
      issue("i");
      issue("copy");
      remove("copy");
    },
    1800,
  ],
  [
    "issued, issued with a line more, and the first one deleted",
    1800,
    () => {
      issue("i");
      issue("final", { more: [350] });
      remove("i");
    },
    2150,
  ],
  [
    "issued, material by hand, and one for all",
    5000,
    () => {
      issue("i");
      write("wire", [800]);
      issue("all");
    },
    5800,
  ],
  [
    "two stages, and one for all",
    5000,
    () => {
      issue("i", { at: 2500 });
      issue("more", { at: 2500 });
      issue("all");
    },
    5000,
  ],
  [
    "issued for less, and issued again",
    5000,
    () => {
      issue("i", { at: 4500 });
      issue("copy");
    },
    4500,
  ],
  [
    "issued with tax, and again at the price",
    5000,
    () => {
      issue("i", { taxPercent: 9 });
      issue("copy", { at: 5000, taxPercent: 9 });
    },
    5450,
  ],
  [
    "an itemised quote, a deposit, and issued for more",
    0,
    () => {
      write("i", [40000, 19000]);
      pay(20000);
      // No price was agreed, yet the larger invoice takes the place of the 59000 quote: 61200 -
      // 20000 = 41200. A smaller one in that position is added, as in the story that ends at
      // 114000.
      issue("final", { at: 61200 });
    },
    41200,
  ],
  [
    "half of it issued, and issued again",
    5000,
    () => {
      issue("i", { at: 2500 });
      issue("more");
    },
    5000,
  ],
  [
    "the same with tax",
    5000,
    () => {
      issue("i", { at: 2500, taxPercent: 9 });
      issue("more", { at: 2500, taxPercent: 9 });
    },
    5450,
  ],
  [
    "the same with wire on each",
    5000,
    () => {
      issue("i", { at: 2500, more: [300] });
      issue("more", { at: 2500, more: [300] });
    },
    5600,
  ],
  [
    "three stages",
    5000,
    () => {
      issue("i", { at: 2000 });
      issue("more");
      issue("last", { at: 1000 });
    },
    5000,
  ],
  [
    "a stage, and a larger one",
    5000,
    () => {
      issue("i", { at: 2000 });
      // 2000 + 3500 is more than the 5000 agreed, and 3500 alone is not the whole price. Neither
      // invoice replaces the other, so both are owed.
      issue("more", { at: 3500 });
    },
    5500,
  ],
  [
    "issued, and again for extra work under the same title",
    5000,
    () => {
      issue("i");
      issue("more", { at: 2000 });
    },
    7000,
  ],
  [
    "issued, and again for larger work of another name",
    5000,
    () => {
      issue("i");
      issue("more", { at: 6000, name: "تابلو" });
    },
    11000,
  ],
  [
    "issued, and again for a second visit",
    1800,
    () => {
      issue("i");
      // The price is that of the first invoice; the name alone tells a second visit from a copy,
      // and 1800 is charged twice.
      issue("more", { name: "بازدید دوم" });
    },
    3600,
  ],
  [
    "a quote and the final invoice, each put on a wrong job and back",
    5000,
    () => {
      issue("i", { at: 4500 });
      issue("final", { more: [350] });
      move("i", "k");
      move("i", "j");
      write("final", [4400, 350]);
      onWrongJob("final", [4400, 350]);
    },
    4750,
  ],
  [
    "a quote and the final invoice, settled, and the job deleted",
    60000,
    () => {
      final();
      pay(63500);
      removeJob();
    },
    0,
  ],
  [
    "the same, and cancelled",
    60000,
    () => {
      final();
      pay(63500);
      status("cancelled");
    },
    0,
  ],
  [
    "the same, and the quote deleted after the job",
    60000,
    () => {
      final();
      pay(63500);
      removeJob();
      // Here the quote goes after the job, in the next story before it. Neither order may leave a
      // debt or a credit once 63500 has been received.
      remove("first");
    },
    0,
  ],
  [
    "the same, and the quote deleted before the job",
    60000,
    () => {
      final();
      pay(63500);
      remove("first");
      removeJob();
    },
    0,
  ],
  [
    "issued, paid, issued for a copy, and the job deleted",
    2800,
    () => {
      issue("first");
      pay(2800);
      issue("second");
      removeJob();
    },
    0,
  ],
  [
    "a quote and the final invoice, the job deleted, and a line put right",
    60000,
    () => {
      final();
      removeJob();
      // The job is already deleted, so the invoice has to carry the charge itself and grows from
      // 63500 to 64000.
      write("second", [60000, 4000]);
    },
    64000,
  ],
  [
    "the final invoice written anew, and the job deleted",
    60000,
    () => {
      final();
      remove("second");
      issue("anew", { at: 61000 });
      removeJob();
    },
    61000,
  ],
  [
    "the final invoice deleted and issued as it comes, and the job deleted",
    60000,
    () => {
      final();
      remove("second");
      issue("anew");
      removeJob();
    },
    63500,
  ],
  [
    "a deposit corrected, the quote deleted, and the deposit corrected once more",
    60000,
    () => {
      issue("first");
      pay(25000);
      // The store was seeded without payments, so the first receipt is the deposit. Its id is kept
      // because both corrections have to reach the same receipt.
      const [receipt] = AppDB.list("payments");
      const correct = (amount: number) =>
        assert.ok(editPayment(receipt!.id, { amount, date: "2025-02-01", method: "cash", note: "" }));
      issue("second", { more: [3500] });
      correct(20000);
      remove("first");
      // The correction comes after the quote it was first received for is gone. The money must
      // stay with the job: 63500 - 30000 = 33500.
      correct(30000);
      assert.equal(Accounting.jobPaidAmount(AppDB.findById("jobs", "j")), 30000);
    },
    33500,
  ],
  [
    "issued, wire by hand, one for all, and cancelled",
    5000,
    () => {
      issue("first");
      write("wire", [800]);
      issue("second");
      status("cancelled");
    },
    5800,
  ],
  [
    "the final invoice put on a wrong job and back, and the job deleted",
    60000,
    () => {
      final();
      move("second", "k");
      move("second", "j");
      removeJob();
    },
    63500,
  ],
  [
    "its customer wrong and put right, and the job deleted",
    60000,
    () => {
      // The second customer is added after the seeding, as the job can only pass to somebody who
      // is in the store.
      AppDB.append("customers", { id: "d", name: "علی" } as Customer);
      final();
      forCustomer("d");
      forCustomer("c");
      removeJob();
    },
    63500,
  ],
  [
    "a quote and the final invoice, a deposit, and the job cancelled and back",
    60000,
    () => {
      final();
      pay(20000);
      status("cancelled");
      status("todo");
    },
    43500,
  ],
  [
    "the job deleted, then the final invoice: the quote counts again, with the money",
    60000,
    () => {
      final();
      pay(20000);
      removeJob();
      // With the job and then the final invoice deleted, the quote is the one document left: 60000
      // - 20000 = 40000. The deposit must still count against it.
      remove("second");
    },
    40000,
  ],
  [
    "the final invoice put on another job, and the first job deleted",
    60000,
    () => {
      final();
      // On different jobs the two no longer stand for the same work, so both are owed: 60000 +
      // 63500.
      move("second", "k");
      removeJob();
    },
    123500,
  ],
  [
    "the quote put on another job, and the first job deleted",
    60000,
    () => {
      final();
      move("first", "k");
      removeJob();
    },
    123500,
  ],
  [
    "the quote charged apart, and the job deleted",
    60000,
    () => {
      final();
      // Saved directly and not through answered, because "keep" has to be given whatever the
      // proposal is. It charges the quote beside the final invoice.
      saveInvoice(findInvoice("first")!, "keep");
      removeJob();
    },
    123500,
  ],
  [
    "its one invoice, and the job deleted",
    5000,
    () => {
      issue("first");
      removeJob();
    },
    5000,
  ],
  [
    "two stages, and the job deleted",
    5000,
    () => {
      issue("first", { at: 2500 });
      issue("second", { at: 2500 });
      removeJob();
    },
    5000,
  ],
  [
    "a quote put right after the final invoice",
    60000,
    () => {
      final();
      write("first", [61000], fromJob);
    },
    63500,
  ],
  [
    "a quote and the final invoice, the job's amount emptied, and more wire",
    60000,
    () => {
      final();
      price(0);
      // With no amount on the job the invoices alone make up the debt, and the replaced quote must
      // stay out of it. The wire then adds 800 to this 63500.
      assert.equal(Accounting.repairCustomer({ id: "c" }).net, 63500);
      write("wire", [800]);
    },
    64300,
  ],
  [
    "a quote, and bargained down",
    60000,
    () => {
      issue("first");
      issue("second", { at: 55000 });
    },
    55000,
  ],
  [
    "the same with wire on an invoice of its own, and the job deleted",
    5000,
    () => {
      issue("first");
      write("wire", [800]);
      issue("second", { at: 4700 });
      removeJob();
    },
    5500,
  ],
  [
    "the same to the round price with tax",
    60000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      // 55046 with 9 percent is 60000.14, which rounds to the round 60000 bargained for.
      issue("second", { at: 55046, taxPercent: 9 });
    },
    60000,
  ],
  [
    "two stages, and one for all, bargained down",
    60000,
    () => {
      issue("first", { at: 30000 });
      issue("second", { at: 30000 });
      issue("all", { at: 54000 });
    },
    54000,
  ],
  [
    "settled, and issued for less at a second visit",
    60000,
    () => {
      issue("first");
      pay(60000);
      // The first price is fully paid, so this is new work: 60000 + 50000 - 60000. In the next
      // story only 10000 is paid and 50000 is just the rest, which is likewise added and leaves
      // 100000.
      issue("second", { at: 50000 });
    },
    50000,
  ],
  [
    "a quote, a deposit, and an invoice for just the rest",
    60000,
    () => {
      issue("first");
      pay(10000);
      issue("second", { at: 50000 });
    },
    100000,
  ],
  [
    "wire, all of it invoiced, and again without the wire",
    5000,
    () => {
      write("wire", [800]);
      issue("first");
      issue("second", { at: 5000 });
    },
    5000,
  ],
  [
    "a small first stage, and the rest",
    5000,
    () => {
      issue("first", { at: 1000 });
      issue("second", { at: 4000 });
    },
    5000,
  ],
  [
    "a stage, and one for the whole price",
    5000,
    () => {
      issue("first", { at: 2000 });
      // 5000 is the whole agreed price, so it replaces the stage of 2000 instead of making 7000.
      issue("second", { at: 5000 });
    },
    5000,
  ],
  [
    "a larger stage, and the rest",
    5000,
    () => {
      issue("first", { at: 2600 });
      issue("second", { at: 2400 });
    },
    5000,
  ],
  [
    "two stages, one for all, that deleted, the first stage corrected, and the job deleted",
    5000,
    () => {
      issue("first", { at: 2500 });
      issue("second", { at: 2500 });
      issue("all");
      remove("all");
      // With the invoice for all deleted the stages count again, and correcting the first gives
      // 2700 + 2500 = 5200.
      write("first", [2700], fromJob);
      removeJob();
    },
    5200,
  ],
  [
    "no agreed price, and an invoice for less",
    0,
    () => {
      write("first", [40000, 19000]);
      issue("second", { at: 55000 });
    },
    114000,
  ],
  [
    "no agreed price, a quote and the final invoice, and the quote brought to it",
    0,
    () => {
      issue("first", { at: 5000 });
      issue("second", { more: [800] });
      write("first", [5000, 800], fromJob);
    },
    5800,
  ],
  [
    "taxed as usual, and issued twice as it comes",
    5000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      issue("second", { taxPercent: 9 });
    },
    5450,
  ],
  [
    "the same with more lines on the second",
    60000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      issue("second", { taxPercent: 9, more: [3500] });
    },
    69215,
  ],
  [
    "taxed as usual, half of it, and the next as it comes",
    5000,
    () => {
      taxed(9);
      issue("first", { at: 2500, taxPercent: 9 });
      issue("second", { taxPercent: 9 });
    },
    5450,
  ],
  [
    "taxed as usual, a new price typed, and issued for that",
    60000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      price(55000);
      // The new price is typed before tax: 55000 with 9 percent is 59950, and it takes the place
      // of the first invoice.
      issue("second", { taxPercent: 9 });
    },
    59950,
  ],
  [
    "taxed as usual, wire, and one for all",
    5000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      write("wire", [800], { taxPercent: 9 });
      issue("second", { taxPercent: 9 });
    },
    6322,
  ],
  [
    "taxed as usual, the invoice deleted, and issued anew",
    5000,
    () => {
      taxed(9);
      issue("first", { taxPercent: 9 });
      remove("first");
      issue("second", { taxPercent: 9 });
    },
    5450,
  ],
  [
    "taxed on the first invoice alone",
    5000,
    () => {
      issue("first", { taxPercent: 9 });
      issue("second");
    },
    5450,
  ],
];

for (const [what, amount, steps, owed] of stories) {
  test(`a job of ${amount}, on paper: ${what}`, () => {
    open(amount);
    steps();
    // Checked before the repair below, on the records as the steps left them. A replaced quote
    // that still asked for its own sum would fail here even where the balance is right.
    for (const invoice of AppDB.list("savedInvoices"))
      assert.ok(standingOf(invoice).remain <= owed, `${invoice.id} asks for no more than is owed`);
    const net = () => Accounting.repairCustomer({ id: "c" }).net;
    assert.equal(net(), owed);
    Accounting.fitJobAmounts();
    assert.equal(net(), owed, "after an exchange");
    // Some stories end with the job in the trash, and throughTrash needs a job to delete.
    if (!AppDB.findById("jobs", "j")) return;
    throughTrash("j");
    assert.equal(net(), owed, "after the trash");
  });
}

test("an invoice written before its job takes the place of the job's amount as it is linked", () => {
  open(5000);
  // The form names no job, so the record is saved directly; answered expects a job to ask about.
  // The link made afterwards must then let the 5000 replace the job's 5000 and not double it.
  const record = invoiceRecord(
    "i",
    { ...invoiceForm({ id: "i", customerId: "c" }), items: [line(5000)] },
    {},
  );
  saveInvoice(record);
  link("i");
  assert.equal(Accounting.repairCustomer({ id: "c" }).net, 5000);
});

test("a job that has noted no invoices goes by the flags on them: it keeps its amount, and goes on from it", () => {
  for (const [mode, amount] of [
    ["replace", 300],
    ["add", 800],
  ] as const) {
    // Seeding again in each round keeps the "add" round free of the records of the "replace"
    // round.
    open(amount);
    const link = { jobId: "j", linkedJobId: "j", jobAmountApplied: true, _lastAppliedTotal: 300 };
    const invoice = { id: "i", customerId: "c", date: "2025-01-01", total: 300, jobAmountMode: mode };
    // Written straight into the store, past Accounting, so that the flags on the invoice are the
    // only trace of the link. The job's amount already includes the 300: all of it under
    // "replace", 500 + 300 under "add".
    AppDB.putAny("savedInvoices", [{ ...invoice, ...link }]);
    Accounting.fitJobAmounts();
    throughTrash("j");
    assert.equal(AppDB.findById("jobs", "j")?.amount, amount);
    bill("i", 350);
    // Only the difference from the last applied total may be added: 300 to 350 gives 350 under
    // "replace" and 850 under "add".
    assert.equal(AppDB.findById("jobs", "j")?.amount, amount + 50);
  }
});
