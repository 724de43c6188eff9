import { onDemand } from "../../common/on-demand.ts";

/** The sheets and the saving: a bundle of their own, which arrives once the invoice stands. */

type Sheets = typeof import("./sheets.ts");
let ready: Sheets | undefined;

export const loadSheets = onDemand(async () => {
  ready = await import("./sheets.ts");
  return ready;
});

/** An action that needs them; it waits only while they are still on their way. */
export const withSheets = (act: (sheets: Sheets) => void) => () =>
  ready ? act(ready) : loadSheets().then(act);
