/*
 * Holds the guided tours as plain data: for each page name, an ordered list of steps with the
 * words to show and the thing to point at. The tour script takes the list under the current page's
 * name and walks it by index from the first step, so the order in a list is the order on the
 * screen, and its length is the total in the step counter. A page without a list here gets an
 * empty one there, and nothing is drawn. The optional fields of a step choose its target and what
 * moves the tour on.
 */
import type { PageName } from "../pages.ts";

/** What each tour shows on its page. */
export interface TourStep {
  /**
   * Serves twice, as the heading of the sheet and as the aria-label of the dialog, so it has to
   * make sense without the text below it. lit-html inserts it as plain text, so a tag written here
   * would be shown as characters. It plays no part in finding the target: "کار جدید" stands both
   * here and in the spotLabel of one step, yet only the spotLabel is compared with the cards.
   * Rewording a title therefore leaves the lit card as it is, while rewording a card calls for a
   * new spotLabel.
   */
  title: string;
  /**
   * Inserted as plain text too. It has to agree with the button under it: the calendar step tells
   * the user to press «فهمیدم», the word with which draw begins the button's label, while the
   * button of the last step reads «تمام». A step with needSwipe gets no such button, so there the
   * text itself must explain the gesture, or the user would not know how to go on. A longer text
   * can make the sheet taller, and sheetTop, which works with the measured height, may then find
   * no room beside the target and cover it.
   */
  text: string;
  /** Selectors of what is lit up, tried in turn; without any the step stands alone. */
  spot?: string;
  /** The label of the home screen's card that is lit up. */
  spotLabel?: string;
  /** Waits for the swipe that opens the calendar, in place of a button. */
  needSwipe?: true;
  /** Shown while the home screen shows its calendar. */
  keepCal?: true;
}

/**
 * In app the keepCal step must come right after the needSwipe step: the swipe opens the calendar,
 * and next slides it away again only when it leaves a keepCal step, so the cards would otherwise
 * be pointed at behind an open calendar. Commas in spot separate fallbacks:
 * "[data-fm-action=new-folder], .fm-spaces" lights the button if it exists, else the spaces, so no
 * single selector may contain a comma. The satisfies check keeps the exact keys, from which the
 * catalogue derives its page type. A page added here also needs a tour key in PAGES, without which
 * startTour returns at once.
 */
export const TOURS = {
  app: [
    {
      title: "سلام، خوش آمدی",
      text: "این صفحه میزکار توست. وضعیت امروز اینجاست. با کشیدن به چپ تقویم باز میشود.",
    },
    {
      needSwipe: true,
      title: "تقویم اینجاست",
      text: "با انگشت از راست به چپ بکش تا تقویم باز شود. همین حرکت را خودت بزن.",
    },
    {
      keepCal: true,
      title: "تقویم باز شد",
      text: "روز را لمس کن تا انتخاب شود. نقطه یعنی آن روز کار دارد. برای برگشت به پنل «فهمیدم» را بزن.",
    },
    {
      spotLabel: "کار در انتظار",
      title: "کار در انتظار",
      text: "کارهایی که هنوز شروع نشدهاند. با زدن کارت لیست نوبتهای مانده باز میشود.",
    },
    {
      spotLabel: "در حال انجام",
      title: "در حال انجام",
      text: "کارهایی که شروع شدهاند اینجاست. با زدن کارت همان لیست باز میشود.",
    },
    {
      spotLabel: "کار جدید",
      title: "کار جدید",
      text: "کار تازه را از اینجا ثبت میکنی. با زدن کارت فرم کار جدید باز میشود.",
    },
    {
      spotLabel: "فاکتور باز",
      title: "فاکتور باز",
      text: "فاکتورهایی که هنوز تسویه نشدهاند. با زدن کارت لیست فاکتورهای باز میآید.",
    },
    {
      spot: "#dashToolbox",
      title: "ابزارهای بیشتر",
      text: "میانبر نیروها، گزارش، پرسشوپاسخ و بقیه ابزارها اینجاست. تعداد و ترتیب را از تنظیمات میتوانی کم و زیاد یا جابهجا کنی.",
    },
    {
      spot: ".pm-bn-item[data-bn=customers]",
      title: "مشتریها",
      text: "لیست مشتریها و پرونده هر مشتری از این دکمه باز میشود.",
    },
    {
      spot: ".pm-bn-item[data-bn=invoices]",
      title: "فاکتورها",
      text: "همه فاکتورهای صادرشده از این دکمه در دسترس است.",
    },
    {
      spot: ".pm-bn-item[data-bn=home]",
      title: "میز کار",
      text: "همین صفحه اصلی. هر وقت گم شدی از اینجا برگرد.",
    },
    { spot: ".pm-bn-item[data-bn=games]", title: "سرگرمی", text: "بازیها و بخش سرگرمی اپ." },
    {
      spot: ".pm-bn-item[data-bn=portfolio]",
      title: "نمونه کار",
      text: "عکس و فیلم نمونهکارها را از اینجا میگذاری و میبینی.",
    },
  ],
  customers: [
    { spot: "#topBar", title: "مشتریها", text: "همه مشتریها اینجاست. روی نام بزن تا پرونده باز شود." },
    { spot: "#searchToggle", title: "جستجو", text: "نام، تلفن یا آدرس را بنویس تا مشتری پیدا شود." },
    { spot: "#bottomButtons .btn-primary", title: "مشتری جدید", text: "مشتری تازه را از اینجا ثبت میکنی." },
    {
      spot: "#bottomButtons .btn-accent",
      title: "از مخاطبین",
      text: "مخاطب گوشی را مستقیم به لیست مشتریها میآوری.",
    },
    {
      spot: "#bottomButtons .btn-neutral",
      title: "خروجی vCard",
      text: "لیست مشتریها را برای گوشی یا دفترچه دیگر خروجی میگیری.",
    },
  ],
  invoices_list: [
    { spot: "#topBar", title: "فاکتورها", text: "تنظیمات، جستجو و ترتیب نمایش همین بالا سمت چپ است." },
    { spot: ".chip[data-f=all]", title: "همه", text: "همه فاکتورها بدون فیلتر." },
    { spot: ".chip[data-f=unpaid]", title: "پرداختنشده", text: "فاکتورهایی که هنوز پولی رویشان نخورده." },
    { spot: ".chip[data-f=partial]", title: "جزئی", text: "فاکتورهایی که بخشی از مبلغشان پرداخت شده." },
    {
      spot: ".chip[data-f=overdue]",
      title: "سررسید گذشته",
      text: "فاکتورهایی که موعدشان گذشته و هنوز تسویه نشدهاند.",
    },
    { spot: ".chip[data-f=paid]", title: "تسویه شده", text: "فاکتورهایی که کامل پرداخت شدهاند." },
    {
      spot: "#bottomButtons .btn-primary",
      title: "فاکتور جدید",
      text: "ساخت فاکتور تازه از این دکمه شروع میشود.",
    },
  ],
  invoice_builder_chooser: [
    {
      spot: ".card.modern",
      title: "فاکتورساز مدرن",
      text: "همان سازنده فعلی با آیتم و طرف حساب و قالب چاپ.",
    },
    { spot: ".card.nostalgia", title: "فاکتورساز کلاسیک", text: "ظاهر برگه چاپی. روی فرم مینویسی." },
    {
      spot: ".checkrow",
      title: "دیگر نمایش نده",
      text: "با این تیک این صفحه دیگر نمیآید. نوع فاکتورساز را از تنظیمات فاکتور عوض میکنی.",
    },
  ],
  invoice_select: [
    {
      spot: "#topBar",
      title: "فاکتورساز مدرن",
      text: "تیتر، تاریخ و شماره همین بالاست. چرخدنده تنظیمات ظاهر و مالیات فاکتور است.",
    },
    {
      spot: ".inv-banner",
      title: "تیتر و تاریخ",
      text: "با مداد تیتر را عوض میکنی. تاریخ و شماره خودکار میآید.",
    },
    {
      spot: ".party",
      title: "طرف حساب",
      text: "مشتری را انتخاب میکنی. اختیاری است؛ بدون مشتری هم فاکتور ساخته میشود.",
    },
    {
      spot: "#jobLinkRow",
      title: "کار مرتبط",
      text: "اگر این فاکتور مال یک کار است وصلش کن تا روی بدهی همان کار برود.",
    },
    { spot: "#itemsWrap + .buttons", title: "آیتمها", text: "از لیست کالا برمیداری یا آیتم آزاد مینویسی." },
    { spot: ".footer-sec", title: "جمع فاکتور", text: "جمع، تخفیف، مالیات و قابل پرداخت همینجا دیده میشود." },
    {
      spot: "#bottomButtons",
      title: "ذخیره و مشاهده",
      text: "مشاهده پیشنمایش است بدون ذخیره. ذخیره فاکتور را نگه میدارد. کنسل همه را دور میریزد.",
    },
  ],
  invoice_nostalgic: [
    {
      spot: "#topBar",
      title: "فاکتورساز کلاسیک",
      text: "مثل برگه چاپی است. از نوار بالا به تنظیمات فاکتور میروی.",
    },
    {
      spot: "#invTitle",
      title: "تیتر فاکتور",
      text: "تیتر را روی خود برگه مینویسی. فلش تیترهای ذخیرهشده را میآورد.",
    },
    {
      spot: "#partySummary",
      title: "طرف حساب و کار",
      text: "مشتری و کار مرتبط را همینجا وصل میکنی؛ روی برگه چاپ میشوند.",
    },
    {
      spot: ".paper-boxes",
      title: "فروشنده، خریدار، تاریخ",
      text: "سه ستون برگه: مشخصات فروشنده، خریدار، تاریخ و شماره و وضعیت تسویه.",
    },
    { spot: ".paper-items", title: "جدول آیتم", text: "ردیف به ردیف شرح و تعداد و فی را مینویسی." },
    {
      spot: "#bottomButtons",
      title: "مشاهده و ذخیره",
      text: "مشاهده پیشنمایش چاپ است. ذخیره فاکتور را نگه میدارد. کنسل پیشنویس را دور میریزد.",
    },
  ],
  workers: [
    {
      spot: "#topBar",
      title: "نیروهای کار",
      text: "لیست کسانی که با تو کار میکنند. روی نام بزن تا پرونده و حضور باز شود.",
    },
    { spot: "#workerSummary", title: "خلاصه", text: "تعداد نیرو و جمع مانده حقوق همه اینجاست." },
    { spot: "#workerSearch", title: "جستجو", text: "نام، تلفن یا تخصص را بنویس تا نیرو پیدا شود." },
    { spot: "#workerList > *", title: "کارت نیرو", text: "کنار اسم، جمع تعداد روزهای کارکرده دیده میشود." },
    {
      spot: "#bottomButtons .btn-primary",
      title: "نیروی جدید",
      text: "نام و دستمزد روز کامل، نصفروز و ساعتی را میگذاری.",
    },
    {
      spot: "#addSelf",
      title: "افزودن خودم",
      text: "پروفایل خودت یکبار بهعنوان نیرو ثبت میشود. عکس و مشخصات با پروفایل اپ یکی است.",
    },
  ],
  worker_view: [
    {
      spot: "#workerHead",
      title: "پرونده نیرو",
      text: "با زدن نام نیرو وارد این صفحه میشوی. عکس و مشخصات اینجاست.",
    },
    {
      spot: "#workerStats",
      title: "خلاصه حساب",
      text: "حضور، حقوق، تشویق، جریمه و مانده از همین کارتها خوانده میشود.",
    },
    {
      spot: "#workerTabs",
      title: "برگه حضور",
      text: "ثبت روز کاری از برگه حضور است. پرداخت و اضافهکار برگه جدا دارند.",
    },
    {
      spot: "#attendanceForm .date-selects",
      title: "تاریخ",
      text: "روز شمسی را انتخاب میکنی؛ بعد نوع حضور همان روز را میگذاری.",
    },
    {
      spot: "#attendanceForm .att-modes",
      title: "نوع حضور",
      text: "یا روز کامل و نصفروز، یا ساعت شروع و پایان.",
    },
    {
      spot: "#addAttendance",
      title: "ثبت حضور",
      text: "بعد از انتخاب نوع، ثبت حضور را بزن. همان لحظه روی مانده و لیست روزها اعمال میشود.",
    },
  ],
  category_manager: [
    { spot: "#topBar", title: "لیست دستمزد", text: "قیمت کارها اینجاست. از کارت میز کار هم باز میشود." },
    { spot: ".fm-spaces", title: "دو فضا", text: "لیست رسمی را مدیر عوض میکند. فضای من قیمتهای خودت است." },
    { spot: ".fm-toolbar", title: "جستجو و ترتیب", text: "جستجو، شکل نمایش و مرتبسازی همین نوار است." },
    {
      spot: ".fm-row, .fm-card",
      title: "پوشه و آیتم",
      text: "پوشه دسته کار است. آیتم یک قیمت برای فاکتور است.",
    },
    {
      spot: "[data-fm-action=new-folder], .fm-spaces",
      title: "افزودن",
      text: "پوشه یا آیتم تازه در فضای من ساخته میشود.",
    },
  ],
} satisfies Partial<Record<PageName, readonly TourStep[]>>;
