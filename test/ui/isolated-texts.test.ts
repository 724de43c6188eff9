/*
 * Opens the app's pages on records filled with a Latin name that holds groups of digits and a
 * bracket, and looks for places where it is not set apart from the right-to-left text around it.
 * named puts the name into the records by key; a walk over the text nodes of each page then
 * collects the markup of elements that break the rule, and an empty list passes.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { NOW, open, useBrowser } from "../browser.ts";
import { fullCatalogue, fullCrew, fullStore } from "../full-store.ts";

useBrowser();

const LATIN = "Zed 6037 9911 2233 (7)";
/**
 * Only strings under these keys are replaced. Ids, dates and statuses have to stay, since records
 * are linked and chosen by them.
 */
const OF_RECORDS = [
  ...["name", "title", "jobTitle", "customerName", "guestName", "alias"],
  ...["description", "address", "notes", "note", "role", "unit"],
  ...["text", "body", "author", "authorName", "caption", "label", "party", "peerName", "lastMsg", "footer"],
];

/** Every text that a user may have typed is a Latin name with a card number, and ends in a bracket. */
const named = (value: unknown, key = ""): unknown => {
  if (typeof value === "string") return OF_RECORDS.includes(key) ? LATIN : value;
  // The key is not handed on, so plain strings in a list stay as they are, while objects in it are
  // gone through key by key.
  if (Array.isArray(value)) return value.map((one) => named(one));
  if (!value || typeof value !== "object") return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, named(one, name)]));
};

test("a Latin name turns nothing around it, and a number's groups keep their order, on any page", async () => {
  const records = fullStore({ customers: 3 });
  const at = NOW;
  // What the texts hold here does not matter, since named replaces them by key: peerName, for
  // example, comes out as LATIN.
  const others = {
    pelmaro_qa_v2: [{ id: "q", title: "", body: "", author: "", tags: [], at, answers: [], media: [] }],
    appChatThreads: [{ id: "me__mina", peerId: "mina", peerName: "", lastMsg: "", lastAt: at, unread: 0 }],
    appChatMessages: { me__mina: [{ id: "m", from: "mina", type: "text", text: "", at }] },
    appTrash: [
      { id: "t", type: "job", label: "", deletedAt: Date.parse(at), expiresAt: Date.parse(at) + 9e7 },
    ],
    contracts: [{ id: "c", title: "", party: "", body: "", status: "active" }],
    portfolio: [{ id: "p", caption: "", authorName: "", slides: [], visibility: "public", createdAt: at }],
    invoiceSettings: { footer: "" },
  };
  const store = {
    ...(named({ ...records, categories: fullCatalogue(), ...fullCrew(), ...others }) as object),
    appFriends: [{ id: "PM-A1", key: "PM-A1", name: LATIN }],
    viewCustomer: "0",
    viewInvoiceId: records.savedInvoices[0]!.id,
  };
  const pages = [
    ...["app", "customers", "customer_view", "jobs", `jobs?open=${records.jobs[0]!.id}`, "category_manager"],
    ...[
      "invoices_list",
      "invoice_view",
      `invoice_select?jobId=${records.jobs[0]!.id}`,
      "workers",
      "worker_view?id=wk_1700000000000",
      ...["friends", "user_profile?id=PM-A1", "qa", "chat", "trash", "contracts", "portfolio?tab=others"],
    ],
  ];
  for (const address of pages) {
    const [name = "", query] = address.split("?");
    const { page, context } = await open(name, { query, store });
    // A page that has not drawn its records yet would hold nothing loose and pass. Attached is
    // enough, as the first match may be hidden.
    await page.getByText("Zed").first().waitFor({ state: "attached" });
    const loose = await page.evaluate(() => {
      const found: string[] = [];
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const { textContent, parentElement } = texts.currentNode;
        if (/(?<!\u2066)6037/.test(textContent!) && !parentElement!.closest("[dir=ltr], option, script"))
          found.push(parentElement!.outerHTML);
        const own = textContent?.replace(/\u2068[^\u2069]*\u2069/g, "") ?? "";
        if (!own.includes("Zed") || !parentElement || parentElement.closest("bdi, option, script")) continue;
        // a heading that is nothing but the name finds its direction in it
        const alone = getComputedStyle(parentElement).unicodeBidi === "plaintext" && own.startsWith("Zed");
        if (!alone) found.push(parentElement.outerHTML);
      }
      return found;
    });
    assert.deepEqual(loose, [], address);
    await context.close();
  }
});
