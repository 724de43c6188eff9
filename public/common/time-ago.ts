const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was, or its date when that is more than a week. */
export function timeAgo(time?: string): string {
  const at = Date.parse(time ?? "");
  if (Number.isNaN(at)) return "";
  const seconds = Math.floor((Date.now() - at) / 1000);
  if (seconds < MINUTE) return "همین الان";
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)} دقیقه پیش`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)} ساعت پیش`;
  if (seconds < 7 * DAY) return `${Math.floor(seconds / DAY)} روز پیش`;
  return new Date(at).toLocaleDateString("fa-IR");
}
