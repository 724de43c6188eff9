import { render as draw, html } from "lit-html";
import { closeSheet, openSheet } from "../common/sheets.ts";
import type { LinkChoice } from "../core/accounting.ts";

/** The question how an invoice bears on its job's amount. */

const CHOICES: LinkChoice[] = ["add", "replace", "keep"];

export interface JobAmountQuestion {
  title: string;
  about: unknown;
  /** What each answer is called and what it does. */
  options: Record<LinkChoice, [heading: string, text: unknown]>;
}

/** Shows it in the page's `jobRaiseSheet`. Whoever leaves it without an answer means "keep". */
export function askJobAmount(question: JobAmountQuestion, answered: (choice: LinkChoice) => void): void {
  const element = document.getElementById("jobRaiseSheet")!;
  const { title, about, options } = question;
  let choice: LinkChoice = "keep";
  const confirm = () => {
    const picked = element.querySelector<HTMLInputElement>("[name=jobRaiseChoice]:checked")?.value;
    choice = CHOICES.find((one) => one === picked) ?? "add";
    closeSheet(element);
  };
  // drawn anew each time, so that "add" is the one selected
  draw("", element);
  draw(
    html`
      <div class="sheet" role="dialog" aria-label=${title}>
        <div class="sheet-top"><h2 id="jobRaiseTitle">${title}</h2></div>
        <div class="sheet-body">
          <p id="jobRaiseDesc">${about}</p>
          ${CHOICES.map(
            (value) => html`
              <label class="choice">
                <input type="radio" name="jobRaiseChoice" value=${value} ?checked=${value === "add"}>
                <span><b>${options[value][0]}</b><br>${options[value][1]}</span>
              </label>`,
          )}
        </div>
        <div class="sheet-actions">
          <button class="btn-primary" type="button" @click=${confirm}>ذخیره</button>
          <button class="btn-neutral" type="button" @click=${() => closeSheet(element)}>انصراف</button>
        </div>
      </div>`,
    element,
  );
  openSheet(element, () => answered(choice));
}
