import { html, render } from "lit-html";
import { editInvoice, viewInvoice } from "../../shell/links.ts";
import { hideContextMenu, placeContextMenu } from "../../ui/context-menu.ts";
import { byId } from "../../ui/dom.ts";
import { deleteInvoice, linkInvoiceJob, showInvoiceDetail } from "./invoice-detail.ts";
import { manageInvoiceMedia } from "./invoice-media.ts";
import { openInvoicePayForm } from "./invoice-payment.ts";

/** The menu of a long press on an invoice. */

/** The sheet is on the screen before the question holds the page up. */
const QUESTION_AFTER_MS = 100;

const ACTIONS: { label: string; run(id: string): void; danger?: true }[] = [
  { label: "مشاهده فاکتور", run: viewInvoice },
  { label: "📷 مدیریت پیوست", run: manageInvoiceMedia },
  { label: "ویرایش", run: editInvoice },
  { label: "ثبت / اصلاح پرداخت", run: openInvoicePayForm },
  {
    label: "اتصال به کار",
    run(id) {
      showInvoiceDetail(id);
      setTimeout(linkInvoiceJob, QUESTION_AFTER_MS, id);
    },
  },
  { label: "حذف فاکتور", run: deleteInvoice, danger: true },
];

export function openProfileInvCtx(id: string, x: number, y: number): void {
  const menu = byId("invCtxMenu");
  render(
    ACTIONS.map(
      ({ label, run, danger }) => html`<button
        type="button"
        class=${danger ? "danger" : ""}
        @click=${() => {
          hideContextMenu();
          run(id);
        }}
      >${label}</button>`,
    ),
    menu,
  );
  placeContextMenu(menu, x, y);
}
