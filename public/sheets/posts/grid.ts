import { html, nothing, render, type TemplateResult } from "lit-html";
import { type PortfolioPost, slidesOf } from "../../core/community/posts.ts";
import { whenNear } from "./near.ts";
import { slideMedia } from "./slide-media.ts";

/** Posts as small squares of their first slides, which lead to them. `mark` is what stands on a square. */
export const postGrid = (
  posts: readonly PortfolioPost[],
  open: (at: number) => void,
  mark: (post: PortfolioPost) => unknown,
): TemplateResult =>
  html`<div class="post-grid">${posts.map((post, at) => {
    const picture = (box: HTMLElement, near: boolean) => {
      const [first] = slidesOf(post);
      render(near && first ? slideMedia(first) : nothing, box);
    };
    return html`<button class="post-cell" type="button" aria-label="نمایش پست" @click=${() => open(at)}>
    <span ${whenNear(picture)}></span>${mark(post)}</button>`;
  })}</div>`;
