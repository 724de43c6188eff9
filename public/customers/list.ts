/*
 * Draws the customers as cards and carries out what is done to one or several of them. A single
 * variable, selected, decides the mode: null means that a tap opens the profile and a long press
 * opens the menu, while a set means that a tap toggles the card. Every change of it goes through
 * showSelection, which brings the bars and the cards into line. The form, the contacts and the
 * trash come from a bundle loaded on demand, so actions that need them wait for it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { faDigits } from "../common/money.ts";
import { onDemand } from "../common/on-demand.ts";
import { pictureAddress } from "../common/picture-address.ts";
import type { Customer } from "../common/records.ts";
import { customers, findCustomer, sortCustomers } from "../core/customers/customers.ts";
import { saveCustomers } from "../core/customers/save.ts";
import { onBack } from "../shell/back-nav.ts";
import { callNumber, openCustomer } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { recordList } from "../ui/record-list.ts";
import { type MenuEntry, openMenu } from "../ui/record-menu.ts";
import { written } from "../ui/written.ts";

/** The list of all customers: its rows, the long-press menu, and selecting several. */

/** Ids of the selected customers in the order of selection; null outside select mode. */
let selected: Set<string> | null = null;
/**
 * Set by bindList; loadCustomers cannot be called before that.
 */
let list: { draw(): void };

export const loadCustomers = (): void => list.draw();

/** The form, the contacts and the trash: a bundle of their own, which arrives once the list stands. */
export const loadSheets = onDemand(async () => {
  const sheets = await import("./sheets.ts");
  // Both are bound before the bundle is handed on, so that no caller can save or import without
  // the list being redrawn.
  sheets.bindForm(loadCustomers);
  sheets.bindContacts(loadCustomers);
  return sheets;
});

export function bindList(): void {
  list = recordList<Customer>({
    records: "customers",
    box: "customerList",
    sort: {
      key: "customerSortMode",
      modes: {
        "name-asc": "مرتبسازی: الفبا (صعودی)",
        "name-desc": "مرتبسازی: الفبا (نزولی)",
      },
    },
    view: { key: "viewMode", modes: { list: "☰", grid: "⊞", compact: "≡" } },
    // Any mode other than name-asc passes true, so the two modes differ only in this flag.
    items: (sortMode) => sortCustomers(customers(), sortMode !== "name-asc"),
    matches: ({ name, phone, address, notes }, found) => found(name, phone, address, notes),
    row: (customer, view) => card(customer, view),
    onHold: openContextMenu,
    // Tells a search without results from a list that has no customers yet.
    empty: () =>
      html`<p class="empty">${
        customers().length ? "نتیجهای پیدا نشد." : "هنوز مشتری ثبت نکردی. با دکمهٔ «مشتری جدید» شروع کن."
      }</p>`,
  });
  byId("exportSelected").onclick = async () => {
    // Ids whose customer no longer exists are dropped. If none remain, the export returns false
    // and select mode stays.
    const chosen = [...(selected ?? [])].map(findCustomer).filter((customer) => !!customer);
    if ((await loadSheets()).exportSelectedVCard(chosen)) exitSelectMode();
  };
  byId("bulkDelete").onclick = bulkDelete;
  byId("exitSelect").onclick = exitSelectMode;
  onBack(() => {
    // Noted before leaving, since exitSelectMode sets selected to null and the answer would then
    // be false even when this step back was used to leave select mode.
    const selecting = !!selected;
    if (selecting) exitSelectMode();
    return selecting;
  });
}

/**
 * Outside select mode chosen is undefined, and nothing leaves out aria-pressed altogether, so the
 * card is not announced as a toggle. The compact view drops the avatar and shows a dash for a
 * missing phone, where the others fall back on the address.
 */
function card(customer: Customer, view: string): TemplateResult {
  const { id, name, phone, address, favorite } = customer;
  const chosen = selected?.has(id);
  const compact = view === "compact";
  return html`<button
    type="button" data-key=${id} aria-pressed=${selected ? String(chosen) : nothing}
    class="list-card customer-card ${chosen ? "selected" : ""}" @click=${() => onCardClick(id)}
  >
    ${selected ? html`<span class="tick">${chosen ? "✓" : ""}</span>` : nothing}
    ${compact ? nothing : avatar(customer)}
    <span class="who">
      <b>${favorite ? "★ " : ""}<bdi>${written(name)}</bdi></b>
      <small><bdi>${written(phone || (compact ? "—" : address || "بدون تماس"))}</bdi></small>
    </span>
    ${view === "grid" ? nothing : html`<span class="chevron">‹</span>`}
  </button>`;
}

function avatar({ image }: Customer): TemplateResult {
  const picture = pictureAddress(image);
  // the sign lies under the picture, and shows when that cannot be read
  return html`<span class="avatar">👤${
    picture
      ? html`<img src=${picture} alt="" loading="lazy" decoding="async"
          @load=${showPicture} @error=${(event: Event) => ((event.target as HTMLElement).hidden = true)}>`
      : nothing
  }</span>`;
}

/**
 * Undoes the hiding after an error: lit-html may reuse the same img element for another picture,
 * which would otherwise stay hidden although it loaded.
 */
const showPicture = (event: Event) => ((event.target as HTMLElement).hidden = false);

function onCardClick(id: string): void {
  if (selected) toggleSelect(id);
  else openCustomer(id);
}

const ACTIONS: MenuEntry<string>[] = [
  { action: "profile", label: "پروفایل", run: openCustomer },
  { action: "select", label: "انتخاب", run: enterSelectMode },
  { action: "favorite", label: "علاقهمندی", run: withCustomer(toggleFavorite) },
  {
    action: "edit",
    label: "ویرایش",
    run: withCustomer(async (customer) => (await loadSheets()).editCustomer(customer)),
  },
  { action: "call", label: "تماس", run: withCustomer(callCustomer) },
  { action: "delete", label: "حذف", run: withCustomer(deleteCustomer), danger: true },
];

/**
 * Turns an action on a customer into one on an id, as the menu calls it. The customer is looked up
 * when the entry is run, so the action gets the current record; if it is gone, nothing happens.
 */
function withCustomer(act: (customer: Customer) => unknown) {
  return (id: string) => {
    const customer = findCustomer(id);
    return customer && act(customer);
  };
}

function openContextMenu(id: string, point: { x: number; y: number }): void {
  // In select mode a long press opens no menu, so the selection cannot be started over from there.
  if (!selected) openMenu(ACTIONS, id, point);
}

function toggleFavorite(customer: Customer): void {
  // The record is replaced by a changed copy, so the one in the list stays as it was when the save
  // fails.
  const all = customers().map((one) => (one === customer ? { ...one, favorite: !one.favorite } : one));
  if (saveCustomers(all)) loadCustomers();
}

function callCustomer({ phone }: Customer): void {
  if (phone) callNumber(phone);
  else alert("شماره تماسی ثبت نشده");
}

async function deleteCustomer(customer: Customer): Promise<void> {
  // The trash is part of the bundle, so it has to arrive before the question can be put.
  const { AppTrash, customerDeletionQuestion } = await loadSheets();
  const question = "این مشتری به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)";
  if (!confirm(customerDeletionQuestion(question, [customer.id]))) return;
  AppTrash.softDeleteCustomer(customer);
  loadCustomers();
}

async function bulkDelete(): Promise<void> {
  // Stops both for null, outside select mode, and for an empty selection.
  if (!selected?.size) return;
  const question = `${selected.size} مشتری به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)`;
  // Question and customers are both fixed before the wait for the bundle, so a tap in the meantime
  // changes neither.
  const chosen = [...selected].map(findCustomer).filter((customer) => !!customer);
  const { AppTrash, customerDeletionQuestion } = await loadSheets();
  const ids = chosen.map(({ id }) => id);
  if (!confirm(customerDeletionQuestion(question, ids))) return;
  // The run stops at the first customer that cannot be moved. Select mode is left only when
  // deleting reports success, so after a failure the selection is still there.
  const deleted = AppTrash.deleting(() =>
    chosen.every((customer) => !!AppTrash.softDeleteCustomer(customer)),
  );
  if (deleted) exitSelectMode();
}

function enterSelectMode(id: string): void {
  // The card that was held is selected from the start.
  selected = new Set([id]);
  showSelection();
}

function exitSelectMode(): void {
  selected = null;
  showSelection();
}

function toggleSelect(id: string): void {
  // The delete returns true when the id was there, so only an absent id is added. Tapping the only
  // selected card leaves an empty set, not null, and select mode goes on.
  if (!selected?.delete(id)) selected?.add(id);
  showSelection();
}

/**
 * An empty set still counts as selecting: the bulk bar stays, and its text asks for a choice in
 * place of a count. The list is redrawn because each card shows its own tick.
 */
function showSelection(): void {
  byId("bulkBar").hidden = !selected;
  byId("bottomButtons").hidden = !!selected;
  byId("bulkCount").textContent = selected?.size ? `${faDigits(selected.size)} انتخابشده` : "انتخاب کنید";
  loadCustomers();
}
