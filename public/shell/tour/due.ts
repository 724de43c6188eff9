import { getText } from "../../common/texts.ts";
import { currentPage, PAGES } from "../pages.ts";

const FORCE = "pelmaro_tour_force";
/** The page stands by then. */
const AFTER_MS = 400;

/** Shows the page's tour, unless the user has put it away; the learning screen asks for it all the same. */
export function startTour(): void {
  const page = currentPage();
  const key = PAGES[page].tour;
  if (!key) return;
  const isAsked = new URLSearchParams(location.search).get("tour") === "1";
  if (!takeForce(page, key) && !isAsked && getText(key) === "done") return;
  setTimeout(() => {
    document.head.append(Object.assign(document.createElement("script"), { src: "tour.js" }));
  }, AFTER_MS);
}

/** Asked for in this session, whatever the address says; taken once. */
function takeForce(...names: string[]): boolean {
  try {
    const wanted = sessionStorage.getItem(FORCE) ?? "";
    const isOurs = ["1", ...names].includes(wanted.replace(/\.html$/, ""));
    if (isOurs) sessionStorage.removeItem(FORCE);
    return isOurs;
  } catch {
    return false;
  }
}
