import { html, nothing, type TemplateResult } from "lit-html";
import type { Customer } from "../common/records.ts";
import { findCustomerByPhone, suggestCustomers } from "../core/customers/customers.ts";
import type { CustomerFields } from "../core/jobs/job-customer.ts";
import { dot } from "../ui/dotted.ts";
import { field, phoneField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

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
  state.hint = html`انتخاب شد: <bdi>${written(customer.name)}</bdi>${phone}`;
}

/** Another name drops the pick. `onFocus`: customers are offered as soon as the name field is entered. */
export function customerFields(
  fields: CustomerFields,
  state: CustomerFieldsState,
  { onFocus = false } = {},
): TemplateResult {
  const offer = () => {
    state.offered = fields.pickedId ? [] : suggestCustomers(fields.customerName);
  };
  const renamed = () => {
    fields.pickedId = null;
    state.hint = null;
    offer();
  };
  const phoneTyped = () => {
    state.hint = phoneHint(fields);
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

function phoneHint({ customerPhone: phone, customerName }: CustomerFields): TemplateResult | null {
  const owner = phone.trim().length < 5 ? null : findCustomerByPhone(phone, customerName);
  return owner && html`این شماره متعلق به <b><bdi>${written(owner.name || "مشتری")}</bdi></b> است.`;
}
