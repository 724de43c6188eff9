import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { Customer } from "../common/records.ts";
import { findCustomerByPhone, suggestCustomers } from "../core/customers/customers.ts";
import type { CustomerFields } from "../core/jobs/job-customer.ts";
import { typedIn } from "../ui/dom.ts";

export interface CustomerFieldsState {
  offered: Customer[];
  hint: TemplateResult | null;
}

export const noSuggestions = (): CustomerFieldsState => ({ offered: [], hint: null });

export function pickCustomer(fields: CustomerFields, state: CustomerFieldsState, customer: Customer): void {
  fields.pickedId = customer.id;
  fields.customerName = customer.name ?? "";
  fields.customerPhone = customer.phone ?? "";
  state.offered = [];
  const phone = customer.phone ? html` — <bdi dir="ltr">${customer.phone}</bdi>` : nothing;
  state.hint = html`انتخاب شد: ${customer.name}${phone}`;
}

/** `onFocus`: returning to the name field drops the pick and offers anew, as typing does. */
export function customerFields(
  fields: CustomerFields,
  state: CustomerFieldsState,
  redraw: () => void,
  { onFocus = false } = {},
): TemplateResult {
  const offer = (event: Event) => {
    fields.pickedId = null;
    state.hint = null;
    fields.customerName = typedIn(event);
    state.offered = suggestCustomers(fields.customerName);
    redraw();
  };
  const phoneTyped = (event: Event) => {
    fields.customerPhone = typedIn(event);
    state.hint = phoneHint(fields.customerPhone);
    redraw();
  };
  const pick = (customer: Customer) => {
    pickCustomer(fields, state, customer);
    redraw();
  };
  return html`
    <div class="customer-name">
      <input name="customerName" placeholder="نام مشتری" autocomplete="off" aria-label="نام مشتری"
        .value=${live(fields.customerName)} @input=${offer} @focus=${onFocus ? offer : nothing}>
      ${
        state.offered.length
          ? html`<div class="suggestions">${state.offered.map(
              (customer) =>
                html`<button type="button" @click=${() => pick(customer)}><b>${customer.name}</b>${
                  customer.phone ? html`<small> · <bdi dir="ltr">${customer.phone}</bdi></small>` : nothing
                }</button>`,
            )}</div>`
          : nothing
      }
    </div>
    <input name="customerPhone" type="tel" placeholder="شماره تلفن" autocomplete="off" aria-label="شماره تلفن"
      .value=${live(fields.customerPhone)} @input=${phoneTyped} @blur=${phoneTyped}>
    ${state.hint ? html`<p class="hint">${state.hint}</p>` : nothing}`;
}

function phoneHint(phone: string): TemplateResult | null {
  const owner = phone.trim().length < 5 ? null : findCustomerByPhone(phone);
  return owner && html`این شماره متعلق به <b>${owner.name || "مشتری"}</b> است.`;
}
