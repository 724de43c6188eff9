/** What the tests use inside the page to make pictures and to look at them. */

const canvasOf = (width: number, height: number, colours: (string | null)[]) => {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const drawing = canvas.getContext("2d")!;
  for (const [index, colour] of colours.entries()) {
    if (!colour) continue;
    drawing.fillStyle = colour;
    drawing.fillRect((index * width) / colours.length, 0, width / colours.length, height);
  }
  return canvas;
};
Object.assign(window, {
  // the test runner marks inner functions with this
  __name: (value: unknown) => value,
  /** A picture of upright stripes, from the left; null leaves a stripe transparent. */
  striped: (width: number, height: number, colours: (string | null)[], type = "image/png") =>
    canvasOf(width, height, colours).toDataURL(type),
  /** A picture that hardly compresses. */
  noise: (width: number, height: number) => {
    const canvas = canvasOf(width, height, []);
    const pixels = new ImageData(width, height);
    let seed = 1;
    for (let i = 0; i < pixels.data.length; i++) {
      seed = (seed * 16807) % 2147483647;
      pixels.data[i] = i % 4 === 3 ? 255 : seed & 255;
    }
    canvas.getContext("2d")!.putImageData(pixels, 0, 0);
    return canvas.toDataURL("image/png");
  },
  fileOf: async (address: string, name: string, type: string) =>
    new File([await (await fetch(address)).arrayBuffer()], name, { type }),
  /** A tone stands for the microphone; the first tries may be refused. */
  tuneMicrophone: (refusals = 0) => {
    const audio = new AudioContext();
    const tone = audio.createOscillator();
    const output = audio.createMediaStreamDestination();
    tone.connect(output);
    tone.start();
    let asked = 0;
    navigator.mediaDevices.getUserMedia = async () => {
      if (asked++ < refusals) throw new DOMException("", "NotReadableError");
      return output.stream;
    };
  },
  /** The size of a picture and the colour names of the points asked for, each given as shares of its sides. */
  seen: async (address: string, ...points: [number, number][]) => {
    const img = new Image();
    img.src = address;
    await img.decode();
    const canvas = canvasOf(img.naturalWidth, img.naturalHeight, []);
    const drawing = canvas.getContext("2d")!;
    drawing.drawImage(img, 0, 0);
    const colours = points.map(([x, y]) => {
      const [r, g, b] = drawing.getImageData(x * canvas.width, y * canvas.height, 1, 1).data;
      const bits = [r!, g!, b!].map((part) => (part > 200 ? 1 : part > 127 ? "?" : 0)).join("");
      return { "000": "black", "100": "red", "010": "green", "001": "blue", "111": "white" }[bits] ?? bits;
    });
    return { size: [canvas.width, canvas.height], colours };
  },
});
