/*
 * Draws the name and phone fields of a customer, with suggestions under the name and a hint under
 * the phone. The typed values and the picked id live in `fields`, the suggestions and the hint in
 * `state`; both belong to the caller and are changed in place. Typing recalculates the hint, and a
 * tap on a suggestion fills both fields through `pickCustomer`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { Customer } from "../common/records.ts";
import { findCustomer, findCustomerByPhone, suggestCustomers } from "../core/customers/customers.ts";
import { whoIsMeant } from "../core/customers/meant.ts";
import type { CustomerFields } from "../core/jobs/job-customer.ts";
import { dot } from "../ui/dotted.ts";
import { field, phoneField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

export interface CustomerFieldsState {
  offered: Customer[];
  hint: TemplateResult | null;
}

/**
 * A new object for each form, since the fields write into it; a shared one would carry suggestions
 * from one form to the next.
 */
export const noSuggestions = (): CustomerFieldsState => ({ offered: [], hint: null });

/**
 * Overwrites both typed values, the phone too: a customer without a number empties that field. The
 * suggestions close because the choice is made.
 */
export function pickCustomer(fields: CustomerFields, state: CustomerFieldsState, customer: Customer): void {
  fields.pickedId = customer.id;
  fields.customerName = customer.name ?? "";
  fields.customerPhone = customer.phone ?? "";
  state.offered = [];
  state.hint = chosen(customer);
}

function chosen({ name, phone }: Customer): TemplateResult {
  const number = phone ? html` — <bdi dir="ltr">${phone}</bdi>` : nothing;
  return html`انتخاب شد: <bdi>${written(name)}</bdi>${number}`;
}

/** `onFocus`: customers are offered as soon as the name field is entered. */
export function customerFields(
  fields: CustomerFields,
  state: CustomerFieldsState,
  { onFocus = false } = {},
): TemplateResult {
  const offer = () => {
    // While the name still reads as the picked customer's, there is nothing to offer. As soon as
    // it differs by a letter, suggestions return, though `pickedId` stays as it was.
    const isPicked = findCustomer(fields.pickedId)?.name === fields.customerName;
    state.offered = isPicked ? [] : suggestCustomers(fields.customerName);
  };
  // The field typed in last has the first say in the hint: here the name, in `phoneTyped` the
  // number. The other one fills in when the first yields none.
  const renamed = () => {
    state.hint = nameHint(fields) ?? phoneHint(fields);
    offer();
  };
  const phoneTyped = () => {
    state.hint = phoneHint(fields) ?? nameHint(fields);
  };
  return html`
    ${field("", fields, "customerName", { placeholder: "نام مشتری", changed: renamed, ...(onFocus && { entered: offer }) })}
    ${
      state.offered.length
        ? html`<div class="suggestions">${state.offered.map(
            (customer) =>
              html`<button type="button" @click=${() => pickCustomer(fields, state, customer)}><b><bdi>${written(customer.name)}</bdi></b>${
                customer.phone ? html`<small>${dot}<bdi dir="ltr">${customer.phone}</bdi></small>` : nothing
              }</button>`,
          )}</div>`
        : nothing
    }
    ${phoneField("", fields, "customerPhone", { placeholder: "شماره تلفن", changed: phoneTyped })}
    ${state.hint ? html`<p class="hint">${state.hint}</p>` : nothing}`;
}

/** Another customer whom the fields name beyond doubt. */
function nameHint({ customerName, customerPhone, pickedId }: CustomerFields): TemplateResult | null {
  // A hint needs exactly one answer, and it must be an existing customer other than the picked
  // one. With two answers the choice is open, and with a lone answer that has no customer there is
  // nobody to name; both give null.
  const [meant, ...others] = whoIsMeant(customerName, customerPhone, findCustomer(pickedId));
  const isOther = !!meant?.customer && meant.customer.id !== pickedId;
  return isOther && !others.length ? chosen(meant.customer!) : null;
}

function phoneHint({ customerPhone: phone, customerName }: CustomerFields): TemplateResult | null {
  // Fewer than five characters are too little to look up an owner: "0912" gives no hint. The typed
  // name goes along to the lookup.
  const owner = phone.trim().length < 5 ? null : findCustomerByPhone(phone, customerName);
  return owner && html`این شماره متعلق به <b><bdi>${written(owner.name || "مشتری")}</bdi></b> است.`;
}
