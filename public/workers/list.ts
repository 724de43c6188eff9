/*
 * Lists the workers with their balances and lets the user search them, open or edit one, and put
 * them into another order. Nearly everything ends in `draw`, which works out the summary, the rows
 * and the bottom buttons anew. `reordered` switches the screen: while it holds an array, `draw`
 * shows that instead of the stored order, arrows stand in the rows, and the search, the row clicks
 * and the long-press menu are off. `saveOrder` writes the order to the store and `endReorder`
 * drops it, so a cancelled order leaves nothing behind.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { faDigits } from "../common/money.ts";
import { onDemand } from "../common/on-demand.ts";
import { pictureAddress } from "../common/picture-address.ts";
import { publish } from "../common/publish.ts";
import type { Worker } from "../common/records.ts";
import { phonesOf } from "../core/social/profile.ts";
import { isWageUnset, NOTHING_HERE, WAGE_UNSET } from "../core/workers/account.ts";
import { listBalance, matchesWorker } from "../core/workers/list.ts";
import { addSelfWorker, isSelfWorker, syncSelfWorkerFromProfile } from "../core/workers/self.ts";
import { hasRecords, orderedWorkers, saveWorkers } from "../core/workers/store.ts";
import { payTerms } from "../core/workers/terms.ts";
import { callNumber, openPage, pageAddress } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { onLongPress } from "../ui/long-press.ts";
import { type MenuEntry, openMenu } from "../ui/record-menu.ts";
import { written } from "../ui/written.ts";

/** The list of all workers, its long-press menu, and putting them into another order. */

/** The order being made; null while the list just lists. */
let reordered: Worker[] | null = null;

const search = () => byId<HTMLInputElement>("workerSearch");

/**
 * The kept search text goes into the box before the first `draw`, because `draw` filters by what
 * the box holds.
 */
export function startList(): void {
  search().value = keepPlace("search", () => search().value) ?? "";
  search().oninput = draw;
  onLongPress(byId("workerList"), "[data-key]", (row, x, y) => openContextMenu(row.dataset.key!, x, y), {
    after: 480,
  });
  draw();
  publish("render", draw);
}

/** The form and the trash arrive once the list stands. */
export const loadSheets = onDemand(async () => {
  const sheets = await import("./sheets.ts");
  // Those who open the worker form do not redraw after it; the list relies on this callback for
  // that.
  sheets.onWorkerSaved(draw);
  return sheets;
});

export function draw(): void {
  // Left out while an order is being made: the rows then come from `reordered`, which is not read
  // from the store again.
  if (!reordered) syncSelfWorkerFromProfile();
  const workers = reordered ?? orderedWorkers();
  const termsOf = payTerms();
  // Keyed by the worker object and not by its id, so the rows below must be drawn from these same
  // objects for `get` to find a balance.
  const balances = new Map(workers.map((worker) => [worker, listBalance(worker, termsOf(worker))]));
  const unset = new Set(workers.filter((worker) => isWageUnset(worker, termsOf(worker))));
  // Overpaid workers do not lower the total: balances of 500, -200 and 300 give 800, not 600.
  const owed = [...balances.values()].reduce((sum, balance) => sum + Math.max(0, balance), 0);
  render(
    [
      html`<div class="card figure"><b>${faDigits(workers.length)}</b><small>تعداد نیرو</small></div>`,
      html`<div class="card figure"><b class="amount">${faDigits(owed)}</b><small>جمع مانده حقوق</small></div>`,
    ],
    byId("workerSummary"),
  );
  search().disabled = !!reordered;
  // An order is made on the full list: the position that a card hands to its arrows is an index
  // into `reordered`, and in a filtered list it would move the wrong worker.
  const shown = reordered ?? workers.filter((worker) => matchesWorker(worker, search().value));
  // A list without rows has two reasons, told apart here: there are workers but the search matches
  // none, or there are no workers at all.
  const empty = workers.length ? "نتیجهای پیدا نشد" : "هنوز نیرویی ثبت نشده";
  render(
    shown.length
      ? shown.map((worker, i) => card(worker, balances.get(worker)!, unset.has(worker), i))
      : html`<p class="empty">${empty}</p>`,
    byId("workerList"),
  );
  render(reordered ? reorderButtons() : buttons(workers.find(isSelfWorker)), byId("bottomButtons"));
}

const buttons = (own: Worker | undefined): TemplateResult => html`
  <button id="newWorker" class="btn-primary" type="button"
    @click=${async () => (await loadSheets()).openWorkerForm()}>نیروی جدید</button>
  <button id="addSelf" class="btn-accent" type="button"
    @click=${() => (own ? openProfile(own.id) : addMyself())}>${own ? "پروفایل من (نیرو)" : "افزودن خودم"}</button>
  <a class="btn-neutral" href=${pageAddress("app")}>بازگشت</a>`;

/**
 * The list is updated before the message, since `alert` holds up the script until it is answered.
 * When `addSelfWorker` reports nothing added, the list is still drawn but no message appears.
 */
function addMyself(): void {
  const added = addSelfWorker();
  draw();
  if (!added) return;
  alert(
    "شما به لیست نیروها اضافه شدید.\nعکس و مشخصات با پروفایل اصلی اپ یکی است و با تغییر آنجا بهروز میشود.",
  );
}

const openProfile = (id: string): void => openPage("worker_view", { id });

// cards

function card(worker: Worker, balance: number, unset: boolean, position: number): TemplateResult {
  const { id, name, role } = worker;
  // Of several phones the first is shown, and `call` dials that same one.
  const [phone] = phonesOf(worker);
  const picture = pictureAddress(worker.photo);
  return html`<div class="list-card worker-card" data-key=${id} role="button" tabindex="0"
      @click=${() => !reordered && openProfile(id)}>
    <span class="avatar">${picture ? html`<img src=${picture} alt="" loading="lazy" decoding="async">` : "👤"}</span>
    <span class="who"><b><bdi>${written(name || "—")}</bdi>${isSelfWorker(worker) ? " (خودم)" : ""}</b>
      <small><bdi>${written(role || "بدون سمت")}</bdi>${phone ? html`${dot}<bdi dir="ltr">${phone}</bdi>` : nothing}</small>
      <small>${standing(balance, unset, id)}</small></span>
    ${reordered ? arrows(position) : unset ? wageButton(worker) : html`<span class="chevron">‹</span>`}
  </div>`;
}

/**
 * The button lies inside the card, whose click opens the profile. The event is stopped before the
 * `await`; after it, the click would already have reached the card.
 */
const wageButton = (worker: Worker): TemplateResult => html`
  <button class="btn-neutral" type="button" @click=${async (event: Event) => {
    event.stopPropagation();
    (await loadSheets()).openWorkerForm(worker);
  }}>تعیین حقوق</button>`;

/**
 * The balance is judged after rounding, so 0.4 counts as settled and is not shown as a debt of 0.
 * An unset wage is mentioned only when the balance rounds to zero; otherwise the amount is shown.
 * Above zero the worker is owed, below it too much was paid, and the label carries the sign: -300
 * appears as 300 with the label for overpayment.
 */
function standing(balance: number, unset: boolean, id: string): unknown {
  if (unset && !Math.round(balance)) return html`<span class="warn">${WAGE_UNSET}</span>`;
  if (!Math.round(balance)) return hasRecords(id) ? "تسویه" : NOTHING_HERE;
  const [label, tone] = balance > 0 ? ["باید پرداخت شود", "debt"] : ["اضافه پرداخت", "credit"];
  return html`<span class="amount ${tone}">${label} ${faDigits(Math.abs(balance))}</span>`;
}

// the menu

const ACTIONS: MenuEntry<Worker>[] = [
  { label: "پروفایل", run: ({ id }) => openProfile(id) },
  { label: "ویرایش", run: async (worker) => (await loadSheets()).openWorkerForm(worker) },
  { label: "تماس", run: call },
  { label: "جابجایی", run: startReorder },
  { label: "حذف", run: deleteWorker, danger: true },
];

function openContextMenu(id: string, x: number, y: number): void {
  // Looked up by id at the moment of the press, so the menu acts on the worker as stored now. A
  // row whose worker is gone opens nothing.
  const worker = orderedWorkers().find((one) => one.id === id);
  if (!reordered && worker) openMenu(ACTIONS, worker, { x, y });
}

function call(worker: Worker): void {
  const [phone] = phonesOf(worker);
  if (phone) callNumber(phone);
  else alert("شمارهای ثبت نشده");
}

async function deleteWorker(worker: Worker): Promise<void> {
  if ((await loadSheets()).deleteWorker(worker)) draw();
}

// another order

function startReorder(): void {
  reordered = orderedWorkers();
  draw();
}

/**
 * An arrow is disabled where there is no neighbour: in the first row `position + step` is -1,
 * which reads as undefined, and in the last row the index runs past the end.
 */
function arrows(position: number): TemplateResult {
  const arrow = (sign: string, title: string, step: number) => html`
    <button class="icon-btn" type="button" title=${title} aria-label=${title}
      ?disabled=${!reordered?.[position + step]} @click=${() => move(position, step)}>${sign}</button>`;
  return html`${arrow("↑", "بالا", -1)}${arrow("↓", "پایین", 1)}`;
}

/**
 * Builds a new array with the two swapped and leaves the former one untouched: from A, B, C,
 * `move(2, -1)` makes A, C, B. Nothing is stored before `saveOrder`.
 */
function move(position: number, step: number): void {
  const [moved, other] = [reordered![position]!, reordered![position + step]];
  if (!other) return;
  reordered = reordered!.map((one) => (one === moved ? other : one === other ? moved : one));
  draw();
}

const reorderButtons = (): TemplateResult => html`
  <button class="btn-primary" type="button" @click=${saveOrder}>ذخیره</button>
  <button class="btn-neutral" type="button" @click=${endReorder}>کنسل</button>`;

function saveOrder(): void {
  // Only the ids are taken from the order that was made. A worker added to the store meanwhile is
  // not among them, gets -1 and sorts first: order b, a with a, b, c stored gives c, b, a. One
  // deleted meanwhile does not come back.
  const order = reordered!.map(({ id }) => id);
  // as they are stored now: another page may have changed some
  const workers = orderedWorkers().sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id));
  // When saving fails, `reordered` is kept, so the order stays on the screen and can be saved
  // again.
  if (saveWorkers(workers)) endReorder();
}

function endReorder(): void {
  reordered = null;
  draw();
}
