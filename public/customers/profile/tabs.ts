/*
 * Shows one of three lists in a shared container. `currentTab` names the list, `markTab` changes
 * it along with the buttons, and `renderTab` draws it from the stored records. Marking and drawing
 * are separate steps, so a caller that only marks still has to draw. Cards react to clicks as a
 * whole, which is why controls inside them stop the event where they do something else.
 */
import { html, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { unsafeHTML } from "lit-html/directives/unsafe-html.js";
import { invoiceWorth } from "../../common/currency.ts";
import { idText } from "../../common/ids.ts";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Invoice, Job, MediaItem, Payment, PaymentAllocation } from "../../common/records.ts";
import { isolated } from "../../common/texts.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { findJob } from "../../core/jobs/record.ts";
import { methodLabel, paidSharesOf } from "../../core/ledger/receipts.ts";
import { hydrateMediaThumbs, mediaListHtml, openMediaViewer } from "../../media/media-viewer.ts";
import { proofPicture } from "../../sheets/proof.ts";
import { showJobDetail, viewInvoice } from "../../shell/links.ts";
import { byId } from "../../ui/dom.ts";
import { dot, dotted } from "../../ui/dotted.ts";
import { keepPlace } from "../../ui/kept-place.ts";
import { onLongPress } from "../../ui/long-press.ts";
import { written } from "../../ui/written.ts";
import {
  DOCUMENT_NAMES,
  invoiceDueBadge,
  invoicePayBadge,
  invoiceStatusInfo,
  jobPayBadge,
  jobStatusBadge,
} from "./badges.ts";
import { manageInvoiceMedia, openEditPayment, openProfileInvCtx } from "./on-demand.ts";
import { customer, customerInvoices, customerJobs, customerPayments } from "./page.ts";

/** The three lists of the profile: jobs, invoices, payments. */

const TABS = { jobs: jobsTab, invoices: invoicesTab, payments: paymentsTab };
/**
 * Taken from the keys of `TABS`, so a new list there widens the type by itself.
 */
type Tab = keyof typeof TABS;
let currentTab: Tab = "jobs";

/**
 * Looked up at each use instead of being kept from the loading of the module, when the element may
 * not exist yet.
 */
const content = () => byId("tabContent");

export function bindTabs(): void {
  // A tab kept from before wins over the default. This marks it without drawing the list.
  markTab(keepPlace("tab", () => currentTab) ?? currentTab);
  for (const button of document.querySelectorAll<HTMLElement>("[data-tab]")) {
    // Assigned and not added as a listener, so binding twice does not switch twice.
    button.onclick = () => switchTab(button.dataset.tab as Tab);
  }
  // Bound to the container and matched by selector, so it goes on working for cards drawn later.
  // Buttons inside a card are left out.
  onLongPress(content(), ".inv-card", (card, x, y) => openProfileInvCtx(card.dataset.id!, x, y), {
    except: "button",
  });
}

function markTab(tab: Tab): void {
  currentTab = tab;
  for (const button of document.querySelectorAll<HTMLElement>("[data-tab]")) {
    button.classList.toggle("active", button.dataset.tab === tab);
  }
}

/** Shows a list, from the record on that is named. */
export function switchTab(tab: Tab, id = ""): void {
  // Marked first, because `renderTab` picks its list by `currentTab`.
  markTab(tab);
  renderTab();
  // Runs after drawing, since the card has to be in the page to be scrolled to. The id is escaped
  // for use in the selector, and one that is not found changes nothing.
  if (id)
    content()
      .querySelector(`[data-id="${CSS.escape(id)}"]`)
      ?.scrollIntoView({ block: "center" });
}

export function renderTab(): void {
  render(TABS[currentTab](), content());
  // Needs the thumbnails to be in the page already. It is not awaited, so the list shows before
  // its pictures.
  void hydrateMediaThumbs(content());
}

/**
 * Shared by the three lists: the rows, or a text and a hint when there are no records.
 */
const rowsOr = <T>(records: readonly T[], row: (record: T) => unknown, text: string, hint: string) =>
  records.length ? records.map(row) : html`<p class="empty">${text}<br>${hint}</p>`;

function jobsTab() {
  // Sorted by the same date that the row shows: the appointment, or the day of creation when there
  // is none.
  const jobs = newestFirst(customerJobs(), (job) => job.scheduledAt || job.createdAt);
  return rowsOr(jobs, jobRow, "هنوز کاری برای این مشتری ثبت نشده.", "با دکمه «+ کار» شروع کن.");
}

/**
 * An amount of zero or none is left out of the row, and a long description is cut to its first 80
 * characters.
 */
const jobRow = (job: Job) => {
  const amount = job.amount ?? 0;
  return html`
    <button class="list-card row spread" type="button" @click=${() => showJobDetail(job.id)}>
      <span class="row-facts">
        <span><b><bdi>${written(job.title || "بدون عنوان")}</bdi></b> ${jobStatusBadge(job)} ${jobPayBadge(job)}</span>
        <small>${formatDate(job.scheduledAt || job.createdAt)}${amount ? html`${dot}${toman(amount)}` : ""}</small>
        ${job.description ? html`<small><bdi>${written(job.description.slice(0, 80))}</bdi></small>` : ""}
      </span>
      <span aria-hidden="true">‹</span>
    </button>`;
};

function invoicesTab() {
  const invoices = newestFirst(customerInvoices(), (invoice) => invoice.date);
  return rowsOr(invoices, invoiceCard, "فاکتور ذخیرهشدهای نیست.", "با «+ فاکتور» فاکتور بساز.");
}

/**
 * Without a title the card goes by the invoice number, and without a number by its date. The
 * button for attachments stops its click, which would otherwise open the invoice as well.
 */
const invoiceCard = (invoice: Invoice) => html`
  <article
    class="list-card inv-card ${invoiceStatusInfo(invoice).cls}"
    data-id=${invoice.id}
    @click=${() => viewInvoice(invoice.id)}
  >
    <div>
      <b><bdi>${written(invoice.title || `فاکتور #${invoice.number || formatDate(invoice.date)}`)}</bdi></b>
      ${invoiceDueBadge(invoice)} ${invoicePayBadge(invoice)}
    </div>
    <div class="row spread">
      <small>طرف حساب: <bdi>${written(invoice.customerName || customer().name || "—")}</bdi></small>
      <span class="amount">${toman(invoiceWorth(invoice))}</span>
    </div>
    ${
      invoice.media?.length
        ? html`${thumbs(invoice.media)}<button
            class="btn-neutral"
            type="button"
            @click=${(event: Event) => {
              event.stopPropagation();
              manageInvoiceMedia(invoice.id);
            }}
          >📷 مشاهده پیوست (${invoice.media.length})</button>`
        : ""
    }
  </article>`;

/** The thumbnails get their pictures later, outside the template: other ones must not take over the elements. */
const thumbs = (media: MediaItem[]) =>
  keyed(
    media.map((item) => item.mediaId ?? item.name).join(),
    html`<div @click=${(event: Event) => event.stopPropagation()}>${unsafeHTML(mediaListHtml(media, { size: 40 }))}</div>`,
  );

function paymentsTab() {
  const payments = newestFirst(customerPayments(), (payment) => payment.date);
  return rowsOr(payments, paymentRow, "واریزی ثبت نشده.", "با «+ پرداخت» دریافت وجه را ثبت کن.");
}

/**
 * The edit button needs no handler of its own: its click rises to the card, which opens the form.
 * The proof picture has one, to show itself instead.
 */
const paymentRow = (payment: Payment) => html`
  <article class="list-card" @click=${() => openEditPayment(payment.id)}>
    <div class="row spread">
      <span>
        <b class="amount">${toman(payment.amount)}</b>
        <span class="status-badge">${methodLabel(payment.method)}</span>
      </span>
      <button class="btn-neutral" type="button">ویرایش</button>
    </div>
    <small>${dotted(formatDate(payment.date), allocationHint(payment), payment.note)}</small>
    ${
      payment.proofImage
        ? html`<span @click=${(event: Event) => showProof(event, payment.proofImage!)}>
            ${proofPicture(payment.proofImage)}
          </span>`
        : ""
    }
  </article>`;

/**
 * Says what a payment went to. Shares of known document types come first; without them, a payment
 * tied to an invoice names that invoice by its date, or in general words if it can no longer be
 * found. With neither, it counts as unallocated credit.
 */
function allocationHint(payment: Payment): string {
  const { invoiceId } = payment;
  // Types without a name in `DOCUMENT_NAMES` are dropped, since `shareHint` would have no word for
  // them.
  const shares = paidSharesOf(payment).filter(({ type }) => type in DOCUMENT_NAMES);
  if (shares.length) return shares.map(shareHint).join("، ");
  if (!invoiceId) return "بدون تخصیص (بستانکار)";
  const invoice = findInvoice(invoiceId);
  return invoice ? `فاکتور ${formatDate(invoice.date)}` : "مرتبط با فاکتور";
}

function shareHint({ type, refId, amount }: PaymentAllocation): string {
  // Jobs go by their title, other documents by their invoice number. A record that is gone gives
  // undefined here, and empty pieces are filtered out below.
  const name = type === "job" ? findJob(refId)?.title : findInvoice(refId)?.number;
  return [DOCUMENT_NAMES[type], isolated(idText(name)), toman(amount)].filter(Boolean).join(" ");
}

function showProof(event: Event, proof: string): void {
  // Otherwise the click would also reach the card and open the edit form.
  event.stopPropagation();
  openMediaViewer({ kind: "image", name: "مدرک پرداخت", dataUrl: proof });
}
