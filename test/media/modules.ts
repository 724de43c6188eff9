/** Puts modules of the application into an open page under their own names, whatever the page itself loads. */
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { bundleAlone } from "../../scripts/bundle.ts";

export async function load(page: Page, ...modules: string[]): Promise<void> {
  const text = ["./page-tools", ...modules.map((name) => `../../public/media/${name}`)]
    .map((path, n) => `import * as m${n} from "${path}.ts"; Object.assign(window, m${n});`)
    .join("\n");
  const folder = fileURLToPath(new URL(".", import.meta.url));
  await page.addScriptTag({ content: await bundleAlone({ text, folder }) });
}
