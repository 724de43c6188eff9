export interface LongPress {
  /** How long a press is held, in milliseconds. */
  after?: number;
  /** How far a finger may stray, in pixels. */
  slack?: number;
  /** Controls inside a row whose press stays their own. */
  except?: string;
}

/**
 * Calls `held` with the row and the point when one of the rows inside `list` is pressed and held, or right-clicked.
 * Bind it once on the element that holds the list: rows may be drawn anew under it. The tap that ends a long press
 * opens nothing.
 */
export function onLongPress(
  list: HTMLElement,
  rows: string,
  held: (row: HTMLElement, x: number, y: number) => void,
  { after = 450, slack = 12, except }: LongPress = {},
): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  /** The press has opened its menu; its end is no tap. */
  let done = false;

  const rowOf = (target: EventTarget | null) =>
    except && (target as Element).closest(except) ? null : (target as Element).closest<HTMLElement>(rows);
  const stop = () => clearTimeout(timer);
  const open = (row: HTMLElement, x: number, y: number) => {
    stop();
    done = true;
    getSelection()?.removeAllRanges();
    held(row, x, y);
  };

  list.addEventListener(
    "touchstart",
    (event) => {
      stop();
      done = false;
      const row = rowOf(event.target);
      const touch = event.touches[0];
      if (!row || !touch || event.touches.length > 1) return;
      start = { x: touch.clientX, y: touch.clientY };
      timer = setTimeout(() => open(row, start.x, start.y), after);
      // on the touched element itself: it still hears the end when the list has been drawn anew under the finger
      event.target?.addEventListener("touchend", end as EventListener, { once: true });
    },
    { passive: true },
  );
  const end = (event: TouchEvent) => {
    stop();
    // else the browser makes a click of it, and that would land on the menu under the finger
    if (done && event.cancelable) event.preventDefault();
  };
  list.addEventListener(
    "touchmove",
    ({ touches: [touch] }) => {
      if (!touch) return;
      const far = Math.max(Math.abs(touch.clientX - start.x), Math.abs(touch.clientY - start.y));
      if (far > slack) stop();
    },
    { passive: true },
  );
  list.addEventListener("touchcancel", stop);
  list.addEventListener("contextmenu", (event) => {
    const row = rowOf(event.target);
    if (!row) return;
    event.preventDefault();
    const mouse = (event as PointerEvent).pointerType === "mouse";
    // the web view's own long press may come after ours has opened the menu
    if (mouse || !done) open(row, event.clientX, event.clientY);
    if (mouse) done = false;
  });
}
