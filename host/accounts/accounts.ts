import { randomBytes, randomInt, scrypt, timingSafeEqual } from "node:crypto";
import { join } from "node:path";
import { promisify } from "node:util";
import { latinDigits } from "../../public/common/money.ts";
import { mobileNumber, phoneKey } from "../../public/common/phone-number.ts";
import { readJsonFile, writeJsonFile } from "../../server/json-file.ts";
import { readToken, signToken } from "../../server/tokens.ts";
import { Refusal } from "./refusal.ts";

export interface Account {
  id: string;
  phone: string;
  email: string;
  name: string;
  /** "user"; "admin" and "manager" may publish the official price list. */
  role: string;
  /** Salt and hash; absent on an account that was made by a code. */
  password?: { salt: string; hash: string };
}

export interface Login {
  token: string;
  user: Pick<Account, "id" | "phone" | "name" | "email" | "role">;
}

export type Accounts = ReturnType<typeof openAccounts>;

const CODE_LIFE = 3 * 60_000;
const CODE_TRIES = 5;
const TOKEN_DAYS = 90;

/** The accounts kept in `folder`. One-time codes go to `tell`, never into an answer. */
export function openAccounts(folder: string, key: string, tell: (phone: string, code: string) => void) {
  const file = join(folder, "accounts.json");
  const accounts = readJsonFile<Account[]>(file, Array.isArray) ?? [];
  const codes = new Map<string, { code: string; until: number; tries: number }>();

  const withPhone = (phone: string) => accounts.find((account) => account.phone === phone);
  /** In the form of a public id, which it becomes: friends then have one id for the relay and for everything else. */
  const newId = (): string => {
    const id = `PM-${randomBytes(4).toString("hex").toUpperCase()}`;
    return accounts.some((account) => account.id === id) ? newId() : id;
  };
  const add = (fields: Pick<Account, "phone" | "name" | "password">): Account => {
    const account = { id: newId(), email: "", role: "user", ...fields };
    accounts.push(account);
    writeJsonFile(file, accounts);
    return account;
  };
  const login = ({ id, phone, name, email, role }: Account): Login => {
    const exp = Math.floor(Date.now() / 1000) + TOKEN_DAYS * 86_400;
    return {
      token: signToken({ sub: id, phone, name, role, exp }, key),
      user: { id, phone, name, email, role },
    };
  };

  return {
    async register(typedPhone: string, password: string, name: string): Promise<Login> {
      const phone = checkedPhone(typedPhone);
      if (password.length < 6) throw new Refusal(400, "رمز حداقل ۶ کاراکتر باشد");
      const hashed = await hashOf(password);
      if (withPhone(phone)) throw new Refusal(409, "با این شماره قبلاً حساب ساخته شده است");
      return login(add({ phone, name: name.trim().slice(0, 80), password: hashed }));
    },

    /** The identifier is a phone number or an e-mail address, as typed. */
    async login(identifier: string, password: string): Promise<Login> {
      const typed = identifier.trim().toLowerCase();
      const account =
        withPhone(phoneKey(typed)) ?? accounts.find(({ email }) => email && email.toLowerCase() === typed);
      if (!account?.password || !(await matches(password, account.password))) {
        throw new Refusal(400, "شماره یا رمز درست نیست");
      }
      return login(account);
    },

    requestCode(typedPhone: string): void {
      const phone = checkedPhone(typedPhone);
      const code = String(randomInt(1_000_000)).padStart(6, "0");
      codes.set(phone, { code, until: Date.now() + CODE_LIFE, tries: 0 });
      tell(phone, code);
    },

    /** Signs in whoever holds the phone; a number without an account gets one. */
    verifyCode(typedPhone: string, typedCode: string): Login {
      const phone = checkedPhone(typedPhone);
      const sent = codes.get(phone);
      if (!sent || sent.until < Date.now() || sent.tries >= CODE_TRIES) {
        throw new Refusal(400, "کد منقضی شده است؛ کد تازه بگیر");
      }
      sent.tries++;
      if (latinDigits(typedCode) !== sent.code) throw new Refusal(400, "کد درست نیست");
      codes.delete(phone);
      return login(withPhone(phone) ?? add({ phone, name: "" }));
    },

    /** Whose token it is; null for one that is not valid or whose account is gone. */
    ownerOf(token: string): Account | null {
      const id = readToken(token, key)?.sub;
      return accounts.find((account) => account.id === id) ?? null;
    },
  };
}

function checkedPhone(typed: string): string {
  const phone = mobileNumber(typed);
  if (!phone) throw new Refusal(400, "شماره موبایل درست نیست");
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
