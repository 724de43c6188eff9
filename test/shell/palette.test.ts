/*
 * Computes contrast ratios for each theme by day and by night, taking the colours from the palette
 * and from the derived CSS variables. Fills are first broken into their single colours by seen,
 * and then text, bars and buttons all pass through one loop.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  contrast,
  onPrimary,
  PALETTES,
  readableColours,
  THEMES,
  type ThemeId,
} from "../../public/shell/palette.ts";

/** The colours that a fill ends up as: below its veil, where it has one. */
function seen(fill: string): string[] {
  // Without a veil the share is 0 and the colours stay as they are. Under a veil of 0.2, #ff8000
  // becomes rgb(204, 102.4, 0). A fill must hold at least one six-digit colour, or the match is
  // null and the test throws.
  const [, share = 0] = /rgba\(0, 0, 0, ([\d.]+)\)/.exec(fill) ?? [];
  return fill.match(/#\w{6}/g)!.map((colour) => {
    const parts = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) * (1 - Number(share)));
    return `rgb(${parts.join(", ")})`;
  });
}

test("text can be read on every surface and every filled button of the six looks", () => {
  assert.equal(contrast("#000000", "#ffffff"), 21);
  assert.equal(contrast("#38bdf8", "#ffffff").toFixed(2), "2.14");
  const looks = THEMES.flatMap((id) => [true, false].map((day): [ThemeId, boolean] => [id, day]));
  for (const [id, day] of looks) {
    const { bg, surface, card, menu, text, muted, topbar, topbarFg, primary } =
      PALETTES[id][day ? "day" : "night"];
    const own = readableColours(id, day);
    const texts = Object.entries(own).filter(([name]) => name.endsWith("-text"));
    // Guards the filter by name: if the variables were renamed, the loop would otherwise quietly
    // check fewer pairs.
    assert.equal(texts.length, 4);
    const pairs = [
      ...[["text", text], ["muted", muted], ...texts].flatMap(([name, colour]) =>
        [bg, surface, card, menu].map((ground) => [name, colour, ground]),
      ),
      ["top bar", topbarFg, topbar],
      ["current tab", primary, surface],
      ...seen(own["--primary-fill"]!).map((fill) => ["button", onPrimary(id, day), fill]),
      ...seen(own["--accent-fill"]!).map((fill) => ["chosen day", own["--on-accent"], fill]),
      ...seen(own["--menu-header"]!).map((fill) => ["menu's head", own["--menu-header-fg"], fill]),
    ] as [string, string, string][];
    for (const [name, colour, ground] of pairs) {
      const ratio = contrast(colour, ground);
      // 4.5 is the usual WCAG minimum for normal text. Each colour of a gradient has to reach it
      // alone.
      assert.ok(ratio >= 4.5, `${id} by ${day ? "day" : "night"}, ${name}: ${colour} on ${ground}, ${ratio}`);
    }
  }
});
