import "../core/app-mode.ts";
import { BackNav } from "./back-nav.ts";
import { startScreen } from "./screen.ts";

startScreen(() => {
  document.getElementById("privacyBack")!.onclick = () => BackNav.goBack();
});
