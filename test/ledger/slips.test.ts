/*
 * Plays random rounds of ledger actions on the store and compares the result with a sum kept apart
 * in plain variables. A step either runs a fact, which changes the store and the notes (works,
 * loose, given) alike, or a mistake, which changes the store alone and leaves its undo in slips,
 * or it undoes a waiting slip. Locks keep other actions away from what a slip still has to
 * restore, so slips can be undone out of order. After every step check compares job prices, and
 * the balances too once no slip waits. At the end the remaining slips are undone and everything is
 * compared again.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Invoice, Job, LedgerEntry } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { Accounting, type LinkChoice } from "../../public/core/ledger/accounting.ts";
import {
  editPayment,
  invoicePaidDisc,
  paymentsOfJob,
  savePayment,
} from "../../public/core/ledger/receipts.ts";
import { oldestFirst, tickedShares } from "../../public/core/ledger/share-form.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { slot } from "../exchange/phones.ts";
import { generator, playSeeds } from "../random.ts";

const STEPS = 40;
const CUSTOMERS = ["c1", "c2", "c3"];
const CHOICES = ["add", "replace", "keep"] as const;

test("whatever is tapped and put right, everybody owes what he would work out on paper", () =>
  playSeeds("SLIP", 100, play));

/** What the customer notes himself. */
interface Work {
  customer: string;
  price: number;
  /** An invoice in the place of the amount counts whole at its next new total, not with what was typed since. */
  isTyped?: boolean;
  /** A bill may stand in the place of what was agreed before. */
  bills: { id: string; total: number; choice: LinkChoice; instead?: number }[];
}

/**
 * What the bills add to the agreed price. A "keep" bill adds nothing here, as it is owed beside
 * the job, and a replacing one adds only its difference. With a price of 300, an added 100 and
 * then 900 in the place of those 400, this gives 100 + 500 = 600, and the job comes to 900.
 */
const billed = ({ bills }: Work) =>
  bills.reduce((sum, bill) => sum + (bill.choice === "keep" ? 0 : bill.total - (bill.instead ?? 0)), 0);
const amountOf = (work: Work) => Math.max(0, work.price + billed(work));

async function play(number: number, log: string[]): Promise<void> {
  const pair = slot();
  pair.take("a");
  for (const id of CUSTOMERS) AppDB.append("customers", { id, name: id } as Customer);
  await pair.exchange();
  // Every choice below draws from this one sequence, so an additional draw anywhere shifts all
  // later choices of the same number.
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  // An empty list gives undefined in spite of the type, because below(0) is 0. Callers rely on
  // that and test the result before they use it.
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
  // no sum is by chance what a job or its rest comes to
  const money = () => below(1e6) + 1;
  // The month runs from 1 to 9, so the fixed zero before it keeps the date well formed.
  const day = () => `2025-0${below(9) + 1}-10`;
  const received = (amount: number) => ({ amount, date: day(), method: "cash", note: "" });

  const works = new Map<string, Work>();
  // Invoices that no longer belong to a work, because they were cut from it or the work was
  // removed. They count at their full total.
  const loose: { customer: string; total: number }[] = [];
  /** Money and discounts by customer, tips left out. */
  const given = new Map(CUSTOMERS.map((id) => [id, 0]));
  const give = (customer: string, amount: number) => given.set(customer, given.get(customer)! + amount);
  // The balance by the notes: works, "keep" bills and loose invoices, less what was given. A work
  // of 500 with a "keep" bill of 200 and 600 given leaves 100; a negative sum is credit.
  const onPaper = (customer: string) => {
    // Subtracted from 0 because a plain minus would turn 0 into -0, which the strict assert.equal
    // tells apart from 0 when nothing is added afterwards.
    let sum = 0 - given.get(customer)!;
    for (const work of works.values()) {
      if (work.customer !== customer) continue;
      sum += amountOf(work);
      for (const bill of work.bills) if (bill.choice === "keep") sum += bill.total;
    }
    for (const bill of loose) if (bill.customer === customer) sum += bill.total;
    return sum;
  };

  // Jobs, invoices and exchanges share this counter, so the digits alone never belong to both a
  // job and an invoice.
  let made = 0;
  /** Slips that wait to be put right, and what they keep all hands off; beside a deletion money still moves. */
  const slips: { name: string; locks: string[]; undo: () => unknown; isDeletion: boolean }[] = [];
  const isLocked = (...ids: string[]) => slips.some((slip) => slip.locks.some((id) => ids.includes(id)));
  const job = (id: string) => AppDB.findById("jobs", id)!;
  const invoice = (id: string) => AppDB.findById("savedInvoices", id)!;
  // Picks a work only if neither it nor its customer is locked. Null when there is none, which
  // callers turn into an empty array to destructure.
  const freeWork = () => {
    const free = [...works].filter(([id, { customer }]) => !isLocked(id, customer));
    return free.length ? pick(free) : null;
  };
  // A customer is held by a lock on himself or on one of his works, so each lock is also looked up
  // in works. With besideDeletions, slips marked as deletions don't count, and money can still be
  // booked while something of his is in the trash.
  const isFree = (customer: string, besideDeletions = false) =>
    slips.every(
      ({ locks, isDeletion }) =>
        (besideDeletions && isDeletion) ||
        !locks.some((lock) => [lock, works.get(lock)?.customer].includes(customer)),
    );
  const freeCustomer = (besideDeletions?: boolean) =>
    pick(CUSTOMERS.filter((id) => isFree(id, besideDeletions)));
  // The order matters: the log line is written before wrong runs, since remove reads it there, and
  // the slip is stored after wrong, when the trash entry its undo needs has been set.
  const slip = (
    name: string,
    locks: string[],
    wrong: () => unknown,
    undo: () => unknown,
    isDeletion = false,
  ) => {
    log.push(`${name} ${locks}`);
    wrong();
    slips.push({ name, locks, undo, isDeletion });
  };
  const hasDiscount = (isOne: (row: LedgerEntry) => boolean) =>
    AppDB.list("ledger").some((row) => row.type === "discount" && isOne(row));
  const setJob = (id: string, fields: Partial<Job>) =>
    changeJob(id, (one) => void Object.assign(one, fields));

  // Gives the job a new amount and works the price back from it, so that price and bills add up to
  // what was typed. With bills adding 300 and 120 typed, the price becomes -180 and amountOf gives
  // 120 again.
  const typed = (id: string, work: Work) => {
    const amount = money();
    setJob(id, { amount });
    work.price = amount - billed(work);
    work.isTyped = true;
    return [id, amount];
  };

  // Things that really happen, so each one that touches money must change the notes by the same
  // sum as the store. A fact returns details for the log, or undefined if it found nothing to act
  // on.
  const facts: Record<string, () => unknown> = {
    price() {
      const [id, work] = freeWork() ?? [];
      // what was forgiven on it would be taken back
      if (!id || !work || hasDiscount(({ customerId }) => customerId === work.customer)) return;
      return typed(id, work);
    },
    cut() {
      const [id, work] = freeWork() ?? [];
      const bill = work?.bills.length ? pick(work.bills) : null;
      if (!id || !work || !bill) return;
      if (hasDiscount(({ customerId }) => customerId === work.customer)) return;
      Accounting.unlinkInvoiceFromJob(bill.id);
      // The bill has to leave the notes before typed runs, or billed would still count it when the
      // price is worked back.
      work.bills = work.bills.filter((one) => one !== bill);
      loose.push({ customer: work.customer, total: bill.total });
      // else the next invoice would take its place
      return [bill.id, ...typed(id, work)];
    },
    async exchange() {
      await pair.exchange();
      pair.take("b");
      await pair.exchange();
      // Notes are written under b and the address under a, the latter before the next exchange, so
      // one customer can get a change from each side. Neither field has a part in the balance on
      // paper.
      AppDB.change("customers", pick(CUSTOMERS), { notes: `${++made}` });
      await pair.exchange();
      pair.take("a");
      AppDB.change("customers", pick(CUSTOMERS), { address: `${made}` });
      await pair.exchange();
      return [made];
    },
    work() {
      const customer = pick(CUSTOMERS);
      // A deletion that waits doesn't stop new work for the customer; any other slip on him does.
      if (!isFree(customer, true)) return;
      const id = `j${++made}`;
      const price = money();
      works.set(id, { customer, price, bills: [] });
      const record = {
        id,
        title: id,
        customerId: customer,
        amount: price,
        scheduledAt: day(),
        status: "todo",
      };
      AppDB.put("jobs", [...AppDB.list("jobs"), record as Job]);
      Accounting.recordChargeForJob(record as Job);
      return [id, customer, price];
    },
    bill() {
      const [id, work] = freeWork() ?? [];
      if (!id || !work) return;
      const total = money();
      // in the place of less than was forgiven it would take some of that back
      const choice = pick(total >= amountOf(work) ? CHOICES : (["add", "keep"] as const));
      // The amount replaced is read before the bill joins the list, otherwise the bill would be
      // counted in what it replaces.
      const bill = { id: `i${++made}`, total, choice, instead: choice === "replace" ? amountOf(work) : 0 };
      work.bills.push(bill);
      const record = { id: bill.id, number: made, customerId: work.customer, date: day(), total: bill.total };
      Accounting.saveInvoice({ ...record, jobId: id }, choice);
      return [id, bill.id, bill.total, choice];
    },
    pay() {
      const customerId = freeCustomer(true);
      if (!customerId) return;
      const amount = money() + below(2) * 7;
      // Shares are ticked in two of three cases, and only if no deletion waits either. Otherwise
      // the receipt goes in without allocations.
      const allocations =
        below(3) && isFree(customerId)
          ? tickedShares(oldestFirst(Accounting.buildAllocState({ id: customerId }), amount))
          : [];
      const left = amount - allocations.reduce((sum, share) => sum + share.amount, 0);
      // What the shares leave over is either all tip or no tip. Of 1000 with 700 allocated, a tip
      // of 300 means 700 given; without a tip the full 1000 counts.
      const tipAmount = below(2) ? left : 0;
      savePayment({ ...received(amount), customerId, tipAmount, allocations });
      give(customerId, amount - tipAmount);
      return [customerId, amount, tipAmount];
    },
    payWork() {
      const [id, work] = freeWork() ?? [];
      if (!id || !work) return;
      const amount = money();
      storeJobPayment(job(id), received(amount));
      // The whole sum counts, even where it exceeds what is left on the job; the balance on paper
      // then simply goes down further.
      give(work.customer, amount);
      return [id, amount];
    },
    /** A new work is paid under a wrong name, and put right. */
    workOfOther() {
      // Both draws may give the same customer, and then the later change of customer has to leave
      // the balance alone.
      const [wrong, customer] = [freeCustomer(), freeCustomer()];
      // what credit has paid for the wrong one stays his
      if (!wrong || !customer || Accounting.calcCustomerFinance({ id: wrong }).credit) return;
      const [id, price, amount] = [`j${++made}`, money(), money()];
      const record = { id, title: id, customerId: wrong, amount: price, scheduledAt: day(), status: "todo" };
      AppDB.put("jobs", [...AppDB.list("jobs"), record as Job]);
      Accounting.recordChargeForJob(record as Job);
      storeJobPayment(job(id), received(amount));
      // his credit may have paid a part, also beside other debts
      const { openLines } = Accounting.calcCustomerFinance({ id: wrong });
      const rest = openLines.find(({ refId }) => refId === id)?.remain ?? 0;
      // Either 0 or the whole rest. For a price of 500 with 200 paid, the 300 left may be
      // forgiven, and the right customer then owes nothing for this job.
      const forgiven = below(2) && rest;
      if (forgiven) Accounting.recordDiscount(wrong, forgiven, "job", id, day());
      // Payment and discount are booked while the job is still under the wrong name, and both must
      // follow it. That is why only the right customer gets a work and a given sum in the notes.
      setJob(id, { customerId: customer });
      works.set(id, { customer, price, bills: [] });
      give(customer, amount + forgiven);
      return [id, wrong, customer, price, amount, forgiven];
    },
    /** A deposit under a wrong name is typed too high; the work is put right first, and then the sum. */
    depositOfOther() {
      const [wrong, customer] = [freeCustomer(), freeCustomer()];
      if (!wrong || !customer || Accounting.calcCustomerFinance({ id: wrong }).credit) return;
      // At least 2, so the first payment of 1 never covers the job.
      const [id, price] = [`j${++made}`, money() + 1];
      const record = { id, title: id, customerId: wrong, amount: price, scheduledAt: day(), status: "todo" };
      AppDB.put("jobs", [...AppDB.list("jobs"), record as Job]);
      Accounting.recordChargeForJob(record as Job);
      const allocations = [shareOf("job", id, price, 1)];
      const receipt = savePayment({ ...received(1), customerId: wrong, allocations })!;
      // The same receipt grows from 1 to twice the price and is brought down to the price after
      // the move. For a price of 500 it goes 1, 1000, 500, and the customer ends up owing nothing
      // for the job.
      storeJobPayment(job(id), received(2 * price), receipt);
      setJob(id, { customerId: customer });
      for (const _ of ["corrected", "saved once more"]) assert.ok(editPayment(receipt.id, received(price)));
      works.set(id, { customer, price, bills: [] });
      give(customer, price);
      return [id, wrong, customer, price];
    },
    payBill() {
      const [, work] = freeWork() ?? [];
      const bill = work?.bills.length ? invoice(pick(work.bills).id) : null;
      const remain = bill ? invoicePaidDisc(bill).remain : 0;
      if (!remain) return;
      const share = shareOf("invoice", bill!.id, remain, money(), pick(["partial", "discount"]));
      savePayment({ ...received(share.amount), customerId: work!.customer, allocations: [share] });
      // Money and discount both lower the debt: 500 paid with 300 forgiven makes 800 given.
      give(work!.customer, share.amount + (share.discountAmount ?? 0));
      return [bill!.id, share.amount, share.discountAmount];
    },
    correct() {
      const customerId = freeCustomer();
      const receipt =
        customerId && pick(AppDB.list("payments").filter((one) => one.customerId === customerId));
      // what was forgiven gives way to more money
      if (!receipt || hasDiscount((row) => row.customerId === customerId)) return;
      const { id, amount, tipAmount } = receipt;
      // a tip may be credit by now
      if (tipAmount) return;
      // A new sum, one zero too many, or one too few; rounding up keeps the last at 1 or more.
      const sum = pick([money(), amount * 10, Math.ceil(amount / 10)]);
      // The first work that lists this receipt, if there is one. Half the time the correction then
      // goes through that job, and storeJobPayment has made it unless it returns null. In the
      // other cases editPayment sets the sum of the receipt itself.
      const of = [...works.keys()].find((one) =>
        paymentsOfJob(one, customerId).some((paid) => paid.id === id),
      );
      // on the job it can't be less than what it pays elsewhere
      if (!of || below(2) || storeJobPayment(job(of), received(sum), receipt) === null)
        assert.ok(editPayment(id, received(sum)));
      // Only the difference is noted, so a correction from 1000 to 100 gives -900.
      give(customerId, sum - amount);
      return [id, of, amount, sum];
    },
    removeWork() {
      const [id, work] = freeWork() ?? [];
      if (!id || !work || below(3) || !isFree(work.customer)) return;
      // what was forgiven on it would go with it
      const names = [id, ...work.bills.map((bill) => bill.id)];
      if (hasDiscount((row) => names.includes(row.refId ?? ""))) return;
      Accounting.removeJobOnly(id);
      works.delete(id);
      // its invoices are owed by themselves now, but for those in whose place another one came
      const last = work.bills.findLastIndex(({ choice }) => choice === "replace");
      // For add 50, replace 400, add 30 and keep 20, last is 1: the 50 is dropped because the 400
      // stood for it, and 400, 30 and 20 become loose. Without a replacing bill last is -1 and all
      // of them do.
      for (const [place, { choice, total }] of work.bills.entries())
        if (choice === "keep" || place >= last) loose.push({ customer: work.customer, total });
      return [id];
    },
    forgive() {
      const customerId = freeCustomer();
      const line = customerId && pick(Accounting.calcCustomerFinance({ id: customerId }).openLines);
      if (!line) return;
      // Never more than is open on the line, so forgiving alone can't create credit.
      const amount = Math.min(line.remain, money());
      Accounting.recordDiscount(customerId, amount, line.type, line.refId, day());
      give(customerId, amount);
      return [line.key, amount];
    },
    forgiveAll() {
      const customerId = freeCustomer();
      if (!customerId || below(3)) return;
      const amount = Accounting.discountBalance({ id: customerId }, day())!;
      give(customerId, amount);
      return [customerId, amount];
    },
    oweAgain() {
      const customerId = freeCustomer();
      const discount = customerId && pick(Accounting.discountsForCustomer({ id: customerId }));
      if (!discount) return;
      Accounting.convertDiscountToDebt(discount.id);
      // The debt comes back on paper by taking the discount out of what was given.
      give(customerId, -discount.amount);
      return [discount.refId, discount.amount];
    },
    tipToCredit() {
      const customerId = freeCustomer(true);
      const tip = customerId && pick(Accounting.bonusesForCustomer({ id: customerId }));
      if (!tip) return;
      Accounting.convertBonusToCredit(tip.id);
      // The tip was left out when the receipt was noted, so it starts to count only now.
      give(customerId, tip.amount);
      return [customerId, tip.amount];
    },
    creditToTip() {
      const customerId = freeCustomer(true);
      const credit = customerId && Accounting.calcCustomerFinance({ id: customerId }).credit;
      if (!credit) return;
      // The returned sum is noted rather than the one asked for, as the credit may be smaller than
      // 100.
      const amount = Accounting.convertCreditToTip(customerId, below(2) ? credit : 100)!;
      give(customerId, -amount);
      return [customerId, amount];
    },
  };

  // Each of these changes the store but not the notes, because its undo has to bring back the very
  // balance they already show.
  const mistakes: Record<string, () => unknown> = {
    amount() {
      const [id] = freeWork() ?? [];
      if (!id) return;
      // Both fields are kept, as one of the wrong values also sets contractPrice. The undo writes
      // the old value back even if it was undefined.
      const { amount, contractPrice } = job(id);
      const wrong = pick([
        { amount: 0 },
        { amount: 0, contractPrice: true },
        { amount: money() },
        { amount: amount! * 10 },
      ]);
      slip(
        "amount",
        [id],
        () => setJob(id, wrong),
        () => setJob(id, { amount, contractPrice }),
      );
    },
    status() {
      const [id] = freeWork() ?? [];
      if (id)
        slip(
          "status",
          [id],
          () => setJob(id, { status: "cancelled" }),
          () => setJob(id, { status: "todo" }),
        );
    },
    customer() {
      const [id, work] = freeWork() ?? [];
      const other = pick(CUSTOMERS);
      if (!id || !work || isLocked(other)) return;
      // The other customer is locked too, which keeps payments and corrections off him while a job
      // that isn't his stands under his name.
      slip(
        "customer",
        [id, other],
        () => setJob(id, { customerId: other }),
        () => setJob(id, { customerId: work.customer }),
      );
    },
    bill() {
      const [id, work] = freeWork() ?? [];
      if (!id || !work?.bills.length) return;
      const bill = pick(work.bills);
      const other = pick(CUSTOMERS);
      const save = (fields: Partial<Invoice>, choice?: LinkChoice) =>
        Accounting.saveInvoice({ ...invoice(bill.id), ...fields }, choice);
      // one that left and is to stand for the whole amount again does so for what came since, too
      const without = work.price + billed({ ...work, bills: work.bills.filter((one) => one !== bill) });
      // True if the work has changed since this bill took its place. With 300 replaced by 900 and
      // 100 added later, instead is 300 but the work without the bill is 400. Linking it anew by
      // another choice and back would then replace 400, so only "replace" is repeated.
      const isBeside = bill.choice === "replace" && bill.instead !== without;
      const choice = isBeside ? "replace" : pick(CHOICES);
      // Both fields name the customer of an invoice, so they are changed together.
      const by = (customerId: string) => ({ customerId, customerIds: [customerId] });
      // One of three mistakes is drawn and run at once; where its condition forbids it, nothing
      // happens in this step.
      pick([
        () =>
          (bill.choice === "replace" && work.isTyped) ||
          slip(
            `total of ${bill.id}`,
            [id],
            () => save({ total: money() }),
            () => save({ total: bill.total }),
          ),
        () =>
          slip(
            `${bill.id} ${choice}`,
            [id],
            () => Accounting.linkInvoiceByChoice(bill.id, id, choice),
            () => Accounting.linkInvoiceByChoice(bill.id, id, bill.choice),
          ),
        () =>
          isLocked(other) ||
          isBeside ||
          slip(
            `${bill.id} of ${other}`,
            [id, other],
            () => save(by(other), "keep"),
            () => save(by(work.customer), bill.choice),
          ),
      ])();
    },
    remove() {
      const [id, work] = freeWork() ?? [];
      if (!id || !work) return;
      // Undefined for a work without bills, and then the job itself is removed.
      const bill = pick(work.bills);
      let entry: { id: string } | null;
      // The log line decides what is deleted: "remove i7 j3" contains an "i" and means the
      // invoice, while "remove  j3" has none and means the job. A different word in the name must
      // not contain that letter.
      slip(
        `remove ${bill && below(2) ? bill.id : ""}`,
        [id],
        () =>
          (entry = log.at(-1)!.includes("i")
            ? AppTrash.softDeleteInvoice(invoice(bill!.id))
            : AppTrash.softDeleteJob(job(id))),
        () => assert.ok(AppTrash.restore(entry!.id)),
        true,
      );
    },
    removeBillAndMove() {
      const [id, work] = freeWork() ?? [];
      const other = pick(CUSTOMERS);
      if (!id || !work?.bills.length || isLocked(other)) return;
      const bill = pick(work.bills).id;
      let entry: { id: string } | null;
      const back = [
        () => assert.ok(AppTrash.restore(entry!.id)),
        () => setJob(id, { customerId: work.customer }),
      ];
      // Not marked as a deletion, so payments for both customers wait until it is undone.
      slip(
        `remove ${bill}, then give to ${other}`,
        [id, other],
        () => {
          entry = AppTrash.softDeleteInvoice(invoice(bill));
          setJob(id, { customerId: other });
        },
        () => {
          // Restoring the invoice and giving the job back must lead to the same result in either
          // order.
          for (const step of below(2) ? back : back.reverse()) step();
        },
      );
    },
    removeCustomer() {
      // He may be removed while a deletion of something of his still waits, and the two can be
      // undone in either order.
      const id = freeCustomer(true);
      let entry: { id: string } | null;
      if (id)
        slip(
          "remove",
          [id],
          () => (entry = AppTrash.softDeleteCustomer(AppDB.findById("customers", id))),
          () => assert.ok(AppTrash.restore(entry!.id)),
        );
    },
    receipt() {
      const customerId = freeCustomer(true);
      const receipt = pick(AppDB.list("payments").filter((one) => one.customerId === customerId));
      if (!receipt) return;
      const { id, amount } = receipt;
      // With his works locked as well, check skips their prices until the receipt is right again.
      // The end of this method also recognises a slip by this very array: if a deletion waits
      // beside such an edit, the edit is undone at once.
      const locks = [
        customerId,
        ...[...works].filter(([, work]) => work.customer === customerId).map(([work]) => work),
      ];
      // A work in the notes may have its job in the trash, so the job is looked up before its
      // payments are.
      const of = [...works.keys()].find(
        (work) => job(work) && paymentsOfJob(work, customerId).some((one) => one.id === id),
      );
      const wrong = pick([amount * 10, Math.ceil(amount / 10), money()]);
      let entry: { id: string } | null;
      const edit = (sum: number) => () => assert.ok(editPayment(id, received(sum)));
      const editOnJob = (sum: number) => () => {
        // Looked up anew on each call, because the receipt has changed between mistake and undo
        // and may no longer be listed on the job. In that case the receipt itself is edited.
        const listed = paymentsOfJob(of!, customerId).find((one) => one.id === id);
        if (listed) storeJobPayment(job(of!), received(sum), listed);
        else edit(sum)();
      };
      pick([
        () =>
          slip(
            `remove receipt ${id}`,
            [customerId],
            () => (entry = AppTrash.softDeletePayment(receipt)),
            () => assert.ok(AppTrash.restore(entry!.id)),
            true,
          ),
        () => slip(`receipt of ${amount} ${wrong}`, locks, edit(wrong), edit(amount)),
        () =>
          of && slip(`receipt of ${amount} ${wrong} on ${of}`, locks, editOnJob(wrong), editOnJob(amount)),
      ])();
      // a restore would change the amount in between
      if (!isFree(customerId, true) && slips.at(-1)!.locks === locks && slips.some((one) => one.isDeletion))
        putRight(slips.length - 1);
    },
  };

  // Undoes a slip at a random place unless told which. With no slips, splice yields nothing and
  // the step passes without effect.
  const putRight = (place = below(slips.length)) => {
    const [one] = slips.splice(place, 1);
    if (!one) return;
    log.push(`put right: ${one.name} ${one.locks}`);
    one.undo();
  };
  const check = () => {
    for (const { id, customerId } of AppDB.list("payments")) {
      // Holds even while slips wait: rows of a receipt must always carry the same customer as the
      // receipt.
      const rows = AppDB.list("ledger").filter((row) => row.type === "payment" && row.paymentId === id);
      for (const row of rows) assert.equal(row.customerId, customerId, `the receipt ${id} and its row`);
    }
    // no price but that of the job that was in hand has changed
    for (const [id, work] of works) if (!isLocked(id)) assert.equal(job(id).amount, amountOf(work), id);
    for (const id of CUSTOMERS) {
      // A waiting slip makes store and notes differ on purpose, so balances are compared only
      // without one.
      if (slips.length) return;
      // The quick sum is read before repairCustomer runs for this customer, so it is tested as the
      // steps left it.
      assert.equal(Accounting.quickCustomerNet({ id }), onPaper(id), `${id} at once`);
      assert.equal(Accounting.repairCustomer({ id }).net, onPaper(id), id);
    }
  };

  for (let step = 0; step < STEPS; step++) {
    // The first six steps only try to add works, bills and payments, to have something to act on.
    // After that half the steps are facts, a quarter mistakes and a quarter undo a slip.
    const kind = step < 6 ? 0 : below(4);
    if (kind > 2) putRight();
    else if (kind === 2) pick(Object.values(mistakes))();
    else {
      const name = step < 6 ? pick(["work", "bill", "pay"]) : pick(Object.keys(facts));
      // Awaited because exchange is asynchronous; the step must be complete before check reads the
      // store.
      const what = await facts[name]!();
      if (what) log.push(`${name} ${what}`);
    }
    check();
  }
  // With every slip undone, the last check is sure to reach the balances.
  while (slips.length) putRight();
  check();
}
