/*
 * Renders the customer's photo, names, phones, address and notes into the profileHeader element,
 * leaving out the facts that are empty. The record is read through customer() on every call, so
 * renderHeader has to run again after a change. The photo and phone buttons lead to the functions
 * below, which read the customer anew.
 */
import { html, render } from "lit-html";
import { latinDigits } from "../../common/money.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import { getCustomerPhonesArr } from "../../core/customers/customers.ts";
import { showFullPhoto } from "../../media/person-photo.ts";
import { callNumber, openCustomerForm } from "../../shell/links.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { customer } from "./page.ts";

/** The head of the profile: who the customer is, and how to reach him. */

export function renderHeader(): void {
  const { name, alias, lastAlias, address, notes, favorite, image } = customer();
  const picture = pictureAddress(image);
  // The current alias wins; lastAlias is shown only when that one is empty.
  const shownAs = alias || lastAlias;
  const phones = getCustomerPhonesArr(customer());
  render(
    html`
      <button
        class="profile-photo"
        type="button"
        aria-label="عکس مشتری"
        @click=${openCustomerProfilePhoto}
      >${picture ? html`<img src=${picture} alt="">` : "👤"}</button>
      <div class="profile-facts">
        <h2>${favorite ? "★ " : ""}<bdi>${written(name || "بدون نام")}</bdi></h2>
        ${shownAs ? html`<p class="profile-alias">🏷️ نام مستعار: <bdi>${written(shownAs)}</bdi></p>` : ""}
        ${
          phones.length
            ? html`<button class="profile-phones" type="button" @click=${callCustomer}>📞 ${phones.map((phone, i) => html`${i ? dot : ""}<bdi class="unbroken" dir="ltr">${phone}</bdi>`)}</button>`
            : ""
        }
        ${address ? html`<p>📍 <bdi>${written(address)}</bdi></p>` : ""}
        ${notes ? html`<p class="profile-notes muted"><bdi>${written(notes)}</bdi></p>` : ""}
      </div>`,
    byId("profileHeader"),
  );
}

export function callCustomer(): void {
  const phones = getCustomerPhonesArr(customer());
  // The first number is the default: it is dialled directly when it is the only one, and it stays
  // the choice when the answer below fits no number.
  let phone = phones[0];
  if (!phone) {
    alert("شماره تماس برای این مشتری ثبت نشده.");
    return;
  }
  if (phones.length > 1) {
    const choices = phones.map((number, i) => `${i + 1}) ${number}`).join("\n");
    const answer = prompt(`کدام شماره؟\n${choices}`, "1");
    if (answer === null) return;
    // The list counts from 1 and the array from 0, so 2 picks phones[1]. Text without a number and
    // 0 both become 1, and a number past the end, such as 9 out of 3, leaves the first phone in
    // place. latinDigits goes first because parseInt reads only Latin digits.
    phone = phones[(Number.parseInt(latinDigits(answer), 10) || 1) - 1] ?? phone;
  }
  callNumber(phone);
}

export const editCustomer = () => openCustomerForm(customer().id);

/**
 * The button is drawn even without a picture, and a tap then does nothing.
 */
function openCustomerProfilePhoto(): void {
  const photo = pictureAddress(customer().image);
  if (photo) showFullPhoto("cvPhotoFullscreen", photo, "عکس مشتری");
}
