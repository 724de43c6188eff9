import { html, nothing, type TemplateResult } from "lit-html";
import { pictureAddress } from "../common/picture-address.ts";
import type { Customer } from "../common/records.ts";
import { customers, sortCustomers } from "../core/customers/customers.ts";
import { saveCustomers } from "../core/customers/save.ts";
import { AppDB } from "../core/db.ts";
import { onBack } from "../shell/back-nav.ts";
import { callNumber, openCustomerAt } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { recordList } from "../ui/record-list.ts";
import { type MenuEntry, openMenu } from "../ui/record-menu.ts";

/** The list of all customers: its rows, the long-press menu, and selecting several. */

/** Names one row: by position and id, for older stores hold customers that share an id. */
type Key = string;

const keyOf = (customer: Customer, position: number): Key => `${position} ${customer.id}`;

/** Where the row's customer stands now: the list may have changed since it was drawn. */
function positionOf(key: Key): number {
  const [position, id] = [Number.parseInt(key, 10), key.slice(key.indexOf(" ") + 1)];
  const all = customers();
  return String(all[position]?.id) === id ? position : all.findIndex((one) => one.id === id);
}

const customerOf = (key: Key): Customer | undefined => customers()[positionOf(key)];

/** Keys of the selected rows in the order of selection; null outside select mode. */
let selected: Set<Key> | null = null;
let list: { draw(): void };

export const loadCustomers = (): void => list.draw();

let loaded: Promise<typeof import("./sheets.ts")> | undefined;

/** The form, the contacts and the trash: a bundle of their own, which arrives once the list stands. */
export function loadSheets() {
  loaded ??= import("./sheets.ts").then((sheets) => {
    sheets.bindForm(loadCustomers);
    sheets.bindContacts(loadCustomers);
    return sheets;
  });
  return loaded;
}

export function bindList(): void {
  const keys = new Map<Customer, Key>();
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
    items(sortMode) {
      const all = customers();
      keys.clear();
      all.forEach((customer, position) => void keys.set(customer, keyOf(customer, position)));
      return sortCustomers(all, sortMode !== "name-asc");
    },
    matches: ({ name, phone, address, notes }, found) => found(name, phone, address, notes),
    row: (customer, view) => card(customer, keys.get(customer)!, view),
    onHold: openContextMenu,
    empty: () =>
      html`<p class="empty">${
        customers().length ? "نتیجهای پیدا نشد." : "هنوز مشتری ثبت نکردی. با دکمهٔ «مشتری جدید» شروع کن."
      }</p>`,
  });
  byId("exportSelected").onclick = async () => {
    const chosen = [...(selected ?? [])].map(customerOf).filter((customer) => !!customer);
    if ((await loadSheets()).exportSelectedVCard(chosen)) exitSelectMode();
  };
  byId("bulkDelete").onclick = bulkDelete;
  byId("exitSelect").onclick = exitSelectMode;
  onBack(() => {
    const selecting = !!selected;
    if (selecting) exitSelectMode();
    return selecting;
  });
}

function card(customer: Customer, key: Key, view: string): TemplateResult {
  const { name, phone, address, favorite } = customer;
  const chosen = selected?.has(key);
  const compact = view === "compact";
  return html`<button
    type="button" data-key=${key} aria-pressed=${selected ? String(chosen) : nothing}
    class="list-card customer-card ${chosen ? "selected" : ""}" @click=${() => onCardClick(key)}
  >
    ${selected ? html`<span class="tick">${chosen ? "✓" : ""}</span>` : nothing}
    ${compact ? nothing : avatar(customer)}
    <span class="who">
      <b>${favorite ? "★ " : ""}<bdi>${name}</bdi></b>
      <small><bdi>${phone || (compact ? "—" : address || "بدون تماس")}</bdi></small>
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

const showPicture = (event: Event) => ((event.target as HTMLElement).hidden = false);

function onCardClick(key: Key): void {
  if (selected) toggleSelect(key);
  else openCustomerAt(positionOf(key));
}

const ACTIONS: MenuEntry<Key>[] = [
  { action: "profile", label: "پروفایل", run: (key) => openCustomerAt(positionOf(key)) },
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

function withCustomer(act: (customer: Customer) => unknown) {
  return (key: Key) => {
    const customer = customerOf(key);
    return customer && act(customer);
  };
}

function openContextMenu(key: Key, point: { x: number; y: number }): void {
  if (!selected) openMenu(ACTIONS, key, point);
}

function toggleFavorite(customer: Customer): void {
  const all = customers().map((one) => (one === customer ? { ...one, favorite: !one.favorite } : one));
  if (saveCustomers(all)) loadCustomers();
}

function callCustomer({ phone }: Customer): void {
  if (phone) callNumber(phone);
  else alert("شماره تماسی ثبت نشده");
}

async function deleteCustomer(customer: Customer): Promise<void> {
  if (!confirm("این مشتری به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)")) return;
  const { AppTrash } = await loadSheets();
  AppTrash.softDeleteCustomer(customer, customers().indexOf(customer));
  loadCustomers();
}

async function bulkDelete(): Promise<void> {
  if (!selected?.size) return;
  const question = `${selected.size} مشتری به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)`;
  if (!confirm(question)) return;
  const { AppTrash } = await loadSheets();
  // from the last to the first: the positions of the others then stay true
  const chosen = [...selected].map(positionOf).sort((a, b) => b - a);
  const deleted = AppDB.atomically(() =>
    chosen.every((position) => {
      const customer = customers()[position];
      return !customer || !!AppTrash.softDeleteCustomer(customer, position);
    }),
  );
  if (deleted) exitSelectMode();
}

function enterSelectMode(key: Key): void {
  selected = new Set([key]);
  showSelection();
}

function exitSelectMode(): void {
  selected = null;
  showSelection();
}

function toggleSelect(key: Key): void {
  if (!selected?.delete(key)) selected?.add(key);
  showSelection();
}

function showSelection(): void {
  byId("bulkBar").hidden = !selected;
  byId("bottomButtons").hidden = !!selected;
  byId("bulkCount").textContent = selected?.size ? `${selected.size} انتخابشده` : "انتخاب کنید";
  loadCustomers();
}
