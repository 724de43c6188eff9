/*
 * Forwards to the catalogue page with the stored folder and space; any space but "mine" counts as
 * "main", and favourites become no folder.
 */
import { getText } from "../common/texts.ts";
import { FAVORITES } from "../core/catalogue/entries.ts";
import { replacePage } from "../shell/links.ts";

/** An older address of the open folder. */
const space = (getText("openFolderSpace") || getText("wageSpace")) === "mine" ? "mine" : "main";
const folder = getText("openFolder");
replacePage("category_manager", { space, folder: folder === FAVORITES ? "" : folder });
