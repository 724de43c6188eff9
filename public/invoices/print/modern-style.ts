/** The look of the layouts of `modern-layouts.ts`. */
export const MODERN_STYLE = `
.invoice-box.inv-framed { padding: 12px; }
.inv-whole { display: inline-block; white-space: nowrap; }
.inv-spread { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 12px; }
.inv-spread > b:last-child { margin-inline-start: auto; }
.inv-accent { color: #0f766e; }
:is(.paper-a4, .paper-a5, .inv-thermal) .inv-amount { white-space: normal; }
:is(.paper-a4, .paper-a5, .inv-thermal) .inv-totals {
  width: fit-content; max-width: 100%; margin-top: 12px; padding: 6px 12px;
}
:is(.paper-a4, .paper-a5) .inv-payable { font-size: 15px; font-weight: 800; }
:is(.paper-a4, .paper-a5, .inv-thermal) .inv-sign { break-inside: avoid; }
.paper-a4 .inv-items { margin-top: 10px; }
.paper-a4 .inv-items:not(.inv-grid) td { border-bottom: 1px solid #e5e7eb; }
.paper-a4 .inv-items:not(.inv-grid) th:nth-child(odd) { text-align: center; }
.paper-a4 .inv-items:not(.inv-grid) th:nth-child(n + 4) { text-align: left; }
.inv-sign > .inv-fine:first-child { padding-top: 36px; }

.a4-modern .inv-band {
  padding: 14px 16px; background: #0f766e; color: #fff; border: 0; border-radius: 10px 10px 0 0; text-align: start;
}
.a4-modern .inv-title { color: inherit; font-size: 22px; }
.a4-modern .inv-spread { padding: 10px 4px; }
.a4-modern .inv-buyer { margin: 0; background: #f0fdfa; border: 1px solid #99f6e4; }
.a4-modern th { padding-block: 8px; color: #0f766e; border-bottom: 2px solid #0f766e; }
.a4-modern .inv-payable { color: #0f766e; font-size: 17px; }

.a4-border { border: 4px double #0f172a; }
.a4-border .inv-spread { padding: 8px 4px; }
.inv-ruled { padding: 6px 8px; border: 1px solid #475569; }

.invoice-box.a4-compact { font-size: 11px; line-height: 1.35; }
.a4-compact .inv-header { padding-bottom: 4px; margin-bottom: 4px; border-width: 1px; font-size: 13px; }
.a4-compact .inv-items { margin-top: 6px; }
.a4-compact :is(td, th) { padding: 2px 4px; }
.a4-compact th { background: #e5e7eb; }
.a4-compact .inv-payable { font-size: 13px; }
.a4-compact .inv-pay { padding: 4px 8px; margin-bottom: 0; }

.paper-a5 { max-width: 148mm; }
.invoice-box.paper-a5 { font-size: 12px; }
.a5-simple .inv-items { font-size: 11px; }
.paper-a5 .inv-title { font-size: 17px; }
.paper-a5 .inv-header { margin-bottom: 6px; padding-bottom: 6px; }
.paper-a5 .inv-payable { font-size: 14px; }
.inv-strong td:last-child { font-weight: 700; }
.a5-shop { border: 3px solid #0f172a; }
.a5-shop .inv-header { padding: 0; border: 0; font-size: 15px; }
.a5-shop .inv-title { margin-top: 6px; padding: 3px 0; border: solid #0f172a; border-width: 1px 0; }
.a5-card { border: 1px solid #94a3b8; border-radius: 12px; }
.a5-card .inv-header { border: 0; font-size: 14px; }
.a5-card .inv-accent { font-size: 17px; }
.inv-meta-box { padding: 6px 10px; background: #fff; color: #000; border: 1px solid #cbd5e1; border-radius: 8px; }
.inv-block { padding: 5px 2px; border-bottom: 1px solid #e5e7eb; break-inside: avoid; }

.invoice-box.inv-thermal { padding: 3mm; color: #000; font-size: 11px; line-height: 1.4; }
.paper-t80 { max-width: 76mm; }
.paper-t58 { max-width: 54mm; }
.inv-thermal .inv-name { font-size: 14px; }
.inv-thermal .inv-minimal .inv-name { font-size: 13px; }
.inv-small { font-size: 10px; }
.inv-thermal .inv-title {
  margin: 4px 0; padding: 3px 0; color: inherit; border: dashed #000; border-width: 1px 0; font-size: 12px;
}
.inv-thermal .inv-items { margin-top: 4px; border-top: 1px dashed #000; }
.inv-thermal .inv-block { border-bottom: 1px dotted #000; }
.inv-thermal .inv-block > b { font-weight: 600; }
.inv-thermal .inv-totals { width: auto; margin-top: 8px; padding: 4px; font-size: 13px; }
.inv-thermal .inv-payable { display: block; font-size: 16px; font-weight: 900; }
.inv-thermal .inv-pay { margin-top: 8px; padding: 4px 0 0; border: 0; border-top: 1px dashed #000; border-radius: 0; font-size: 10px; }
.inv-thermal .inv-pay b { color: inherit; }
.inv-thermal :is(.inv-fine, .inv-footer) { color: inherit; font-size: 10px; }
`;
