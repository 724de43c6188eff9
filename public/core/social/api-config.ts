import { parsedObject } from "../../common/json.ts";
import { publish } from "../../common/publish.ts";
import { getText, setText } from "../../common/texts.ts";

/** Where the servers are: one address and one prefix for all of them. */
export interface ApiConfig {
  baseUrl: string;
  apiPrefix: string;
  /** How long signing in may take. */
  timeoutMs: number;
  onlineFirst: boolean;
  allowOfflineAuth: boolean;
  [field: string]: unknown;
}

const KEY = "pelmaro_api_config";
const PREFIX = "/api/v1";

/** Given by the build; without it the servers are where the pages come from. */
declare const __SERVER__: string | undefined;

/**
 * On a desk the pages come from this machine, whose usual names no phone could use and the check below refuses; its
 * short number is the same place.
 */
const ownServer = () =>
  (globalThis.location?.origin ?? "http://127.1:8080").replace(
    /\/\/(localhost|127\.0\.0\.1)(?=:|$)/,
    "//127.1",
  );

const defaultUrl = (typeof __SERVER__ === "undefined" ? "" : __SERVER__) || ownServer();

/** False for what leads no phone to a server: nothing, the phone itself, the application's own files. */
export function isUsable(address: unknown): address is string {
  const text = typeof address === "string" ? address.toLowerCase() : "";
  const leadsHome = ["localhost", "127.0.0.1", shellScheme()].some((part) => part && text.includes(part));
  return text !== "" && !leadsHome && !text.startsWith("file:");
}

/** The scheme of the phone's shell, where it serves the pages under one of its own. */
function shellScheme(): string {
  const scheme = globalThis.location?.protocol.slice(0, -1) ?? "";
  return ["http", "https", "file"].includes(scheme) ? "" : scheme;
}

/** The record as stored, or the defaults when its address is of no use. */
export function readConfig(text: string): ApiConfig {
  const stored = parsedObject(text);
  return {
    baseUrl: defaultUrl,
    apiPrefix: PREFIX,
    timeoutMs: 20_000,
    onlineFirst: true,
    allowOfflineAuth: true,
    ...(isUsable(stored.baseUrl) && stored),
  };
}

/** What holds on this page even when the store refuses it. */
let current: ApiConfig | undefined;

function config(): ApiConfig {
  if (!current) save(readConfig(getText(KEY)));
  return current!;
}

function save(changed: ApiConfig): void {
  current = { ...changed, baseUrl: isUsable(changed.baseUrl) ? changed.baseUrl : defaultUrl };
  setText(KEY, JSON.stringify(current));
}

export const PelmaroAPIConfig = {
  defaultUrl,
  get: (): ApiConfig => ({ ...config() }),
  set(fields: Partial<ApiConfig> = {}): ApiConfig {
    save({ ...config(), ...fields });
    return { ...config() };
  },
  /** The full address of a route. Query values come encoded. */
  url(path: string): string {
    const { baseUrl, apiPrefix } = config();
    return `${baseUrl.replace(/\/$/, "")}${apiPrefix || PREFIX}/${path.replace(/^\//, "")}`;
  },
} as const;

publish("PelmaroAPIConfig", PelmaroAPIConfig);
