/*
 * Starts the screen and ties the page's back button to BackNav.
 */
import { byId } from "../../ui/dom.ts";
import "../app-mode.ts";
import { BackNav } from "../back-nav.ts";
import { startScreen } from "../screen.ts";

startScreen(() => {
  byId("privacyBack").onclick = () => BackNav.goBack();
});
