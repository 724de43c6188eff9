/*
 * Shows the worker's present and earlier pay, phones and note, lets the phones be edited and the
 * worker be deleted. startInfo must run first, as it sets the `root` that drawInfo and savePhones
 * use. The phones being edited live in `typed`, apart from the stored ones, until savePhones
 * stores them; a redraw in between therefore loses nothing.
 */
import { html, nothing, render } from "lit-html";
import { jalaliText } from "../../common/jalali.ts";
import { faDigits, faExact } from "../../common/money.ts";
import type { Pay, Worker } from "../../common/records.ts";
import { changeProfile, phonesOf } from "../../core/social/profile.ts";
import { AppDB } from "../../core/store/db.ts";
import { isOtherPay } from "../../core/workers/pay-history.ts";
import { PAY_TYPES } from "../../core/workers/pay-types.ts";
import { isSelfWorker } from "../../core/workers/self.ts";
import { changeWorker, dialled } from "../../core/workers/store.ts";
import { settingsOf } from "../../core/workers/work-settings.ts";
import { backTo } from "../../shell/back-nav.ts";
import { pageAddress } from "../../shell/links.ts";
import { dot } from "../../ui/dotted.ts";
import { drawOnChange } from "../../ui/drawn-sheet.ts";
import { phonesField } from "../../ui/fields.ts";
import { forgetTyped } from "../../ui/sheets.ts";
import { written } from "../../ui/written.ts";
import { deleteWorker } from "../remove.ts";
import { page, worker } from "./page.ts";

/** The worker's details, the phones among them, and the way to delete the worker. */

let root: HTMLElement;
/** The phones as they are being typed; null where they stand as stored. */
let typed: string[] | null = null;

export function startInfo(box: HTMLElement): void {
  root = box;
  drawOnChange(root, drawInfo);
}

export function drawInfo(): void {
  // `earlierPay` is absent on workers whose pay has no history, hence the empty default.
  const { earlierPay = [], note } = worker();
  const hours = (one: Pay) => settingsOf(one).standardDayHours;
  const isOther = (one: Pay, next: Pay) => isOtherPay(one, next) || hours(one) !== hours(next);
  // Each entry is compared with its successor, the last one with the present pay, and dropped when
  // nothing differs. With the terms A, A, B in the history and B now, only the second A stays, and
  // its `before` is the date on which the terms really changed. This needs the history in order of
  // time, oldest first.
  const earlier = earlierPay.filter((one, i) => isOther(one, earlierPay[i + 1] ?? worker()));
  // The length of the working day is printed on all pay lines as soon as one earlier entry differs
  // from today's, and on none otherwise.
  const hadOtherDay = earlierPay.some((one) => hours(one) !== hours(worker()));
  const pay = (one: Pay) =>
    html`<b>${faDigits(one.wage ?? 0)}</b> (${PAY_TYPES[one.payType || "daily"]?.short ?? one.payType})${
      hadOtherDay ? html`${dot}روز کاری ${faExact(hours(one))} ساعت` : nothing
    }`;
  const phones = phonesOf(worker());
  // Copied only when nothing is being typed; a plain assignment would throw away the user's input
  // at every redraw. The copy keeps the field from editing the list it was read from.
  typed ??= [...phones];
  render(
    html`<div class="card">
        <p>حقوق: ${pay(worker())}</p>
        ${earlier.map((one) => html`<p class="muted">تا قبل از ${jalaliText(one.before)}: ${pay(one)}</p>`)}
        <p>تلفن: ${phones.length ? html`<bdi dir="ltr">${phones.map((phone, i) => [i ? dot : "", phone])}</bdi>` : "—"}</p>
        <p class="lines">توضیح: <bdi>${written(note || "—")}</bdi></p></div>
      <div class="card">${phonesField("شمارههای تماس", typed, "09xxxxxxxxx")}
        <button class="btn-primary wide" type="button" @click=${savePhones}>ذخیره شمارهها</button></div>
      <div class="buttons">
        <a class="btn-neutral" href=${pageAddress("workers")}>بازگشت به لیست</a>
        <button class="btn-danger" type="button" @click=${delWorker}>حذف نیرو</button></div>`,
    root,
  );
}

function savePhones(): void {
  const phones = dialled(typed ?? []);
  // `phone` repeats the first of `phones`, so both have to be written together; an empty list
  // stores an empty string. For the user's own worker the profile is changed first, and if that
  // fails changeWorker isn't called.
  const fields = { phones, phone: phones[0] ?? "" };
  // those of the user's own worker are the profile's, as the photo is
  const stored = AppDB.atomically(
    () => (!isSelfWorker(worker()) || changeProfile(fields)) && changeWorker(worker().id, fields),
  );
  // On failure `typed` stays, so the numbers can be corrected or saved again.
  if (!stored) return;
  // Has to be cleared before the redraw: only then does drawInfo take the numbers from the store,
  // in the form `dialled` gave them.
  typed = null;
  forgetTyped(root);
  page.redraw();
  alert("شمارهها ذخیره شد");
}

function delWorker(): void {
  // The page is left only if the worker was in fact deleted; otherwise the profile stays open.
  const stored: Worker = worker();
  if (deleteWorker(stored)) backTo("workers");
}
