import { closeButton, listSheet, type Sheet } from "../../ui/drawn-sheet.ts";

/** One of the profile's lists over the page, with nothing to do at its end but to close it. */
export const panel = (id: string, title: string, body: () => unknown): Sheet =>
  listSheet(id, () => ({ title, body: body(), actions: closeButton() }));
