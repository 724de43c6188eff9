/*
 * Starts the privacy page and sends its back button through BackNav.
 */
import { byId } from "../common/dom.ts";
import "../core/app-mode.ts";
import { BackNav } from "./back-nav.ts";
import { startScreen } from "./screen.ts";

startScreen(() => {
  byId("privacyBack").onclick = () => BackNav.goBack();
});
