/*
 * Draws the chosen shortcuts into the toolbox, or a hint when there are none, and does nothing on
 * a page without that box.
 */
import { html, nothing, render } from "lit-html";
import { publish } from "../../common/publish.ts";
import { paintIcons } from "./dash-theme.ts";
import { chosenTools, type DashTool, toolTarget } from "./tools.ts";

export function renderDashToolbox(): void {
  const box = document.getElementById("dashToolbox");
  if (!box) return;
  const tools = chosenTools();
  render(
    tools.length
      ? tools.map(cell)
      : html`<p class="empty">ابزاری انتخاب نشده — از تنظیمات پنل اضافه کنید</p>`,
    box,
  );
  // Has to follow the render: the cells only name their icons.
  paintIcons();
}

function cell({ id, href, label, icon, face }: DashTool) {
  // A page name gains its ending, "jobs?open=3" becoming "jobs.html?open=3"; an address that is
  // neither page nor web becomes "#".
  const target = toolTarget(String(href));
  // a page outside opens beside the application, which has no way back from it
  const outside = /^http/i.test(target);
  return html`<a
    class="dash-tool" href=${target}
    target=${outside ? "_blank" : nothing} rel=${outside ? "noopener" : nothing}
  ><span class=${`tool-face ${face || "tf-wage"}`} data-icon=${icon || "wrench"}></span><span>${label || id}</span></a>`;
}

publish("renderDashToolbox", renderDashToolbox);
