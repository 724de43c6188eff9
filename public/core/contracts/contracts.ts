import { newId, takenIn } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import { AppDB } from "../store/db.ts";

/** A contract with a customer, or a sample for new ones. */
export interface Contract {
  id: string;
  title?: string;
  party?: string;
  body?: string;
  /** "active", "finished" or "template"; older records hold others. */
  status?: string;
  /** The day of the last save, year-month-day. */
  updatedAt?: string;
}

export const CONTRACT_FILTERS = {
  all: "همه",
  active: "در جریان",
  finished: "پایانیافته",
  templates: "نمونهها",
} as const;
export type ContractFilter = keyof typeof CONTRACT_FILTERS;

export const isContractFilter = (text: unknown): text is ContractFilter =>
  typeof text === "string" && Object.hasOwn(CONTRACT_FILTERS, text);

const STATUS_OF: Partial<Record<ContractFilter, string>> = {
  active: "active",
  finished: "finished",
  templates: "template",
};

export const contractsOf = (filter: ContractFilter): Contract[] =>
  AppDB.list("contracts").filter(({ status }) => filter === "all" || status === STATUS_OF[filter]);

/** What a new contract starts with: a sample among the samples. */
export const newStatus = (filter: ContractFilter): string => (filter === "templates" ? "template" : "active");

export type ContractFields = Required<Pick<Contract, "title" | "party" | "body" | "status">>;

/** Stores a new contract at the end, or a changed one in its place; false when the store refused. */
export function saveContract(id: string, fields: ContractFields): boolean {
  const all = AppDB.list("contracts");
  const [title, party, body] = [fields.title.trim(), fields.party.trim(), fields.body.trim()];
  const contract = {
    id: id || newId("ct", takenIn(all), 1000),
    title,
    party,
    body,
    status: fields.status,
    updatedAt: todayUtc(),
  };
  const isKnown = all.some((one) => one.id === id);
  const changed = isKnown ? all.map((one) => (one.id === id ? contract : one)) : [...all, contract];
  return AppDB.put("contracts", changed);
}
