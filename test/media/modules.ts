/** Puts modules of the application into an open page under their own names, whatever the page itself loads. */
import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import type { Page } from "playwright-core";

export async function load(page: Page, ...modules: string[]): Promise<void> {
  const { outputFiles } = await build({
    stdin: {
      contents: ["./page-tools", ...modules.map((name) => `../../public/media/${name}`)]
        .map((path, n) => `import * as m${n} from "${path}.ts"; Object.assign(window, m${n});`)
        .join("\n"),
      resolveDir: fileURLToPath(new URL(".", import.meta.url)),
    },
    bundle: true,
    write: false,
    format: "iife",
    charset: "utf8",
  });
  await page.addScriptTag({ content: outputFiles[0]!.text });
}
