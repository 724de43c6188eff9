/*
 * Lists feed rows that users have sent in, one card for each row, and lets a manager open, apply
 * or delete them. Module state holds the chosen tab, the portioned list and an item resolver;
 * draw() renews the resolver and then hands the filtered rows to the list, whose card callback
 * picks a body by the kind of the row. Deletions go to the server first when the row is online,
 * then to the local feed, and end in another draw(). The start callback has to create the list
 * before anything calls draw().
 */
import { html, nothing, render } from "lit-html";
import { appBuild } from "../common/app-build.ts";
import { messageOf } from "../common/errors.ts";
import { publish } from "../common/publish.ts";
import { itemResolver, labelForItemKey } from "../core/catalogue/item-keys.ts";
import { shownPrice } from "../core/catalogue/price.ts";
import type { FeedRow } from "../core/community/inbox.ts";
import { PelmaroOnline } from "../core/online/online.ts";
import { CommunitySync } from "../shell/community-sync.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { portionedList } from "../ui/portions.ts";
import { written } from "../ui/written.ts";
import { type ActivityRow, activityRows, postIdOf } from "./activity-rows.ts";

type Kind = FeedRow["kind"];

const TABS: readonly [kind: Kind | "all", label: string][] = [
  ["all", "همه"],
  ["comment", "نظرات"],
  ["priceTip", "پیشنهاد قیمت"],
  ["portfolio", "نمونه کار"],
  ["bug", "گزارش"],
];
const KINDS: Record<Kind, string> = {
  comment: "نظر",
  priceTip: "پیشنهاد قیمت",
  portfolio: "نمونه کار",
  bug: "گزارش",
};

/**
 * Both are read by draw(): the tab filters the rows, and the list exists only once the start
 * callback has run.
 */
let tab: Kind | "all" = "all";
let list: ReturnType<typeof portionedList<ActivityRow>>;
/** Reads the price lists once for each drawing. */
let resolve: ReturnType<typeof itemResolver>;

function draw(): void {
  const tabs = TABS.map(
    ([kind, label]) => html`
      <button class="chip ${kind === tab ? "active" : ""}" type="button" aria-pressed=${kind === tab}
        @click=${() => choose(kind)}>${label}</button>`,
  );
  render(tabs, byId("activityTabs"));
  // Must come before list.draw(), because the cards name their items through titleOf(), which uses
  // this resolver.
  resolve = itemResolver();
  list.draw(activityRows().filter(({ kind }) => tab === "all" || kind === tab));
}

function choose(kind: Kind | "all"): void {
  tab = kind;
  draw();
}

const empty = () => html`<p class="empty">موردی نیست.<br>از «دریافت فایل کاربر» پک فعالیت را وارد کنید.</p>`;

/**
 * A kind without an entry in KINDS shows its raw name as the badge, and without one in BODIES it
 * gets no body, so an unknown row still draws and does not break the list.
 */
const card = (row: ActivityRow) => html`
  <article class="card">
    <div class="row spread activity-head">
      <b><bdi>${written(row.displayName || row.author || "کاربر")}</bdi></b>
      <span class="badge plain">${KINDS[row.kind] ?? row.kind}</span>
    </div>
    <small class="muted">${timeOf(row.at)}</small>
    ${BODIES[row.kind]?.(row, titleOf(row))}
  </article>`;

/**
 * The label that came with the row wins; only without one is the key looked up. With neither the
 * title is empty, and itemLine() then draws nothing.
 */
const titleOf = ({ itemLabel, itemKey }: ActivityRow): string =>
  itemLabel || (itemKey ? labelForItemKey(itemKey, resolve) : "");

/**
 * A text that Date cannot parse is shown as it came, instead of as "Invalid Date".
 */
function timeOf(at: string): string {
  const time = new Date(at);
  return Number.isNaN(time.getTime()) ? at : time.toLocaleString("fa-IR");
}

const itemLine = (title: string) =>
  title ? html`<p class="muted">آیتم: <bdi>${written(title)}</bdi></p>` : nothing;

const button = (label: string, action: () => unknown, look = "btn-neutral") =>
  html`<button class=${look} type="button" @click=${action}>${label}</button>`;

const BODIES: Record<Kind, (row: ActivityRow, title: string) => unknown> = {
  comment: (row, title) => html`
    <p class="activity-text"><bdi>${written(row.text || "—")}</bdi></p>
    ${itemLine(title)}
    <div class="buttons">
      ${button("برو به آیتم / نظرات", () => openItemOf(row, "comments"))}
      ${button("حذف از فید", () => removeRow(row), "btn-danger")}
    </div>`,
  // The key gets its own line only when it differs from the title. Where the lookup yields the key
  // itself as title, it would otherwise stand on the card twice.
  priceTip: (row, title) => html`
    <p class="activity-text"><b class="amount">${shownPrice(row.price)} تومان</b></p>
    ${row.note ? html`<p class="activity-text"><bdi>${written(row.note)}</bdi></p>` : nothing}
    ${itemLine(title)}
    ${row.itemKey && row.itemKey !== title ? html`<small class="muted">کلید: <bdi>${written(row.itemKey)}</bdi></small>` : nothing}
    <div class="buttons">
      ${button("برو به آیتم / پیشنهادها", () => openItemOf(row, "prices"))}
      ${button("اعمال قیمت", () => applyPrice(row), "btn-primary")}
      ${button("حذف از فید", () => removeRow(row), "btn-danger")}
    </div>`,
  portfolio: (row) => html`
    <p class="activity-text"><bdi>${written(row.text || row.title || "—")}</bdi></p>
    <div class="buttons">
      ${button("مشاهده کامل پست", () => CommunitySync.openPortfolioPost(postIdOf(row)))}
      ${button("حذف پست", () => removePost(row), "btn-danger")}
    </div>`,
  bug: (row, title) => html`
    <p class="activity-text"><bdi>${written(row.text || "—")}</bdi></p>
    ${itemLine(title)}
    <div class="buttons">${button("حذف", () => removeRow(row), "btn-danger")}</div>`,
};

const tell = (text: string): void => {
  byId("activityStatus").textContent = text;
};

function openItemOf({ canonicalKey, itemKey }: ActivityRow, place: "comments" | "prices"): void {
  const key = canonicalKey || itemKey;
  if (key) CommunitySync.openItemFromKey(key, place);
  else alert("کلید آیتم خالی است");
}

async function removePost(row: ActivityRow): Promise<void> {
  if (!confirm("این پست از نمونه کارهای دیگران و فید حذف شود؟")) return;
  const id = postIdOf(row);
  // Online rows must first be gone from the server. When that fails, removedOnline() has told the
  // reason and the local post and feed stay as they are.
  if (row.online && !(await removedOnline(() => PelmaroOnline.deletePost(id)))) return;
  CommunitySync.deleteLivePortfolioPost(id);
  draw();
}

async function removeRow(row: ActivityRow): Promise<void> {
  if (confirm("این مورد حذف شود؟")) await takeOff(row);
}

/**
 * Shared by removeRow() and applyPrice(), which both ask for confirmation before they call it.
 * Only price tips go through deleteQuote; the other kinds that reach it, comments and bug reports,
 * go through deleteComment.
 */
async function takeOff({ id, kind, online }: ActivityRow): Promise<void> {
  const deletion = kind === "priceTip" ? PelmaroOnline.deleteQuote : PelmaroOnline.deleteComment;
  if (online && !(await removedOnline(() => deletion(id)))) return;
  CommunitySync.removeFeedItem(id);
  draw();
}

/** The list of the server's rows is the server's: it is fetched anew. What stays there is not told as gone. */
async function removedOnline(deletion: () => Promise<unknown>): Promise<boolean> {
  try {
    await deletion();
  } catch (error) {
    // NOT_FOUND means the server no longer has the row, which is the state that was wanted, so it
    // counts as deleted. Any other error is shown and gives false, and the callers then keep their
    // local copy.
    if (messageOf(error) !== "NOT_FOUND") {
      tell(`روی سرور حذف نشد: ${messageOf(error)}`);
      return false;
    }
  }
  // A failed fetch is ignored: the deletion itself has already succeeded, so the answer stays
  // true.
  await PelmaroOnline.pullFeed().catch(() => {});
  return true;
}

/**
 * The outcome is told whether or not the price could be applied. After a success the row may be
 * kept: declining the question only redraws, while agreeing sends it through takeOff() and so
 * through the server for an online row.
 */
async function applyPrice(row: ActivityRow): Promise<void> {
  const { ok, detail } = CommunitySync.applyPriceTip(row.canonicalKey || row.itemKey, row.price);
  tell(detail);
  if (!ok) return;
  if (confirm(`${detail}\nاین پیشنهاد از فید حذف شود؟`)) await takeOff(row);
  else draw();
}

/**
 * Either the import result or the reason why the file could not be read is told, and the list is
 * drawn again in both cases.
 */
const importPack = () =>
  CommunitySync.pickFile((file) => {
    tell(file.ok ? CommunitySync.importUserPack(file.raw).detail : file.detail);
    draw();
  });

async function rebuild(): Promise<void> {
  tell("در حال دریافت از سرور…");
  // Being offline does not stop the rebuild; it then works from what the inbox already holds.
  await PelmaroOnline.pullFeed().catch(() => {});
  CommunitySync.rebuildFeedFromInbox();
  tell("فید بازسازی شد");
  draw();
}

startScreen(() => {
  // Returns before the list is made and before any handler or listener is set, so in a build
  // locked to the user role draw() is never registered.
  if (appBuild()?.lockedRole === "user") {
    byId("mainContent").replaceChildren();
    render(html`<p class="empty">این بخش فقط برای مدیر است.</p>`, byId("mainContent"));
    return;
  }
  // A kept tab replaces the default before the first draw(); without one "all" stays.
  tab = keepPlace("tab", () => tab) ?? tab;
  list = portionedList(byId("activityList"), card, empty);
  byId("importPack").onclick = importPack;
  byId("rebuildFeed").onclick = rebuild;
  publish("render", draw);
  window.addEventListener("pelmaro-feed-changed", draw);
  draw();
});
