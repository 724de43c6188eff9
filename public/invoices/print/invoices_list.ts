/*
 * Lists the saved invoices as cards that can be filtered, sorted, searched and opened, with a menu
 * of actions when a card is held. The record list asks for its items, matches and rows through
 * callbacks, which read the shared `filter` and `paidOf` each time; whoever changes one of these
 * must therefore have the list drawn again. Payments are first taken from `notedPaid`, and once
 * the accounts are read, from `invoicePaidDisc`.
 */
import { html, type TemplateResult } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { PAY_STATES } from "../../common/pay-state.ts";
import type { Invoice } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { badge } from "../../ui/badge.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { keepPlace } from "../../ui/kept-place.ts";
import { type RecordList, recordList } from "../../ui/record-list.ts";
import "../../shell/app-mode.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import {
  DUE_STATES,
  type InvoiceFilter,
  notedPaid,
  type Standing,
  standingOf,
} from "../../core/invoices/standing.ts";
import { onceAccountsAreRead } from "../../core/ledger/accounts-read.ts";
import { invoicePaidDisc } from "../../core/ledger/receipts.ts";
import { BackNav } from "../../shell/back-nav.ts";
import { editInvoice, openCustomer, viewInvoice } from "../../shell/links.ts";
import { startScreen } from "../../shell/screen.ts";
import { type MenuEntry, openMenu } from "../../ui/record-menu.ts";
import { written } from "../../ui/written.ts";
import { listedInvoices, matchesSearch, partyOf, SORTS, standings } from "./listing.ts";

let filter: InvoiceFilter = "all";
/**
 * Set when the screen starts; `setFilter` and the menu actions depend on it and must not run
 * earlier.
 */
let list: RecordList;
/**
 * Replaced when the accounts have been read, so the sums on a card can change between the first
 * drawing and the second.
 */
let paidOf = notedPaid;

const chips = () => [...document.querySelectorAll<HTMLElement>("#filterChips [data-f]")];

/**
 * The filter is stored before the list starts over, because the list reads it while collecting its
 * items. A filter without a chip of its own simply leaves every chip inactive.
 */
function setFilter(chosen: string): void {
  filter = chosen as InvoiceFilter;
  for (const chip of chips()) chip.classList.toggle("active", chip.dataset.f === chosen);
  list.fromStart();
}

/** The card wears the colour of its state's badge. */
const CARD_TONES: Record<Standing["status"], string> = {
  paid: PAY_STATES.paid.cls,
  partial: PAY_STATES.partial.cls,
  overdue: DUE_STATES.overdue.cls,
  unpaid: DUE_STATES.open.cls,
};

function card(invoice: Invoice): TemplateResult {
  const { id, title, number, date, dueDate } = invoice;
  // The undefined only holds the place of the second argument, so that `paidOf` can be given as
  // the third.
  const { total, remain, pay, due, status } = standingOf(invoice, undefined, paidOf);
  // A paid invoice is called settled whatever `remain` says. Otherwise a positive remainder is
  // shown, and with zero or less the place stays empty.
  const left = status === "paid" ? "تسویه کامل" : remain > 0 ? `مانده: ${toman(remain)}` : "";
  return html`<button type="button" class="list-card inv-card ${CARD_TONES[status]}" data-key=${id} @click=${() => viewInvoice(id)}>
    <span class="inv-card-head"><b><bdi>${written(title || `فاکتور ${number ? `#${number}` : ""}`)}</bdi></b> ${badge(DUE_STATES[due])} ${badge(PAY_STATES[pay])}</span>
    <span class="row spread">
      <span><bdi>${written(partyOf(invoice))}</bdi></span>
      <span class="inv-card-sums"><b class="amount">${toman(total)}</b><small>${left}</small></span>
    </span>
    <small>${formatDate(date)}${dueDate ? html`${dot}سررسید ${formatDate(dueDate)}` : ""}${number ? html`${dot}ش <bdi>${number}</bdi>` : ""}</small>
  </button>`;
}

/**
 * Tells two cases apart: invoices exist but none passes the filter or search, or none has been
 * saved at all.
 */
const empty = () =>
  AppDB.list("savedInvoices").length
    ? html`<p class="empty">موردی با این فیلتر / جستجو پیدا نشد.</p>`
    : html`<p class="empty">هنوز فاکتوری ثبت نشده.<br>با دکمه «فاکتور جدید» شروع کن.</p>`;

/**
 * The module is loaded once and then reused, so the early call at the end of the start-up spares
 * the first menu action the wait.
 */
const loadActions = () => import("./card-actions.ts");

/**
 * Each action looks up `list` when it runs. Reading `list.draw` while this array is built would
 * fail, since the list doesn't exist yet.
 */
const ACTIONS: MenuEntry<Invoice>[] = [
  { action: "view", label: "مشاهده جزئیات", run: ({ id }) => viewInvoice(id) },
  { action: "edit", label: "ویرایش فاکتور", run: ({ id }) => editInvoice(id) },
  {
    action: "pay",
    label: "ثبت / اصلاح پرداخت",
    run: async (invoice) => (await loadActions()).payOrCorrect(invoice.id, partyOf(invoice), list.draw),
  },
  { action: "customer", label: "پروفایل مشتری", run: ({ customerId }) => openCustomer(customerId) },
  {
    action: "job",
    label: "اتصال به کار",
    run: async ({ id }) => (await loadActions()).openJobLink(id, list.draw),
  },
  {
    action: "delete",
    label: "حذف فاکتور",
    run: async (invoice) => (await loadActions()).trashInvoice(invoice, list.draw),
    danger: true,
  },
];

startScreen(() => {
  // Has to come before `setFilter` below, which calls the list.
  list = recordList<Invoice>({
    records: "savedInvoices",
    box: "invoiceList",
    sort: { key: "invSortMode", modes: SORTS },
    items: (sort) => listedInvoices(filter, sort),
    matches: matchesSearch,
    row: card,
    empty,
    onHold(id, point) {
      // Looked up again by id, as the menu needs the record itself; if it is gone by now, no menu
      // opens.
      const invoice = findInvoice(id);
      if (invoice) openMenu(ACTIONS, invoice, point);
    },
  });
  byId("backButton").onclick = () => BackNav.goBack();
  for (const chip of chips()) chip.onclick = () => setFilter(chip.dataset.f!);

  // The filter kept from an earlier visit goes before the one in the address, which counts only
  // when nothing was kept.
  const asked = keepPlace("filter", () => filter) ?? new URLSearchParams(location.search).get("filter");
  // A filter is accepted if a chip carries it, and "open" even without a chip. With neither kept
  // nor asked for, or with an unknown name, the list shows "all".
  setFilter(asked === "open" || chips().some((chip) => chip.dataset.f === asked) ? asked! : "all");
  onceAccountsAreRead(() => {
    // Must be set before the list is drawn, or the cards would show the earlier figures once more.
    paidOf = invoicePaidDisc;
    list.draw();
    // the first tap on a chip then finds them ready
    setTimeout(standings, 100);
  });
  setTimeout(loadActions, 100);
});
