import { publish } from "../../common/publish.ts";
import { byId } from "../../ui/dom.ts";
import { openPage } from "../links.ts";
import { startScreen } from "../screen.ts";
import { showSupport } from "../support.ts";

/** Back to wherever the user came from; opened on its own, the page leads to the home screen. */
function contactGoBack(): void {
  if (history.length > 1) history.back();
  else openPage("app");
}

publish("contactGoBack", contactGoBack);

startScreen(() => {
  showSupport();
  for (const id of ["contactBackTop", "contactBack"]) {
    byId(id).onclick = contactGoBack;
  }
});
