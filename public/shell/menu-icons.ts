/*
 * Holds the drawings as lit-html fragments in a record keyed by name; the icon strings of the menu
 * table are such keys. A fragment has shapes but no svg element around them, so whatever renders
 * it has to supply that element. Shapes that are shared stand first as constants, because the
 * record reads them while the module loads.
 */
import { svg, type TemplateResult } from "lit-html";

/**
 * The shoulders are a half circle of radius 8 around (12, 21): their top is at 13, one unit below
 * the head, which ends at 12.
 */
const PERSON = svg`<circle cx="12" cy="8" r="4"/><path d="M4 21a8 8 0 0 1 16 0"/>`;
/**
 * Drawn for both workers and friends, so a change here alters two menu rows.
 */
const PEOPLE = svg`<circle cx="9" cy="8" r="3.5"/><path d="M2.5 20a6.5 6.5 0 0 1 13 0M16 4.8a3.5 3.5 0 0 1 0 6.4M18 14.2a6.5 6.5 0 0 1 3.5 5.8"/>`;
/**
 * The frame is open on its left, where the arrows of login and logout pass through.
 */
const DOOR = svg`<path d="M13 4h5a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-5"/>`;

/** Line drawings on a square of 24, in the colour of the text beside them. */
export const MenuIcons: Record<string, TemplateResult> = {
  dash: svg`<rect x="3.5" y="3.5" width="7" height="7" rx="1.5"/><rect x="13.5" y="3.5" width="7" height="7" rx="1.5"/><rect x="3.5" y="13.5" width="7" height="7" rx="1.5"/><rect x="13.5" y="13.5" width="7" height="7" rx="1.5"/>`,
  wage: svg`<rect x="2.5" y="6" width="19" height="12" rx="2"/><path d="M2.5 10h3M18.5 14h3"/><circle cx="12" cy="12" r="2.6"/>`,
  workers: PEOPLE,
  friends: PEOPLE,
  jobs: svg`<path d="M14.7 6.3a4.5 4.5 0 0 1 5.6-2.1l-3 3 .6 2.2 2.2.6 1.4-1.4a4.5 4.5 0 0 1-6.2 4.7L8 20.6a2.3 2.3 0 0 1-3.3-3.3l7.3-7.3a4.5 4.5 0 0 1 2.7-3.7z"/>`,
  invoice: svg`<path d="M14 3H7a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8zM14 3v5h5M9 12.5h6M9 16.5h6"/>`,
  customers: PERSON,
  contracts: svg`<path d="M14 3H7a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8zM14 3v5h5M9 15l2 2 4-4"/>`,
  learn: svg`<path d="M12 6.5C10 5 7 4.5 3 4.5V18c4 0 7 .5 9 2 2-1.5 5-2 9-2V4.5c-4 0-7 .5-9 2zM12 6.5V20"/>`,
  report: svg`<path d="M5 20v-7M12 20V4M19 20v-11"/>`,
  delete: svg`<path d="M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13M10 11v5M14 11v5"/>`,
  settings: svg`<circle cx="12" cy="12" r="3.5"/><path d="M12 2.5v3M12 18.5v3M2.5 12h3M18.5 12h3M5.3 5.3l2.1 2.1M16.6 16.6l2.1 2.1M5.3 18.7l2.1-2.1M16.6 7.4l2.1-2.1"/>`,
  privacy: svg`<path d="M12 3l7.5 2.7V11c0 5-3.2 8.5-7.5 10-4.3-1.5-7.5-5-7.5-10V5.7z"/>`,
  about: svg`<circle cx="12" cy="12" r="9"/><path d="M12 11v5.5M12 7.5v.1"/>`,
  contact: svg`<path d="M5 3.5h3.5l1.7 4.5-2.2 1.6a12 12 0 0 0 6.4 6.4l1.6-2.2 4.5 1.7V19a1.8 1.8 0 0 1-1.9 1.8A16 16 0 0 1 3.2 5.4 1.8 1.8 0 0 1 5 3.5z"/>`,
  login: svg`${DOOR}<path d="M3 12h11M10 8l4 4-4 4"/>`,
  logout: svg`${DOOR}<path d="M14 12H3M7 8l-4 4 4 4"/>`,
};
