/** An element that the page is known to have. */
export const byId = <E extends HTMLElement = HTMLElement>(id: string): E => document.getElementById(id) as E;

/** What stands in the field that an event comes from. */
export const typedIn = (event: Event): string => (event.target as HTMLInputElement).value;

export const isTicked = (event: Event): boolean => (event.target as HTMLInputElement).checked;

/** Puts another text into the field that is typed in, the caret staying where it was. */
export function rewriteTyped(input: HTMLInputElement, text: string): void {
  const { value, selectionStart } = input;
  if (text === value) return;
  input.value = text;
  const caret = Math.max(0, (selectionStart ?? value.length) + text.length - value.length);
  input.setSelectionRange(caret, caret);
}
