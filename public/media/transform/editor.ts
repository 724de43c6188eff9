import { trackPointers } from "../../ui/gestures.ts";
import { context, whiteCanvas } from "../picture.ts";
import { between, type Pivot, type Placement, photoSide, type Size } from "./placement.ts";

/**
 * A picture that the user moves with one finger and scales and turns with two. The caller says how it starts and what
 * holds it; the same placement then draws the result.
 */
export interface TransformOptions {
  /** Takes the touches; the picture stands in it. */
  stage: HTMLElement;
  /** Loaded, so that its natural size is known. */
  image: HTMLImageElement;
  pivot: Pivot;
  start: Placement;
  minScale: number;
  maxScale?: number;
  /** Puts a placement back within the caller's bounds. */
  hold?(placement: Placement): Placement;
}

export interface TransformEditor {
  readonly placement: Placement;
  place(change: Partial<Placement>): void;
  /** What the area at the pivot shows, on white; `area` is in stage pixels, `result` in its own. */
  draw(area: Size, result: Size): HTMLCanvasElement;
  stop(): void;
}

export function transformEditor(options: TransformOptions): TransformEditor {
  const { stage, image, pivot, minScale, maxScale = Number.POSITIVE_INFINITY } = options;
  const hold = options.hold ?? ((placement: Placement) => placement);
  const size = { width: image.naturalWidth, height: image.naturalHeight };
  const centred = pivot === "centre";
  let placement = options.start;
  let pinchedFrom = placement;

  const place = (change: Partial<Placement>) => {
    placement = hold({ ...placement, ...change });
    const { x, y, scale, rotation } = placement;
    image.style.transform = `translate(${x}px, ${y}px) rotate(${rotation}deg) scale(${scale})`;
  };

  Object.assign(image.style, {
    position: "absolute",
    width: `${size.width}px`,
    height: `${size.height}px`,
    maxWidth: "none",
    left: centred ? `calc(50% - ${size.width / 2}px)` : "0",
    top: centred ? `calc(50% - ${size.height / 2}px)` : "0",
    transformOrigin: centred ? "center" : "0 0",
    pointerEvents: "none",
  });
  stage.style.touchAction = "none";
  place({});
  const stop = trackPointers(stage, {
    pan: (dx, dy) => place({ x: placement.x + dx, y: placement.y + dy }),
    pinchStart: () => {
      pinchedFrom = placement;
    },
    pinch: ({ ratio, turn, dx, dy }) =>
      place({
        x: pinchedFrom.x + dx,
        y: pinchedFrom.y + dy,
        scale: between(minScale, pinchedFrom.scale * ratio, maxScale),
        rotation: pinchedFrom.rotation + turn,
      }),
  });

  return {
    get placement() {
      return placement;
    },
    place,
    draw: (area, result) => drawPlaced(image, placement, pivot, area, result),
    stop,
  };
}

/** As an editor's `draw`, for a picture that none shows. */
export function drawPlaced(
  image: HTMLImageElement,
  { x, y, scale, rotation }: Placement,
  pivot: Pivot,
  area: Size,
  result: Size,
): HTMLCanvasElement {
  const k = result.width / area.width;
  const canvas = whiteCanvas(result.width, result.height);
  const drawing = context(canvas);
  const centred = pivot === "centre";
  const [originX, originY] = centred ? [canvas.width / 2, canvas.height / 2] : [0, 0];
  drawing.translate(originX + x * k, originY + y * k);
  drawing.rotate((rotation * Math.PI) / 180);
  drawing.scale(scale * k, scale * k);
  if (centred) drawing.translate(-image.naturalWidth / 2, -image.naturalHeight / 2);
  drawing.drawImage(image, 0, 0);
  return canvas;
}

/**
 * The square around the stage's middle, as the round photo editors keep it. With a guide only what it shows is kept:
 * the square about it, without the corners.
 */
export function drawSquarePhoto(
  editor: TransformEditor,
  stage: HTMLElement,
  guide?: HTMLElement | null,
): HTMLCanvasElement {
  const side = Math.min(stage.clientWidth || 360, stage.clientHeight || 360);
  const result = photoSide(side);
  const shown = guide?.offsetWidth || side;
  const canvas = editor.draw({ width: shown, height: shown }, { width: result, height: result });
  if (guide) {
    const drawing = context(canvas);
    drawing.resetTransform();
    drawing.globalCompositeOperation = "destination-in";
    drawing.arc(result / 2, result / 2, result / 2, 0, 2 * Math.PI);
    drawing.fill();
    drawing.globalCompositeOperation = "destination-over";
    drawing.fillStyle = "#000";
    drawing.fillRect(0, 0, result, result);
  }
  return canvas;
}
