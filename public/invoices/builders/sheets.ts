export { openCatalog } from "./catalogue-sheet.ts";
export { editTitle } from "./header-sheet.ts";
export { clearJobLink, openJobLinkSheet } from "./job-sheet.ts";
export { editItem, openNewItem } from "./line-sheet.ts";
export { openParty } from "./party-sheet.ts";
export { openSaveMenu } from "./save-sheet.ts";
