import { AppDB } from "../../core/store/db.ts";
import { openPage } from "../links.ts";
import { PAGES, type PageName } from "../pages.ts";
import type { TOURS } from "./table.ts";

/** The tours that can be watched again, and the way to one. */

type TourPage = keyof typeof TOURS;

const group = (name: string, tours: readonly (readonly [title: string, page: TourPage])[]) => ({
  group: name,
  items: tours.map(([title, page]) => ({ title, href: `${page}.html`, key: PAGES[page].tour! })),
});

export const PelmaroTourCatalog = [
  group("میز کار", [["صفحه اصلی و تقویم", "app"]]),
  group("مشتریها", [["لیست مشتریها", "customers"]]),
  group("فاکتور", [
    ["لیست فاکتورها", "invoices_list"],
    ["انتخاب نوع فاکتورساز", "invoice_builder_chooser"],
    ["فاکتورساز مدرن", "invoice_select"],
    ["فاکتورساز کلاسیک", "invoice_nostalgic"],
  ]),
  group("نیروها", [
    ["لیست نیروها", "workers"],
    ["ثبت حضور", "worker_view"],
  ]),
  group("دستمزد", [["لیست دستمزد", "category_manager"]]),
];

/** Opens the page with its tour, also when that was marked as done. Attendance is shown on the first worker. */
export function replayTour(page: PageName): void {
  try {
    sessionStorage.setItem("pelmaro_tour_force", page);
  } catch {
    // the address says it too
  }
  const [worker] = page === "worker_view" ? AppDB.list("workers") : [];
  if (worker) openPage("worker_view", { id: worker.id, tour: "1" });
  else if (page === "worker_view") alert("این راهنما روی پرونده یک نیرو اجرا میشود. اول یک نیرو ثبت کن.");
  else openPage(page, { tour: "1" });
}

export const PelmaroTourReplay = (href: string): void =>
  replayTour(href.replace(/(\.html)?(\?.*)?$/, "") as PageName);
