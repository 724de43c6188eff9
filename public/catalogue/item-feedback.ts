/*
 * Renders an item's feedback panel, with one tab for comments and one for suggested prices. The
 * open tab and the two unsent drafts live in the closure of `bindFeedback`, outside the templates,
 * so they outlast a redraw. Sending, reacting and voting go to the feedback store first and then
 * redraw the panel, whose lists are read from that store on each draw. The item itself is asked
 * for through `current` whenever it is needed. An admin can also turn a tip into the item's own
 * price; that goes through the catalogue, and `priced` reports it to the caller.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { formatDate } from "../common/jalali.ts";
import type { ItemComment, PriceTip } from "../common/records.ts";
import { isAdmin } from "../common/role.ts";
import { withItem } from "../core/catalogue/changes.ts";
import {
  addComment,
  addPriceTip,
  getCommentsForItem,
  getPriceTipsForItem,
  itemKeyFrom,
  keyOfEntry,
  reactComment,
  reactionCounts,
  STICKERS,
  tipVoteCounts,
  votePriceTip,
} from "../core/catalogue/feedback.ts";
import { changeSpace } from "../core/catalogue/spaces.ts";
import { byId } from "../ui/dom.ts";
import { field, moneyField } from "../ui/fields.ts";
import { markTyped } from "../ui/sheets.ts";
import { written } from "../ui/written.ts";
import { money, type ShownItem } from "./item-hero.ts";

/** What users say of the item: comments, and the prices that they think fairer. */

type Tab = "comments" | "prices";

/** `priced` is told when a tip has become the item's price. */
export function bindFeedback(current: () => ShownItem, priced: () => void, first: Tab): void {
  // The drafts are objects because `field` and `moneyField` take an object and a property name.
  // Sending resets the properties in place and does not replace the objects.
  const comment = { text: "" };
  const tip = { price: 0, note: "" };
  let tab = first;
  // Only the open tab's template is built, so the other list is not read. lit-html takes the array
  // as one value and updates the same container in place on later calls.
  const draw = () => render([tabs(), tab === "comments" ? comments() : prices()], byId("itemFeedback"));

  const tabs = () =>
    html`<div class="tabs">${(
      [
        ["comments", "نظرات"],
        ["prices", "پیشنهاد قیمت"],
      ] as const
    ).map(
      ([
        name,
        label,
      ]) => html`<button type="button" class="tab-btn ${name === tab ? "active" : ""}" data-tab=${name}
        @click=${() => {
          tab = name;
          draw();
        }}>${label}</button>`,
    )}</div>`;

  // Worked out at the moment of sending, so an entry goes to the folder and item that `current`
  // reports then.
  const key = () => itemKeyFrom(current().folder, current().item);

  const sendComment = () => {
    // Text of spaces alone is refused, though the text passed on is not trimmed.
    if (!comment.text.trim()) return alert("متن نظر را بنویسید");
    // The draft is emptied only when `addComment` reports success; otherwise the user keeps what
    // was written.
    if (addComment(key(), comment.text)) comment.text = "";
    draw();
  };

  function comments(): TemplateResult {
    const { folder, item } = current();
    // the newest stands at the bottom
    const list = getCommentsForItem(folder, item).reverse();
    // Uses the folder and item of the draw that made the button, plus the comment's own id. The
    // redraw is what shows the new counts and the highlighted sticker.
    const react = ({ id }: ItemComment, sticker: string) => {
      reactComment(keyOfEntry("itemComments", folder, item, id), id, sticker);
      draw();
    };
    return html`
      <div class="card">
        ${field("", comment, "text", { id: "commentText", lines: 3, placeholder: "نظر خود را درباره این آیتم بنویسید..." })}
        <button id="sendComment" class="btn-primary wide" type="button" @click=${sendComment}>ارسال نظر</button>
        <small>برای هر نظر میتوانید فقط یک واکنش (قلب یا استیکر) بگذارید.</small>
      </div>
      ${list.length ? nothing : html`<p class="empty">هنوز نظری ثبت نشده.<br>اولین نفر باشید.</p>`}
      ${list.map((one) => {
        const counts = reactionCounts(one);
        return html`<article class="card">
          ${byline(one)}
          <p class="item-description"><bdi>${written(one.text)}</bdi></p>
          <div class="stickers">${STICKERS.map(
            (sticker) => html`<button type="button" class="chip ${counts.mine === sticker ? "active" : ""}"
              @click=${() => react(one, sticker)}>${sticker}${counts[sticker] ? ` ${counts[sticker]}` : ""}</button>`,
          )}</div>
        </article>`;
      })}`;
  }

  const sendTip = () => {
    // Written as a negated comparison so that NaN is refused along with zero and negative prices;
    // `tip.price <= 0` would let NaN through.
    if (!(tip.price > 0)) return alert("یک قیمت معتبر وارد کنید");
    if (addPriceTip(key(), tip.price, tip.note)) Object.assign(tip, { price: 0, note: "" });
    draw();
  };

  // The button is drawn for an admin only, and the role is asked again on the tap, before the
  // confirmation.
  const apply = ({ price }: PriceTip) => {
    const { space, item } = current();
    if (!isAdmin() || !confirm(`قیمت رسمی این آیتم به ${money(price)} تغییر کند؟`)) return;
    // A price that does not convert to a number is stored as 0, not as NaN. When the change is not
    // stored, neither the redraw nor the success message follows.
    if (!changeSpace(space, (cats) => withItem(cats, item.id, { price: Number(price) || 0 }))) return;
    // Runs after the change is stored, so a caller that reads the item again gets the new price.
    priced();
    alert("قیمت رسمی اعمال شد.");
  };

  function prices(): TemplateResult {
    const { folder, item } = current();
    // Net approval: 5 likes and 2 dislikes give 3, which ranks above 4 likes and 2 dislikes with
    // 2. Tips with equal scores keep the order they came in, since the sort is stable.
    const score = (one: PriceTip) => tipVoteCounts(one).likes - tipVoteCounts(one).dislikes;
    const list = getPriceTipsForItem(folder, item).sort((a, b) => score(b) - score(a));
    // The redraw sorts again, so a vote can move its card at once.
    const vote = ({ id }: PriceTip, direction: "up" | "down") => {
      votePriceTip(keyOfEntry("priceTips", folder, item, id), id, direction);
      draw();
    };
    return html`
      <div class="card">
        <p class="muted">قیمتی که فکر میکنید منصفانهتر است پیشنهاد دهید. قیمت رسمی فقط توسط مدیر عوض میشود.</p>
        ${moneyField("", tip, "price", { id: "tipPrice", placeholder: "پیشنهاد قیمت (تومان)" })}
        ${field("", tip, "note", { id: "tipNote", lines: 2, placeholder: "توضیح کوتاه (اختیاری)" })}
        <button id="sendTip" class="btn-primary wide" type="button" @click=${sendTip}>ثبت پیشنهاد قیمت</button>
      </div>
      ${list.length ? nothing : html`<p class="empty">هنوز پیشنهاد قیمتی نیست.</p>`}
      ${list.map((one) => {
        const { likes, dislikes, mine } = tipVoteCounts(one);
        return html`<article class="card">
          ${byline(one)}
          <b class="amount">${money(one.price)}</b>
          ${one.note ? html`<p class="item-description"><bdi>${written(one.note)}</bdi></p>` : nothing}
          <div class="stickers">
            <button type="button" class="chip ${mine === "up" ? "active" : ""}" @click=${() => vote(one, "up")}>👍 ${likes}</button>
            <button type="button" class="chip ${mine === "down" ? "active" : ""}" @click=${() => vote(one, "down")}>👎 ${dislikes}</button>
          </div>
          ${
            isAdmin()
              ? html`<button type="button" class="btn-accent wide" @click=${() => apply(one)}>اعمال بهعنوان قیمت رسمی</button>`
              : nothing
          }
          <small>هر دستگاه فقط یک رأی (لایک یا دیسلایک)</small>
        </article>`;
      })}`;
  }

  draw();
  // Bound once to the container, which lit-html fills but does not replace. Input events bubble up
  // to it from fields drawn at any later time.
  byId("itemFeedback").addEventListener("input", markTyped);
}

/**
 * Shared by both tabs, as comments and tips each carry an author and a time. An empty author is
 * shown under a general word for a user.
 */
const byline = ({ author, at }: ItemComment | PriceTip) =>
  html`<p class="row spread"><b><bdi>${written(author || "کاربر")}</bdi></b><small>${formatDate(at)}</small></p>`;
