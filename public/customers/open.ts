import { handOver } from "../common/texts.ts";
import { openPage } from "../shell/pages.ts";
import { customerPosition } from "./lookup.ts";

/** Opens a customer's profile, which goes by position; says so when there is no such customer. */
export function openCustomer(id: unknown): void {
  const position = customerPosition(id);
  if (position < 0) alert("مشتری پیدا نشد");
  else if (handOver({ viewCustomer: String(position) })) openPage("customer_view");
}

/** Hands a number to the phone's dialler. */
export function callNumber(phone: unknown): void {
  location.href = `tel:${String(phone).replace(/\s/g, "")}`;
}
