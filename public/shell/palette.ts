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
const MENU_HEADERS: Record<ThemeId, { night: string[]; day: string[] }> = {
  pro: { night: ["#1a2538", "#0f172a", "#f5c400"], day: ["#1d4ed8", "#2563eb", "#fff"] },
  neon: { night: ["#1e1033", "#0f172a", "#e9d5ff"], day: ["#7c3aed", "#a855f7", "#fff"] },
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

/** The style sheet's share: it colours a page before any script runs, from the marks on its root element. */
export function paletteSheet(): string {
  return THEMES.flatMap((id) =>
    (["night", "day"] as const).map((mode) => {
      const [from, to, text] = MENU_HEADERS[id][mode];
      const variables = {
        ...colourVariables(id, mode === "day"),
        "--menu-header": `linear-gradient(135deg, ${from}, ${to})`,
        "--menu-header-fg": text,
        "color-scheme": mode === "day" ? "light" : "dark",
      };
      const start = id === "pro" && mode === "night" ? ":root, " : "";
      const body = Object.entries(variables).map(([name, value]) => `${name}: ${value};`);
      return `${start}:root.theme-${id}.mode-${mode} { ${body.join(" ")} }`;
    }),
  ).join("\n");
}
