/** The sheets and the saving: a bundle of their own, which arrives once the invoice stands. */

type Sheets = typeof import("./sheets.ts");
let loaded: Sheets | undefined;

export const loadSheets = async (): Promise<Sheets> => (loaded ??= await import("./sheets.ts"));

/** An action that needs them; it waits only while they are still on their way. */
export const withSheets = (act: (sheets: Sheets) => void) => () =>
  loaded ? act(loaded) : loadSheets().then(act);
