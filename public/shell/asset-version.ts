/** Names the web folder's assets as a whole; a new text makes every phone fetch them anew, once. */
export const ASSET_VERSION = "20260907a";
