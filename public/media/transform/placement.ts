/** Where a picture lies under the user's fingers, as pure geometry. */
export interface Placement {
  /** The pivot's place on the stage, in CSS pixels: from its corner, or from its centre. */
  x: number;
  y: number;
  scale: number;
  /** Degrees, clockwise. */
  rotation: number;
}

export interface Size {
  width: number;
  height: number;
}

/** What a picture turns and scales about, and what its offset counts from: its own and the stage's corner or centre. */
export type Pivot = "corner" | "centre";

export const between = (low: number, value: number, high: number): number =>
  Math.max(low, Math.min(high, value));

const ratios = (picture: Size, stage: Size): [number, number] => [
  (stage.width || 1) / (picture.width || 1),
  (stage.height || 1) / (picture.height || 1),
];

/** The scale at which the whole picture shows. */
export const fitScale = (picture: Size, stage: Size): number => Math.min(...ratios(picture, stage));

/** The scale at which the picture leaves nothing of the stage open. */
export const coverScale = (picture: Size, stage: Size): number => Math.max(...ratios(picture, stage));

/** Centred where the picture is smaller than the frame; otherwise no edge comes inside it. Turning is left out. */
export function heldInFrame(placement: Placement, picture: Size, frame: Size): Placement {
  const held = (at: number, length: number, room: number) =>
    length <= room ? (room - length) / 2 : between(room - length, at, 0);
  return {
    ...placement,
    x: held(placement.x, picture.width * placement.scale, frame.width),
    y: held(placement.y, picture.height * placement.scale, frame.height),
  };
}

/** The side of the square picture that a round photo editor makes of its stage: twice as fine as the screen. */
export const photoSide = (stageSide: number): number => between(512, Math.round(stageSide * 2), 1200);
