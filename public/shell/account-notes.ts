import { setText, takeText } from "../common/texts.ts";
import { INCOMPLETE } from "../core/online/incomplete.ts";
import { hasSignInEnded } from "../core/social/profile.ts";
import { openPage } from "./links.ts";
import { showNote } from "./note.ts";
import { ENDED, ENDED_TOLD } from "./on-demand.ts";

/** What the home screen says of the account, once: that the sign-in has ended, and what a new phone still lacks. */
export function tellOfAccount(): void {
  if (hasSignInEnded()) {
    showNote("signInEnded", {
      text: ENDED,
      label: "ورود دوباره",
      act: () => openPage("login"),
      closed: () => setText(ENDED_TOLD, "1"),
    });
  } else {
    showNote("incompletePhone", {
      text: "مشتریها، کارها و حسابها از سرور برگشت. روزهای کاری و پرداخت نیروها، قراردادها، تنظیمات فاکتور و پرسشها فقط با پشتیبان کامل گوشی قبلی برمیگردد.",
      label: "بازیابی پشتیبان",
      act: () => openPage("settings", {}, "backup"),
      closed: () => takeText(INCOMPLETE),
    });
  }
}
