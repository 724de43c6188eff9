/*
 * Edits a worker, new or known, in a sheet and writes the result into the worker list. Opening the
 * form copies the worker into `draft`; the fields change that copy, and the save button takes it
 * through `saveWorker` to `store`. Where another pay meets days already worked, a second sheet
 * first asks from when the pay counts and then calls `store` itself. The state belongs to the
 * module, so there is one draft at a time, and it has to be set before the sheet is opened.
 */
import { html, nothing } from "lit-html";
import { toman } from "../common/money.ts";
import type { Pay, Worker } from "../common/records.ts";
import { markAgreedDays } from "../core/jobs/workers-pay.ts";
import { phonesOf } from "../core/social/profile.ts";
import { AppDB } from "../core/store/db.ts";
import { accountOf, standingOf } from "../core/workers/account.ts";
import {
  isOtherPay,
  lastChangeOf,
  type PaidFrom,
  withFirstPay,
  withPay,
  workedDaysOf,
} from "../core/workers/pay-history.ts";
import { PAY_TYPES } from "../core/workers/pay-types.ts";
import { isSelfWorker } from "../core/workers/self.ts";
import { dialled, orderedWorkers, saveWorkers } from "../core/workers/store.ts";
import { workSettings } from "../core/workers/work-settings.ts";
import { FILLS_CIRCLE, type PersonPhotoLook, personPhotoField } from "../media/person-photo.ts";
import { sinceWhenSheet } from "../sheets/since-when.ts";
import { pageAddress } from "../shell/links.ts";
import { addedMark, cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { field, moneyField, phonesField, selectField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

/** The form of a worker, new or known. */

let edited: Worker | undefined;
let draft = draftOf();
let saved = () => {};

/**
 * The phones are spread into a new array, so that typing changes the draft and not the list that
 * `phonesOf` gave. `||` turns an empty pay type into "daily" too, while `??` lets a wage of 0
 * stand.
 */
function draftOf(worker?: Worker) {
  return {
    name: worker?.name ?? "",
    phones: worker ? [...phonesOf(worker)] : [],
    role: worker?.role ?? "",
    payType: worker?.payType || "daily",
    wage: worker?.wage ?? 0,
    note: worker?.note ?? "",
    photo: worker?.photo ?? null,
  };
}

/**
 * Holds a single listener: a second call replaces the first. It runs after a successful save, when
 * both sheets have been closed.
 */
export const onWorkerSaved = (then: () => void): void => void (saved = then);

export function openWorkerForm(worker?: Worker): void {
  edited = worker;
  draft = draftOf(worker);
  sheet.open();
}

/**
 * A function and not a constant, because the button's text depends on whether the draft has a
 * photo at the moment of drawing.
 */
const photoLook = (): PersonPhotoLook => ({
  sign: "👷",
  pick: [draft.photo ? "↻ تغییر" : "＋ افزودن"],
  full: { id: "workerPhotoFullscreen", alt: "عکس نیرو" },
  editor: {
    id: "workerPhotoEditor",
    title: "ویرایش عکس نیرو",
    nameless: "worker.jpg",
    ...FILLS_CIRCLE,
  },
});

const PAY_LABELS = Object.fromEntries(Object.entries(PAY_TYPES).map(([type, { label }]) => [type, label]));

/** What the amount means, where that needs saying. */
const WAGE_HINTS: Partial<Record<string, { hint: string; placeholder: string }>> = {
  custom: {
    hint: "برای نوع متغیر، مبلغ هر بار هنگام ثبت حضور وارد میشود. فیلد زیر اختیاری است (مبلغ پیشنهادی پیشفرض).",
    placeholder: "مبلغ پیشنهادی پیشفرض (اختیاری)",
  },
  per_job: {
    hint: "مبلغ ثابت برای هر کار: فقط یکبار برای همان کار حساب میشود، هرچند چند روز سر کار برود. مبلغ هر کار را هنگام اتصال به کار یا از جزئیات کار مشخص میکنید. فیلد زیر پیشفرض اختیاری است.",
    placeholder: "مبلغ پیشفرض هر کار (اختیاری)",
  },
};

const sheet = formSheet("workerForm", () => {
  // A pay type without an entry gets the empty object, and with it no hint and the general
  // placeholder.
  const { hint, placeholder = "مبلغ حقوق (تومان)" } = WAGE_HINTS[draft.payType] ?? {};
  return {
    title: edited ? "ویرایش نیرو" : "نیروی جدید",
    body: html`
      ${edited && isSelfWorker(edited) ? ownPerson() : person()}
      ${selectField("نوع حقوق", draft, "payType", PAY_LABELS, { hint: hint ?? nothing })}
      ${moneyField("حقوق", draft, "wage", { placeholder })}
      ${field("توضیحات", draft, "note", { lines: 2 })}`,
    actions: html`<button class="btn-primary" type="button" @click=${saveWorker}>ذخیره</button> ${cancelButton()}`,
  };
});

/**
 * The mark compares the draft's photo with that of `edited`: a new worker has none, so there any
 * photo counts as added, and a removed one never does.
 */
const person = () => html`
  ${personPhotoField(draft, "photo", photoLook(), sheet.draw)}
  ${addedMark(draft.photo && draft.photo !== edited?.photo)}
  ${field("نام", draft, "name", { placeholder: "نام و نام خانوادگی *" })}
  ${phonesField("شماره تماس", draft.phones, "09...")}
  ${field("سمت", draft, "role", { placeholder: "سمت / تخصص (مثلاً سیمکش)" })}`;

/** Who the user is stands in his profile: what was typed here would not stay. */
const ownPerson = () => html`
  <div class="field">
  <p><b><bdi>${written(draft.name)}</bdi></b></p>
  <p class="muted">نام، شماره، سمت و عکس خودت از پروفایل میآید.</p>
  <a class="btn-neutral wide" href=${pageAddress("profile")}>پروفایل من</a></div>`;

function saveWorker(): void {
  // A name of nothing but spaces counts as empty.
  if (!draft.name.trim()) {
    alert("نام الزامی است");
    return;
  }
  const stored = storedWorker();
  // The question is needed only if the pay differs from the stored one and `withFirstPay` has no
  // answer for it. A new worker has no stored record and passes straight on to `store`.
  const isOther = stored && isOtherPay(stored, payDraft()) && !withFirstPay(stored, payDraft());
  // Without worked days there is nothing for a starting day to divide, so the pay is stored
  // without asking.
  if (isOther && workedDaysOf(stored).days.length) paidFromSheet.open();
  else store("lastChange");
}

/**
 * Looks the worker up in the current list instead of relying on `edited`, which dates from the
 * opening of the form. A new worker gives null.
 */
const storedWorker = () => orderedWorkers().find(({ id }) => id === edited?.id) ?? null;

const payDraft = (): Pay => ({ payType: draft.payType, wage: draft.wage });

const paidFromSheet = sinceWhenSheet(() => {
  const worker = storedWorker();
  return (
    worker && {
      title: "حقوق جدید از کی حساب شود؟",
      lastChange: lastChangeOf([workedDaysOf(worker)], isOtherPay),
      outcomes: {
        now: "روزهای قبل با همان حقوق قبلی میمانند",
        lastChange: "حقوقی که آن روز ثبت شد اشتباه بود",
        start: "حقوق قبلی اشتباه ثبت شده بود",
      },
      // Works out the balance as the choice `from` would make it, without saving the list. The
      // amount is shown without its sign beside the words of `standingOf`, and left out when the
      // balance is 0.
      account(from) {
        const { balance } = accountOf(withPay(worker, payDraft(), from));
        return `مانده حساب: ${standingOf(balance)}${balance ? ` ${toman(Math.abs(balance))}` : ""}`;
      },
      store,
    }
  );
});

function store(from: PaidFrom): void {
  const workers = orderedWorkers();
  const stored = workers.find(({ id }) => id === edited?.id);
  const phones = dialled(draft.phones);
  // The known record is spread first, so that what the form does not show survives. The pay in
  // here is still the old one: the draft's pay is added below, where `withPay` gets both. A worker
  // who has left the list meanwhile comes from `edited` and keeps his id.
  const fields: Worker = {
    ...(stored ?? edited),
    id: edited?.id ?? newWorkerId(workers),
    name: draft.name.trim(),
    phones,
    phone: phones[0] ?? "",
    role: draft.role.trim(),
    note: draft.note.trim(),
    photo: draft.photo || null,
    createdAt: edited?.createdAt || new Date().toISOString(),
  };
  const isOther = stored && isOtherPay(stored, payDraft());
  // An unchanged pay or a new worker takes the draft's pay directly, and only a worker who is not
  // in the list gets the present work settings. Another pay goes through `withFirstPay`, and where
  // that gives nothing, through `withPay` with the chosen start.
  const worker = isOther
    ? (withFirstPay(fields, payDraft()) ?? withPay(fields, payDraft(), from))
    : { ...fields, ...payDraft(), ...(!stored && { workSettings: workSettings() }) };
  // `stored` was found in this same array, so comparing by identity replaces exactly that entry.
  const changed = stored ? workers.map((one) => (one === stored ? worker : one)) : [...workers, worker];
  // A change to "per_job" marks the agreed days first. If that fails, `&&` keeps the worker list
  // from being saved.
  const isStored = AppDB.atomically(
    () => (!isOther || worker.payType !== "per_job" || markAgreedDays(worker.id)) && saveWorkers(changed),
  );
  // After a failed save the sheets stay open and the draft is kept for another try.
  if (!isStored) return;
  paidFromSheet.close();
  sheet.close();
  saved();
}

/**
 * Counts up from the present millisecond until the id is free: with wk_1000 and wk_1001 taken at
 * time 1000, it gives wk_1002.
 */
function newWorkerId(workers: readonly Worker[]): string {
  let time = Date.now();
  while (workers.some(({ id }) => id === `wk_${time}`)) time++;
  return `wk_${time}`;
}
