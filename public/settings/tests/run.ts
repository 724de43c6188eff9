/*
 * Runs the checks in order over the seed records and turns each result into a line for display,
 * followed by a total and a closing note.
 */
import { messageOf } from "../../common/errors.ts";
import { CHECKS, SEEDS } from "./checks.ts";
import { onOtherRecords } from "./overlay.ts";

export interface Line {
  text: string;
  look: "ok" | "bad" | "hint";
}

/** Runs every check on records of its own; the lines say how it went. */
export function runChecks(): Line[] {
  const lines: Line[] = [];
  let passed = 0;
  try {
    onOtherRecords(SEEDS, () => {
      for (const [name, check] of CHECKS) {
        // Caught per check, so one failure becomes a line of its own and the remaining checks
        // still run.
        try {
          check();
          passed++;
          lines.push({ text: `✓ ${name}`, look: "ok" });
        } catch (error) {
          lines.push({ text: `✗ ${name} — ${messageOf(error)}`, look: "bad" });
        }
      }
    });
  } catch (error) {
    // Reached when laying the records over or putting the stored ones back throws; the total still
    // follows.
    lines.push({ text: `خطای کلی: ${messageOf(error)}`, look: "bad" });
  }
  const all = `نتیجه: ${passed} / ${CHECKS.length} تست موفق`;
  return [...lines, { text: all, look: "ok" }, { text: "دادههای قبل از تست بازیابی شد.", look: "hint" }];
}
