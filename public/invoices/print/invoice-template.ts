/*
 * Turns an invoice into printable HTML and sends it to the printer. Each template pairs its
 * description with a layout function in LAYOUTS; `render` picks the layout by the id in the
 * settings, and `paperOf` reads the matching paper from the same list. `buildPrintDocument` then
 * wraps the rendered invoice in a complete page with its styles, and `printA4` writes that page
 * into a window or frame and prints it. The settings are read afresh on each call that isn't given
 * any, so a change of template takes effect without a reload.
 */
import { publish } from "../../common/publish.ts";
import type { Invoice } from "../../common/records.ts";
import { loadSettings, resolvePayInfo } from "../../core/invoices/settings.ts";
import type { PrintSettings } from "./facts.ts";
import { official, shop, simple } from "./layouts.ts";
import { escapeText } from "./markup.ts";
import {
  renderA4Border,
  renderA4Compact,
  renderA4Modern,
  renderA5Card,
  renderA5Shop,
  renderA5Simple,
  renderThermal58,
  renderThermal80,
  renderThermalMin,
} from "./modern-layouts.ts";
import { type Paper, paperNamed } from "./papers.ts";
import type { Layout } from "./pieces.ts";
import { documentStyle, INVOICE_STYLE, pageStyle } from "./print-style.ts";

/** The print templates: an invoice and the settings in, the HTML of the printed invoice out. */

export interface Template {
  id: string;
  name: string;
  desc: string;
  paper: Paper["name"];
  group: "A4" | "A5" | "thermal";
}

/** In the order in which they are offered. */
const LAYOUTS = [
  template("simple", "ساده A4", "جدول کلاسیک", "A4", simple),
  template("shop", "مغازه A4", "فروش روزمره", "A4", shop),
  template("official", "رسمی A4", "صورتحساب کالا و خدمات", "A4", official),
  template("a4_modern", "مدرن A4", "هدر رنگی شیک", "A4", renderA4Modern),
  template("a4_border", "قابدار A4", "کادر دوتایی رسمی", "A4", renderA4Border),
  template("a4_compact", "فشرده A4", "فونت کوچکتر، پرردیف", "A4", renderA4Compact),
  template("a5_simple", "ساده A5", "نیمصفحه جمعوجور", "A5", renderA5Simple),
  template("a5_shop", "مغازه A5", "فروشگاه نیمصفحه", "A5", renderA5Shop),
  template("a5_card", "کارت A5", "فاکتور کارتی کوتاه", "A5", renderA5Card),
  template("thermal80", "فیش ۸۰mm", "پرینتر حرارتی عریض", "80mm", renderThermal80),
  template("thermal58", "فیش ۵۸mm", "پرینتر حرارتی باریک", "58mm", renderThermal58),
  template("thermal_min", "فیش مینیمال", "فقط ضروریها ۸۰mm", "80mm", renderThermalMin),
];

/**
 * Has to stay a function declaration: LAYOUTS calls it further up, which works only because
 * declarations are hoisted. The group follows from the paper, so "A5" is its own group while
 * "80mm" and "58mm" both fall under "thermal".
 */
function template(id: string, name: string, desc: string, paper: Paper["name"], layout: Layout) {
  const group: Template["group"] = paper === "A4" || paper === "A5" ? paper : "thermal";
  return { id, name, desc, paper, group, layout };
}

/** Ids of older records; the others among them are drawn as the first template. */
const RENAMED: Record<string, string> = { formal: "official" };

/**
 * The same entries by id, without their layout functions, so that callers get plain descriptions.
 */
const TEMPLATES = Object.fromEntries(
  LAYOUTS.map(({ layout, ...template }): [string, Template] => [template.id, template]),
);

function render(invoice: Invoice, settings: PrintSettings = loadSettings()): string {
  const id = settings.template ?? "";
  // An id that was renamed is translated first: "formal" finds the layout "official". A missing or
  // unknown id matches nothing and falls back to the first entry, "simple".
  const wanted = RENAMED[id] ?? id;
  const { layout } = LAYOUTS.find((template) => template.id === wanted) ?? LAYOUTS[0]!;
  return layout(invoice, settings).html;
}

/**
 * Doesn't translate renamed ids, yet agrees with `render`: "formal" matches no entry and gives A4,
 * the paper of "official", and an unknown id gives A4, the paper of the first template. A new
 * entry in RENAMED for another paper would break this.
 */
const paperOf = ({ template }: PrintSettings = loadSettings()): Paper["name"] =>
  LAYOUTS.find(({ id }) => id === template)?.paper ?? "A4";

/**
 * A whole document around printed invoices, for the printer of the phone or a window of its own. A receipt's page is
 * cut to its `length` in pixels.
 */
export function buildPrintDocument(
  invoiceHtml: string,
  title = "فاکتور",
  paper = "A4",
  length?: number,
): string {
  // The invoice goes in as finished HTML, so its texts must be escaped by then; the title is plain
  // text and is escaped here.
  return `<!doctype html>
<html lang="fa" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeText(title.replaceAll("<", ""))}</title>
<style>${INVOICE_STYLE}${pageStyle(paperNamed(paper), length)}${documentStyle(paperNamed(paper))}</style>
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
  // With neither a window nor a frame to write into, the current page is printed instead.
  const target = opened ?? frame?.contentWindow;
  if (!target) {
    print();
    return;
  }
  target.document.write(content);
  target.document.close();
  setTimeout(() => {
    // The height is known only once the content is laid out, hence the delay. The second page
    // style is appended after the first so that it takes precedence.
    const { scrollHeight } = target.document.body;
    target.document.head.insertAdjacentHTML(
      "beforeend",
      `<style>${pageStyle(paperNamed(paper), scrollHeight)}</style>`,
    );
    target.focus();
    target.print();
    // The frame outlives the call to `print`, since removing it at once could take the document
    // away from a print job still reading it.
    if (frame) setTimeout(() => frame.remove(), FRAME_LEFT_MS);
  }, BEFORE_PRINT_MS);
}

/**
 * A blocked window shows itself either as null or as an exception; both come back as null.
 */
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
  // Object.values keeps the order of LAYOUTS as long as no id looks like an integer, because such
  // keys would be moved to the front.
  list: (): Template[] => Object.values(TEMPLATES),
  loadSettings,
  resolvePayInfo,
  printA4,
  paperOf,
  buildPrintDocument,
  TEMPLATES,
};

publish("InvoiceTemplates", InvoiceTemplates);
