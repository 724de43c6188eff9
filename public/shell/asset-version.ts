/** Names the web folder's assets as a whole; on every phone a new text makes one page load anew. */
export const ASSET_VERSION = "20260907a";
