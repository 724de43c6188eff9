/** Boards that are drawn: sharp on any screen, in the pixels of the game. */
export function drawnBoard(box: HTMLElement, width: number, height: number) {
  const canvas = document.createElement("canvas");
  // At most two device pixels to a game pixel: a screen with ratio 3 gets 2, so a board 360 wide
  // has 720 pixels.
  const sharpness = Math.min(devicePixelRatio || 1, 2);
  canvas.className = "game-board";
  canvas.width = width * sharpness;
  canvas.height = height * sharpness;
  canvas.style.aspectRatio = `${width} / ${height}`;
  canvas.style.maxWidth = `${width}px`;
  box.replaceChildren(canvas);
  const pen = canvas.getContext("2d")!;
  // Must follow the setting of width and height, which resets the pen. From here on all drawing is
  // in game pixels.
  pen.scale(sharpness, sharpness);
  return {
    canvas,
    pen,
    clear() {
      pen.fillStyle = "#0b1220";
      pen.fillRect(0, 0, width, height);
    },
    disc(x: number, y: number, radius: number, color: string) {
      pen.fillStyle = color;
      pen.beginPath();
      pen.arc(x, y, radius, 0, 2 * Math.PI);
      pen.fill();
    },
    /** Where on the board a finger is. */
    at({ clientX, clientY }: PointerEvent) {
      // Measured at each event, as the board may be shown smaller: 90 from the left of a 360 board
      // shown 180 wide gives x = 180.
      const shown = canvas.getBoundingClientRect();
      return {
        x: ((clientX - shown.left) * width) / shown.width,
        y: ((clientY - shown.top) * height) / shown.height,
      };
    },
  };
}
