import type { BrowserContext } from "playwright-core";

const RUNS = 6;

/**
 * How long a received payment holds up the page, from the tap on its save button on: its longest task. Its floor
 * is a plain page that does nothing but write the texts which such a payment changed.
 */
export async function benchSaving(context: BrowserContext, address: string, slower: number): Promise<void> {
  const page = await context.newPage();
  await page.goto(`${address}/empty.html`);
  const before = await page.evaluate(() => ({ ...localStorage }) as Record<string, string>);
  await page.addInitScript(() => {
    // the user's time with a message is not ours
    window.alert = () => {};
    const tasks: number[] = [];
    Object.assign(window, { longTasks: tasks });
    new PerformanceObserver((list) => tasks.push(...list.getEntries().map((one) => one.duration))).observe({
      type: "longtask",
    });
  });
  await page.goto(`${address}/customer_view.html`);
  const slow = await context.newCDPSession(page);
  await slow.send("Emulation.setCPUThrottlingRate", { rate: slower });
  const taken: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await page.getByRole("button", { name: "+ پرداخت" }).click();
    await page.fill("#paymentOverlay [inputmode=numeric]", String(1000 + run));
    await page.evaluate(() => {
      (window as unknown as { longTasks: number[] }).longTasks.length = 0;
    });
    await page.click("#paymentOverlay .btn-primary");
    await page.locator("#paymentOverlay").waitFor({ state: "detached" });
    // the safe copy follows
    await page.waitForFunction(() => /^\d+ *$/.test(localStorage.getItem("pelmaro_saved") ?? ""));
    taken.push(
      await page.evaluate(() => Math.max(0, ...(window as unknown as { longTasks: number[] }).longTasks)),
    );
  }
  await page.goto(`${address}/empty.html`);
  const written = await page.evaluate(
    ({ before, runs }) => {
      const changed = Object.entries(localStorage).filter(([key, text]) => text !== before[key]);
      return Array.from({ length: runs }, (_, run) => {
        // the browser copies a text only once: each run writes new ones, as each save does
        const texts = changed.map(([key, text]) => {
          const fresh: string = JSON.parse(JSON.stringify(text + " ".repeat(run + 1)));
          return [key, fresh] as const;
        });
        const start = performance.now();
        for (const [key, text] of texts) localStorage.setItem(key, text);
        return performance.now() - start;
      });
    },
    { before, runs: RUNS },
  );
  await page.close();
  const [ms, floor] = [median(taken), median(written)];
  console.log(
    `\nsaving a payment holds up the page for ${ms.toFixed(0)} ms, writing its keys alone for ${floor.toFixed(0)} ms: ${(ms / floor).toFixed(2)}`,
  );
}

const median = (times: number[]): number => times.sort((a, b) => a - b)[times.length >> 1]!;
