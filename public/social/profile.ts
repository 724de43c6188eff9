/*
 * Draws the signed-in user's or guest's own page into `profileBox` and lets him change his photo
 * and details or copy his public id. `draw` reads the stored profile afresh at each call, so
 * whatever changes something has only to store it and then call `draw`. Photo and form changes
 * both pass through `store`, which also updates the worker entry and asks the server for the
 * public id. `publicId` and `form` are shared by the whole page. At the start the page is drawn
 * from what the phone has, and once more when the server has answered.
 */
import { html, render } from "lit-html";
import { copyText } from "../common/clipboard.ts";
import { messageOf } from "../common/errors.ts";
import { faDigits } from "../common/money.ts";
import { ownFigures } from "../core/social/own-figures.ts";
import {
  changeProfile,
  displayNameOf,
  fullNameOf,
  hasSignInEnded,
  isSignedIn,
  myProfile,
  phonesOf,
  profileForm,
  saveProfileForm,
} from "../core/social/profile.ts";
import { SESSION_ENDED } from "../core/social/session.ts";
import { PelmaroSocial, startSocial } from "../core/social/social-net.ts";
import { syncSelfWorkerFromProfile } from "../core/workers/self.ts";
import { FILLS_CIRCLE, type PersonPhotoLook, personPhotoField } from "../media/person-photo.ts";
import { pageAddress, replacePage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { ENDED } from "../shell/told.ts";
import { byId } from "../ui/dom.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { field, phonesField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

/** The user's own profile. */

const MOST_TAGLINE = 60;

const PHOTO: PersonPhotoLook = {
  sign: "👤",
  pick: ["＋ افزودن", "↻ تغییر"],
  full: { id: "profilePhotoFullscreen", alt: "عکس پروفایل" },
  editor: {
    id: "profilePhotoEditor",
    title: "ویرایش عکس پروفایل",
    nameless: "profile.jpg",
    ...FILLS_CIRCLE,
  },
};

/** The photo is stored as soon as it is framed or taken away. */
const photo = {
  // Read from the stored profile at each access, so the photo field has no second copy that could
  // fall behind.
  get avatar(): string | null {
    return myProfile().avatar ?? null;
  },
  // Null and the empty string both become undefined, which takes the photo out of the profile.
  // Only a picture that could not be stored throws.
  set avatar(picture: string | null) {
    const stored = store(() => changeProfile({ avatar: picture || undefined }, { refused: "" }));
    // the editor then stays open
    if (!stored && picture) throw new Error("the photo was not stored");
  },
};

/** The public id as the server gives it; until it has answered, the phone's own. */
let publicId = "";

/**
 * Repaints the whole page from the present state. It takes no arguments, so it can serve as the
 * photo field's callback and as the listener for the end of a session.
 */
function draw(): void {
  const profile = myProfile();
  const signedIn = isSignedIn(profile);
  const name = displayNameOf(profile);
  render(
    html`
      <section class="card hero ${hasSignInEnded(profile) ? "" : "here"}">
        ${personPhotoField(photo, "avatar", PHOTO, draw)}
        <h2><bdi>${written(name || (signedIn ? "کاربر" : "کاربر مهمان"))}</bdi></h2>
        ${
          hasSignInEnded(profile)
            ? html`<p class="note-line warn">${ENDED}</p>
              <a class="btn-primary wide" href=${pageAddress("login")}>ورود دوباره</a>`
            : html`<p class=${signedIn ? "on" : "muted"}><bdi>${written(signedIn ? profile.tagline || "آنلاین" : "مهمان")}</bdi></p>`
        }
        <div class="buttons">
          <button class="btn-accent" type="button" @click=${pickPhoto}>تغییر عکس</button>
          <button class="btn-primary" type="button" @click=${openEdit}>ویرایش اطلاعات</button>
          <a class="btn-neutral" href=${pageAddress("settings")}>تنظیمات</a>
        </div>
      </section>
      <section class="card">
        <dl>
          ${fact("شماره تلفن", phonesOf(profile).join(" · "))}
          ${fact("نام نمایشی", name)}
          ${fact("شناسه اختصاصی", html`<b dir="ltr">${publicId || "در حال دریافت از سرور…"}</b>`)}
          ${fact("نام و نام خانوادگی", fullNameOf(profile))}
          ${fact("شهر", profile.city)}
        </dl>
        <button class="btn-primary wide" type="button" @click=${copyPublicId}>کپی شناسه برای افزودن دوست</button>
      </section>
      ${figures()}`,
    byId("profileBox"),
  );
}

/**
 * Each falsy value becomes a dash, so a profile without a city shows "—". A template is never
 * falsy, which is why the line with the public id brings its own waiting text.
 */
const fact = (label: string, value: unknown) =>
  html`<div class="fact-line"><dt>${label}</dt><dd><bdi>${written(value || "—")}</bdi></dd></div>`;

/**
 * The numbers are worked out anew at each draw.
 */
function figures() {
  const { received, paid, doneJobs, samples, solverPoints, savedPosts } = ownFigures();
  const figure = (address: string, count: number, label: string, title = "") =>
    html`<a class="card" href=${address} title=${title}><b class="amount">${faDigits(count)}</b><small>${label}</small></a>`;
  const link = (address: string, title: string, line: string) =>
    html`<a class="list-card" href=${address}><b>${title}</b><small>${line}</small></a>`;
  const report = pageAddress("monthly_report");
  // With 3 saved posts the line begins with 3; with 0 it explains what the link is for.
  const saved = savedPosts ? `${savedPosts} پست ذخیرهشده` : "پستهایی که ذخیره کردهاید";
  return html`
    <section class="facts">
      ${figure(report, received, "جمع دریافتیها")}
      ${figure(report, paid, "جمع پرداختها")}
      ${figure(pageAddress("jobs", { filter: "done" }), doneJobs, "کارهای انجامشده")}
      ${figure(pageAddress("portfolio"), samples, "نمونه کار")}
      ${figure(pageAddress("qa"), solverPoints, "🏆 مشکلگشا", "امتیاز پاسخهای درست در پرسش و پاسخ")}
    </section>
    <h3>دسترسی سریع</h3>
    ${link(pageAddress("portfolio"), "نمونه کارها", "گالری عکس و ویدیوی کارهای انجامشده")}
    ${link(pageAddress("portfolio", { tab: "saved" }), "پستهای ذخیرهشده", saved)}
    ${link(report, "حسابرسی ماهانه", "گزارش درآمد، هزینه و خلاصه مالی ماه")}
    ${link(pageAddress("portfolio", { new: "1" }), "افزودن نمونه کار", "ثبت سریع عکس یا ویدیوی جدید")}
    ${link(pageAddress("workshop"), "کارگاه مشترک", "مشتریها، کارها و حسابها با همکاران روی چند گوشی")}`;
}

/**
 * Clicks the file input inside the hero card, so the button and the photo field share one way of
 * picking. Without such an input nothing happens.
 */
const pickPhoto = () => document.querySelector<HTMLInputElement>(".hero input[type=file]")?.click();

/** Stores a change of the profile, and brings the user's entry among the workers in line with it. */
function store(change: () => boolean): boolean {
  // A refused change ends here: nothing is synced or redrawn, and the false lets the caller keep
  // its form or editor open.
  if (!change()) return false;
  PelmaroSocial.ensurePublicId();
  // It is given no profile, so the change has to be stored before this call.
  syncSelfWorkerFromProfile();
  // Not awaited: the draw below shows the change at once, and a second one follows when the server
  // answers.
  void showPublicId();
  draw();
  return true;
}

/**
 * Without an argument it registers again; the start of the page hands in the registration already
 * under way. A failed one becomes null and leaves the shown id as it was.
 */
async function showPublicId(registration = PelmaroSocial.register()): Promise<void> {
  const answer = await registration.catch(() => null);
  if (!answer) return;
  publicId = answer.publicId;
  draw();
}

let form = profileForm();

/**
 * The function reads `form` when it runs, so the fields are bound to the form of the present
 * opening. The short menu text is cut after a change: of 75 characters the first 60 stay.
 */
const editSheet = formSheet("profileEdit", () => ({
  title: "ویرایش اطلاعات",
  body: html`
    <div class="fields">
      ${field("نام", form, "firstName", { placeholder: "نام" })}
      ${field("نام خانوادگی", form, "lastName", { placeholder: "نام خانوادگی" })}
    </div>
    ${field("نام نمایشی", form, "displayName", { placeholder: "نامی که در منو و اپ دیده میشود" })}
    ${phonesField("شماره تماس", form.phones, "09...")}
    ${field("شهر", form, "city", { placeholder: "شهر" })}
    ${field("متن کوتاه منو", form, "tagline", {
      placeholder: "مثلاً پلمارو ساختمان",
      changed: () => {
        form.tagline = form.tagline.slice(0, MOST_TAGLINE);
      },
    })}
    ${field("درباره من", form, "bio", { placeholder: "توضیح کوتاه", lines: 3 })}`,
  actions: html`
    <button class="btn-primary" type="button" @click=${saveProfile}>ذخیره</button>
    ${cancelButton()}`,
}));

function openEdit(): void {
  // Replaced before the sheet opens, because the fields write straight into this object.
  form = profileForm();
  editSheet.open();
}

function saveProfile(): void {
  // When the form is refused the sheet stays open with what was typed.
  if (!store(() => saveProfileForm(form))) return;
  editSheet.close();
  alert("ذخیره شد");
}

/**
 * Registers first, so that the copied id is the server's if it can be had. The message tells which
 * of three cases came about: registered, only local, or failed.
 */
async function copyPublicId(): Promise<void> {
  // The phone's own id is the fallback for the steps below; without one there is nothing to copy.
  let id = PelmaroSocial.ensurePublicId();
  if (!id) return alert("شناسه ساخته نشد");
  let message: string;
  try {
    const answer = await PelmaroSocial.register();
    id = answer.publicId || id;
    message = answer.registered
      ? `شناسه دائمی سرور ثبت شد:\n${id}\nهمین شناسه را برای دوست بفرست`
      : `شناسه فعلاً محلی است؛ برای ثبت شناسه دائمی آنلاین شوید.\n${id}`;
  } catch (error) {
    // A failure does not end the copying: `id` still has the local one, and the message warns
    // against sending it yet.
    message = `ثبت شناسه روی سرور انجام نشد؛ این شناسه را فعلاً برای دوست نفرست.\nخطا: ${messageOf(error)}`;
  }
  // The page must show the same id that is copied.
  publicId = id;
  draw();
  // Where the clipboard refuses, the prompt offers the id for copying by hand.
  if (await copyText(id)) alert(message);
  else prompt("کپی کنید", id);
}

startScreen(() => {
  // the way back after signing out must not show what was there
  if (sessionStorage.getItem("pelmaro_logout_in_progress") === "1") return replacePage("login");
  // The promise is kept, not awaited, so the first draw does not wait for the network.
  const registration = startSocial();
  publicId = myProfile().publicId ?? "";
  draw();
  // `draw` asks whether the sign-in has ended, so the same call brings up the notice and the link
  // to sign in again.
  window.addEventListener(SESSION_ENDED, draw);
  void showPublicId(registration);
});
