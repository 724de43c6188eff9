/*
 * Checks how takeUpInvoice swaps the invoice under way when another party's begins. Each test
 * seeds the store, calls it and looks at the draft and the lines left in "invoice"; the result is
 * true when an unfinished invoice of that party is there to go on with.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { takeUpInvoice } from "../../public/core/invoices/unfinished.ts";
import { seed, stored } from "../store.ts";

const line = (name: string) => ({ name, price: 1000, count: 1 });
const names = () => (stored<{ name: string }[]>("invoice") ?? []).map(({ name }) => name);

test("an unfinished invoice waits for its own party, and lands on no other", () => {
  const draft = { form: { customerId: "reza", title: "نصب", items: [line("کابل")] } };
  const picked = line("لوستر");
  // Only "لوستر" was picked after the draft, so sara gets that line while "کابل" stays with reza's
  // draft.
  seed({ invoiceDraft: draft, invoice: [line("کابل"), picked], invoiceDraftItems: [picked] });

  assert.equal(takeUpInvoice({ customerId: "sara" }), false);
  assert.deepEqual(names(), ["لوستر"], "what was picked since is for the invoice that begins now");
  assert.equal(stored("invoiceDraft"), null);

  // Carries the invoices set aside by the first call into the new seed; without them reza's draft
  // could not come back.
  seed({
    ...saved(),
    invoiceDraft: { form: { jobId: "j1", items: [line("پریز")] } },
    invoice: [line("پریز")],
  });
  assert.equal(takeUpInvoice({ customerId: "reza" }), true);
  assert.deepEqual([stored("invoiceDraft"), names()], [draft, ["کابل"]]);
  assert.equal(takeUpInvoice({ customerId: "reza" }), true, "it is under way");
  // The draft names just the job, yet it is found, and j1 wins over reza's own draft.
  assert.equal(takeUpInvoice({ customerId: "reza", jobId: "j1" }), true);
  assert.deepEqual(names(), ["پریز"]);
});

test("lines that are nobody's yet go on the invoice that begins", () => {
  seed({ invoice: [line("کابل")] });
  assert.equal(takeUpInvoice({ customerId: "sara", jobId: "j1" }), false);
  assert.deepEqual(names(), ["کابل"]);
});

const saved = () => ({ unfinishedInvoices: stored<object>("unfinishedInvoices") });
