/*
 * Tests how a file finds its folder and its way out through the phone's bridge. Each step
 * publishes a bridge with just the functions it names, so a missing function is tried as well as
 * one that refuses or throws.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { AndroidShare } from "../../public/common/phone.ts";
import { publish } from "../../public/common/publish.ts";
import { NativeIO } from "../../public/media/native-io.ts";
import "../store.ts";

test("each kind of file has its folder", () => {
  // "pdf" has to be the whole word, as "my pdf" goes to Other, while "FullBACKUP" shows that
  // backup is found inside a longer word and in any case.
  for (const [kind, folder] of [
    ["Invoices", "Invoices"],
    ["pdf", "Invoices"],
    ["my pdf", "Other"],
    ["json", "Backups"],
    ["FullBACKUP", "Backups"],
    ["عکس کار", "Images"],
    ["vcf", "Contacts"],
    ["", "Other"],
  ] as const) {
    assert.equal(NativeIO.mapSubfolder(kind), folder, kind);
  }
});

test("a file goes to the app folder, else to Downloads; a refusal or a fault is no saved path", () => {
  const calls: unknown[][] = [];
  const bridge = (answers: Partial<Record<keyof AndroidShare, string>>) =>
    publish(
      "AndroidShare",
      Object.fromEntries(
        Object.entries(answers).map(([name, answer]) => [
          name,
          (...args: unknown[]) => {
            // The call is noted before the answer or the throw, so an attempt that failed is in
            // the list as well.
            calls.push([name, ...args]);
            if (answer === "throw") throw new Error("bridge");
            return answer;
          },
        ]),
      ),
    );
  const save = () => NativeIO.saveOnly('a/b:"c".vcf', "text", "text/vcard", "Contacts");

  bridge({ saveToAppFolder: "ERROR: full", saveToDownloads: "Download/x" });
  assert.equal(save(), "Download/x");
  // The slash, the colon and both quotes each become an underscore, so b:"c" turns into b__c_. The
  // second way gets the same name but no folder.
  assert.deepEqual(calls, [
    ["saveToAppFolder", "Contacts", "a_b__c_.vcf", "text", "text/vcard", false],
    ["saveToDownloads", "a_b__c_.vcf", "text", "text/vcard", false],
  ]);
  bridge({ saveToAppFolder: "", saveToDownloads: "ERROR: full" });
  assert.equal(save(), null);
  // Here the only function throws and Downloads is not offered, which must end in null and not in
  // an exception.
  bridge({ saveToAppFolder: "throw" });
  assert.equal(save(), null);
  bridge({ shareJsonFile: "throw" });
  assert.equal(NativeIO.shareJson("a", "{}"), false);
  // The bridge still has only shareJsonFile, so false is also the answer where no suitable
  // function exists.
  assert.equal(NativeIO.shareBase64("a", "AAAA"), false);
  publish("AndroidShare", undefined);
  assert.equal(save(), null);
});
