/*
 * Starts the page's screen, with showSupport as its only own step.
 */
import { startScreen } from "../screen.ts";
import { showSupport } from "../support.ts";

startScreen(showSupport);
