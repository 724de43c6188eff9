import { AsyncDirective } from "lit-html/async-directive.js";
import { directive, type ElementPart } from "lit-html/directive.js";

/**
 * Draws what an element holds only while it is near the screen: a long feed keeps no more pictures in memory than a
 * short one. The element itself keeps its size.
 */

type Show = (element: HTMLElement, near: boolean) => void;

const shows = new WeakMap<Element, (near: boolean) => void>();
let observer: IntersectionObserver | undefined;

/** One screen more on either side, within boxes that scroll too. */
const MARGIN = "100% 0px";

function watch(element: Element): void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) shows.get(target)?.(isIntersecting);
    },
    { rootMargin: MARGIN, scrollMargin: MARGIN } as IntersectionObserverInit,
  );
  observer.observe(element);
}

class NearDirective extends AsyncDirective {
  #element: HTMLElement | undefined;
  #near = false;
  #show: Show = () => {};

  render(_show: Show) {}

  override update({ element }: ElementPart, [show]: [Show]) {
    this.#show = show;
    if (this.#element) show(this.#element, this.#near);
    else {
      this.#element = element as HTMLElement;
      this.reconnected();
    }
  }

  override reconnected() {
    const element = this.#element!;
    shows.set(element, (near) => {
      this.#near = near;
      this.#show(element, near);
    });
    this.#show(element, this.#near);
    watch(element);
  }

  override disconnected() {
    observer?.unobserve(this.#element!);
  }
}

/** Stands on an element; `show` is called on each drawing, and as the element comes near or goes far. */
export const whenNear = directive(NearDirective);
