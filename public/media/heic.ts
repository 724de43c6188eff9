/** Photos in the HEIC format, which the phone's web view may not read. */

export const isHeic = (file: Blob): boolean =>
  /hei[cf]/i.test(file.type) || (file instanceof File && /\.hei[cf]$/i.test(file.name));

/** Converts through a worker of its own: the decoder is large and slow, and is loaded only for such a photo. */
export async function heicToJpeg(photo: Blob, quality: number): Promise<Blob> {
  const worker = new Worker("heic-worker.js");
  try {
    return await new Promise<Blob>((resolve, reject) => {
      worker.onmessage = ({ data }) =>
        data instanceof Blob ? resolve(data) : reject(new Error(String(data)));
      worker.onerror = () => reject(new Error("HEIC decoder unavailable"));
      worker.postMessage({ photo, quality });
    });
  } finally {
    worker.terminate();
  }
}

/** The photo as a JPEG file named like it, when it is HEIC; any other file as it is. */
export async function usablePhoto(file: File, nameless: string): Promise<File> {
  if (!isHeic(file)) return file;
  const jpeg = await heicToJpeg(file, 0.88);
  const name = file.name ? file.name.replace(/\.hei[cf]$/i, ".jpg") : nameless;
  return new File([jpeg], name, { type: "image/jpeg" });
}
