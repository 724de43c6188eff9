declare module "libheif-js/libheif-wasm/libheif-bundle.mjs" {
  export interface HeifImage {
    get_width(): number;
    get_height(): number;
    display(into: ImageData, done: (filled: ImageData | null) => void): void;
  }
  /** Starts the decoder, which is ready at once. */
  export default function start(): {
    HeifDecoder: new () => { decode(file: Uint8Array): HeifImage[] };
  };
}
