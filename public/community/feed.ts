/*
 * Shows posts under the tabs "mine", "others" and "saved", and holds which tab is open and which
 * posts were drawn last. setTab() switches the views and calls render(), which reads the posts
 * anew and passes them to a list kept for each tab. Menu, composer and page events come back to
 * render() or showPublished(), so drawing always starts from the stored posts. Scrolling to a post
 * works by its index in the last drawn array and therefore needs a render() first.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { idText } from "../common/ids.ts";
import { onlineService } from "../core/community/engage.ts";
import { myItems, othersItems, savedItems, visibilityOf } from "../core/community/post-lists.ts";
import { type PortfolioPost, slidesOf } from "../core/community/posts.ts";
import { isOwner } from "../core/community/viewer.ts";
import { isMe, personOf, rememberPerson } from "../core/social/people.ts";
import { type CardPlace, postHtml } from "../sheets/posts/card.ts";
import { postGrid } from "../sheets/posts/grid.ts";
import { sendingNotice } from "../sheets/posts/sending.ts";
import { openPage, pageAddress } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { drawSheets } from "../ui/drawn-sheet.ts";
import { portionedList } from "../ui/portions.ts";
import { noRows } from "../ui/record-list.ts";
import { openPostMenu } from "./post-menu.ts";

/** The work samples under their three tabs. */

export type Tab = "mine" | "others" | "saved";

interface View {
  label: string;
  items(): PortfolioPost[];
  /** What stands above the cards. */
  head?(posts: readonly PortfolioPost[]): unknown;
  empty: TemplateResult;
}

/** Shows the tab on which a post that was just stored stands. */
export const showPublished = (post: PortfolioPost): void =>
  setTab(visibilityOf(post) === "public" ? "others" : "mine");

const none = (sign: string, text: string, more = "") =>
  html`<p class="empty"><big>${sign}</big><br>${text}${more ? html`<br><small>${more}</small>` : nothing}</p>`;

/**
 * The order of the entries is the order of the tab buttons, since TABS is taken from these keys.
 */
const VIEWS: Record<Tab, View> = {
  mine: {
    label: "کارهای من",
    items: myItems,
    head: (posts) => postGrid(posts, (at) => scrollToPost(posts[at]!.id), cellMark),
    empty: none("📸", "هنوز نمونه کاری ندارید"),
  },
  others: {
    label: "دیگران",
    items: othersItems,
    head: () =>
      html`<p class="feed-note">پستهای <b>عمومی</b> (از همه از جمله خودتان) و <b>خصوصیِ shareشده</b> اینجا دیده میشوند. برای انتخاب مخاطب خصوصی از <a href=${pageAddress("friends")}>دوستان</a> استفاده کنید.</p>`,
    empty: none("🌐", "هنوز پست عمومی/خصوصی نیست", "یک پست را «عمومی» کنید تا اینجا دیده شود"),
  },
  saved: {
    label: "ذخیرهشده",
    items: savedItems,
    empty: none("🔖", "پست ذخیرهشدهای ندارید", "با زدن آیکون ذخیره زیر پستها اینجا میآیند"),
  },
};
const TABS = Object.keys(VIEWS) as Tab[];

/**
 * Checks names that come from outside, such as the page address, before they are used as a key of
 * VIEWS.
 */
export const isTab = (name: string | null): name is Tab => TABS.includes(name as Tab);

let tab: Tab = "mine";
export const openTab = (): Tab => tab;
/**
 * The posts of the last render(); scrollToPost() and the grid cells rely on its indexes matching
 * those of the list.
 */
let shown: readonly PortfolioPost[] = [];
const lists = new Map<Tab, ReturnType<typeof portionedList<PortfolioPost>>>();

export function setTab(next: Tab): void {
  tab = next;
  // Each view has its own element, so switching only hides the others and leaves their cards in
  // place.
  for (const one of TABS) byId(`${one}View`).hidden = one !== tab;
  render();
  scrollTo(0, 0);
  // Only this tab asks the server, and the stored posts are already on show while the answer is
  // awaited.
  if (tab === "others") void refreshFeedNow();
}

/** Draws the posts as they are stored now. Where the user stands, what he types and what plays goes on. */
export function render(): void {
  const { head, items, empty } = VIEWS[tab];
  shown = items();
  draw(
    TABS.map(
      (one) => html`<button class="tab-btn ${one === tab ? "active" : ""}" type="button" data-t=${one}
        aria-pressed=${one === tab} @click=${() => setTab(one)}>${VIEWS[one].label}</button>`,
    ),
    byId("portfolioTabs"),
  );
  const view = byId(`${tab}View`);
  // The cards box holds no expression, so lit-html leaves it and its contents alone on later
  // draws. That is why the list can be made once and go on using the same box.
  draw(html`<div>${head?.(shown) ?? nothing}</div><div class="cards"></div>`, view);
  // Made on the first visit to a tab and reused from then on.
  const list = lists.get(tab) ?? cards(view.querySelector<HTMLElement>(".cards")!, empty);
  lists.set(tab, list);
  list.draw(shown);
  drawSheets();
}

const cards = (box: HTMLElement, empty: TemplateResult) =>
  portionedList<PortfolioPost>(
    box,
    (post) => postHtml(post, place),
    () => noRows("portfolio", () => empty),
    { keyOf: ({ id }) => id, first: 3, next: 6 },
  );

const place: CardPlace = {
  changed: () => render(),
  openAuthor: openAuthorProfile,
  mark: visLabel,
  // A mere change redraws the open tab, while a post saved in the composer may switch to the tab
  // where it now stands.
  openMenu: ({ id }) => openPostMenu(id, { changed: render, edited: showPublished }),
  // The state of sending is shown only on the viewer's own posts.
  notice: (post) => (isOwner(post) ? sendingNotice(post) : nothing),
};

const LABELS = {
  public: { text: "عمومی", look: "good" },
  private: { text: "خصوصی", look: "warn" },
  personal: { text: "شخصی", look: "plain" },
};

function visLabel(post: PortfolioPost): TemplateResult {
  // A visibility without a label of its own is marked as personal.
  const { text, look } = LABELS[visibilityOf(post)] ?? LABELS.personal;
  return html`<span class="badge ${look}">${text}</span>`;
}

const cellMark = (post: PortfolioPost) =>
  html`${slidesOf(post).length > 1 ? html`<b>🗂</b>` : nothing}${visLabel(post)}`;

/** False when the post is not among those on show. */
export function scrollToPost(id: string): boolean {
  // A link may carry the server's id, so remoteId counts too. The card's element, however, is
  // always named after the local id.
  const at = shown.findIndex((post) => post.id === id || post.remoteId === id);
  if (at < 0) return false;
  // The list draws in portions, so it has to get as far as this post before its card can be looked
  // up.
  lists.get(tab)!.reach(at);
  settleAt(byId(`post_${shown[at]!.id}`));
  return true;
}

/** The cards on the way get their true height only as they come near: the place is looked for until it holds. */
function settleAt(card: HTMLElement, tries = 20): void {
  const before = card.getBoundingClientRect().top;
  card.scrollIntoView();
  const moved = Math.abs(card.getBoundingClientRect().top - before) > 1;
  if (tries && (moved || tries > 15)) requestAnimationFrame(() => settleAt(card, tries - 1));
}

function openAuthorProfile({ authorId, authorDeviceId, authorName, authorAvatar = "" }: PortfolioPost) {
  const id = idText(authorId || authorDeviceId);
  if (!id) return alert("شناسه کاربر مشخص نیست");
  if (isMe(id)) return openPage("profile");
  const name = authorName || "کاربر";
  // The person is remembered with the full picture before leaving, because the address below may
  // go without it.
  rememberPerson(personOf(id, { name, avatar: authorAvatar }));
  // a picture held in the phone is no address to hand on
  openPage("user_profile", { id, name, avatar: /^https?:/i.test(authorAvatar) ? authorAvatar : undefined });
}

/**
 * Only reports in the bar how the fetch went and draws no posts itself; the page redraws on
 * "pelmaro-feed-changed".
 */
async function refreshFeedNow(): Promise<void> {
  const bar = byId("feedBar");
  const tell = (text: string) => {
    bar.hidden = false;
    bar.textContent = text;
  };
  tell("در حال گرفتن پستها از سرور…");
  const online = await onlineService().catch(() => null);
  if (!online) return tell("ماژول آنلاین لود نشد");
  try {
    const { posts } = await online.pullFeed();
    // An answer without a list of posts is treated like an empty one.
    const count = Array.isArray(posts) ? posts.length : 0;
    tell(count ? `${count} پست از سرور گرفته شد` : "سرور پستی برنگرداند");
  } catch (error) {
    // fetch rejects with a TypeError when the network fails, so that case gets a readable text
    // instead of the browser's message.
    tell(`خطای سرور: ${error instanceof TypeError ? "اینترنت یا سرور در دسترس نیست" : messageOf(error)}`);
  }
}
