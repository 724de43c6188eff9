import { isPage, PAGES, type PageEntry } from "./pages.ts";

/** The list of visited screens, each as its file's name, the newest last. */

const MOST = 40;
export const HOME = "app.html";

const entryOf = (screen: string): PageEntry | undefined => {
  const name = screen.replace(/\.html$/i, "");
  return isPage(name) ? PAGES[name] : undefined;
};
/** False for what another version may have left in the list. */
export const isScreen = (entry: unknown): entry is string =>
  typeof entry === "string" && /\.html$/i.test(entry) && !!entryOf(entry);

const isTransient = (screen: string): boolean => !!entryOf(screen)?.transient;

export const parentOf = (screen: string): string => `${entryOf(screen)?.parent ?? "app"}.html`;

/** The list with this screen on top; a return to an earlier screen forgets what came after it. */
export function visit(stack: readonly string[], screen: string): string[] {
  const at = stack.lastIndexOf(screen);
  return (at < 0 ? [...stack, screen] : stack.slice(0, at + 1)).slice(-MOST);
}

/** Where back leads from a screen, and the list that is left. Forms are passed over. */
export function stepBack(
  visited: readonly string[],
  screen: string,
  parent = parentOf(screen),
): { target: string; stack: string[] } {
  const stack = [...visited];
  const top = () => stack.at(-1) ?? "";
  while (top() !== screen && isTransient(top())) stack.pop();
  if (top() === screen) stack.pop();
  while (isTransient(top())) stack.pop();
  if (top() && top() !== screen) return { target: top(), stack };
  if (parent === HOME) return { target: HOME, stack: [HOME] };
  return { target: parent, stack: stack.includes(parent) ? stack : [...stack, parent] };
}
