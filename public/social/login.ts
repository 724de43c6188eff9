/*
 * Draws the sign-in box with its three tabs and leads each way of signing in to the same end. What
 * is typed lives in `state`, and `draw` builds the whole box from it, so a change shows only after
 * a drawing. The submitting buttons check their input and pass the request to `ask`, which lets
 * one run at a time and shows its failure. A session that comes back goes to `afterOnlineLogin`,
 * which adopts the account before it starts the online part and opens the profile. A guest goes
 * past all of this straight to the app.
 */
import { html, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { messageOf } from "../common/errors.ts";
import { latinDigits } from "../common/money.ts";
import { mobileNumber } from "../common/phone-number.ts";
import { PelmaroOnline } from "../core/online/online.ts";
import { PelmaroAPIConfig } from "../core/social/api-config.ts";
import { PelmaroAuth, register } from "../core/social/auth-service.ts";
import { hasSignInEnded, isSignedIn, myProfile } from "../core/social/profile.ts";
import { type Session, sessionToken } from "../core/social/session.ts";
import { adoptAccount, continueAsGuest } from "../core/social/sign-in.ts";
import { startSocial } from "../core/social/social-net.ts";
import { openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId, typedIn } from "../ui/dom.ts";
import { field, phoneField, tickField } from "../ui/fields.ts";

type Tab = "phone" | "password" | "register";
/**
 * These names serve three times: as keys of `state`, as ids of the inputs and as members of
 * `shown`.
 */
type Secret = "password" | "newPassword" | "repeat";

const TABS: Record<Tab, string> = { phone: "موبایل", password: "رمز عبور", register: "ثبتنام" };
const CODE_LENGTH = 6;
/**
 * Leaves the message of success on the screen for a moment before the page changes.
 */
const PROFILE_AFTER_MS = 500;

const state = {
  tab: "phone" as Tab,
  phone: "",
  /** The number that the last code went to; empty until one was asked for. */
  pendingPhone: "",
  code: Array<string>(CODE_LENGTH).fill(""),
  identifier: "",
  password: "",
  remember: true,
  name: "",
  newPhone: "",
  newPassword: "",
  repeat: "",
  shown: new Set<Secret>(),
  message: "",
  refused: false,
  /** A request is on its way: a second tap waits for its answer. */
  busy: false,
};

function draw(): void {
  // The phone tab has two steps, and `pendingPhone` alone decides between them: empty asks for the
  // number, filled asks for the code.
  const panels = {
    phone: state.pendingPhone ? codePanel : phonePanel,
    password: passwordPanel,
    register: registerPanel,
  };
  // The form's own submit is stopped because it would load the page anew. The work hangs on the
  // click of the submit button, which the browser also fires when Enter is pressed in a field.
  render(
    html`
      <div class="tabs">
        ${(Object.keys(TABS) as Tab[]).map(
          (tab) => html`<button type="button" class="tab-btn ${tab === state.tab ? "active" : ""}"
            @click=${() => setTab(tab)}>${TABS[tab]}</button>`,
        )}
      </div>
      <p class="note-line ${state.refused ? "warn" : ""}" role="status">${state.message}</p>
      <form id="panel-${state.tab}" class="card" @submit=${(event: Event) => event.preventDefault()}>${panels[state.tab]()}</form>
      <p class="or">یا</p>
      <button class="btn-neutral wide" type="button" @click=${guest}>ادامه بهعنوان مهمان</button>
      <p class="row muted">حساب نداری؟
        <button class="text-btn" type="button" @click=${() => setTab("register")}>ثبتنام کن</button></p>`,
    byId("loginBox"),
  );
}

const phonePanel = () => html`
  ${phoneField("شماره موبایل", state, "phone", { placeholder: "0912xxxxxxx" })}
  <button class="btn-primary wide" type="submit" @click=${sendOtp}>دریافت کد تأیید</button>
  <p class="muted">کد تأیید به همین شماره ارسال میشود.</p>`;

/**
 * Only the first box invites the phone to put in the code; `typeCode` spreads it over the others.
 * `live` compares with what the box really shows: after a letter is typed into an empty box the
 * state is still empty, and without it the letter would stay there.
 */
const codePanel = () => html`
  <p>کد ارسالشده به <b dir="ltr">${state.pendingPhone}</b> را وارد کنید</p>
  <div class="code-boxes">
    ${state.code.map(
      (digit, i) => html`<input data-i=${i} inputmode="numeric" autocomplete=${i ? "off" : "one-time-code"}
        aria-label="رقم ${i + 1}" .value=${live(digit)} @input=${typeCode(i)} @keydown=${stepBack(i)}>`,
    )}
  </div>
  <button class="btn-primary wide" type="submit" @click=${verifyOtp}>تأیید و ورود</button>
  <button class="text-btn" type="button" @click=${sendOtp}>ارسال مجدد کد</button>`;

const passwordPanel = () => html`
  ${field("موبایل یا ایمیل", state, "identifier", { placeholder: "09... یا name@example.com" })}
  ${secretField("رمز عبور", "password", "رمز عبور")}
  ${tickField("مرا به خاطر بسپار", state, "remember")}
  <button class="btn-primary wide" type="submit" @click=${loginWithPassword}>ورود</button>
  <button class="text-btn" type="button" @click=${() => say("بازیابی رمز بهزودی فعال میشود")}>فراموشی رمز؟</button>`;

/**
 * The phone number and password here have fields of their own in `state`, so they don't mix with
 * those typed on the other tabs.
 */
const registerPanel = () => html`
  ${field("نام نمایشی", state, "name", { placeholder: "نامی که در اپ دیده میشود" })}
  ${phoneField("شماره موبایل", state, "newPhone", { placeholder: "0912xxxxxxx" })}
  ${secretField("رمز عبور", "newPassword", "حداقل ۶ کاراکتر")}
  ${secretField("تکرار رمز", "repeat", "تکرار رمز عبور")}
  <button class="btn-primary wide" type="submit" @click=${registerAccount}>ساخت حساب</button>
  <p class="muted">با ثبتنام، حساب روی همین دستگاه فعال میشود. همگامسازی ابری بعداً اضافه میشود.</p>`;

function secretField(label: string, key: Secret, placeholder: string) {
  const shown = state.shown.has(key);
  const toggle = () => {
    // `delete` answers false when the key was not in the set, and then it is added: one line turns
    // showing on and off.
    if (!state.shown.delete(key)) state.shown.add(key);
    draw();
  };
  return html`<div class="field">
    <label class="field-label" for=${key}>${label}</label>
    <div class="secret">
      <input id=${key} type=${shown ? "text" : "password"} placeholder=${placeholder} data-no-format="1"
        autocomplete=${key === "password" ? "current-password" : "new-password"}
        .value=${live(state[key])} @input=${(event: Event) => (state[key] = typedIn(event))}>
      <button class="btn-neutral" type="button" @click=${toggle}>${shown ? "مخفی" : "نمایش"}</button>
    </div>
  </div>`;
}

function setTab(tab: Tab): void {
  state.tab = tab;
  // Tapping the phone tab goes back from the code to the number, which is how a wrong number is
  // corrected. The number itself stays in its field.
  if (tab === "phone") state.pendingPhone = "";
  say("");
}

function say(message: string, refused = false): void {
  // `refused` is set with each message, so a new one without it also clears the warning look of
  // the last.
  Object.assign(state, { message, refused });
  draw();
}

/**
 * Finds nothing for an index outside the boxes, such as -1 from the first one; the callers allow
 * for that.
 */
const codeBox = (i: number) => document.querySelector<HTMLInputElement>(`[data-i="${i}"]`);

/** A whole code, pasted or put in by the phone, fills the boxes from here on. */
const typeCode = (i: number) => (event: Event) => {
  // Digits are made Latin before the filter, which would otherwise drop those typed in Persian
  // script.
  const digits = latinDigits(typedIn(event)).replace(/[^0-9]/g, "");
  // the box held a digit already: the new one stands after it
  const typed = digits.length === 2 && state.code[i] ? digits.replace(state.code[i], "") : digits;
  // Cleared after `typed` was worked out, which needs the old digit: a box with 4 that now reads
  // 47 gives 7. If nothing is left, as after deleting, the box stays empty.
  state.code[i] = "";
  // Cut to the boxes that remain: 789 pasted into the fifth box fills the last two with 7 and 8,
  // and 9 is dropped.
  [...typed].slice(0, CODE_LENGTH - i).forEach((digit, at) => {
    state.code[i + at] = digit;
  });
  draw();
  // Goes to the box after the last one filled, but not past the end: one digit in the third box
  // leads to the fourth, and a whole code pasted into the first ends in the sixth.
  if (typed) codeBox(Math.min(i + typed.length, CODE_LENGTH - 1))?.focus();
};

const stepBack = (i: number) => (event: KeyboardEvent) => {
  // A box with a digit is first emptied by the key itself; only in an empty one does Backspace
  // lead to the box before.
  if (event.key === "Backspace" && !state.code[i]) codeBox(i - 1)?.focus();
};

/** Runs one request at a time; a refusal is shown after its words. */
async function ask(progress: string, failure: string, request: () => Promise<void>): Promise<void> {
  if (state.busy) return;
  state.busy = true;
  say(progress);
  try {
    await request();
  } catch (error) {
    // Errors end here and don't reach the callers, which is why they can start this without
    // waiting for it.
    say(failure + messageOf(error), true);
  } finally {
    // Released after failure as well; otherwise one refusal would block every later attempt until
    // the page is loaded again.
    state.busy = false;
  }
}

function sendOtp() {
  const phone = mobileNumber(state.phone);
  if (!phone) return say("شماره موبایل را بهصورت ۱۱ رقمی وارد کنید (مثال: ۰۹۱۲xxxxxxx)", true);
  void ask("در حال ارسال کد از سرور…", "خطای سرور: ", async () => {
    // Set before the server answers, so the boxes are there at once. Sending again comes through
    // here too and empties the code typed so far.
    state.pendingPhone = phone;
    state.code.fill("");
    // The boxes are in the page only after this drawing; before it there would be nothing to
    // focus.
    draw();
    codeBox(0)?.focus();
    const { message } = await PelmaroAuth.requestOTP(phone);
    // The server's own words are preferred, but only if they are a text that is not empty.
    say(typeof message === "string" && message ? message : "کد ارسال شد (۶ رقم)");
  });
}

function verifyOtp() {
  const code = state.code.join("");
  // Empty boxes add nothing to the joined text, so this counts digits: three are refused here
  // without asking the server.
  if (code.length < 4) return say("کد را کامل وارد کنید", true);
  void ask("در حال تأیید…", "کد نامعتبر: ", async () =>
    afterOnlineLogin(await PelmaroAuth.verifyOTP(state.pendingPhone, code)),
  );
}

function loginWithPassword() {
  const identifier = state.identifier.trim();
  // The identifier is trimmed and the password is not, since spaces may belong to it.
  if (!identifier || !state.password) return say("شناسه و رمز را وارد کنید", true);
  void ask("در حال ورود آنلاین…", "ورود ناموفق: ", async () =>
    afterOnlineLogin(await PelmaroAuth.login(identifier, state.password)),
  );
}

function registerAccount() {
  const name = state.name.trim();
  const phone = mobileNumber(state.newPhone);
  // In the order of the fields, and only the first fault is shown: with no name and the password
  // 12345 the user is asked for the name first.
  const faults: [boolean, string][] = [
    [!name, "نام نمایشی را وارد کنید"],
    [!phone, "شماره موبایل معتبر وارد کنید"],
    [state.newPassword.length < 6, "رمز حداقل ۶ کاراکتر باشد"],
    [state.newPassword !== state.repeat, "تکرار رمز یکسان نیست"],
  ];
  const fault = faults.find(([wrong]) => wrong);
  if (fault) return say(fault[1], true);
  void ask("در حال ثبتنام روی سرور…", "ثبتنام ناموفق: ", async () => {
    try {
      afterOnlineLogin(await register(phone, state.newPassword, name));
    } catch (error) {
      // Adds the address that was asked to the reason; `ask` then puts its own words before both.
      throw new Error(`${messageOf(error)} | ${PelmaroAPIConfig.url("auth/register")}`);
    }
  });
}

function afterOnlineLogin(session: Session) {
  sessionStorage.removeItem("pelmaro_logout_in_progress");
  // The new account must be adopted before anything starts or opens in its name. If that fails,
  // the session is given up.
  if (!adoptAccount(session)) {
    // the user has been told that the store is full: the phone is still the last one's
    PelmaroAuth.logout();
    // Takes away the progress line without a second message. Returning normally keeps `ask` from
    // adding its words of failure.
    return say("", true);
  }
  say("ورود آنلاین موفق");
  PelmaroOnline.start();
  setTimeout(() => openPage("profile"), PROFILE_AFTER_MS);
}

function guest(): void {
  // Stays on this page when going on as a guest did not succeed.
  if (continueAsGuest()) openPage("app");
}

startScreen(() => {
  // an address tried in the settings must not keep anybody out
  PelmaroAPIConfig.set({ baseUrl: PelmaroAPIConfig.defaultUrl, apiPrefix: "/api/v1" });
  startSocial();
  PelmaroOnline.start();
  // The first case that holds gives the message: a running session, then one that has ended, then
  // a sign-in known only to the phone. It is set directly because the drawing below shows it.
  if (sessionToken()) state.message = "نشست آنلاین فعال است. میتوانید به کارگاه بروید.";
  else if (hasSignInEnded()) {
    state.message = "ورود قبلی تمام شده است. با همان حساب وارد شو؛ اطلاعات این گوشی سر جایش میماند.";
  } else if (isSignedIn(myProfile())) {
    state.message = "ورود محلی فعال است. برای کارگاه مشترک دوباره با رمز وارد شوید.";
  }
  draw();
});
