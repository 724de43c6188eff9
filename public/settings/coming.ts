/*
 * Builds the placeholder card, a title over a text, shown by the articles page and two learning
 * tabs.
 */
import { html } from "lit-html";

/** Announces what a later version brings. */
export const coming = (title: string, text: string) =>
  html`<div class="empty coming"><b>${title}</b><p>${text}</p></div>`;

export const articlesComing = () =>
  coming(
    "مقالهها بهزودی",
    "در نسخههای بعدی، مقالههای کاربردی درباره مدیریت کار، مشتری و حسابوکتاب اینجا قرار میگیرد.",
  );
