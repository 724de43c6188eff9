import { publish } from "../../common/publish.ts";
import type { Invoice } from "../../common/records.ts";
import { loadSettings, resolvePayInfo } from "../../core/invoices/settings.ts";
import type { PrintSettings } from "./facts.ts";
import { type Layout, official, shop, simple } from "./layouts.ts";
import { escapeText } from "./markup.ts";
import { type Paper, paperNamed } from "./papers.ts";
import { documentStyle, INVOICE_STYLE } from "./print-style.ts";

/** The print templates: an invoice and the settings in, the HTML of the printed invoice out. */

export interface Template {
  id: string;
  name: string;
  desc: string;
  paper: Paper["name"];
  group: "A4" | "A5" | "thermal";
}

const LAYOUTS: (Template & { layout: Layout })[] = [
  { id: "simple", name: "ساده A4", desc: "جدول کلاسیک", paper: "A4", group: "A4", layout: simple },
  { id: "shop", name: "مغازه A4", desc: "فروش روزمره", paper: "A4", group: "A4", layout: shop },
  {
    id: "official",
    name: "رسمی A4",
    desc: "صورتحساب کالا و خدمات",
    paper: "A4",
    group: "A4",
    layout: official,
  },
];

/** Ids of older records; the others among them are drawn as the first template. */
const RENAMED: Record<string, string> = { formal: "official" };

const TEMPLATES = Object.fromEntries(
  LAYOUTS.map(({ layout, ...template }): [string, Template] => [template.id, template]),
);

function render(invoice: Invoice, settings: PrintSettings = loadSettings()): string {
  const id = settings.template ?? "";
  const wanted = RENAMED[id] ?? id;
  const { layout } = LAYOUTS.find((template) => template.id === wanted) ?? LAYOUTS[0]!;
  return layout(invoice, settings).html;
}

const paperOf = ({ template }: PrintSettings = loadSettings()): Paper["name"] =>
  LAYOUTS.find(({ id }) => id === template)?.paper ?? "A4";

/** A whole document around printed invoices, for the printer of the phone or a window of its own. */
export function buildPrintDocument(invoiceHtml: string, title = "فاکتور", paper = "A4"): string {
  return `<!doctype html>
<html lang="fa" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeText(title.replaceAll("<", ""))}</title>
<style>${INVOICE_STYLE}${documentStyle(paperNamed(paper))}</style>
</head>
<body>${invoiceHtml}</body>
</html>`;
}

const BEFORE_PRINT_MS = 350;
const FRAME_LEFT_MS = 2000;

/** Prints from a new window, or where none may open, from a frame that nobody sees. */
function printA4(invoiceHtml: string, title?: string, paper: string = paperOf()): void {
  const content = buildPrintDocument(invoiceHtml, title, paper);
  const opened = openWindow();
  const frame = opened ? null : document.createElement("iframe");
  if (frame) {
    frame.style.cssText = "position:fixed;bottom:0;right:0;width:0;height:0;border:0;opacity:0";
    document.body.append(frame);
  }
  const target = opened ?? frame?.contentWindow;
  if (!target) {
    print();
    return;
  }
  target.document.write(content);
  target.document.close();
  setTimeout(() => {
    target.focus();
    target.print();
    if (frame) setTimeout(() => frame.remove(), FRAME_LEFT_MS);
  }, BEFORE_PRINT_MS);
}

function openWindow(): Window | null {
  try {
    return window.open("", "_blank");
  } catch {
    return null;
  }
}

export const InvoiceTemplates = {
  render,
  css: (): string => INVOICE_STYLE,
  list: (): Template[] => Object.values(TEMPLATES),
  loadSettings,
  resolvePayInfo,
  printA4,
  paperOf,
  buildPrintDocument,
  TEMPLATES,
};

publish("InvoiceTemplates", InvoiceTemplates);
