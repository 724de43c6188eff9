/*
 * Plays random but repeatable edits on two simulated phones, lets them exchange now and then, and
 * checks that both end up agreeing. A run's number seeds its choices and Math.random, and the
 * clock is set by hand, so a failing number can be run again alone. One kind of run mixes many
 * operations, then compares the two stores and looks for lost records and wrong account sums. The
 * other keeps a small model of prices, bills and receipts beside the app and compares job amounts
 * and debts with it. AppDB and the functions built on it act on the phone last taken, so pair.take
 * has to come before reading or writing.
 */
import assert from "node:assert/strict";
import { after, test } from "node:test";
import type { Json } from "../../public/common/json.ts";
import type { Customer, Job, Worker } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay } from "../../public/core/jobs/day-log.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment, invoicePaidDisc, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { saveWorkSettings } from "../../public/core/workers/another-day.ts";
import { measuredDay, plainDay, removeDayOf, storeDay } from "../../public/core/workers/days.ts";
import {
  addBonusOrPenalty,
  editPayment as editWorkerPayment,
  payWorker,
  removeMoney,
} from "../../public/core/workers/payments.ts";
import { workSettings } from "../../public/core/workers/work-settings.ts";
import { generator } from "../random.ts";
import { bothWays, type Name, type Pair, slot, workshop } from "./phones.ts";

/** Runs more pairs, or one: PAIRS=2000, PAIR=17. */
const PAIRS = Number(process.env.PAIRS ?? 25);
/**
 * Kept as text: unset or empty it is falsy, and the numbers 1 to PAIRS are run instead.
 */
const ONLY = process.env.PAIR;
const STEPS = 30;
const HOURS = [
  ...[plainDay("full", 8), plainDay("half", 8)],
  ...["12:00", "20:00"].map((to) => measuredDay([{ from: "10:00", to }])),
];

/** Ids are made of the time and of chance: a pair has the same ones each time, and no step the time of another. */
const [clock, chance] = [Date.now, Math.random];
/**
 * The faked Date.now returns this and the notebook stamps its lines with it. Each run sets it back
 * to the same start and each step adds 1000, so what two steps write cannot tie on time.
 */
let time = 0;
after(() => Object.assign(Date, { now: clock }));
after(() => Object.assign(Math, { random: chance }));

const ways: Record<string, () => Pair> = {
  workshop,
  "backup slot": slot,
  "the backup slot and the workshop, as on both phones of its manager": bothWays,
};

const kinds: Record<string, (pair: Pair, number: number, log: string[]) => Promise<void>> = {
  "whatever two phones do, they end alike and lose nothing": play,
  "whatever two phones bill and receive, customers owe all of it once": bill,
};

for (const [way, begin] of Object.entries(ways)) {
  for (const [what, run] of Object.entries(kinds)) {
    test(`${what}; between exchanges by ${way}`, async () => {
      const numbers = ONLY ? [Number(ONLY)] : Array.from({ length: PAIRS }, (_, i) => i + 1);
      for (const number of numbers) {
        const log: string[] = [];
        time = 1_750_000_000_000;
        Date.now = () => time;
        // Chance inside the app comes from another stream than generator(number), which chooses
        // the steps: run 17 uses the seeds 17 and 1000017. With one stream, an extra Math.random
        // call in the app would shift all later choices of the run.
        Math.random = generator(number + 1_000_000);
        try {
          // Each number begins with a new pair, and the await keeps runs from overlapping, which
          // they must not do because they share the clock and Math.random.
          await run(begin(), number, log);
        } catch (error) {
          // The steps are printed only when a run fails; the number in the heading is the one to
          // give as PAIR.
          console.error(`${way} ${number}\n${log.join("\n")}`);
          throw error;
        }
      }
    });
  }
}

/** Each phone's user keeps a notebook of prices, bills and receipts; where the phones exchange, so do they. */
async function bill(pair: Pair, number: number, log: string[]): Promise<void> {
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  // An empty list gives undefined in spite of the type, so callers whose list may be empty check
  // for it. Jobs need no check here: one is made before the steps begin and none stays deleted.
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
  // no sum is by chance what a job or its rest comes to
  const money = () => 1 + below(1e6);
  const [jobs, invoices] = [() => AppDB.list("jobs"), () => AppDB.list("savedInvoices")];
  const customers = ["c1", "c2"];
  const customerOf = new Map<string, string>();
  // One counter serves both phones and all kinds of record, so no id comes twice in a run.
  let made = 0;
  /** Of what both phones change at once only one change can hold: here each changes its own. */
  const ownerOf = new Map<string, string>();
  let name: Name = "a";
  // What nobody has claimed counts as one's own, but asking claims nothing. An operation sets
  // ownerOf only after all its checks have passed, so a refused step leaves the thing free for the
  // other phone.
  const isOwn = (what: string) => (ownerOf.get(what) ?? name) === name;
  /** An invoice that money has come in on is given back by the other phone: here a customer either pays or loses some. */
  const kindOf = new Map<string, string>();
  // Unlike isOwn, asking settles the matter: the first kind asked about stays with the customer
  // for the whole run.
  const isOnly = (kind: string, customer: string) => {
    if (!kindOf.has(customer)) kindOf.set(customer, kind);
    return kindOf.get(customer) === kind;
  };
  // The third notebook stands for what has been exchanged: each phone merges its own into it and
  // takes the result back.
  const books = { a: notebook(), b: notebook(), between: notebook() };
  const amounts = () => Object.fromEntries(jobs().map(({ id, amount = 0 }) => [id, amount]));

  /** After it no invoice takes the place of one that is gone. */
  const typed = (id: string) => {
    const amount = money();
    changeJob(id, (job) => void (job.amount = amount));
    // The price is what remains of the typed amount once the invoices in the job are taken off.
    // With 300 billed and 1000 typed it is 700, and 700 + 300 gives 1000 again. It may be
    // negative: 1500 billed and 1000 typed gives -500.
    books[name].write("price", id, amount - books[name].billed(id));
    return [id, amount];
  };

  /** Each answers what it did, beginning with the job that it may change. */
  const operations: Record<string, () => unknown[] | undefined> = {
    newJob() {
      const [id, customerId, amount] = [`j${++made}`, pick(customers), money()];
      AppDB.append("jobs", { id, title: id, customerId, amount, status: "todo" } as Job);
      Accounting.recordChargeForJob(AppDB.findById("jobs", id)!);
      customerOf.set(id, customerId);
      books[name].write("price", id, amount);
      return [id, customerId, amount];
    },
    newInvoice() {
      const job = pick(jobs());
      const [id, total, choice] = [`i${++made}`, money(), pick(["add", "replace", "keep"] as const)];
      const customerId = job.customerId!;
      Accounting.saveInvoice(
        { id, number: made, customerId, date: "2025-02-10", total, jobId: job.id },
        choice,
      );
      customerOf.set(id, customerId);
      books[name].bill(id, job.id, total, choice);
      return [job.id, id, total, choice];
    },
    total() {
      const invoice = pick(invoices().filter(({ id }) => isOwn(id) && isOwn(`link ${id}`)));
      if (!invoice || !books[name].mayCorrect(invoice.id)) return;
      // Both are claimed because correcting an invoice that replaced the amount rewrites its
      // "instead of" line too, which a change of link also writes.
      for (const what of [`link ${invoice.id}`, invoice.id]) ownerOf.set(what, name);
      const total = money();
      Accounting.saveInvoice({ ...invoice, total });
      books[name].correct(invoice.id, total);
      return [invoice.jobId, invoice.id, total];
    },
    link() {
      const invoice = pick(invoices());
      const choice = pick(["add", "replace", "keep"] as const);
      // The invoice is undefined while there are none; the check below then ends the step before
      // anything is claimed or written.
      const link = `link ${invoice?.id}`;
      if (!invoice?.jobId || !isOwn(link)) return;
      ownerOf.set(link, name);
      Accounting.linkInvoiceByChoice(invoice.id, invoice.jobId, choice);
      books[name].bill(invoice.id, invoice.jobId, invoice.total!, choice);
      return [invoice.jobId, invoice.id, choice];
    },
    cut() {
      const { id, jobId } = pick(invoices()) ?? {};
      // The job has to be its own as well, since the step ends by typing a new amount for it.
      if (!id || !jobId || !isOwn(`link ${id}`) || !isOwn(jobId)) return;
      for (const what of [`link ${id}`, jobId]) ownerOf.set(what, name);
      Accounting.unlinkInvoiceFromJob(id);
      books[name].cut(id, jobId);
      return typed(jobId);
    },
    remove() {
      const { id, jobId } = pick(invoices()) ?? {};
      // isOnly comes last because it fixes the customer's kind; an invoice refused by the earlier
      // checks leaves the kind open.
      if (!id || !isOwn(`link ${id}`) || !isOwn(id) || !isOnly("deleted", customerOf.get(id)!)) return;
      if (jobId && !isOwn(jobId)) return;
      for (const what of [`link ${id}`, id, ...(jobId ? [jobId] : [])]) ownerOf.set(what, name);
      AppTrash.softDeleteInvoice(AppDB.findById("savedInvoices", id));
      books[name].remove(id, jobId);
      return jobId ? typed(jobId) : [undefined, id];
    },
    price() {
      const { id } = pick(jobs());
      if (!isOwn(id)) return;
      ownerOf.set(id, name);
      return typed(id);
    },
    trash() {
      const { id } = pick(jobs());
      // Deleted and restored within one step, the job must come back with its amount. The
      // undefined that is returned first makes the check after the step hold for this job too.
      assert.ok(AppTrash.restore(AppTrash.softDeleteJob(AppDB.findById("jobs", id))!.id));
      return [undefined, id];
    },
    pay() {
      const [customerId, amount] = [pick(customers), money()];
      if (!isOnly("paid", customerId)) return;
      savePayment({ amount, date: "2025-03-10", method: "cash", note: "", customerId, allocations: [] });
      // The key begins with the customer, as in "c1 7", which is how owed finds the payments of
      // one customer; the number keeps two payments apart.
      books[name].write("paid", `${customerId} ${++made}`, amount);
      return [undefined, customerId, amount];
    },
  };
  const exchange = async () => {
    await pair.exchange();
    // The order matters: the phone's own lines go in first, then the merged ones come back.
    // Afterwards the phone holds the latest of each line that either has handed over.
    books.between.take(books[name]);
    books[name].take(books.between);
  };

  pair.take("a");
  for (const id of customers) AppDB.append("customers", { id, name: id, phone: "" });
  operations.newJob!();
  await exchange();
  // The name has to change along with pair.take, as exchange and the operations choose the
  // notebook by it.
  name = "b";
  pair.take("b");
  await exchange();
  for (let step = 0; step < STEPS; step++) {
    name = below(2) ? "a" : "b";
    pair.take(name);
    time += 1000;
    if (!below(5)) {
      log.push(`${name} exchange`);
      await exchange();
      continue;
    }
    const does = pick(Object.keys(operations));
    const before = amounts();
    const what = operations[does]!();
    if (what) log.push(`${name} ${does} ${what} -> ${JSON.stringify(amounts())}`);
    const after = amounts();
    // Only the job named first in the answer may have a new amount. Where the answer is undefined,
    // or begins with undefined, no job that was there before may have changed.
    for (const id in before) if (id !== what?.[0]) assert.equal(after[id], before[id], `price of ${id}`);
  }
  // One turn each is not enough: a's first turn cannot bring what b has yet to hand over, so a
  // needs another after b's.
  for (name of ["a", "b", "a", "b", "a", "b"] as const) {
    pair.take(name);
    await exchange();
  }
  for (name of ["a", "b"] as const) {
    pair.take(name);
    const book = books[name];
    // Amounts are compared job by job, and below them what each customer owes, on both phones,
    // each against its own notebook.
    assert.deepEqual(amounts(), Object.fromEntries(jobs().map(({ id }) => [id, book.amount(id)])), name);
    const owed = customers.map((id) => Accounting.repairCustomer({ id }).net);
    assert.deepEqual(
      owed,
      customers.map((id) => book.owed((document) => customerOf.get(document) === id, id)),
      name,
    );
  }
}

/** What is written later of the same thing holds. */
function notebook() {
  // Keys are a kind and an id, such as "price j1" or "instead of i2". No line is ever taken out: a
  // removal is written as a new value, so that it too can win over an older line when notebooks
  // merge.
  const lines = new Map<string, { at: number; value: number | string }>();
  const read = <T = number>(what: string, id: string) => lines.get(`${what} ${id}`)?.value as T | undefined;
  const write = (what: string, id: string, value: number | string) =>
    void lines.set(`${what} ${id}`, { at: time, value });
  const ids = (what: string) =>
    [...lines.keys()].flatMap((key) => (key.startsWith(`${what} `) ? key.slice(what.length + 1) : []));
  // What an invoice adds to its job beyond the price. An added one counts whole, as its "instead
  // of" is 0. One of 1200 that replaced an amount of 1000 adds 200, and 1000 + 200 gives the 1200
  // it stands for.
  const part = (id: string) => read("total", id)! - (read("instead of", id) ?? 0);
  const isIn = (id: string) => read<string>("choice", id) !== "keep";
  const isInstead = (id: string) => read<string>("choice", id) === "replace";
  // The covered ids are kept as one text joined by commas. Splitting it compares whole ids, so
  // that i1 is not found in i12.
  const isOver = (id: string, other: string) => read<string>("over", id)!.split(",").includes(other);
  const inJob = (job: string) => ids("total").filter((id) => read<string>("job", id) === job && isIn(id));
  const billed = (job: string) => inJob(job).reduce((sum, id) => sum + part(id), 0);
  // Price and invoices may come to less than nothing, as the price can be negative; the job's
  // amount then stops at 0.
  const amount = (job: string) => Math.max(0, read("price", job)! + billed(job));
  /** What came after an invoice that stands, or stands again, in the place of the amount. */
  const laterThan = (id: string, job: string) =>
    inJob(job).filter((one) => one !== id && !isInstead(one) && !isOver(id, one));
  const whole = (invoices: string[]) => invoices.reduce((sum, id) => sum + read("total", id)!, 0);
  return {
    lines,
    write,
    billed,
    amount,
    bill(id: string, job: string, total: number, choice: string) {
      const was = read<string>("choice", id);
      // What the job comes to without this invoice. It must be worked out before the writes below,
      // which change both the choice and the part. A new invoice has no choice yet and nothing is
      // taken off for it.
      const without = read("price", job)! + billed(job) - (was && isIn(id) ? part(id) : 0);
      // A replacing invoice that covers this one, meaning that this one was already counted in the
      // amount it replaced.
      const next = inJob(job).find((one) => one !== id && isInstead(one) && isOver(one, id));
      // the price stays that of the later one, which has come in its place
      if (was === "replace" && choice === "keep" && next)
        write("instead of", next, read("instead of", next)! - part(id));
      if (!was) write("total", id, total);
      write("job", id, job);
      write("choice", id, choice);
      if (choice !== "replace") write("instead of", id, 0);
      else if (was !== "replace") {
        // An "over" line from before means that the invoice stands in the place of the amount
        // again, and those added since still count on top. The first time, it covers all that the
        // job has.
        const later = lines.has(`over ${id}`) ? laterThan(id, job) : [];
        const covered = inJob(job).filter((one) => !later.includes(one));
        write("over", id, covered.join());
        // Say the price is 1000, i1 adds 300, i2 of 1500 replaced both and was then kept apart,
        // and i3 adds 400. When i2 replaces again, the job without it is 1700; less the 400 of i3
        // that leaves 1300, so i2 adds 200 and the job comes to 1900, which is 1500 + 400.
        write("instead of", id, without - whole(later));
      }
    },
    /** Which of two that stand in the place of the amount came later is not known where each phone has written one. */
    mayCorrect(id: string) {
      const others = ids("total").filter((one) => one !== id && read("job", one) === read("job", id));
      return !isInstead(id) || !others.some(isInstead);
    },
    /** In the place of the amount it counts whole, with what came after it. */
    correct(id: string, total: number) {
      const job = read<string>("job", id)!;
      // Sets "instead of" so that the job becomes the new total plus the later invoices. It has to
      // run before the total is written, because part and billed still need the old one. With an
      // unchanged total nothing moves.
      if (isInstead(id) && total !== read("total", id))
        write("instead of", id, read("price", job)! + billed(job) - part(id) - whole(laterThan(id, job)));
      write("total", id, total);
    },
    /** What its job charges for it stays. */
    remove(id: string, job?: string | null) {
      if (job) this.cut(id, job);
      // Once cut from its job an invoice counts by its total alone, so 0 leaves nothing owed for
      // it.
      write("total", id, 0);
    },
    cut(id: string, job: string) {
      // The invoice's part moves into the price, so the job's amount stays: price 1000 and part
      // 200 become price 1200. It must precede the "keep" below, after which isIn is false.
      if (isIn(id)) write("price", job, read("price", job)! + part(id));
      write("choice", id, "keep");
    },
    // Adds the amounts of the customer's jobs and the totals of invoices kept apart from a job,
    // then takes off the payments. Invoices inside a job are left out here, because the job's
    // amount already holds them.
    owed(isTheirs: (document: string) => boolean, customer: string) {
      const sums = [
        ...ids("price").filter(isTheirs).map(amount),
        ...ids("total")
          .filter((id) => isTheirs(id) && !isIn(id))
          .map((id) => read("total", id)!),
        ...ids("paid")
          .filter((id) => id.startsWith(customer))
          .map((id) => -read("paid", id)!),
      ];
      return sums.reduce((sum, one) => sum + one, 0);
    },
    take(other: { lines: typeof lines }) {
      // Only a strictly later line replaces one that is there; a missing one counts as -1 and
      // gives way to any. Lines can be shared between notebooks because write puts in a new object
      // and changes none.
      for (const [key, line] of other.lines) if ((lines.get(key)?.at ?? -1) < line.at) lines.set(key, line);
    },
  };
}

async function play(pair: Pair, number: number, log: string[]): Promise<void> {
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  const pick = <T>(list: readonly T[]): T | undefined => list[below(list.length)];
  let made = 0;
  let name: Name = "a";
  /** What each phone wrote last into the fields that only it writes, by record. */
  const written = new Map<string, string>();
  // Holds whatever has gone in a step of either phone, and keeps it even after a restore, so the
  // checks at the end ask less of such records.
  const deleted = new Set<string>();

  const [customers, jobs] = [() => AppDB.list("customers"), () => AppDB.list("jobs")];
  const invoices = () => AppDB.list("savedInvoices");
  const workers = () => AppDB.list("workers");
  const write = (key: "customers" | "workers", id = "") => {
    // Each phone has a field of its own, so neither can overwrite the other's text and the last
    // one written must survive the exchanges. It is noted only if the change was made; with no
    // record to pick, the id is "".
    const field = name === "a" ? "note" : "role";
    const text = `${name}${++made}`;
    if (AppDB.change(key, id, { [field]: text })) written.set(`${key}/${id}/${field}`, text);
  };
  // Only nine dates are possible, so both phones often log the same day.
  const date = () => `2025-0${1 + below(9)}-10`;
  const there = (worker?: Worker) =>
    worker ? [{ workerId: worker.id, dayType: "full", mode: "day", hours: 8 } as const] : [];

  const operations: Record<string, () => unknown> = {
    newCustomer: () => AppDB.append("customers", { id: `c${++made}`, name: `c${made}`, phone: "" }),
    newWorker: () =>
      AppDB.append("workers", {
        ...{ id: `w${++made}`, name: `w${made}`, wage: 100 },
        workSettings: workSettings(),
      }),
    anotherDay: () =>
      saveWorkSettings(
        { standardDayHours: 6 + below(4), otMode: "daily", otHourlyRate: 0 },
        below(2) ? "now" : "start",
      ),
    newJob: () => {
      const id = `j${++made}`;
      const job: Job = {
        id,
        title: id,
        customerId: pick(customers())?.id ?? "",
        amount: 100 * (1 + below(9)),
      };
      AppDB.append("jobs", job);
      Accounting.recordChargeForJob(job);
    },
    customer: () => write("customers", pick(customers())?.id),
    worker: () => write("workers", pick(workers())?.id),
    job: () => {
      const id = pick(jobs())?.id;
      const field = name === "a" ? "title" : "description";
      const text = `${name}${++made}`;
      if (changeJob(id, (job) => void Object.assign(job, { [field]: text }))) {
        written.set(`jobs/${id}/${field}`, text);
      }
    },
    jobAmount: () => Accounting.setJobAmount(pick(jobs())?.id, 100 * (1 + below(9))),
    logDay: () =>
      changeJob(pick(jobs())?.id, (job) =>
        logDay(job, { date: date(), assignments: there(pick(workers())), note: "" }),
      ),
    day: () => {
      const worker = pick(workers());
      if (worker) storeDay(worker.id, { id: `a_${++made}`, date: date(), ...pick(HOURS)!, jobIds: [] });
    },
    removeDay: () => {
      const worker = pick(workers());
      const day = worker && pick(AppDB.list(`workerAttendance_${worker.id}`));
      if (day) removeDayOf(worker.id, day);
    },
    payWorker: () => {
      const worker = pick(workers());
      if (worker) payWorker(worker, { amount: 100 * (1 + below(5)), note: "", date: date(), receipt: null });
    },
    bonus: () => {
      const worker = pick(workers());
      if (worker) addBonusOrPenalty(below(2) ? "bonuses" : "penalties", worker, 50, "");
    },
    unpayWorker: () => {
      const worker = pick(workers());
      const paid = worker && pick(AppDB.list(`workerPayments_${worker.id}`));
      if (paid) removeMoney("payments", worker, paid.id);
    },
    editPaidWorker: () => {
      const worker = pick(workers());
      const paid = worker && pick(AppDB.list(`workerPayments_${worker.id}`));
      if (paid) editWorkerPayment(worker, paid.id, { amount: 100 * (1 + below(5)), note: "", date: date() });
    },
    emptyTrash: () => AppTrash.hardRemove(pick(AppTrash.list())?.id ?? ""),
    pay: () => {
      const job = pick(jobs().filter(({ customerId }) => customers().some(({ id }) => id === customerId)));
      const amount = 100 * (1 + below(9));
      // The share is no more than the job's amount: 500 received for a job of 300 gives it 300 and
      // leaves 200 unallocated. A job at 0 gets no allocation at all.
      const share = job && { type: "job" as const, refId: job.id, amount: Math.min(amount, job.amount ?? 0) };
      const receipt = { amount, date: date(), method: "cash", note: "" };
      if (job)
        savePayment({ ...receipt, customerId: job.customerId!, allocations: share!.amount ? [share!] : [] });
    },
    editPayment: () => {
      const payment = pick(AppDB.list("payments"));
      const change = { amount: 100 * (1 + below(9)), date: date(), method: "card", note: "" };
      if (payment) editPayment(payment.id, change);
    },
    newInvoice: () => {
      const job = below(4) ? pick(jobs()) : undefined;
      // Uses || and not ??, since a job made without a customer has "" here and should also fall
      // through to a picked one.
      const customerId = job?.customerId || pick(customers())?.id || "";
      const id = `i${++made}`;
      const invoice = {
        id,
        number: made,
        customerId,
        date: date(),
        total: 100 * (1 + below(9)),
        jobId: job?.id,
      };
      Accounting.saveInvoice(invoice, pick(["add", "replace", "keep"] as const));
    },
    editInvoice: () => {
      const invoice = pick(invoices());
      if (invoice) Accounting.saveInvoice({ ...invoice, total: 100 * (1 + below(9)) });
    },
    linkInvoice: () => {
      const [invoice, job] = [pick(invoices()), pick(jobs())];
      if (invoice && job)
        Accounting.linkInvoiceByChoice(invoice.id, job.id, pick(["add", "replace", "keep"] as const)!);
    },
    payInvoice: () => {
      const invoice = pick(invoices());
      const remain = invoice ? invoicePaidDisc(invoice).remain : 0;
      const customerId = invoice ? Accounting.invoiceOwner(invoice) : "";
      // Nothing is paid on an invoice that is settled or whose owner is gone.
      if (!invoice || !remain || !AppDB.findById("customers", customerId)) return;
      const share = shareOf("invoice", invoice.id, remain, 100 * (1 + below(9)));
      const receipt = { amount: share.amount, date: date(), method: "cash", note: "" };
      savePayment({ ...receipt, customerId, allocations: [share] });
    },
    deleteInvoice: () => AppTrash.softDeleteInvoice(pick(invoices())),
    deleteCustomer: () => AppTrash.softDeleteCustomer(pick(customers())),
    deleteJob: () => AppTrash.softDeleteJob(pick(jobs())),
    deletePayment: () => AppTrash.softDeletePayment(pick(AppDB.list("payments"))),
    deleteWorker: () => AppTrash.softDeleteWorker(pick(workers())),
    restore: () => AppTrash.restore(pick(AppTrash.list())?.id ?? ""),
  };

  // a day that both phones have logged is one: it is known by its date
  const ofWorker = ({ id }: Worker) => [
    ...new Set(AppDB.list(`workerAttendance_${id}`).map((day) => `${id}/days/${day.date}`)),
    ...AppDB.list(`workerPayments_${id}`).map((paid) => `${id}/payments/${paid.id}`),
  ];
  const recordIds = () => [
    ...(["customers", "jobs", "savedInvoices", "workers", "payments"] as const).flatMap((key) =>
      AppDB.list(key).map(({ id }) => `${key}/${id}`),
    ),
    ...workers().flatMap(ofWorker),
  ];
  pair.take("a");
  for (let i = 0; i < 3; i++) for (const one of ["newCustomer", "newJob", "newWorker"]) operations[one]!();
  await pair.exchange();
  pair.take("b");
  await pair.exchange();
  // Taken once b has exchanged, so it begins with the records that a made.
  const known = new Set(recordIds());
  for (let step = 0; step < STEPS; step++) {
    name = below(2) ? "a" : "b";
    pair.take(name);
    time += 1000;
    if (!below(5)) {
      // An exchange is not compared before and after. A record that vanishes in one is not put in
      // deleted, and so shows up as lost at the end unless a step also deleted it or it came back.
      log.push(`${name} exchange`);
      await pair.exchange();
      continue;
    }
    const does = pick(Object.keys(operations))!;
    const before = recordIds();
    operations[does]!();
    const now = new Set(recordIds());
    for (const id of now) known.add(id);
    // Compares whole lists and not just the record picked, so what goes along with a deleted
    // record counts as deleted as well.
    for (const id of before) if (!now.has(id)) deleted.add(id);
    const changes = [
      ...before.filter((id) => !now.has(id)).map((id) => `-${id}`),
      ...[...now].filter((id) => !before.includes(id)).map((id) => `+${id}`),
    ];
    log.push(`${name} ${does} ${changes.join(" ")}`);
  }
  for (const one of ["a", "b", "a", "b", "a", "b", "a", "b"] as const) {
    pair.take(one);
    await pair.exchange();
  }
  const ends = (["a", "b"] as const).map((one) => {
    pair.take(one);
    return stateOf();
  });
  // Both states are read before they are compared. Phone b is still taken afterwards, so the
  // checks below read its store.
  assert.deepEqual(ends[0], ends[1]);

  const left = new Set(recordIds());
  assert.deepEqual(
    [...known].filter((id) => !deleted.has(id) && !left.has(id)),
    [],
    "lost",
  );
  for (const [place, text] of written) {
    // The place is "kind/id/field", such as "jobs/j7/title". The cast only satisfies the types:
    // the kind may also be jobs or workers.
    const [key, id, field] = place.split("/") as ["customers", string, string];
    const record = AppDB.findById(key, id) as Json | null;
    // where it comes back it is as the other phone, or the trash, had it
    if (record && !deleted.has(`${key}/${id}`)) assert.equal(record[field], text, place);
  }
  const sum = (amounts: (number | undefined)[]) =>
    amounts.reduce<number>((total, one) => total + (one ?? 0), 0);
  for (const invoice of invoices()) {
    // An invoice whose owner is not among the customers is passed over.
    if (!AppDB.findById("customers", Accounting.invoiceOwner(invoice))) continue;
    const { paid } = invoicePaidDisc(invoice);
    assert.ok(paid <= invoice.total!, `${invoice.id} says that ${paid} of ${invoice.total} is paid`);
  }
  for (const customer of customers() as Customer[]) {
    const isTheirs = ({ customerId }: { customerId?: string }) => customerId === customer.id;
    const owed = Accounting.expectedChargeFromDocuments(customer);
    const paid = sum(
      AppDB.list("payments")
        .filter(isTheirs)
        .map(({ amount }) => amount),
    );
    // The customer's balance must equal what the documents charge less all payments: 900 charged
    // and 400 paid has to give 500.
    assert.equal(Accounting.quickCustomerNet(customer), owed - paid, `account of ${customer.id}`);
  }
  for (const { id } of workers()) {
    const paid = sum(AppDB.list(`workerPayments_${id}`).map(({ amount }) => amount));
    const isPay = (row: { type: string; voided?: boolean; workerId?: string }) =>
      row.type === "wage" && !row.voided && row.workerId === id;
    // The wage rows in the ledger that are not voided must add up to the worker's payments, also
    // after payments were edited or removed.
    assert.equal(
      sum(
        AppDB.list("ledger")
          .filter(isPay)
          .map(({ amount }) => amount),
      ),
      paid,
      `pay of ${id}`,
    );
  }
}

/** All that both phones must agree on, whatever the order. */
function stateOf(): unknown {
  // Keyed by id, the rows compare equal even if the two phones hold them in a different order.
  const byId = (rows: readonly object[]) =>
    Object.fromEntries(
      (rows as Json[])
        .map((row): [string, unknown] => [String(row.id), ordered(row)])
        .sort(([a], [b]) => (a < b ? -1 : 1)),
    );
  const keys = ["customers", "jobs", "savedInvoices", "payments", "workers", "ledger"] as const;
  const held = ["Attendance", "Payments", "Bonuses", "Penalties"] as const;
  return {
    ...Object.fromEntries(keys.map((key) => [key, byId(AppDB.list(key))])),
    ...Object.fromEntries(
      AppDB.list("workers").map((worker) => [
        worker.id,
        [
          accountOf(worker),
          ...held.map((kind) => byId(AppDB.anyList(`worker${kind}_${worker.id}`) as object[])),
        ],
      ]),
    ),
  };
}

/**
 * Takes a value through JSON with the keys of each object sorted. A field set to undefined drops
 * out and so equals a missing one, which the strict comparison would tell apart. Arrays keep their
 * order, so that still has to match.
 */
const ordered = (value: unknown): unknown =>
  JSON.parse(
    JSON.stringify(value, (_, inner) =>
      inner && typeof inner === "object" && !Array.isArray(inner)
        ? Object.fromEntries(Object.entries(inner).sort(([a], [b]) => (a < b ? -1 : 1)))
        : inner,
    ),
  );
