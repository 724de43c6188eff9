import { html, type TemplateResult } from "lit-html";
import { pictureAddress } from "../common/picture-address.ts";

/** A person's photo, or the first letter of his name. */
export function face(name: string, avatar?: string, present = false): TemplateResult {
  const picture = pictureAddress(avatar);
  return html`<span class="face ${present ? "present" : ""}">${
    picture ? html`<img src=${picture} alt="">` : [...name.trim()][0]
  }</span>`;
}
