/*
 * Chooses at most one notice about the account and hands it to `showNote`. The table pairs each
 * notice with a test, `isDue`, and with a `closed` callback that records that it was dealt with.
 * Several tests read a stored text, so a notice can outlast a reload until its text is changed.
 * `tellOfAccount` asks the tests in table order and shows the first that is due; others that are
 * due have to wait for a later call.
 */
import { messageOf } from "../common/errors.ts";
import { getText, setText, takeText } from "../common/texts.ts";
import { onlyElsewhere } from "../core/exchange/only-here.ts";
import {
  INCOMPLETE,
  OFFICIAL_WAITS,
  refusalTold,
  untoldRefusal,
  WAITS_FOR_ROOM,
} from "../core/exchange/slot/incomplete.ts";
import { SHUT_OUT } from "../core/exchange/workshop/guest.ts";
import { PelmaroOnline } from "../core/online/online.ts";
import { hasSignInEnded } from "../core/social/profile.ts";
import { AppBackup } from "../media/backup.ts";
import { openPage } from "./links.ts";
import { type Note, showNote } from "./note.ts";
import { ENDED, ENDED_TOLD } from "./told.ts";

/** What the home screen says of the account, one thing at a time and each once. */

const toBackup = () => openPage("settings", {}, "backup");

/**
 * The position is the precedence: with "shutOut" and "backupWaits" both due, "shutOut" is shown,
 * and the tests after it are not even run.
 */
const NOTES: readonly ({ id: string; isDue(): boolean } & Note)[] = [
  {
    id: "signInEnded",
    isDue: hasSignInEnded,
    text: ENDED,
    label: "ورود دوباره",
    act: () => openPage("login"),
    closed: () => setText(ENDED_TOLD, "1"),
  },
  {
    id: "shutOut",
    isDue: () => getText(SHUT_OUT) === "1",
    text: "دیگر عضو کارگاه مشترک نیستی، یا کارگاه بسته شده است. آنچه روی این گوشی ثبت کنی به کسی نمیرسد. دادهٔ خودت در پشتیبانت مانده است.",
    label: "بازگشت به دادهٔ خودم",
    act: () => openPage("workshop"),
    // Overwritten, not removed: "told" no longer equals "1", so the notice stays quiet until "1"
    // is written again, while the key still holds a text.
    closed: () => setText(SHUT_OUT, "told"),
  },
  {
    id: "officialWaits",
    isDue: () => getText(OFFICIAL_WAITS) !== "",
    text: "لیست دستمزد رسمی تازه رسیده است. جای لیست این گوشی را بگیرد؟ تغییرهایی که خودت در لیست دادهای از دست میرود.",
    label: "لیست رسمی بیاید",
    // Nothing waits for the list to arrive; a failure reaches the user through the alert.
    act: () => void PelmaroOnline.takeOfficialList().catch((error) => alert(messageOf(error))),
    other: "لیست خودم بماند",
    // Writing "told" would not do here, because `isDue` takes any text that is not empty as a
    // reason to show the notice.
    closed: () => takeText(OFFICIAL_WAITS),
  },
  {
    id: "backupWaits",
    isDue: () => getText(WAITS_FOR_ROOM) === "1",
    text: "پشتیبان آنلاین منتظر جا است: حافظه گوشی پر است و اطلاعات گوشی دیگرت کامل در آن جا نمیشود. تا آن وقت شاید حسابها درست نباشد و بعضی تغییرهای این گوشی فرستاده نشود. چند عکس قدیمی را حذف کن.",
    label: "تهیه پشتیبان",
    act: toBackup,
    closed: () => setText(WAITS_FOR_ROOM, "told"),
  },
  {
    id: "backupRefused",
    isDue: () => untoldRefusal() !== "",
    // A getter, because the table is built once at load and the refusal may come later. Copying
    // the entry with a spread would fix the text at that moment.
    get text() {
      return untoldRefusal();
    },
    label: "تهیه پشتیبان",
    act: toBackup,
    closed: refusalTold,
  },
  {
    id: "incompletePhone",
    isDue: () => getText(INCOMPLETE) !== "",
    get text() {
      const names = onlyElsewhere();
      // The last name is split off to follow the final conjunction: of three names, two are joined
      // by commas and the third stands after them.
      const last = names.pop();
      return `مشتریها، کارها و حسابها از سرور برگشت. ${names.join("، ")} و ${last} فقط با پشتیبان کامل گوشی قبلی برمیگردد. عکسها و فایلها روی همان گوشی میماند.`;
    },
    label: "بازیابی پشتیبان",
    act: () => AppBackup.importPick("missing"),
    closed: () => takeText(INCOMPLETE),
  },
];

export function tellOfAccount(): void {
  const note = NOTES.find(({ isDue }) => isDue());
  if (note) showNote(note.id, note);
}
