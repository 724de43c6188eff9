/*
 * Once the screen starts, wires the back button and renders one "coming later" notice into the
 * main area.
 */
import { render } from "lit-html";
import { BackNav } from "../shell/back-nav.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { articlesComing } from "./coming.ts";

startScreen(() => {
  byId("backButton").onclick = () => BackNav.goBack();
  render(articlesComing(), byId("mainContent"));
});
