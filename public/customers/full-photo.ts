import { html, nothing, render } from "lit-html";
import { byId } from "../ui/dom.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";

/** Shows a customer's photo over the whole screen, in a layer that the page has for it. */
export function showFullPhoto(id: string, photo: string, alt: string): void {
  const layer = byId(id);
  render(
    html`
      <button class="icon-btn" type="button" aria-label="بستن" @click=${() => closeSheet(layer)}>×</button>
      <img id="${id}Img" src=${photo} alt=${alt}>`,
    layer,
  );
  document.body.style.overflow = "hidden";
  openSheet(layer, () => {
    document.body.style.overflow = "";
    render(nothing, layer);
  });
}
