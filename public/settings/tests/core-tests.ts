import "../../core/ledger/accounting.ts";
import { html, render } from "lit-html";
import { publishAll } from "../../common/publish.ts";
import { startErrorLog } from "../../core/self-test/error-log.ts";
import { startSync } from "../../core/self-test/sync-queue.ts";
import { byId } from "../../ui/dom.ts";
import { type Line, runChecks } from "./run.ts";

/** The self-test of the records and the ledger: a page of its own, without the application's frame. */

function show(lines: readonly Line[]): void {
  render(
    lines.map(({ text, look }) => html`<div class=${look}>${text}</div>`),
    byId("out"),
  );
}

const runTests = (): void => show(runChecks());
const clearOutput = (): void => show([]);

startErrorLog();
startSync();
show([{ text: "آماده تست…", look: "hint" }]);
publishAll({ runTests, clearOutput });
byId("runTests").onclick = runTests;
byId("clearOutput").onclick = clearOutput;
