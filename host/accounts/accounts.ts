import { randomBytes, randomInt, scrypt, timingSafeEqual } from "node:crypto";
import { join } from "node:path";
import { promisify } from "node:util";
import { isObject } from "../../public/common/json.ts";
import { latinDigits } from "../../public/common/money.ts";
import { mobileNumber, phoneKey } from "../../public/common/phone-number.ts";
import { Refusal } from "../../server/fields.ts";
import { readJsonFile, setPartAside, writeJsonFile } from "../../server/json-file.ts";
import type { Tokens } from "../../server/tokens.ts";
import { openAttempts } from "./attempts.ts";

export interface Account {
  id: string;
  phone: string;
  email: string;
  name: string;
  /** "user"; "admin" and "manager" may publish the official price list. */
  role: string;
  /**
   * Salt and hash. Whoever knows a number can register it: an account with a password may not be its phone's owner's. The
   * first sign-in by code proves him, and takes the password away.
   */
  password?: { salt: string; hash: string };
  /** An administrator by the setting; his tokens say so. */
  appointed?: true;
}

export interface Login {
  token: string;
  user: Pick<Account, "id" | "phone" | "name" | "email" | "role">;
}

export type Accounts = ReturnType<typeof openAccounts>;

const CODE_LIFE = 3 * 60_000;
const TOKEN_DAYS = 90;

export interface AccountsChoice {
  folder: string;
  tokens: Tokens;
  /** Receives the one-time codes, which never go into an answer. */
  tell(phone: string, code: string): void;
  /** The phone numbers of those who may publish the official price list, once a code has proven them. */
  admins?: string[];
}

/** The accounts kept in `folder`. */
export function openAccounts({ folder, tokens, tell, admins = [] }: AccountsChoice) {
  const file = join(folder, "accounts.json");
  let accounts = storedAccounts(file);
  const attempts = openAttempts(join(folder, "attempts.log"));
  const codes = new Map<string, { code: string; until: number }>();
  const appointed = new Set(admins.map(mobileNumber));

  const withPhone = (phone: string) => accounts.find((account) => account.phone === phone);
  /** In the form of a public id, which it becomes: friends then have one id for the relay and for everything else. */
  const newId = (): string => {
    const id = `PM-${randomBytes(4).toString("hex").toUpperCase()}`;
    return accounts.some((account) => account.id === id) ? newId() : id;
  };
  const save = (changed: Account[]) => {
    writeJsonFile(file, changed);
    accounts = changed;
  };
  const add = (fields: Pick<Account, "phone" | "name" | "password">): Account => {
    const account = { id: newId(), email: "", role: "user", ...fields };
    save([...accounts, account]);
    return account;
  };
  /** The account after its phone's owner has shown a code. */
  const proven = (account: Account): Account => {
    const { password, appointed: wasAppointed, ...rest } = account;
    const isAppointed = appointed.has(account.phone);
    if (!password && isAppointed === !!wasAppointed) return account;
    // first, so that a failure in between leaves a password that the next code takes away
    if (password) tokens.end([account.id]);
    const changed: Account = isAppointed ? { ...rest, appointed: true } : rest;
    save(accounts.map((one) => (one === account ? changed : one)));
    return changed;
  };
  const login = (account: Account): Login => {
    const { id, phone, name, email } = account;
    const role = account.appointed ? "admin" : account.role;
    const exp = Math.floor(Date.now() / 1000) + TOKEN_DAYS * 86_400;
    return {
      token: tokens.sign({ sub: id, phone, name, role, exp }),
      user: { id, phone, name, email, role },
    };
  };

  const dismissed = accounts.filter((one) => one.appointed && !appointed.has(one.phone));
  if (dismissed.length) {
    tokens.end(dismissed.map(({ id }) => id));
    save(accounts.map((one) => (dismissed.includes(one) ? { ...one, appointed: undefined } : one)));
  }

  return {
    async register(typedPhone: string, password: string, name: string): Promise<Login> {
      const phone = checkedPhone(typedPhone);
      if (password.length < 6) throw new Refusal("رمز حداقل ۶ کاراکتر باشد");
      const hashed = await hashOf(password);
      if (withPhone(phone)) {
        throw new Refusal("با این شماره قبلاً حساب ساخته شده است؛ با کد تأیید وارد شو", 409);
      }
      return login(add({ phone, name: name.trim(), password: hashed }));
    },

    /** The identifier is a phone number or an e-mail address, as typed. */
    async login(identifier: string, password: string): Promise<Login> {
      const typed = identifier.trim().toLowerCase();
      const account =
        withPhone(phoneKey(typed)) ?? accounts.find(({ email }) => email && email.toLowerCase() === typed);
      if (!account) throw new Refusal(WRONG_PASSWORD);
      if (!account.password) throw new Refusal(BY_CODE);
      attempts.count("passwords", account.phone);
      if (!(await matches(password, account.password))) throw new Refusal(WRONG_PASSWORD);
      // a code may have taken the password away meanwhile
      if (!accounts.includes(account)) throw new Refusal(BY_CODE);
      attempts.forget("passwords", account.phone);
      return login(account);
    },

    requestCode(typedPhone: string): void {
      const phone = checkedPhone(typedPhone);
      attempts.count("codes", phone);
      const code = String(randomInt(1_000_000)).padStart(6, "0");
      for (const [other, { until }] of codes) if (until < Date.now()) codes.delete(other);
      codes.set(phone, { code, until: Date.now() + CODE_LIFE });
      tell(phone, code);
    },

    /** Signs in whoever holds the phone; a number without an account gets one. */
    verifyCode(typedPhone: string, typedCode: string): Login {
      const phone = checkedPhone(typedPhone);
      const sent = codes.get(phone);
      if (!sent || sent.until < Date.now()) throw new Refusal("کد منقضی شده است؛ کد تازه بگیر");
      attempts.count("answers", phone);
      if (latinDigits(typedCode) !== sent.code) throw new Refusal("کد درست نیست");
      const account = proven(withPhone(phone) ?? add({ phone, name: "" }));
      attempts.forget("answers", phone);
      codes.delete(phone);
      return login(account);
    },

    /** Whose token it is; null for one that is not valid or whose account is gone. */
    ownerOf(token: string): Account | null {
      const id = tokens.read(token)?.sub;
      return accounts.find((account) => account.id === id) ?? null;
    },
  };
}

const isAccount = (value: unknown): value is Account =>
  isObject(value) && [value.id, value.phone].every((one) => typeof one === "string");

function storedAccounts(file: string): Account[] {
  const rows = readJsonFile<unknown[]>(file, Array.isArray) ?? [];
  const accounts = rows.filter(isAccount);
  if (accounts.length === rows.length) return accounts;
  for (const row of rows) if (!isAccount(row)) setPartAside(file, "An account", row);
  writeJsonFile(file, accounts);
  return accounts;
}

const WRONG_PASSWORD = "شماره یا رمز درست نیست";
const BY_CODE = "این شماره با کد تأیید وارد میشود، نه با رمز";

function checkedPhone(typed: string): string {
  const phone = mobileNumber(typed);
  if (!phone) throw new Refusal("شماره موبایل درست نیست");
  return phone;
}

const derive = promisify<string, string, number, Buffer>(scrypt);

async function hashOf(password: string, salt = randomBytes(16).toString("hex")) {
  return { salt, hash: (await derive(password, salt, 32)).toString("hex") };
}

async function matches(password: string, { salt, hash }: { salt: string; hash: string }): Promise<boolean> {
  const given = await hashOf(password, salt);
  return timingSafeEqual(Buffer.from(given.hash, "hex"), Buffer.from(hash, "hex"));
}
