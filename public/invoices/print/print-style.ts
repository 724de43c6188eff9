import { MODERN_STYLE } from "./modern-style.ts";
import { type Paper, PIXELS_PER_MM } from "./papers.ts";

/**
 * The look of a printed invoice. It stands in the application's pages as well as in documents of its own, so every rule
 * is bound to the invoice, and paper stays white in every theme.
 */
export const INVOICE_STYLE = `
.invoice-box, .invoice-box * { box-sizing: border-box; }
.invoice-box {
  max-width: 800px; margin: 0 auto; padding: 20px 18px; background: #fff; color: #1f2937;
  font: 14px/1.5 Tahoma, "Segoe UI", Arial, sans-serif; overflow-wrap: break-word;
  -webkit-print-color-adjust: exact; print-color-adjust: exact;
}
.invoice-box.rtl { direction: rtl; text-align: right; }
.invoice-box table { width: 100%; border-collapse: collapse; font: inherit; color: inherit; }
.invoice-box :is(td, th) { padding: 5px; vertical-align: top; text-align: right; }
.invoice-box thead { display: table-header-group; }
.invoice-box tr, .inv-keep, .inv-totals, .inv-sign, .inv-pay { break-inside: avoid; }
.inv-header { break-after: avoid; }
/* long words give way to long amounts */
.inv-items td { overflow-wrap: anywhere; }
.inv-items th { white-space: nowrap; }
.invoice-box .inv-mid { text-align: center; }
.invoice-box .inv-amount { text-align: left; white-space: nowrap; }
/* a phone or card number goes to the next line as a whole, where it fits there */
.invoice-box bdi[dir="ltr"] { display: inline-block; text-align: right; }
.inv-title { color: #0f172a; font-size: 20px; font-weight: 800; }
.inv-fine { color: #4b5563; font-size: 12px; }
.inv-lines, .inv-fine, .inv-footer { white-space: pre-line; }
.inv-columns { display: grid; grid-template-columns: 1fr 1fr; gap: 16px; }

.simple-tpl { max-width: none; padding: 12px 10px; }
.inv-header { padding-bottom: 10px; border-bottom: 2px solid #0f172a; text-align: center; }
.inv-facts { margin: 12px 0; }
.inv-far { text-align: left; }
.inv-buyer { margin-bottom: 12px; padding: 8px 12px; background: #f3f4f6; border-radius: 8px; }
.simple-tpl .inv-items { margin-bottom: 14px; }
.simple-tpl .heading th { padding: 8px 5px; background: #e5e7eb; border-bottom: 1px solid #d1d5db; }
.simple-tpl .item td { padding: 7px 5px; border-bottom: 1px solid #e5e7eb; }
.simple-tpl .item.last td { border-bottom: 0; }

.inv-totals { width: 55%; margin-inline-start: auto; background: #fff; color: #000; border: 2px solid #0f172a; }
.inv-totals td { padding: 5px 10px; }
.inv-totals .inv-payable td { border-top: 2px solid #0f172a; font-size: 15px; font-weight: 800; }
.inv-pay {
  margin-top: 14px; padding: 8px 12px; background: #fff; color: #0f172a; border: 1px solid #cbd5e1;
  border-radius: 8px;
}
.inv-pay b { color: #115e59; }
.inv-sign { margin-top: 24px; color: #0f172a; text-align: center; align-items: end; }
.inv-marks { display: flex; flex-wrap: wrap; justify-content: center; gap: 10px; min-height: 36px; }
.inv-marks img { min-width: 0; object-fit: contain; margin: 0 6px 4px; }
.inv-sign-line {
  display: inline-block; min-width: 150px; margin-top: 30px; padding-top: 4px; border-top: 1px solid #0f172a;
}
.inv-marks + .inv-sign-line { margin-top: 0; }
.inv-footer { margin-top: 16px; color: #4b5563; font-size: 12px; text-align: center; }

.inv-grid { margin-top: 8px; }
.inv-grid :is(td, th) { border: 1px solid #475569; }
.inv-grid th { background: #e5e7eb; text-align: center; }
.inv-grid .inv-payable td { background: #e5e7eb; font-weight: 800; }
.invoice-box.shop { border: 1px solid #475569; font-size: 13px; }
.shop .inv-title { font-size: 18px; }

.invoice-box.official { font-size: 12px; }
.official .inv-title { font-size: 16px; text-align: center; }
.inv-statement { grid-template-columns: 1fr auto 1fr; align-items: center; }
.inv-statement > :last-child { justify-self: end; }
.inv-bar {
  margin-top: 8px; padding: 3px 8px; background: #e5e7eb; border: 1px solid #475569; border-bottom: 0;
  font-weight: 700; text-align: center;
}
.inv-bar + .inv-grid { margin-top: 0; }
.inv-half { width: 50%; }
.official .inv-items { font-size: 11px; }
.inv-bank { margin-top: 8px; padding: 6px 8px; border: 1px solid #475569; }
.official .inv-footer { font-size: 11px; }

${MODERN_STYLE}
/* a printer cuts off the half of a frame that lies on the edge of its area */
.a4-page .invoice-box { max-width: none; margin: 0 1px; }
.a4-page .invoice-box:not(.inv-framed) { padding: 0; }
@media print { .no-print { display: none !important; } }
`;

/** The size of the printed page; of a receipt, that it is as long as its content, given in pixels. */
export function pageStyle({ name, kind, width, margin }: Paper, content = 0): string {
  // The content comes in pixels and the page is measured in millimetres. A page size in CSS
  // includes its margins, so the margin is added twice, for top and bottom. Rounding up and adding
  // one more millimetre keeps a fraction from pushing the last line onto a second page. At 4
  // pixels to the millimetre, for instance, 1000 pixels with a margin of 2 give ceil(250 + 4) + 1
  // = 255mm.
  const length = Math.ceil(content / PIXELS_PER_MM + 2 * margin) + 1;
  // Paper that isn't thermal goes by its name, so one called A4 gives `A4 portrait` and the
  // content height plays no part; the name lands in the CSS as it is and has to be a size that CSS
  // knows. Thermal paper gets its own width and the length worked out above. Without a measured
  // height that length would be little more than the margins, so `auto` leaves the size to the
  // printer.
  const size = kind !== "thermal" ? `${name} portrait` : content ? `${width}mm ${length}mm` : "auto";
  // The margin is written for each kind of paper, even when the size is `auto`. It has to be the
  // same margin that the length counted twice, or a receipt no longer fits its one page.
  return `@page { size: ${size}; margin: ${margin}mm; }`;
}

/** What a document that holds nothing but invoices needs besides. */
export const documentStyle = ({ kind, width }: Paper): string => `
html, body { margin: 0; padding: 0; background: #fff; }
.a4-page + .a4-page { break-before: page; }
@media print {
  .invoice-box { width: ${kind === "thermal" ? `${width - 4}mm` : "auto"}; max-width: none; }
  .invoice-box:not(.inv-framed) { padding: 0; }
}
@media screen {
  body { padding: 12px; background: #e5e7eb; }
  .invoice-box { box-shadow: 0 2px 12px rgba(0, 0, 0, 0.15); }
}
`;
