/*
 * Edits a copy of the settings in a form that shows sound and vibration for all games, and speed
 * or difficulty only for the game that has it. Saving passes on the fields that belong to this
 * form and then leaves; going back leaves without saving.
 */
import { html, nothing, render } from "lit-html";
import { selectField, tickField } from "../ui/fields.ts";
import { toast } from "./feedback.ts";
import { LEVELS, saveSettings, settings } from "./settings.ts";

/** Draws the settings that bear on a game; `leave` goes back to its menu. */
export function drawSettings(box: HTMLElement, gameId: string, leave: () => void): void {
  // A copy, so that edits are dropped when the player goes back.
  const form = { ...settings() };
  form.sudokuDiff ??= "easy";
  const save = () => {
    const { sound, vibrate, snakeSpeed, sudokuDiff } = form;
    // For snake this gives its speed, for sudoku its difficulty. Another id gives undefined, which
    // adds nothing when spread, and saveSettings keeps the stored values of what is left out.
    const own = { snake: { snakeSpeed }, sudoku: { sudokuDiff } }[gameId];
    saveSettings({ sound, vibrate, ...own });
    toast("ذخیره شد");
    leave();
  };
  const slide = (event: Event) => {
    form.snakeSpeed = Number((event.target as HTMLInputElement).value) || 5;
    // Draws again so that the number beside the slider follows it.
    draw();
  };
  const draw = () =>
    render(
      html`<h2>تنظیمات</h2>
        ${tickField("صدا", form, "sound")}
        ${tickField("ویبره بعد باخت", form, "vibrate")}
        ${
          gameId === "snake"
            ? html`<label class="field"><span class="field-label">سرعت مار (۱–۱۰): <b>${form.snakeSpeed}</b></span>
                <input id="snakeSpeed" type="range" min="1" max="10" step="1" .value=${String(form.snakeSpeed)} @input=${slide}></label>`
            : nothing
        }
        ${gameId === "sudoku" ? selectField("سختی پیشفرض", form, "sudokuDiff", LEVELS) : nothing}
        <div class="buttons">
          <button id="saveGameSettings" class="btn-primary" type="button" @click=${save}>ذخیره</button>
          <button class="btn-neutral" type="button" @click=${leave}>بازگشت</button>
        </div>`,
      box,
    );
  draw();
}
