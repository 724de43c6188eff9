import { html, render } from "lit-html";

/** What the user has to know of the whole phone: it stands above the page until he answers. */
export interface Note {
  text: unknown;
  /** What he can do about it. */
  label: string;
  act(): void;
  /** The other answer, which leaves everything as it is. */
  other?: string;
  /** Runs whichever way he answers. */
  closed(): void;
}

export function showNote(id: string, { text, label, act, other = "بعدا", closed }: Note): void {
  if (document.getElementById(id)) return;
  const note = document.createElement("aside");
  note.id = id;
  note.className = "page-note";
  note.role = "alert";
  const close = () => {
    closed();
    note.remove();
  };
  const answer = () => {
    close();
    act();
  };
  render(
    html`<p>${text}</p>
      <div class="row">
        <button class="btn-primary" type="button" @click=${answer}>${label}</button>
        <button class="btn-neutral" type="button" @click=${close}>${other}</button>
      </div>`,
    note,
  );
  document.body.prepend(note);
}
