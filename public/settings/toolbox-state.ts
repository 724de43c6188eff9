import { newId } from "../common/ids.ts";
import { AppDB } from "../core/store/db.ts";
import { type DashTool, DashToolboxCatalog, DashToolboxDefaultIds, toolTarget } from "../shell/home/tools.ts";

/** Which shortcuts the home screen shows, and in what order, while that is being edited. */
export interface ToolboxState {
  order: string[];
  enabled: Set<string>;
  custom: DashTool[];
}

export const CUSTOM = "custom_";
const isWhole = (tool: DashTool): boolean => !!(tool?.id && tool.href && tool.label);
const idsOf = (tools: readonly DashTool[]): string[] => tools.map(({ id }) => id);

/** As stored: the chosen ones first, then the catalogue's others switched off and the user's own switched on. */
export function loadToolbox(): ToolboxState {
  const stored = AppDB.list("dashToolboxIds");
  const chosen = stored.length ? stored : DashToolboxDefaultIds;
  const custom = AppDB.list("dashToolboxCustom").filter(isWhole);
  const order = [...new Set([...chosen, ...idsOf(DashToolboxCatalog), ...idsOf(custom)])];
  return { order, enabled: new Set([...chosen, ...idsOf(custom)]), custom };
}

/** The tools that can be shown, in order; an id of another version keeps its place unseen. */
export function listedTools({ order, custom }: ToolboxState): DashTool[] {
  const tools = new Map([...DashToolboxCatalog, ...custom].map((tool) => [tool.id, tool]));
  return order.flatMap((id) => tools.get(id) ?? []);
}

export function moveTool({ order }: ToolboxState, id: string, step: -1 | 1): void {
  const at = order.indexOf(id);
  const other = order[at + step];
  if (other === undefined) return;
  order[at + step] = id;
  order[at] = other;
}

/**
 * Adds a shortcut of the user's own at the head; false when its address leads nowhere, null when the store refused,
 * which the user has been told.
 */
export function addTool(state: ToolboxState, label: string, address: string): boolean | null {
  const href = toolTarget(address);
  if (href === "#") return false;
  const tool = { id: newId("custom"), href, label, icon: "wrench", face: "tf-work" };
  if (!AppDB.put("dashToolboxCustom", [...state.custom, tool])) return null;
  state.custom.push(tool);
  state.order.unshift(tool.id);
  state.enabled.add(tool.id);
  return true;
}

export function removeTool(state: ToolboxState, id: string): void {
  state.custom = state.custom.filter((tool) => tool.id !== id);
  state.order = state.order.filter((other) => other !== id);
  state.enabled.delete(id);
  AppDB.put("dashToolboxCustom", state.custom);
}

/** Stores the choice; answers how many tools are on, or null when the store refused. */
export function saveToolbox({ order, enabled, custom }: ToolboxState): number | null {
  const chosen = order.filter((id) => enabled.has(id));
  return AppDB.atomically(() =>
    AppDB.put("dashToolboxIds", chosen, { refused: "" }) &&
    AppDB.put("dashToolboxCustom", custom, { refused: "" })
      ? chosen.length
      : null,
  );
}

/** The tools of the start, switched on; all others stay in the list, switched off. Null as for `addTool`. */
export function resetToolbox(): ToolboxState | null {
  if (!AppDB.put("dashToolboxIds", [...DashToolboxDefaultIds])) return null;
  const { order, custom } = loadToolbox();
  return { order, enabled: new Set(DashToolboxDefaultIds), custom };
}
