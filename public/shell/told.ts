/** What the home screen tells the user once, and what it remembers of that. */

/** The unreadable keys of which the user has heard. */
export const DAMAGE_TOLD = "pelmaro_damage_told";
/** Set while the user has not closed the home screen's note that his sign-in has ended. */
export const ENDED_TOLD = "pelmaro_sign_in_end_told";
export const ENDED =
  "ورود به حساب تمام شده و پشتیبانگیری آنلاین ایستاده است. دوباره وارد شو؛ اطلاعات این گوشی سر جایش میماند.";
