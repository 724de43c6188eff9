/** A price as the lists show it: Latin digits in groups; what is no number as it is stored; empty without one. */
export function shownPrice(price: unknown): string {
  const text = String(price ?? "").trim();
  const plain = text.replaceAll(",", "");
  if (!plain || !Number.isFinite(Number(plain))) return text;
  const [whole = "", fraction] = String(Number(plain)).split(".");
  return whole.replace(/\B(?=(\d{3})+$)/g, ",") + (fraction ? `.${fraction}` : "");
}
