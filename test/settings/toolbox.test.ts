/*
 * Tests the toolbox and the work settings directly on their modules, without a browser. The store
 * is seeded empty before each test, and what one function saves is then read back through another,
 * as the home screen or the next visit would read it.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { saveWorkSettings } from "../../public/core/workers/another-day.ts";
import { workSettings } from "../../public/core/workers/work-settings.ts";
import {
  addTool,
  listedTools,
  loadToolbox,
  moveTool,
  resetToolbox,
  saveToolbox,
  type ToolboxState,
} from "../../public/settings/toolbox-state.ts";
import { chosenTools, DashToolboxDefaultIds } from "../../public/shell/home/tools.ts";
import { phone, seed, stored } from "../store.ts";

beforeEach(() => seed());

/**
 * Lists the labels in their order, with a minus after those that are switched off.
 */
const shown = (state: ToolboxState) =>
  listedTools(state).map(({ id, label }) => `${label}${state.enabled.has(id) ? "" : "-"}`);
const home = () => chosenTools().map(({ id }) => id);

test("the home screen shows the tools that were switched on, in the order they were given", () => {
  const state = loadToolbox();
  assert.deepEqual([...state.enabled], DashToolboxDefaultIds);
  assert.equal(state.order.length, 17);
  state.enabled = new Set(["wage", "chat"]);
  for (let i = 0; i < 9; i++) moveTool(state, "chat", -1);
  assert.equal(saveToolbox(state), 2);
  // The order comes from state.order and not from the set, where wage was put first.
  assert.deepEqual(home(), ["chat", "wage"]);
});

test("a shortcut leads to a page or a web address, and to nothing else", () => {
  const state = loadToolbox();
  // A known page gets its .html before any query or hash. A null marks an address that must be
  // refused.
  for (const [address, kept] of [
    ["trash", "trash.html"],
    ["/jobs.html?filter=done", "jobs.html?filter=done"],
    ["settings#home", "settings.html#home"],
    ["https://example.com/a", "https://example.com/a"],
    ["javascript:alert(1)", null],
    ["../secret", null],
    ["nowhere", null],
  ] as const) {
    assert.equal(addTool(state, "من", address), kept !== null, address);
    if (kept) assert.equal(state.custom.at(-1)?.href, kept);
  }
  assert.equal(stored<unknown[]>("dashToolboxCustom").length, 4);
  // unsaved it stands at the end on the next visit, and switched on
  assert.deepEqual(shown(loadToolbox()).slice(-4), ["من", "من", "من", "من"]);
  // A reset switches the user's own shortcuts off but does not delete them.
  assert.deepEqual(shown(resetToolbox()!).slice(-4), ["من-", "من-", "من-", "من-"]);
});

test("a full store keeps the panel as it was", () => {
  const state = loadToolbox();
  // So little room makes the writes fail. The functions then answer null, and the state in memory
  // must not keep a shortcut that was not stored.
  phone.limit = 20;
  assert.equal(saveToolbox(state), null);
  assert.equal(resetToolbox(), null);
  assert.equal(addTool(state, "من", "trash"), null);
  assert.equal(state.order.length, 17);
  assert.equal(phone.getItem("dashToolboxIds"), null);
});

test("a working day has 1 to 24 hours, and 8 when nothing is given", () => {
  // Zero counts as nothing given and becomes 8, while 0.5 and -1 are raised to the least allowed,
  // 1.
  for (const [given, kept] of [
    [30, 24],
    [0, 8],
    [0.5, 1],
    [7.5, 7.5],
    [-1, 1],
  ]) {
    saveWorkSettings({ standardDayHours: given!, otMode: "daily", otHourlyRate: 5 });
    assert.deepEqual(workSettings(), { standardDayHours: kept, otMode: "daily", otHourlyRate: 5 });
  }
  // Settings already in the store are put right on reading: Persian digits and commas become
  // numbers, and an unknown mode falls back to daily.
  seed({ workSettings: { standardDayHours: "۹", otMode: "?", otHourlyRate: "150,000" } });
  assert.deepEqual(workSettings(), { standardDayHours: 9, otMode: "daily", otHourlyRate: 150_000 });
});
