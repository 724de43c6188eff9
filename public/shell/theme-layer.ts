/*
 * Builds the text of one style sheet from a theme's palette. themeLayer lists selectors with their
 * declarations, spelling out the longer selectors through within and inline, and important turns
 * each style into text. theme.ts puts the result into a style element and keeps the last one by
 * theme and mode, so the text must depend on these two alone. By night it also recolours elements
 * whose own style attribute names one of the listed colours.
 */
import { colourVariables, onPrimary, paletteOf } from "./palette.ts";

/**
 * Compared as plain text with the style attribute, so the spelling counts: "#111" also takes in
 * "#111827", while "#333" does not find "rgb(51, 51, 51)".
 */
const DARK_TEXTS = ["#111", "#111827", "#0f172a", "#1e293b", "#333", "#374151"];
const GREY_TEXTS = ["#666", "#6b7280", "#64748b", "#94a3b8", "#9ca3af", "#999", "#aaa"];
const WHITES = ["#fff", "#ffffff", "white", "#f8fafc", "#f2f2f2"];
/** These are also matched with a blank after the colon. */
const SPACED = ["#111", "#0f172a", "#6b7280", "#fff", "#ffffff", "#f8fafc"];

/**
 * Background first, then text. The pairs are the same in each theme, by day and by night, so the
 * two colours must be readable together.
 */
const BADGES = {
  "job-new": ["#93c5fd", "#0f172a"],
  "job-todo": ["#93c5fd", "#0f172a"],
  "job-done": ["#86efac", "#14532d"],
  "job-postponed": ["#fde047", "#713f12"],
  "job-cancelled": ["#fca5a5", "#7f1d1d"],
};

/**
 * The colours that hold on every page whatever its own styles say: they travel with the script, so that a style sheet
 * left over in a cache cannot leave a page unreadable.
 */
export function themeLayer(id: string, day: boolean): string {
  const colours = paletteOf(id, day);
  const { bg, surface, card, border, text, muted, primary, topbar, topbarFg, menu } = colours;
  const button = onPrimary(id, day);
  const box = { "background-color": card, color: text, "border-color": border };
  const line = { color: text, "border-bottom": `1px solid ${border}` };
  const active = { "background-color": primary, color: button };

  // Each declaration becomes !important, so specificity decides between these rules, then order:
  // an element with the classes "label" and "hint" is muted, because that rule stands after the
  // one for headings. ".chip.active" beats ".chip" by its second class, wherever it stands.
  const rules: [selectors: string, style: Record<string, string>][] = [
    [":root, body", colourVariables(id, day)],
    // the colour alone: the figure behind the page is the style sheet's
    ["html, body", { "background-color": bg, color: text }],

    [".header, #topBar", { background: topbar, color: topbarFg, "border-bottom": `1px solid ${border}` }],
    [
      `${within(".header, #topBar", "h1, h2, h3, .icon-btn")}, #menuButton, .daynight-btn`,
      { color: topbarFg, opacity: "1" },
    ],

    // the dimmer around a sheet stays a dimmer; the sheet in it is the surface
    [
      `.card, .panel, .list-card, .grid-card, .compact-card, .inv-card, .job-card, .job-list-item, .customer-card,
      .worker-card, .stat-card, .quick-card, .dash-card, .tool, .dash-item, .hero, .overlay, .sheet, .popup, .bulk-bar,
      .search-bar, .rep-section, .kpi, .stat, .items-wrap, .party, .sec-title, .inv-top, .sheet-top, #contextMenu,
      #bottomButtons`,
      box,
    ],

    [
      "h1, h2, h3, h4, .field-label, .label, .sec-title, .overlay-header, .party-label, .party-name",
      { color: text },
    ],
    ["small, .muted, .text-muted, .hint, .meta, .sub, .empty, .placeholder, .grid-count", { color: muted }],

    [
      "input, textarea, select, .search-bar input, .catalog-search",
      { "background-color": bg, color: text, "border-color": border },
    ],
    ["::placeholder", { color: muted, opacity: "1" }],

    ["#sideMenu", { "background-color": menu, color: text }],
    [
      within("#sideMenu", ".menu-label, .menu-parent, .menu-link, .menu-children a"),
      { color: text, "background-color": "transparent" },
    ],

    [".btn-neutral", { "background-color": bg, color: text, border: `1px solid ${border}` }],
    [".btn-primary", active],
    [
      ".chip, .tab, .tab-btn, .rep-tabs button",
      { "background-color": surface, color: text, "border-color": border },
    ],
    [".chip.active, .tab-btn.active, .tab.on, .rep-tabs button.active", active],

    [".job-card-title, .job-list-item .label, .job-list-item .label b", { color: text }],
    [".job-card-meta, .job-list-item small", { color: muted }],
    [`${within("#folderList, #itemList", ".label, .grid-label")}, .grid-label`, { color: text }],
    [within("#folderList, #itemList", "small"), { color: muted }],

    [
      `${within(".sheet-overlay", ".sheet-top, .catalog-list, .item-pick-row, .row")}, .inv-top, .party, .items-wrap,
      .item-row, .settings-row, .toggle-row, .qty-sheet-body`,
      box,
    ],
    [
      `${within(".sheet-top", ".t, .act")}, ${within(".inv-top", ".center, .save, .back")}`,
      { color: primary },
    ],
    [".catalog-item, .pick-row, .item-pick-row, .settings-row, .toggle-row", line],
    [
      within(".catalog-item, .pick-row, .item-pick-row, .settings-row, .toggle-row", ".name"),
      { color: text },
    ],
    [
      within(".catalog-item, .pick-row, .item-pick-row, .settings-row, .toggle-row", ".sub"),
      { color: muted },
    ],

    [
      `.receipt-actions, .upload-box, .file-actions, ${within("body.worker-view", ".receipt-box, .doc-box")}`,
      box,
    ],
    ["body.worker-view .stat", { "background-color": card, color: text }],
    ["body.worker-view .stat .l", { color: muted }],
    ["body.worker-view .stat .n", { color: text }],

    ...(day
      ? []
      : ([
          [inline("color", DARK_TEXTS), { color: text }],
          [inline("color", GREY_TEXTS), { color: muted }],
          [
            `${inline("background", WHITES)}, ${inline("background-color", WHITES)}`,
            { "background-color": surface, color: text },
          ],
        ] as [string, Record<string, string>][])),

    ...Object.entries(BADGES).map(([name, [background, color]]): [string, Record<string, string>] => [
      `.status-badge.${name}`,
      { "background-color": background!, color: color! },
    ]),
  ];
  // A browser drops a whole rule when one selector in its list is invalid, so a slip in a list
  // costs all its elements their colours.
  return rules.map(([selectors, style]) => `${selectors} { ${important(style)} }`).join("\n");
}

/**
 * A color of "#111" gives "color: #111 !important;". The mark lets the layer win over ordinary
 * inline styles, which beat a plain rule.
 */
const important = (style: Record<string, string>): string =>
  Object.entries(style)
    .map(([name, value]) => `${name}: ${value} !important;`)
    .join(" ");

/** Every part inside every holder. */
function within(holders: string, parts: string): string {
  // The holder is repeated for each part, since a comma in CSS starts a new selector: ".sheet-top"
  // with ".t, .act" gives ".sheet-top .t, .sheet-top .act". The split is at each comma, so neither
  // list may contain one within brackets, as in ":is(a, b)".
  return holders
    .split(",")
    .flatMap((holder) => parts.split(",").map((part) => `${holder.trim()} ${part.trim()}`))
    .join(", ");
}

/** Elements whose inline style names one of the colours for a property of its own, not as another one's ending. */
function inline(property: string, colours: string[]): string {
  // For color and "#111" the texts are "color:#111" and "color: #111"; "#333" is not in SPACED and
  // gives the first form alone.
  const texts = colours.flatMap((colour) => [
    `${property}:${colour}`,
    ...(SPACED.includes(colour) ? [`${property}: ${colour}`] : []),
  ]);
  // "background-color:#111" contains "color:#111", so a hyphen before the text rules the element
  // out; otherwise a dark background would count as dark writing.
  const own = property === "color" ? (text: string) => `:not([style*="-${text}"])` : () => "";
  return texts.map((text) => `[style*="${text}"]${own(text)}`).join(", ");
}
