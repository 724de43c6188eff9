/*
 * Draws the still pictures over which the guide lays its highlight, hand and text sheet. Small
 * helpers make boxes, bars and entries, and two tables combine them into whole screens. The guide
 * calls one entry of a table, renders the result, and then looks up the part that a step names by
 * its id and measures it. The ids in here are therefore a contract with the steps: a renamed one
 * leaves the guide with nothing to measure. No part has a click handler, as the pictures are only
 * looked at.
 */
import { html, type TemplateResult } from "lit-html";

/** The screens as the guide's pictures show them: plain boxes with sample content, in pixels of the picture. */

type Part = TemplateResult | string | readonly (TemplateResult | string)[];

/**
 * Each box carries its own `top`, so moving or enlarging one doesn't push the next down: after
 * changing content, check the tops that follow. The `id` is what a step can name as its spot. The
 * guide widens the measured rectangle, on most pages by 8 pixels at the sides and 6 above and
 * below, so an edge measured at 176 is lit from 170.
 */
const box = (top: number, content: Part, id = "", look = "") =>
  html`<div id=${id} class="box ${look}" style="top: ${top}px">${content}</div>`;
/** Above the bottom bar. */
const low = (content: Part, id = "") => html`<div id=${id} class="side low">${content}</div>`;
/**
 * The id is fixed, so a step can light `top` wherever this bar is used. The classic invoice has a
 * bar of its own with the id `bar`, and the choice of invoice maker has none.
 */
const bar = (title: string, signs: Part = "") =>
  html`<div id="top" class="bar"><b>${title}</b>${signs}</div>`;
/**
 * Returns an array, which `Part` admits, so the result can be the whole content of a box.
 */
const rows = (...texts: string[]) => texts.map((text) => html`<p class="entry">${text}</p>`);
/**
 * The look comes before the id, so a button with an id has to give a look too, even an empty one.
 */
const button = (text: string, look = "", id = "") => html`<span id=${id} class="btn ${look}">${text}</span>`;
const side = (...parts: (TemplateResult | string)[]) => html`<div class="side">${parts}</div>`;
/**
 * The label is passed first but drawn second: `pair("بستانکار", "۰")` shows the bold ۰ and then
 * its label.
 */
const pair = (label: string, value: string) => html`<span class="fact"><b>${value}</b><i>${label}</i></span>`;
const person = (name: string, line: string, mark = "") =>
  html`<p class="entry"><em>${[...name][0]}</em><span><b>${name}</b><i>${line}</i></span>${mark ? button(mark) : ""}</p>`;
/**
 * Index 0 is falsy, so the first name gets the yellow look of the chosen tab and the others get
 * none. To show another tab as chosen, it has to come first.
 */
const tabs = (names: readonly string[]) => side(...names.map((name, i) => button(name, i ? "" : "yellow")));
/**
 * Only the label; the control is put after it by the mock that calls this.
 */
const field = (label: string) => html`<p><i>${label}</i></p>`;

/** One screen of `onboard-all`: its title, cards from above, and what stands at the bottom. */
const screen = (title: string, cards: readonly (readonly [top: number, content: Part])[], end: Part = "") =>
  html`${bar(title)}${cards.map(([top, content]) => box(top, content, "", "card"))}${
    end ? html`<div class="side end">${end}</div>` : ""
  }`;

/**
 * The keys are the codes that the address gives as `s`. The guide checks a code against `SCREENS`
 * alone and then takes the entry here for granted, so the two tables need the same keys. Functions
 * are stored so that only the screen asked for is built.
 */
export const SCREEN_MOCKS: Record<string, () => TemplateResult> = {
  // Also shown when the address names no known code, so this key has to stay. As on the other
  // screens here, the cards get empty ids and only the bar can be found by name: a step lights a
  // card by giving its coordinates. The guide has no default hand for these screens either, so
  // their steps must bring the hand's position along. Moving a card from 290 means correcting the
  // coordinates in its steps.
  inv: () =>
    screen(
      "فاکتورها",
      [
        [184, "جستجو و فیلتر وضعیت"],
        [290, rows("فاکتور ۱۲ — باز", "فاکتور ۱۱ — تسویه")],
      ],
      [button("خروجی"), button("فاکتور جدید", "blue")],
    ),
  // The end is one template here and an array on the invoice screen; `Part` allows both.
  wrk: () =>
    screen("نیروها", [[184, rows("حسن — ۴ روز و ۷ نصفروز", "کریم — ۲ روز")]], button("نیروی جدید", "blue")),
  // With no third argument `end` is empty, and the strip at the bottom is left out altogether.
  wview: () =>
    screen("پرونده نیرو", [
      [184, html`<b>حسن</b><i>روز کامل / نصفروز / ساعتی</i>`],
      [320, side(button("ثبت حضور"), button("دستمزد"))],
      [430, rows("۲۵ شهریور — روز کامل", "۲۴ شهریور — ۳ ساعت")],
    ]),
  set: () =>
    screen("تنظیمات", [[184, rows("پشتیبانگیری", "تنظیمات فاکتور", "صفحه اصلی", "نیروها", "ظاهر و تم")]]),
  // The two spans have no content, so their size and look have to come from the style sheet.
  port: () =>
    screen(
      "نمونه کار",
      [[184, html`<div class="side tiles"><span></span><span></span></div>`]],
      button("افزودن عکس یا فیلم", "blue"),
    ),
  qa: () =>
    screen(
      "پرسش و پاسخ",
      [
        [184, "جستجو و هشتگ"],
        [290, rows("چطور فیوز را انتخاب کنم؟ #فیوز")],
      ],
      button("پرسش جدید", "blue"),
    ),
  fr: () =>
    screen("دوستان", [
      [184, "شناسه را وارد کن"],
      [290, rows("مریم — آنلاین", "علی — آفلاین")],
    ]),
  // The answer is written out by hand because `rows` can't add the class `own`, which sets it
  // apart from the message received.
  chat: () =>
    screen(
      "چت",
      [
        [
          184,
          html`<div class="talk">${rows("سلام، فردا پروژه هست؟")}<p class="entry own">بله، ساعت ۸</p></div>`,
        ],
      ],
      button("پیام، عکس، استیکر"),
    ),
  jobs: () => screen("کارها", [[184, rows("نصب تابلو — در حال انجام", "بازدید — در انتظار")]]),
  // The second card starts at 370, not at 290 as on the other screens with two cards, to leave
  // room for the `tall` block above it.
  rep: () =>
    screen("گزارش ماهانه", [
      [184, html`<div class="tall">جمع درآمد و هزینه ماه</div>`],
      [370, rows("دستمزد نیروها", "فاکتورهای باز")],
    ]),
  games: () => screen("سرگرمی", [[184, rows("بازیها", "امتیاز و رتبه")]]),
  // No look is given, so the button carries just the class `btn` and an empty addition.
  trash: () => screen("سطل زباله", [[184, rows("واریزی حذفشده", "فاکتور حذفشده")]], button("بازگرداندن")),
  wage: () =>
    screen("لیست دستمزد", [[184, rows("سیمکشی واحد", "نصب کلید و پریز")]], button("آیتم جدید", "blue")),
};

/**
 * The keys are page names, and the guide reads this table and `PAGE_STEPS` unchecked, so each
 * guide page except `onboard-all` needs an entry in both. Ids may be nested, so that a step can
 * light a whole form or one row of it. They must differ from the guide's own `spot`, `hand`,
 * `sheet`, `t`, `d` and `s`: the mock comes first in the document and would be found instead. On
 * the invoice list the chips are numbered `c0` to `c4` by position, so reordering them changes
 * what a step lights.
 */
export const PAGE_MOCKS: Record<string, () => TemplateResult> = {
  "onboard-attend": () => html`${bar("پروفایل نیرو")}
    ${box(176, person("حسن", "سیمکش"), "hero", "card")}
    ${box(300, side(pair("حضور", "۴روز ۷½"), pair("حقوق حضور", "۸۰۰٬۰۰۰"), pair("مانده", "۱٬۲۰۰٬۰۰۰")), "stats")}
    ${box(470, tabs(["حضور", "پرداخت", "اضافهکار", "تشویق", "جریمه", "کارها"]), "tabs")}
    ${box(
      620,
      html`${field("تاریخ حضور")}<div id="date">${side(button("۱۴۰۴"), button("مهر"), button("۸"))}</div>
        ${field("نحوه ثبت حضور")}<div id="mode">${tabs(["کامل / نصف روز", "ساعت شروع و پایان"])}</div>
        ${field("نوع روز")}<div id="dtype">${tabs(["روز کامل", "نصف روز"])}</div>
        <div class="side">${button("ثبت حضور", "blue", "save")}</div>`,
      "form",
      "card",
    )}`,
  "onboard-cprof": () => html`${bar("پرونده مشتری")}
    ${box(184, person("رضا احمدی", "۰۹۱۲ ۱۱۱ ۲۲۳۳"), "head", "card")}
    ${box(
      340,
      html`${side(pair("بدهکار", "۲٬۴۰۰٬۰۰۰"), pair("بستانکار", "۰"))}${side(pair("فاکتور باز", "۲"), pair("کار جاری", "۱"))}`,
      "sum",
    )}
    ${box(620, side(...["+ کار", "+ فاکتور", "+ پرداخت", "+ نوبت"].map((name) => button(name))), "qa")}
    ${box(730, tabs(["کارها", "نوبتها", "فاکتورها", "پرداختها"]), "tabs")}
    ${box(820, rows("نصب تابلو — در حال انجام", "بازدید واحد — انجامشده"), "", "card")}`,
  "onboard-cust": () => html`${bar("مشتریها", html`<span>☰</span><span class="acts">🔍 ↓↑ ☰</span>`)}
    ${box(
      190,
      [
        person("رضا احمدی", "۰۹۱۲ ۱۱۱ ۲۲۳۳", "بدهکار"),
        person("مریم کریمی", "۰۹۳۵ ۴۴۴ ۵۵۶۶", "تسویه"),
        person("علی مرادی", "۰۹۱۰ ۷۷۷ ۸۸۹۹"),
      ],
      "",
      "card",
    )}
    <div class="side low four">
      ${button("مشتری جدید", "blue")}${button("از مخاطبین", "yellow")}${button("خروجی vCard")}${button("بازگشت")}</div>
    <div class="side names">${["مشتریها", "فاکتورها", "میز کار", "سرگرمی", "نمونه کار"].map((name) => html`<span>${name}</span>`)}</div>`,
  "onboard-inv":
    () => html`${bar("فاکتورها", html`<span>☰</span><span id="acts" class="acts">⚙ 🔍 ↓↑</span>`)}
    ${box(
      190,
      side(
        ...["همه", "پرداختنشده", "جزئی", "سررسید گذشته", "تسویه شده"].map((name, i) =>
          button(name, i ? "" : "yellow", `c${i}`),
        ),
      ),
    )}
    ${box(
      360,
      [
        person("فاکتور ۱۲ — رضا احمدی", "پرداختنشده — ۲٬۴۰۰٬۰۰۰ ت"),
        person("فاکتور ۱۱ — مریم کریمی", "جزئی — مانده ۸۰۰٬۰۰۰ ت"),
        person("فاکتور ۱۰ — علی مرادی", "تسویه شده"),
      ],
      "",
      "card",
    )}
    ${low([button("فاکتور جدید", "blue p", "new"), button("بازگشت")])}`,
  "onboard-invclassic": () => html`
    <div id="bar" class="bar"><span>‹ بازگشت</span><b>فاکتورساز کلاسیک</b><span>تنظیمات</span></div>
    <div class="box paper">
      <p id="ttl"><b>فاکتور فروش ▾</b></p>
      <div id="links">${side(pair("انتخاب مشتری", "👤 طرف حساب / مشتری"), pair("بدون کار مرتبط", "کار مرتبط"))}</div>
      <div id="cols">${side(pair("نام و تلفن", "فروشنده"), pair("نام و تلفن", "خریدار"), pair("شماره / وضعیت", "تاریخ"))}</div>
      <div id="tbl">${side(...["شرح", "تعداد", "فی", "مبلغ"].map((name) => button(name)))}<p class="entry">آیتمی نیست</p></div>
      <div class="side">${button("+ افزودن آیتم جدید", "dashed", "add")}</div>
    </div>
    <div id="bb" class="side end">${button("مشاهده", "blue")}${button("ذخیره", "green")}${button("کنسل", "red")}${button("برگشت")}</div>`,
  "onboard-invmodern": () => html`
    ${bar("فاکتور جدید", html`<span>☰</span><span id="gear" class="acts">⚙</span>`)}
    ${box(184, html`<b>تیتر فاکتور ✎</b><i>تاریخ فاکتور : امروز · #۱۴۰۳</i>`, "ban", "card")}
    ${box(340, html`<b>طرف حساب</b><i>بدون طرف حساب — مشتری را انتخاب کن</i>`, "party", "card")}
    ${box(470, html`<b>کار مرتبط</b><i>بدون اتصال به کار</i>`, "job", "card")}
    ${box(600, html`<b>آیتم های فاکتور</b><i>هنوز آیتمی نیست</i>`, "items", "card")}
    ${box(780, side(button("انتخاب کالا +"), button("آیتم جدید +")), "adds")}
    ${box(880, rows("جمع — ۰ تومان", "مالیات — غیر فعال در تنظیمات", "قابل پرداخت — ۰ تومان"), "foot", "card")}
    ${box(
      1180,
      html`${side(button("ذخیره", "green"), button("مشاهده", "blue"))}${side(button("برگشت"), button("کنسل", "red"))}`,
      "acts",
    )}`,
  "onboard-invtype": () => html`<div class="box flow" style="top: 80px">
    <p>‹ بازگشت</p><h1 id="ttl">کدام فاکتورساز؟</h1>
    <p>برای شروع یک حالت را انتخاب کنید. بعداً از تنظیمات فاکتور میتوانید عوض کنید.</p>
    <div id="mod" class="card"><b>فاکتورساز مدرن</b> ${button("فعلی")}
      <p>همان سازندهای که الان دارید — آیتم، طرف حساب، قالب چاپ و بقیه امکانات.</p></div>
    <div id="cls" class="card"><b>فاکتورساز کلاسیک</b> ${button("بهتدریج")}
      <p>ظاهر کلاسیک و ساده — روی فرم چاپی مینویسید. مناسب فاکتور سنتی.</p></div>
    <p id="chk">☐ دیگر این صفحه را نمایش نده</p>
    <p><i>اگر تیک بزنید، دفعه بعد مستقیم به آخرین حالت میروید. برای تغییر دوباره: تنظیمات فاکتور.</i></p></div>`,
  "onboard-wage": () => html`${bar("لیست دستمزد")}
    ${box(176, tabs(["📋 لیست رسمی", "🗂 فضای من"]), "sp")}
    ${box(254, "لیست رسمی — فقط مشاهده · بروید «فضای من»", "ban", "note")}
    ${box(320, side(...["›", "☰", "نام ↑", "جستجو...", "☑ انتخاب"].map((name) => button(name))), "tb")}
    ${box(
      410,
      html`<div id="fold">${person("📁 سیمکشی", "۳ آیتم")}</div><div id="item">${rows("کلید تکپل — ۱۵۰٬۰۰۰ ت")}</div>
        ${rows("پریز ارتدار — ۱۸۰٬۰۰۰ ت")}`,
      "",
      "card",
    )}
    ${low([button("+ پوشه"), button("+ آیتم", "blue")], "add")}`,
  "onboard-workers": () => html`${bar("نیروهای کار")}
    ${box(186, side(pair("تعداد نیرو", "۳"), pair("جمع مانده حقوق", "۴٬۲۰۰٬۰۰۰")), "sum")}
    ${box(340, html`<i>جستجوی نام، تلفن یا تخصص...</i>`, "src", "card")}
    ${box(
      430,
      html`<div id="card">${person("حسن", "۴ روز و ۷ نصفروز و ۳ ساعت — مانده ۱٬۲۰۰٬۰۰۰")}</div>
        ${person("کریم", "۲ روز — مانده صفر")}`,
      "",
      "card",
    )}
    ${low([button("نیروی جدید", "blue", "nw"), button("افزودن خودم", "green", "me"), button("بازگشت")])}`,
};
