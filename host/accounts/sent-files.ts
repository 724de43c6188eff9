import { randomUUID } from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Refusal } from "../../server/fields.ts";
import { replaceFile } from "../../server/json-file.ts";
import { appendJsonLine, lineOf, readJsonLines } from "../../server/json-lines.ts";
import { MOST_KEPT } from "../../server/takes.ts";

const NO_ROOM = "جای فایلهایی که فرستادهای روی سرور پر است؛ این فایل فرستاده نشد و در گفتگوی تو میماند.";
/** What a file takes on the disk beside its body. */
const BESIDE = 4096;

/** A size of 0 stands for a file that is gone. */
type Entry = [account: string, size: number, id: string];

/**
 * The files of chats, below `base`. A log says whose they are: when an account has used up its allowance, its oldest
 * files that the other side has seen make room for a new one.
 */
export function openSentFiles(base: string) {
  const log = join(base, "sizes.log");
  const accounts = new Map<string, Map<string, number>>();
  let lines = 0;
  const take = ([account, size, id]: Entry) => {
    const own = accounts.get(account) ?? new Map<string, number>();
    accounts.set(account, own);
    if (size) own.set(id, size);
    else own.delete(id);
    lines++;
  };
  for (const entry of readJsonLines<Entry>(log)) take(entry);

  const note = (entry: Entry) => {
    appendJsonLine(log, entry);
    take(entry);
  };
  const tidy = () => {
    const entries = [...accounts].flatMap(([account, own]) =>
      [...own].map(([id, size]): Entry => [account, size, id]),
    );
    if (lines < 2 * entries.length + 1000) return;
    replaceFile(log, entries.map(lineOf).join(""));
    lines = entries.length;
  };
  const pathsOf = (id: string) => [join(base, id), join(base, `${id}.type`)] as const;
  const remove = (account: string, id: string) => {
    for (const path of pathsOf(id)) rmSync(path, { force: true });
    if (accounts.get(account)?.has(id)) note([account, 0, id]);
  };

  /** Which files go for one of this size; refused when those that may go are not enough. */
  const leaving = (account: string, size: number, waits: (id: string) => boolean): string[] => {
    const own = [...(accounts.get(account) ?? [])];
    let over = own.reduce((sum, [, one]) => sum + one, size) - MOST_KEPT.files;
    const gone: string[] = [];
    for (const [id, one] of own) {
      if (over <= 0) break;
      if (waits(id)) continue;
      gone.push(id);
      over -= one;
    }
    if (over > 0) throw new Refusal(NO_ROOM, 413);
    return gone;
  };

  return {
    /** Keeps a file while `send` tells of it; `waits` says which of the account's files nobody has seen yet. */
    add(
      account: string,
      { mime, body }: { mime: string; body: Buffer },
      waits: (id: string) => boolean,
      send: (id: string) => void,
    ): void {
      const size = body.length + BESIDE;
      const gone = leaving(account, size, waits);
      const id = randomUUID();
      const [path, typePath] = pathsOf(id);
      try {
        note([account, size, id]);
        writeFileSync(path, body);
        writeFileSync(typePath, mime);
        send(id);
      } catch (error) {
        remove(account, id);
        throw error;
      }
      for (const one of gone) remove(account, one);
      tidy();
    },

    /** A file by its id, which only the two sides of the conversation know. */
    read(id: string): { mime: string; body: Buffer } | null {
      if (!/^[\w-]+$/.test(id)) return null;
      try {
        const [path, typePath] = pathsOf(id);
        return { mime: readFileSync(typePath, "utf8"), body: readFileSync(path) };
      } catch {
        return null;
      }
    },
  };
}
