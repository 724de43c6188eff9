/** The papers that an invoice is printed on; millimetres. */
export interface Paper {
  name: "A4" | "A5" | "80mm" | "58mm";
  kind: "a4" | "a5" | "thermal";
  width: number;
  /** A receipt is as long as what it holds. */
  height?: number;
  margin: number;
  /** The width of a picture of it, before scaling; a receipt's last column must not lose half a pixel. */
  pixels: number;
}

const PAPERS: Record<Paper["name"], Paper> = {
  A4: { name: "A4", kind: "a4", width: 210, height: 297, margin: 12, pixels: 794 },
  A5: { name: "A5", kind: "a5", width: 148, height: 210, margin: 8, pixels: 559 },
  "80mm": { name: "80mm", kind: "thermal", width: 80, margin: 2, pixels: 302 },
  "58mm": { name: "58mm", kind: "thermal", width: 58, margin: 1.5, pixels: 220 },
};

export const paperNamed = (name?: string): Paper => PAPERS[name as Paper["name"]] ?? PAPERS.A4;

export const PIXELS_PER_MM = 96 / 25.4;
