import { openPage } from "../shell/pages.ts";
import { handToProfile } from "./lookup.ts";

/** Opens a customer's profile; says so when there is no such customer. */
export function openCustomer(id: unknown): void {
  if (handToProfile(id)) openPage("customer_view");
  else alert("مشتری پیدا نشد");
}

/** Hands a number to the phone's dialler. */
export function callNumber(phone: unknown): void {
  location.href = `tel:${String(phone).replace(/\s/g, "")}`;
}
