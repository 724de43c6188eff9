import { ASSET_VERSION } from "../public/shell/asset-version.ts";
import { PAGES, type PageEntry } from "../public/shell/pages.ts";

/** What a phone holds that has been in use: nothing greets its user, asks for permissions or reloads the page. */
export const VISITED: Readonly<Record<string, string>> = {
  pelmaro_asset_ver: ASSET_VERSION,
  pelmaro_perms_asked: "1",
  pelmaro_folders_ok: "1",
  invoiceBuilderChooserHide: "1",
  ...Object.fromEntries(
    Object.values<PageEntry>(PAGES).flatMap(({ tour }) => (tour ? [[tour, "done"]] : [])),
  ),
};
