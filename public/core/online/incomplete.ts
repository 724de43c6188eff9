/** Set on a new phone that the backup slot has filled, until its user has read what only the full backup brings. */
export const INCOMPLETE = "pelmaro_phone_incomplete";
