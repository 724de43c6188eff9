import { html, render } from "lit-html";
import { getText, setText } from "../common/texts.ts";
import { AppDB } from "../core/db.ts";
import { openPage } from "./links.ts";

/** Says which records could not be read, once, and leads to the backup that brings them back. */

const NAMES: Record<string, string> = {
  customers: "مشتریها",
  jobs: "کارها",
  savedInvoices: "فاکتورها",
  payments: "واریزیها",
  ledger: "حساب مشتریها",
  workers: "نیروها",
  categories: "لیست دستمزد",
  userCategories: "لیست دستمزد من",
};
const TOLD = "pelmaro_damage_told";
/** By then the safe copy has put back what it has. */
const AFTER_MS = 800;

export function startLostRecords(): void {
  setTimeout(tell, AFTER_MS);
}

function tell(): void {
  const lost = AppDB.lostKeys();
  const names = Object.keys(NAMES)
    .filter((key) => lost.includes(key))
    .map((key) => NAMES[key])
    .join("، ");
  if (names === getText(TOLD) || document.getElementById("lostRecords")) return;
  if (!names) {
    setText(TOLD, "");
    return;
  }
  const note = document.createElement("aside");
  note.id = "lostRecords";
  note.role = "alert";
  const close = () => {
    setText(TOLD, names);
    note.remove();
  };
  const restore = () => {
    close();
    openPage("settings");
  };
  render(
    html`<p>این اطلاعات روی گوشی خوانده نشد: <b>${names}</b>. متن خراب نگه داشته شده؛ با بازیابی آخرین پشتیبان برمیگردد.</p>
      <div class="row">
        <button class="btn-primary" type="button" @click=${restore}>بازیابی پشتیبان</button>
        <button class="btn-neutral" type="button" @click=${close}>بعدا</button>
      </div>`,
    note,
  );
  document.body.prepend(note);
}
