/*
 * Shows the deleted records as cards, each with a button to restore it and one to remove it for
 * good. Nothing is remembered here between drawings: draw reads AppTrash afresh, and both actions
 * call it again after their change, since the cards do not follow the store by themselves.
 */
import { html, render } from "lit-html";
import { findCustomer } from "../../core/customers/customers.ts";
import { AppTrash, type TrashEntry } from "../../core/trash/trash.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { BackNav } from "../back-nav.ts";
import { startScreen } from "../screen.ts";

/**
 * An entry without a type counts as generic; a type that is missing here is shown by its raw name.
 */
const TAGS: Record<string, string> = {
  worker: "نیرو",
  customer: "مشتری",
  invoice: "فاکتور",
  job: "کار",
  payment: "واریزی",
  category: "پوشه",
  folder: "پوشه",
  item: "آیتم",
  wage_batch: "دستمزد",
  generic: "سایر",
};

function draw(): void {
  // Runs before the list is read, so the cards show what it has left.
  AppTrash.clean();
  const entries = AppTrash.list();
  const cards = entries.length ? entries.map(card) : html`<p class="empty">سطل خالی است</p>`;
  render(cards, byId("list"));
}

const card = (entry: TrashEntry) => html`
  <article class="card">
    <h2 class="trash-title">
      <span class="badge plain">${TAGS[entry.type || "generic"] ?? entry.type}</span>
      <span><bdi>${written(entry.label || "بدون عنوان")}</bdi></span>
    </h2>
    ${party(entry)}
    <p class="trash-when muted">حذف: ${new Date(entry.deletedAt).toLocaleString("fa-IR")}${dot}${timeLeft(entry)}</p>
    <div class="buttons">
      <button class="btn-primary" type="button" @click=${() => restore(entry)}>بازیابی</button>
      <button class="btn-danger" type="button" @click=${() => removeForGood(entry)}>حذف قطعی</button>
    </div>
  </article>`;

/** Whose invoice or job it was, where the label does not say so. */
function party({ label, payload }: TrashEntry) {
  const { invoice, job } = payload ?? {};
  // The customer's present name comes first, then the one written in the record. An empty name is
  // passed over like a missing one.
  const name =
    (invoice ?? job) &&
    (findCustomer((invoice ?? job)!.customerId)?.name || invoice?.customerName || job?.guestName);
  return name && !label?.includes(name) ? html`<p>👤 <bdi>${written(name)}</bdi></p>` : "";
}

function timeLeft(entry: TrashEntry): string {
  const hours = AppTrash.hoursLeft(entry);
  // Rounded down: 5.9 hours show as 5 hours, and 0.5 as 30 minutes. Below one hour it changes to
  // minutes, so "0 hours" does not appear.
  return hours >= 1 ? `${Math.floor(hours)} ساعت مانده` : `${Math.floor(hours * 60)} دقیقه مانده`;
}

function restore({ id }: TrashEntry): void {
  if (!confirm("این مورد بازیابی شود؟")) return;
  alert(AppTrash.restore(id) ? "بازیابی شد" : "بازیابی ناموفق بود");
  draw();
}

function removeForGood({ id }: TrashEntry): void {
  if (!confirm("برای همیشه حذف شود؟ دیگر قابل برگشت نیست.")) return;
  AppTrash.hardRemove(id);
  draw();
}

startScreen(() => {
  byId("backButton").onclick = () => BackNav.goBack();
  draw();
});
