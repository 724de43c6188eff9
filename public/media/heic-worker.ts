/*
 * Decodes the first picture of a HEIC file away from the page's thread and answers with a JPEG
 * Blob. A failure is answered as a text, so the receiver tells the two apart by type.
 */
import startDecoder from "libheif-js/libheif-wasm/libheif-bundle.mjs";

self.onmessage = async ({ data }: MessageEvent<{ photo: Blob; quality: number }>) => {
  try {
    self.postMessage(await convert(data.photo, data.quality));
  } catch (error) {
    self.postMessage(String(error));
  }
};

async function convert(photo: Blob, quality: number): Promise<Blob> {
  const decoder = new (startDecoder().HeifDecoder)();
  const [image] = decoder.decode(new Uint8Array(await photo.arrayBuffer()));
  if (!image) throw new Error("no picture in the file");
  const canvas = new OffscreenCanvas(image.get_width(), image.get_height());
  const pixels = new ImageData(canvas.width, canvas.height);
  // The decoder fills `pixels` and reports through a callback; drawing before that would encode a
  // blank picture.
  await new Promise<void>((resolve, reject) =>
    image.display(pixels, (filled) => (filled ? resolve() : reject(new Error("unreadable picture")))),
  );
  canvas.getContext("2d")!.putImageData(pixels, 0, 0);
  return canvas.convertToBlob({ type: "image/jpeg", quality });
}
