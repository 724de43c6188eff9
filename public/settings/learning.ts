/*
 * Shows the help in tabs, with the content of one tab at a time. `TABS` pairs each label with a
 * function that builds its panel, and `draw` renders all the chips but calls only the chosen
 * function. A click goes through `switchLearnTab`, which draws and then writes the tab into the
 * address, where the start callback finds it again.
 */
import { html, render } from "lit-html";
import { publish } from "../common/publish.ts";
import { BackNav } from "../shell/back-nav.ts";
import { pageAddress } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { PelmaroTourCatalog, PelmaroTourReplay } from "../shell/tour/catalogue.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { articlesComing, coming } from "./coming.ts";

/** The help that the application holds: its tours, and the way to the questions and answers. */

const guide = () => html`<section class="card">
  <h2>آموزش استفاده از اپ</h2>
  <p class="muted">راهنمای تصویری هر بخش. هر زمان خواستی دوباره ببین.</p>
  <div id="tourLearnBox">${PelmaroTourCatalog.map(
    ({ group, items }) => html`<h3>${group}</h3>
      <div class="stack">${items.map(
        ({ title, href }) => html`<button class="btn-neutral" type="button" data-tour-href=${href}
          @click=${() => PelmaroTourReplay(href)}>${title}</button>`,
      )}</div>`,
  )}</div></section>`;

const questions = () => html`<section class="card">
  <h2>پرسش و پاسخ</h2>
  <p>سوالهای پرتکرار و پاسخ همکاران در این بخش جمع میشود.</p>
  <p class="muted">فعلاً میتوانید صفحه پرسش و پاسخ را باز کنید؛ محتوای تخصصیتر بهتدریج کامل میشود.</p>
  <a class="btn-primary wide" href=${pageAddress("qa")}>ورود به پرسش و پاسخ</a></section>`;

/**
 * A key is also the `tab` value in the address and the end of the panel's id, so renaming one
 * breaks links to it. The order here is the order of the chips.
 */
const TABS: Record<string, { label: string; content(): unknown }> = {
  guide: { label: "آموزش استفاده از اپ", content: guide },
  articles: { label: "مقالهها", content: articlesComing },
  qa: { label: "پرسش و پاسخ", content: questions },
  pro: {
    label: "آموزش تخصصی",
    content: () =>
      coming(
        "آموزش تخصصی بهزودی",
        "ویدیو و نکات فنی تخصصی برای استادکارها در نسخههای بعدی اینجا منتشر میشود.",
      ),
  },
};

/**
 * `chosen` has to be a key of `TABS`, as the lookup isn't checked here.
 */
function draw(chosen: string): void {
  render(
    html`<div class="chips" role="tablist">${Object.entries(TABS).map(
      ([
        id,
        { label },
      ]) => html`<button class="chip learn-tab ${id === chosen ? "active on" : ""}" type="button"
        role="tab" aria-selected=${id === chosen} data-tab=${id} @click=${() => switchLearnTab(id)}>${label}</button>`,
    )}</div>
    <div id="panel-${chosen}" class="learn-panel on">${TABS[chosen]!.content()}</div>`,
    byId("mainContent"),
  );
}

/** The address keeps the tab: a reload shows it again. */
function switchLearnTab(id: string): void {
  draw(id);
  // Replacing adds no history entry, so going back leaves the page and doesn't step through the
  // tabs.
  history.replaceState(null, "", pageAddress("learning", { tab: id }));
}

startScreen(() => {
  publish("PelmaroTourCatalog", PelmaroTourCatalog);
  publish("PelmaroTourReplay", PelmaroTourReplay);
  byId("backButton").onclick = () => BackNav.goBack();
  const address = new URLSearchParams(location.search);
  // The callback reads the address when it is called, so it sees the tab written last.
  const asked =
    keepPlace("tab", () => new URLSearchParams(location.search).get("tab")) ?? address.get("tab") ?? "";
  // An unknown or absent tab shows the guide and leaves the address as it is.
  if (Object.hasOwn(TABS, asked)) switchLearnTab(asked);
  else draw("guide");
});
