/*
 * Settles which customer a form means before the form is stored. `settleCustomer` takes the
 * possible answers; a single one goes straight to `done`, otherwise they are put into the shared
 * `question` and shown as radio buttons. `confirmCustomer` then hands the chosen answer to `done`.
 * There is one `question` for the whole module, so a new call replaces one that is still waiting.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { hasPhone, type Meant } from "../core/customers/meant.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { radioField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

/** Asks which customer is meant, where the name and the number that were typed leave it open. */

const question = { answers: [] as Meant[], phone: "", chosen: "0", done: (_meant: Meant): void => {} };

/**
 * The notice that the number is already registered looks at the first answer alone, and appears if
 * that customer has the typed phone. The order of `answers` therefore matters to the title and
 * text.
 */
const sheet = formSheet("phoneConflictSheet", () => {
  const { answers, phone } = question;
  const owner = answers[0]?.customer;
  const isKnown = !!owner && !!phone && hasPhone(owner, phone);
  const known = () => html`این شماره برای <b><bdi>${written(owner?.name || "مشتری")}</bdi></b> ثبت شده است. `;
  return {
    title: isKnown ? "شماره تکراری" : "کدام مشتری؟",
    body: html`<p>${isKnown ? known() : nothing}کدام گزینه را میخواهید؟</p>
      ${radioField(question, "chosen", Object.fromEntries(answers.map((one, i) => [String(i), label(one)])), "phoneConflict")}`,
    actions: html`
      <button class="btn-primary" type="button" @click=${confirmCustomer}>تأیید</button>
      ${cancelButton()}`,
  };
});

/**
 * The order of the tests decides the wording: an answer without a customer means a new one, then a
 * change of name, and last a customer as he is or with a new number. An answer that changes both
 * name and phone reads as a rename.
 */
function label({ customer, change }: Meant): string | TemplateResult {
  if (!customer) return `مشتری جدید با این ${change.phone ? "شماره" : "نام"} ساخته شود`;
  if (change.name) return "نام مشتری را عوض کن (همین شماره، نام جدید)";
  const { name, phone } = customer;
  const number = phone ? html` — <bdi dir="ltr">${phone}</bdi>` : nothing;
  const becomes = change.phone
    ? html` (${phone ? "شماره او عوض شود" : "این شماره برای او ثبت شود"})`
    : nothing;
  return html`<b><bdi>${written(name || "مشتری")}</bdi></b>${number}${becomes}`;
}

function confirmCustomer(): void {
  // `chosen` is the answer's position as a string, the key that the radio buttons were given.
  const { answers, chosen, done } = question;
  sheet.close();
  done(answers[Number(chosen)]!);
}

/** Tells `done` who is meant, at once where that is clear; the form keeps its content until then. */
export function settleCustomer(answers: Meant[], phone: string, done: (meant: Meant) => void): void {
  // Expects at least one answer. With one, `done` runs before this function returns; with more, it
  // runs after the user confirms, so callers can't count on either.
  if (answers.length === 1) {
    done(answers[0]!);
    return;
  }
  // The first answer is preselected, so confirming without a tap takes that one.
  Object.assign(question, { answers, phone, chosen: "0", done });
  sheet.open();
}
