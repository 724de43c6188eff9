/*
 * Lists the stored contracts under filter chips and edits one at a time in a form sheet. The
 * module variables are the shared state: `filter` decides what the chips and the list show, while
 * `editing` and `draft` feed the sheet. Opening the form sets both before `form.open()`, and
 * saving hands them to `saveContract` and redraws. `list` is assigned in the start callback, so
 * `draw` can't run before that.
 */
import { html, render } from "lit-html";
import {
  CONTRACT_FILTERS,
  type Contract,
  type ContractFields,
  type ContractFilter,
  contractsOf,
  isContractFilter,
  newStatus,
  saveContract,
} from "../core/contracts/contracts.ts";
import { AppDB } from "../core/store/db.ts";
import { startScreen } from "../shell/screen.ts";
import { badge } from "../ui/badge.ts";
import { byId } from "../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../ui/drawn-sheet.ts";
import { field, selectField } from "../ui/fields.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { recordList } from "../ui/record-list.ts";
import { written } from "../ui/written.ts";

/** The register of the user's contracts. */

const STATUSES: Record<string, { label: string; cls: string; choice: string }> = {
  active: { label: "در جریان", cls: "st-progress", choice: "در جریان" },
  finished: { label: "پایانیافته", cls: "st-done", choice: "پایانیافته" },
  template: { label: "نمونه", cls: "st-scheduled", choice: "نمونه قرارداد" },
};
/**
 * Status to select text: `template` gives "نمونه قرارداد" here, where its badge says "نمونه".
 */
const CHOICES = Object.fromEntries(Object.entries(STATUSES).map(([status, { choice }]) => [status, choice]));

let filter: ContractFilter = "all";
let list: { draw(): void };
/**
 * Id of the contract in the sheet; empty means a new one and also picks the sheet's title and what
 * `saveContract` is told.
 */
let editing = "";
let draft: ContractFields;

function draw(): void {
  render(
    Object.entries(CONTRACT_FILTERS).map(
      ([name, label]) => html`<button class="chip ${name === filter ? "active" : ""}" type="button"
        aria-pressed=${name === filter} @click=${() => setFilter(name as ContractFilter)}>${label}</button>`,
    ),
    byId("contractFilters"),
  );
  list.draw();
}

function setFilter(chosen: ContractFilter): void {
  filter = chosen;
  draw();
}

function card(contract: Contract) {
  const { id, title, party, status = "" } = contract;
  // An unknown status still gets a badge with its raw text, an empty one gets none. `hasOwn` keeps
  // a status like "constructor" from finding an inherited member.
  const look = Object.hasOwn(STATUSES, status) ? STATUSES[status]! : { label: status, cls: "" };
  return html`<button class="list-card row" type="button" data-key=${id} @click=${() => editContract(contract)}>
    <span class="who"><b><bdi>${written(title || "بدون عنوان")}</bdi> ${look.label ? badge(look) : ""}</b>
      <small><bdi>${written(party || "بدون طرف قرارداد")}</bdi></small></span><span class="chevron">‹</span></button>`;
}

/**
 * Two different causes: records exist but the filter or the search hides them, or nothing is
 * stored yet.
 */
const empty = () =>
  AppDB.list("contracts").length
    ? html`<p class="empty">موردی پیدا نشد.</p>`
    : html`<p class="empty">هنوز قراردادی ثبت نشده.<br>با «قرارداد جدید» شروع کن یا از نمونهها استفاده کن.</p>`;

const form = formSheet("contractOverlay", () => ({
  title: editing ? "ویرایش قرارداد" : "قرارداد جدید",
  body: html`
    ${field("", draft, "title", { id: "contractTitle", placeholder: "عنوان قرارداد *" })}
    ${field("", draft, "party", { id: "contractParty", placeholder: "طرف قرارداد (نام مشتری / شرکت)" })}
    ${field("", draft, "body", { id: "contractBody", placeholder: "متن یا خلاصه قرارداد", lines: 8 })}
    ${selectField("وضعیت", draft, "status", CHOICES, { id: "contractStatus" })}`,
  actions: [saveButton("ذخیره", save), cancelButton()],
}));

function openNewContract(): void {
  editing = "";
  draft = { title: "", party: "", body: "", status: newStatus(filter) };
  form.open();
}

/**
 * The draft is a new object, so changes to it leave the listed contract alone until it is saved.
 */
function editContract({ id, title = "", party = "", body = "", status }: Contract): void {
  editing = id;
  draft = { title, party, body, status: status || "active" };
  form.open();
}

function save() {
  if (!draft.title.trim()) return alert("عنوان را وارد کنید");
  // A falsy result keeps the sheet open with the draft, as a blank title does.
  if (!saveContract(editing, draft)) return;
  form.close();
  draw();
}

startScreen(() => {
  const address = new URLSearchParams(location.search);
  // A kept filter wins over the one in the address; an unknown name is dropped and "all" stays.
  const asked = keepPlace("filter", () => filter) ?? address.get("filter");
  if (isContractFilter(asked)) filter = asked;
  list = recordList<Contract>({
    records: "contracts",
    box: "contractList",
    items: () => contractsOf(filter),
    matches: ({ title, party, body }, found) => found(title, party, body),
    row: card,
    empty,
    sort: { key: "", modes: {} },
  });
  draw();
  byId("newContract").onclick = openNewContract;
  if (address.get("action") === "new") setTimeout(openNewContract, 300);
});
