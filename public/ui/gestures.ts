/** A two-finger movement since its start. */
export interface Pinch {
  /** The fingers' distance, as a multiple of what it was. */
  ratio: number;
  /** Degrees, clockwise. */
  turn: number;
  dx: number;
  dy: number;
}

export interface GestureHandlers {
  /** One finger moved by this much since the last call. */
  pan?(dx: number, dy: number): void;
  pinchStart?(): void;
  pinch?(movement: Pinch): void;
  /** The last finger has left. */
  end?(): void;
}

interface Point {
  x: number;
  y: number;
}

/**
 * Follows the fingers on an element, or the mouse with its main button down. Lifting one of two fingers goes on as a
 * pan of the other, without a jump. Answers how to stop.
 */
export function trackPointers(element: HTMLElement, handlers: GestureHandlers): () => void {
  const pointers = new Map<number, Point>();
  let pinchFrom: [Point, Point] | null = null;

  /** The two fingers that count: a third changes nothing. */
  const pair = (): [Point, Point] | null => {
    const [a, b] = [...pointers.keys()].sort((one, other) => one - other);
    return b === undefined ? null : [{ ...pointers.get(a!)! }, { ...pointers.get(b)! }];
  };
  const startPinch = () => {
    pinchFrom = pair();
    if (pinchFrom) handlers.pinchStart?.();
  };

  const down = (event: PointerEvent) => {
    if (event.pointerType === "mouse" && event.button !== 0) return;
    event.preventDefault();
    element.setPointerCapture(event.pointerId);
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    if (pointers.size === 2) startPinch();
  };
  const move = (event: PointerEvent) => {
    const last = pointers.get(event.pointerId);
    if (!last) return;
    event.preventDefault();
    const [dx, dy] = [event.clientX - last.x, event.clientY - last.y];
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    const now = pinchFrom && pair();
    if (now) handlers.pinch?.(movement(pinchFrom!, now));
    else handlers.pan?.(dx, dy);
  };
  const up = (event: PointerEvent) => {
    if (!pointers.delete(event.pointerId)) return;
    startPinch();
    if (!pointers.size) handlers.end?.();
  };

  const stop = new AbortController();
  const { signal } = stop;
  element.addEventListener("pointerdown", down, { signal });
  element.addEventListener("pointermove", move, { signal });
  element.addEventListener("pointerup", up, { signal });
  element.addEventListener("pointercancel", up, { signal });
  element.addEventListener("lostpointercapture", up, { signal });
  return () => stop.abort();
}

function movement([a0, b0]: [Point, Point], [a, b]: [Point, Point]): Pinch {
  const distance = (from: Point, to: Point) => Math.hypot(to.x - from.x, to.y - from.y) || 1;
  const angle = (from: Point, to: Point) => (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  return {
    ratio: distance(a, b) / distance(a0, b0),
    turn: angle(a, b) - angle(a0, b0),
    dx: (a.x + b.x - a0.x - b0.x) / 2,
    dy: (a.y + b.y - a0.y - b0.y) / 2,
  };
}

export interface SwipeHandlers {
  /** The finger has moved sideways by this much since it came down. */
  move(dx: number): void;
  /** It has left; `dx` is 0 after a tap and after a movement up or down. */
  end(dx: number): void;
}

/** Beyond this many pixels a movement shows its direction. */
const SWIPE_STARTS = 8;

/**
 * Follows one finger, or the mouse, that moves an element sideways. Scrolling up and down stays the page's: give the
 * element `touch-action: pan-y`. Buttons inside go on working.
 */
export function trackSwipe(element: HTMLElement, handlers: SwipeHandlers): void {
  element.addEventListener("pointerdown", (start) => {
    if (!start.isPrimary || start.button !== 0) return;
    let sideways: boolean | null = null;
    let dx = 0;
    const stop = new AbortController();
    const follow = (name: string, listener: (event: PointerEvent) => void) =>
      window.addEventListener(
        name,
        (event) => {
          if ((event as PointerEvent).pointerId === start.pointerId) listener(event as PointerEvent);
        },
        { signal: stop.signal },
      );
    follow("pointermove", (event) => {
      const dy = event.clientY - start.clientY;
      dx = event.clientX - start.clientX;
      if (sideways === null && Math.max(Math.abs(dx), Math.abs(dy)) > SWIPE_STARTS) {
        sideways = Math.abs(dx) > Math.abs(dy);
        // the button under the finger is then not pressed
        if (sideways) element.setPointerCapture(start.pointerId);
      }
      if (sideways) handlers.move(dx);
    });
    const finish = (moved: number) => {
      stop.abort();
      handlers.end(sideways ? moved : 0);
    };
    follow("pointerup", (event) => finish(event.clientX - start.clientX));
    follow("pointercancel", () => finish(dx));
  });
}
