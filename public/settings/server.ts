/*
 * Edits the server's address and API prefix and tests whether a server answers there. `draft`
 * holds what the fields show, `PelmaroAPIConfig` what is in force, and `showInForce` copies the
 * second over the first after each change. Results go through `tell` into `message` and `failed`,
 * which the panel reads when drawn. `openServer` has to run before the first draw, or the fields
 * would start empty.
 */
import { html, type TemplateResult } from "lit-html";
import { messageOf } from "../common/errors.ts";
import { isObject } from "../common/json.ts";
import { PelmaroAPIConfig } from "../core/social/api-config.ts";
import { byId } from "../ui/dom.ts";
import { field } from "../ui/fields.ts";
import { forgetTyped } from "../ui/sheets.ts";

/** Where the servers are, and whether one answers there. */

const PREFIX = "/api/v1";
const PATIENCE_MS = 12_000;

const draft = { baseUrl: "", apiPrefix: "" };
let message = "";
let failed = false;

function tell(text: string, isFault = false): void {
  message = text;
  failed = isFault;
}

/** The fields always show what is in force. */
function showInForce(): string {
  // Read back instead of reusing what was typed, since the configuration may keep a different
  // address.
  const { baseUrl, apiPrefix } = PelmaroAPIConfig.get();
  Object.assign(draft, { baseUrl, apiPrefix });
  forgetTyped(byId("mainContent"));
  return baseUrl;
}

export const openServer = (): void => {
  tell(`سرور تنظیمشده: ${showInForce()}`);
};

export function server(draw: () => void): TemplateResult {
  const act = (action: () => unknown) => async () => {
    // `save` and `disconnect` are finished by the first draw; `test` is still waiting for its
    // answer then.
    const done = action();
    draw();
    await done;
    draw();
  };
  return html`
    <p class="muted">آدرس پایه سرور را بدون اسلش آخر وارد کن. نمونه: <bdi dir="ltr">https://test.example.com</bdi></p>
    ${field("آدرس سرور (baseUrl)", draft, "baseUrl", { id: "apiBaseUrl", placeholder: "https://api.example.com" })}
    ${field("پیشوند API", draft, "apiPrefix", { id: "apiPrefix", placeholder: PREFIX })}
    <div class="stack">
      <button class="btn-primary" type="button" @click=${act(save)}>ذخیره آدرس</button>
      <button class="btn-neutral" type="button" @click=${act(test)}>تست اتصال</button>
      <button class="btn-neutral" type="button" @click=${act(disconnect)}>قطع اتصال (بازگشت به سرور پیشفرض)</button>
    </div>
    <p id="apiStatusMsg" class="note-line ${failed ? "warn" : ""}" role="status">${message}</p>
    <p class="muted">بعد از ذخیره، ثبتنام و ورود واقعی در صفحه ورود انجام میشود. آدرس آزمایشی موقت با خاموش شدن سرور تست قطع میشود.</p>`;
}

/** An address that leads no phone to a server gives way to the one of the build. */
function save(): void {
  // Drops one closing slash: `host/` becomes `host` and then gets the https scheme. An empty
  // address stays empty.
  const address = draft.baseUrl.trim().replace(/\/$/, "");
  // without a scheme it would be a page of the application
  const typed = address && !address.includes(":/") ? `https://${address}` : address;
  // A blank prefix falls back to the default, and `v2` is stored as `/v2`.
  const prefix = draft.apiPrefix.trim() || PREFIX;
  PelmaroAPIConfig.set({ baseUrl: typed, apiPrefix: prefix.startsWith("/") ? prefix : `/${prefix}` });
  const inForce = showInForce();
  // Getting the same address back is the sign that it was accepted.
  if (inForce === typed) tell(`ذخیره شد: ${inForce}`);
  else tell(`این آدرس قابل استفاده نیست. سرور پیشفرض برقرار است: ${inForce}`, true);
}

function disconnect(): void {
  // the prefix belonged to the server that is left
  PelmaroAPIConfig.set({ baseUrl: "", apiPrefix: PREFIX });
  tell(`قطع شد — سرور پیشفرض برقرار است: ${showInForce()}`);
}

async function test(): Promise<void> {
  // Saving first makes the test cover what is typed, and its message fills the line while the
  // request runs. If the address was refused, the one in force is tested.
  save();
  const { baseUrl, apiPrefix } = PelmaroAPIConfig.get();
  // Closing slashes are cut from both parts, so `/api/v1/` ends in `/api/v1/health` without a
  // double slash.
  const address = `${baseUrl.replace(/\/$/, "")}${apiPrefix.replace(/\/$/, "")}/health`;
  const given = new AbortController();
  // The abort rejects the pending request or the reading of its body, which ends in the `catch`.
  const patience = setTimeout(() => given.abort(), PATIENCE_MS);
  try {
    const response = await fetch(address, { cache: "no-store", signal: given.signal });
    const answer: unknown = await response.json();
    // A successful status isn't enough: the body must be an object with `ok` exactly true.
    if (response.ok && isObject(answer) && answer.ok === true) {
      tell(`✓ وصل شد — ${answer.service || "api"} v${answer.version || "?"}`);
    } else tell(`پاسخ نامعتبر (HTTP ${response.status})`, true);
  } catch (error) {
    tell(`خطا در اتصال: ${messageOf(error)}`, true);
  } finally {
    clearTimeout(patience);
  }
}
