/*
 * Connects the party picker to the open invoice form: openParty hands the form's party over, and
 * takeParty writes the confirmed one back, adjusts the job link and redraws.
 */
import { isRealCustomer } from "../../common/ids.ts";
import { changeCustomer } from "../../core/customers/customers.ts";
import { findJob } from "../../core/jobs/record.ts";
import { idsOf } from "./draft.ts";
import { page, render } from "./page.ts";
import { openPartyPicker, type Party } from "./party-picker.ts";

export function openParty(): void {
  const { customerId: id, customerName: name, alias } = page.form;
  openPartyPicker({
    party: { id, name, alias },
    nobody: { title: "بدون طرف حساب", detail: "فاکتور بدون مشتری" },
    anonymous: true,
    picked: takeParty,
  });
}

function takeParty({ id, name, alias }: Party): void {
  Object.assign(page.form, { customerId: id, customerName: name, customerIds: idsOf(id), alias });
  const job = findJob(page.form.jobId || page.form.lostJobId);
  // True only when the job has a real customer other than the chosen one. Its id then moves to
  // `lostJobId`, where the line above finds it on the next pick.
  const others = isRealCustomer(job?.customerId) && job.customerId !== id;
  if (isRealCustomer(id)) {
    // the wrong customer may have been tapped: with the right one the job is back
    if (job)
      Object.assign(
        page.form,
        others ? { jobId: "", lostJobId: job.id } : { jobId: job.id, lostJobId: undefined },
      );
    // The picker offers `lastAlias` first next time; an empty alias leaves the customer's stored
    // ones alone.
    if (alias) changeCustomer(id, { alias, lastAlias: alias });
  }
  render();
}
