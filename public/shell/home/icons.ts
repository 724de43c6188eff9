/*
 * Builds a table of drawings that other code looks up by name and renders into elements of the
 * page. Most entries are line drawings that one helper wraps in a 24 by 24 frame with a stroke of
 * 1.8 unless another is given; the tower brings its own frame. The entries are lit templates, not
 * nodes, so one entry can be rendered in many places at once. Inner shapes use the svg tag,
 * because lit would otherwise create them as HTML elements, which draw nothing.
 */
import { html, svg, type TemplateResult } from "lit-html";
import { publish } from "../../common/publish.ts";
import { MenuIcons } from "../menu-icons.ts";

/** The pictures of the home screen: outlines in the colour of the text around them. */

const icon = (drawing: TemplateResult | undefined, stroke = 1.8) =>
  html`<svg
    viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width=${stroke}
    stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"
  >${drawing}</svg>`;

/**
 * Used twice in the table, as bolt with the default stroke and as today with the thinner 1.6.
 */
const BOLT = svg`<path d="M13 2.5 5 13.5h6l-1 8 8-11h-6z"/>`;

/** A lattice pylon: legs with their bracing, two cross arms, and an insulator under each arm's end. */
const PYLON = svg`
  <path d="M20 150 34 62 37 10l3-6 3 6 3 52 14 88M20 150l36-24-29-22 22-22-15-20h12L31 82l22 22-29 22 36 24M34 62l11-17-9-17 7-18M46 62 35 45l9-17-7-18"/>
  <path d="M37 18 12 26l24 2M43 18l25 8-24 2M36 40 4 48l31 2M44 40l32 8-31 2"/>
  <path class="insulators" d="M12 27v7M68 27v7M4 49v7M76 49v7"/>`;

/**
 * The wires are drawn in the outer coordinates and meet the lower ends of the insulators, so they
 * must be redrawn when a pylon's transform changes. The near pylon's upper right insulator ends at
 * 68,34; moved by 14,26 that is 82,60, where a wire starts. The far one's upper left ends at
 * 12,34; scaled by .62 and moved by 150,70 that is about 157,91, where the same wire arrives.
 */
const TOWER = html`<svg class="tower" viewBox="0 0 220 180" fill="none" stroke="currentColor" aria-hidden="true">
  <g class="far" transform="translate(150 70) scale(.62)">${PYLON}</g>
  <path class="wires" d="M0 70q14 0 26-10M0 90q10 0 18-8M82 60q38 40 75 31M90 82q30 34 62 23M192 91q14 8 28 8M197 105q12 6 23 6"/>
  <g class="near" transform="translate(14 26)">${PYLON}</g>
</svg><i class="spark"></i><i class="spark second"></i>`;

/**
 * The keys are what data-icon attributes and the icon fields of cards and tools hold, so renaming
 * one here leaves those places without their picture.
 */
export const DashIcons: Record<string, TemplateResult> = {
  bolt: icon(BOLT),
  pending: icon(svg`<circle cx="12" cy="12" r="9"/><path d="M12 6.5V12l3.5 2.5"/>`, 1.6),
  inprogress: icon(svg`<circle cx="12" cy="12" r="9"/><path d="M10 8.2v7.6l6-3.8z"/>`, 1.6),
  wage: icon(
    svg`<path d="M3 18V6.5A1.5 1.5 0 0 1 4.5 5H9l2 2.5h8.5A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18zM12 10.5v6M9 13.5h6"/>`,
    1.6,
  ),
  today: icon(BOLT, 1.6),
  post: icon(svg`<path d="M12 3.5 2.5 20h19zM12 9.5v5M12 17.3v.1"/>`, 1.6),
  invoice: icon(
    svg`<path d="M5.5 3h13v18l-2.2-1.6-2.1 1.6-2.2-1.6L9.8 21l-2.1-1.6L5.5 21zM9 8h6M9 12h6"/>`,
    1.6,
  ),
  wrench: icon(
    svg`<path d="M20.5 7.5a5 5 0 0 1-6.7 5.6l-6.5 6.5a2 2 0 0 1-2.9-2.9l6.5-6.5a5 5 0 0 1 5.6-6.7l-2.8 2.8.6 2.8 2.8.6z"/>`,
  ),
  user: icon(MenuIcons.customers),
  wallet: icon(
    svg`<path d="M18 7V5a1.5 1.5 0 0 0-1.5-1.5H5.5a2 2 0 0 0 0 4H19A1.5 1.5 0 0 1 20.5 9v10a1.5 1.5 0 0 1-1.5 1.5H5.5a2 2 0 0 1-2-2v-13"/><path d="M20.5 11.5h-4a2 2 0 0 0 0 5h4"/>`,
  ),
  hardhat: icon(svg`<path d="M2.5 18h19M4.5 18v-3a7.5 7.5 0 0 1 15 0v3M9.5 12V6.5h5V12"/>`),
  camera: icon(
    svg`<path d="M3 8.5A1.5 1.5 0 0 1 4.5 7H7.5l1.5-2.5h6L16.5 7h3A1.5 1.5 0 0 1 21 8.5V18a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18z"/><circle cx="12" cy="13" r="3.5"/>`,
  ),
  users: icon(
    svg`<circle cx="7.5" cy="8.5" r="3"/><circle cx="16.5" cy="8.5" r="3"/><path d="M2 19.5a5.5 5.5 0 0 1 10 0 5.5 5.5 0 0 1 10 0"/>`,
  ),
  friends: icon(MenuIcons.friends),
  chat: icon(
    svg`<path d="M20.5 11.5a8 8 0 0 1-8.5 7.5 9.5 9.5 0 0 1-3.3-.6L4 20l1.3-3.8a7 7 0 0 1-1.8-4.7A8 8 0 0 1 12 4a8 8 0 0 1 8.5 7.5zM8.5 10h7M8.5 13.5h4"/>`,
  ),
  jobs: icon(MenuIcons.jobs),
  contracts: icon(MenuIcons.contracts),
  articles: icon(svg`<path d="M5 19.5V5A2 2 0 0 1 7 3h12v14.5H7a2 2 0 0 0 0 4h12v-4M9 7.5h6M9 11h4"/>`),
  learning: icon(svg`<path d="M12 4.5 1.5 9.5 12 14.5l10.5-5zM6 12v4.5c3.5 3 8.5 3 12 0V12M22.5 9.5V16"/>`),
  sun: icon(
    svg`<circle cx="12" cy="12" r="4"/><path d="M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4M17.3 17.3l1.4 1.4M5.3 18.7l1.4-1.4M17.3 6.7l1.4-1.4"/>`,
  ),
  moon: icon(svg`<path d="M20 14.5A8.5 8.5 0 0 1 9.5 4a8.5 8.5 0 1 0 10.5 10.5z"/>`),
  tower: TOWER,
};

publish("DashIcons", DashIcons);
