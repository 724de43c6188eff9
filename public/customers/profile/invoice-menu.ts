import { editInvoice, viewInvoice } from "../../shell/links.ts";
import { type MenuEntry, openMenu } from "../../ui/record-menu.ts";
import { deleteInvoice, linkInvoiceJob, showInvoiceDetail } from "./invoice-detail.ts";
import { manageInvoiceMedia } from "./invoice-media.ts";
import { openInvoicePayForm } from "./invoice-payment.ts";

/** The menu of a long press on an invoice. */

/** The sheet is on the screen before the question holds the page up. */
const QUESTION_AFTER_MS = 100;

const ACTIONS: MenuEntry<string>[] = [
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

export const openProfileInvCtx = (id: string, x: number, y: number): void =>
  void openMenu(ACTIONS, id, { x, y }, "invCtxMenu");
