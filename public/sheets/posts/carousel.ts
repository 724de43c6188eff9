/*
 * Shows a post's slides in a sideways scrolling track and keeps a record for each carousel
 * element, outside the template. `whenNear` calls `show`, which makes the record on first sight
 * and draws from it. The scroll position decides which slide is on show: swipes merely scroll, and
 * the scroll handler then updates `at` and redraws. Drawing and the handlers read the record, so
 * it has to be stored before they run.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { type PortfolioPost, slidesOf } from "../../core/community/posts.ts";
import { whenNear } from "./near.ts";
import { slideMedia } from "./slide-media.ts";
import { guardTouches } from "./touch-guard.ts";
import { bindPortfolioVerticalVideoStop, stopPortfolioVideo, togglePlaying } from "./video-play.ts";

/**
 * A post's slides, one to a view. Each carousel draws itself: turning one leaves the rest of the feed alone, and only
 * the slides beside the one on show hold their pictures.
 */

interface Carousel {
  post: PortfolioPost;
  /** The slide on show. */
  at: number;
  /**
   * Kept from the last call of `show`, to tell a return to the screen from a mere redraw.
   */
  near: boolean;
  liked(): void;
}

/**
 * Keyed weakly by element, so a record can go once its element is dropped.
 */
const carousels = new WeakMap<HTMLElement, Carousel>();

/** `liked` is told of a double tap. */
export function carouselHtml(post: PortfolioPost, liked: () => void): TemplateResult {
  const show = (element: HTMLElement, near: boolean) => {
    // `start` runs only when there is no record yet; otherwise each redraw would bind the
    // listeners again and one tap would count several times.
    const carousel = carousels.get(element) ?? { at: 0, ...start(element) };
    // Has to be worked out before the assignment below overwrites the old `near`.
    const isBack = near && !carousel.near;
    carousels.set(element, Object.assign(carousel, { post, near, liked }));
    draw(element);
    // Going far removed the track, and the new one starts at its left edge. With `at` 2 and a
    // width of 360 it is put back to 720.
    if (isBack && carousel.at) trackOf(element).scrollLeft = carousel.at * element.clientWidth;
  };
  return html`<div class="carousel" data-post=${post.id} ${whenNear(show)}></div>`;
}

/**
 * The values returned are placeholders that `show` replaces at once; what matters is the binding,
 * done once for the element.
 */
function start(element: HTMLElement): { post: PortfolioPost; near: boolean; liked(): void } {
  bindPortfolioVerticalVideoStop();
  bindTaps(element);
  guardTouches(element, trackOf, (step) => turn(element, step));
  return { post: { id: "" }, near: false, liked() {} };
}

/**
 * Slides out of reach stay as empty boxes, so places and count hold. With `at` 2 of six slides,
 * places 1, 2 and 3 get media.
 */
function draw(element: HTMLElement): unknown {
  const { post, at, near } = carousels.get(element)!;
  if (!near) return render(nothing, element);
  const slides = slidesOf(post);
  const media = (slide: (typeof slides)[number], place: number) =>
    Math.abs(place - at) < 2 ? slideMedia(slide, true) : nothing;
  return render(
    html`
      <div class="slides" @scroll=${() => onCarouselScroll(element)}>
        ${slides.length ? slides.map((slide, place) => html`<div>${media(slide, place)}</div>`) : html`<div>بدون رسانه</div>`}
      </div>
      ${
        slides.length > 1
          ? html`<span class="slide-count">${at + 1}/${slides.length}</span>
            <div class="dots">${slides.map((_, place) => html`<i class=${place === at ? "on" : ""}></i>`)}</div>`
          : nothing
      }`,
    element,
  );
}

const trackOf = (element: HTMLElement) => element.querySelector<HTMLElement>(".slides")!;

function onCarouselScroll(element: HTMLElement): void {
  const carousel = carousels.get(element)!;
  // At a width of 360, a `scrollLeft` of 180 still gives slide 0 and 181 gives slide 1. A width of
  // zero is divided as 1, and the limits hold back scrolling past either end.
  const { scrollLeft, clientWidth, children } = trackOf(element);
  // of two that are equally near, the first
  const at = Math.max(0, Math.min(children.length - 1, Math.ceil(scrollLeft / (clientWidth || 1) - 0.5)));
  if (at === carousel.at) return;
  carousel.at = at;
  // Comes before the redraw, which empties slides two or more away: their videos could no longer
  // be found and stopped afterwards.
  for (const [place, slide] of [...children].entries()) {
    const video = place === at ? null : slide.querySelector("video");
    if (video && !video.paused) stopPortfolioVideo(video);
  }
  draw(element);
}

/** Two taps within this time are one that likes. */
const DOUBLE_TAP_MS = 260;

/**
 * A single tap waits to see whether a second follows. Taps at 0 and 200 ms like the post; taps at
 * 0 and 300 ms are two single ones, acting at 260 and 560 ms.
 */
function bindTaps(element: HTMLElement): void {
  let pending: ReturnType<typeof setTimeout> | undefined;
  element.addEventListener("click", ({ target }) => {
    // a video's own controls take its taps
    if ((target as Element).closest("video")) return;
    if (pending) {
      clearTimeout(pending);
      pending = undefined;
      showLikeHeart(element);
      // Read from the record, since each `show` stores a newer callback there while this listener
      // stays the same.
      carousels.get(element)!.liked();
      return;
    }
    pending = setTimeout(() => {
      pending = undefined;
      const video = trackOf(element).children[carousels.get(element)!.at]?.querySelector("video");
      if (video) togglePlaying(video);
    }, DOUBLE_TAP_MS);
  });
}

/**
 * Leaves `at` alone; the scroll handler changes it once the track passes the halfway point. A step
 * beyond the first or last slide aims at that slide again.
 */
function turn(element: HTMLElement, step: 1 | -1): void {
  const { at } = carousels.get(element)!;
  const track = trackOf(element);
  const next = Math.max(0, Math.min(track.children.length - 1, at + step));
  track.scrollTo({ left: next * track.clientWidth, behavior: "smooth" });
}

function showLikeHeart(element: HTMLElement): void {
  const heart = document.createElement("span");
  heart.className = "like-heart";
  heart.textContent = "❤️";
  element.append(heart);
  setTimeout(() => heart.remove(), 750);
}
