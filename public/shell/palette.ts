/** The colours of the three themes by night and by day. A theme is its palette. */

export const THEMES = ["pro", "neon", "ocean"] as const;
export type ThemeId = (typeof THEMES)[number];

export interface Palette {
  bg: string;
  surface: string;
  card: string;
  border: string;
  text: string;
  muted: string;
  primary: string;
  accent: string;
  topbar: string;
  topbarFg: string;
  menu: string;
  danger: string;
  success: string;
}

const FIELDS = [
  "bg",
  "surface",
  "card",
  "border",
  "text",
  "muted",
  "primary",
  "accent",
  "topbar",
  "topbarFg",
  "menu",
  "danger",
  "success",
] as const satisfies readonly (keyof Palette)[];

const palette = (colours: string): Palette =>
  Object.fromEntries(colours.split(" ").map((colour, i) => [FIELDS[i], colour])) as unknown as Palette;

export const PALETTES: Record<ThemeId, { night: Palette; day: Palette }> = {
  pro: {
    night: palette(
      "#0e1624 #1a2538 #1e2b40 rgba(245,196,0,.3) #f5f7fb #c5d0e0 #f5c400 #f5c400 rgba(12,18,30,.98) #f5c400 #121c2e #ff6b6b #3ddc97",
    ),
    day: palette(
      "#e8eef8 #ffffff #ffffff rgba(37,99,235,.14) #152033 #475569 #1d4ed8 #1d4ed8 rgba(238,242,255,.98) #1d4ed8 #f8fafc #e11d48 #059669",
    ),
  },
  neon: {
    night: palette(
      "#0a0a12 #16122a #1a1535 rgba(168,85,247,.35) #faf8ff #d4c8f0 #a855f7 #22d3ee rgba(10,10,18,.98) #22d3ee #12101c #f472b6 #4ade80",
    ),
    day: palette(
      "#f5f3ff #ffffff #ffffff rgba(168,85,247,.18) #1e1033 #4b5563 #6d28d9 #0e7490 rgba(250,245,255,.98) #5b21b6 #faf5ff #e11d48 #059669",
    ),
  },
  ocean: {
    night: palette(
      "#0b1c2c #0f2940 #13334d rgba(14,165,233,.35) #f0f9ff #b8d4e8 #38bdf8 #2dd4bf rgba(11,28,44,.98) #7dd3fc #0f2940 #fb7185 #2dd4bf",
    ),
    day: palette(
      "#eef6f8 #ffffff #ffffff rgba(14,116,144,.14) #0f2940 #475569 #0e7490 #0d9488 rgba(240,253,250,.98) #0e7490 #f0fdfa #e11d48 #059669",
    ),
  },
};

/** The side menu's header, which only the style sheet colours: two ends of a gradient, and the text. */
type Ends = [from: string, to: string, text: string];
const MENU_HEADERS: Record<ThemeId, { night: Ends; day: Ends }> = {
  pro: { night: ["#1a2538", "#0f172a", "#f5c400"], day: ["#1d4ed8", "#2563eb", "#ffffff"] },
  neon: { night: ["#1e1033", "#0f172a", "#e9d5ff"], day: ["#7c3aed", "#a855f7", "#ffffff"] },
  ocean: { night: ["#0c4a6e", "#0e7490", "#e0f2fe"], day: ["#0c4a6e", "#0e7490", "#e0f2fe"] },
};

export const paletteOf = (id: string, day: boolean): Palette =>
  (PALETTES[id as ThemeId] ?? PALETTES.pro)[day ? "day" : "night"];

/** Text on primary-coloured buttons and active chips: dark on the yellow, white on every other colour. */
export const onPrimary = (id: string, day: boolean): string => (id === "pro" && !day ? "#0b1220" : "#ffffff");

/** The names under which style sheets use a palette. */
export function colourVariables(id: string, day: boolean): Record<string, string> {
  const colours = paletteOf(id, day);
  return {
    "--bg": colours.bg,
    "--surface": colours.surface,
    "--card-bg": colours.card,
    "--border": colours.border,
    "--text": colours.text,
    "--text-muted": colours.muted,
    "--primary": colours.primary,
    "--primary-dark": colours.primary,
    "--accent": colours.accent,
    "--danger": colours.danger,
    "--success": colours.success,
    "--topbar-bg": colours.topbar,
    "--topbar-fg": colours.topbarFg,
    "--menu-bg": colours.menu,
    "--on-primary": onPrimary(id, day),
  };
}

/** What is read in passing, in the sun, by a tired eye. */
const LEAST_CONTRAST = 4.5;

const parts = (colour: string): number[] =>
  colour.startsWith("#")
    ? [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16))
    : colour
        .match(/[\d.]+/g)!
        .slice(0, 3)
        .map(Number);

const mixed = (colour: string, other: string, share: number): string => {
  const others = parts(other);
  const both = parts(colour).map((part, i) => Math.round(part * (1 - share) + others[i]! * share));
  return `#${both.map((part) => part.toString(16).padStart(2, "0")).join("")}`;
};

function lightness(colour: string): number {
  const [red, green, blue] = parts(colour).map((part) =>
    part <= 10 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4,
  );
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

export function contrast(one: string, other: string): number {
  const [dark, light] = [lightness(one), lightness(other)].sort((a, b) => a - b);
  return (light! + 0.05) / (dark! + 0.05);
}

/** The first of the hundredth parts of the way with which it can be read. */
const least = (isReadable: (share: number) => boolean): number => {
  let percent = 0;
  while (percent < 100 && !isReadable(percent / 100)) percent++;
  return percent / 100;
};

/** A colour as text: as near to itself as can be read on every surface of its palette. */
function asText(colour: string, { bg, surface, card, menu, text }: Palette): string {
  const shaded = (share: number) => mixed(colour, text, share);
  return shaded(
    least((share) =>
      [bg, surface, card, menu].every((ground) => contrast(shaded(share), ground) >= LEAST_CONTRAST),
    ),
  );
}

/** The dark layer that a fill, or every colour of one, needs below its text. */
function veil(text: string, ...fills: string[]): string {
  const isReadable = (share: number) =>
    fills.every((fill) => contrast(mixed(fill, "#000000", share), text) >= LEAST_CONTRAST);
  const shade = `rgba(0, 0, 0, ${least(isReadable)})`;
  return isReadable(0) ? "none" : `linear-gradient(${shade}, ${shade})`;
}

/** The theme's colours as text and as fills under text; the plain ones are for lines, marks and pictures. */
export function readableColours(id: ThemeId, day: boolean): Record<string, string> {
  const colours = paletteOf(id, day);
  const { primary, accent, danger, success } = colours;
  const [from, to, headerText] = MENU_HEADERS[id][day ? "day" : "night"];
  const onAccent = day ? "#ffffff" : "#0b1220";
  return {
    "--primary-text": asText(primary, colours),
    "--accent-text": asText(accent, colours),
    "--danger-text": asText(danger, colours),
    "--success-text": asText(success, colours),
    "--primary-fill": `${veil(onPrimary(id, day), primary)} ${primary}`,
    "--accent-fill": `${veil(onAccent, accent)} ${accent}`,
    "--on-accent": onAccent,
    "--menu-header": `${veil(headerText, from, to)}, linear-gradient(135deg, ${from}, ${to})`,
    "--menu-header-fg": headerText,
  };
}

/** The style sheet's share: it colours a page before any script runs, from the marks on its root element. */
export function paletteSheet(): string {
  return THEMES.flatMap((id) =>
    (["night", "day"] as const).map((mode) => {
      const variables = {
        ...colourVariables(id, mode === "day"),
        ...readableColours(id, mode === "day"),
        "color-scheme": mode === "day" ? "light" : "dark",
      };
      const start = id === "pro" && mode === "night" ? ":root, " : "";
      const body = Object.entries(variables).map(([name, value]) => `${name}: ${value};`);
      return `${start}:root.theme-${id}.mode-${mode} { ${body.join(" ")} }`;
    }),
  ).join("\n");
}
