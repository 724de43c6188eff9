import { paginate } from "./paginate.ts";
import { type Paper, PIXELS_PER_MM } from "./papers.ts";

/** An invoice on the screen as it lies on paper: one sheet below the other, scaled to the width of the phone. */

const SMALLEST = 0.32;

/** `invoiceHtml` comes from the templates, in which every value of a record stands as text. */
export function showPages(doc: HTMLElement, invoiceHtml: string, paper: Paper): void {
  const frame = element("a4-scale-outer");
  const box = element("a4-scale-box");
  box.style.width = `${paper.width}mm`;
  frame.append(box);
  doc.classList.add("a4-preview-host");
  doc.dataset.paperKind = paper.kind;
  doc.replaceChildren(frame);

  const whole = document.createElement("template");
  whole.innerHTML = invoiceHtml;
  const invoice = whole.content.firstElementChild as HTMLElement;
  const layOut = () => {
    // heights are measured at full size
    box.style.transform = "";
    box.replaceChildren(sheet(paper, invoice));
    if (paper.height) {
      const parts = paginate(invoice, (paper.height - 2 * paper.margin) * PIXELS_PER_MM);
      box.replaceChildren(...parts.map((part, i) => sheet(paper, part, `${i + 1} / ${parts.length}`)));
    }
    fitToScreen(doc);
    doc.classList.add("a4-ready");
  };
  layOut();
  // how much room a signature takes is known once it is read
  const unread = [...invoice.querySelectorAll("img")].filter((image) => !image.complete);
  if (unread.length) {
    void Promise.allSettled(unread.map((image) => image.decode())).then(() => box.isConnected && layOut());
  }
}

function sheet(paper: Paper, content: HTMLElement, number?: string): HTMLElement {
  const page = element("a4-page");
  const inner = element("a4-page-inner");
  page.dataset.paper = paper.name;
  page.style.padding = `${paper.margin}mm`;
  if (paper.height) page.style.minHeight = `${paper.height}mm`;
  inner.append(content);
  page.append(inner);
  if (number) {
    const label = element("a4-page-num no-print");
    label.textContent = number;
    page.append(label);
  }
  return page;
}

function element(className: string): HTMLElement {
  const made = document.createElement("div");
  made.className = className;
  return made;
}

/** Scales by a transform: lines then break as they do on paper. */
export function fitToScreen(doc: HTMLElement): void {
  const frame = doc.querySelector<HTMLElement>(".a4-scale-outer");
  const box = doc.querySelector<HTMLElement>(".a4-scale-box");
  if (!frame || !box) return;
  const scale = Math.min(1, Math.max(SMALLEST, doc.clientWidth / box.offsetWidth));
  const beside = Math.max(0, (doc.clientWidth - box.offsetWidth * scale) / 2);
  box.style.transform = `translateX(${beside}px) scale(${scale})`;
  frame.style.height = `${Math.ceil(box.offsetHeight * scale)}px`;
}

/** The height of an invoice that lies on one sheet, in pixels at full size. */
export const lengthOf = (doc: HTMLElement): number =>
  doc.querySelector<HTMLElement>(".a4-page-inner")?.offsetHeight ?? 0;

/** What goes to the printer: the sheets' content, each sheet a block of its own. */
export const printedPages = (doc: HTMLElement): string =>
  [...doc.querySelectorAll(".a4-page-inner")]
    .map((inner) => `<div class="a4-page">${inner.innerHTML}</div>`)
    .join("");
