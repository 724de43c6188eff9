import type { BrowserContext } from "playwright-core";

const RUNS = 6;

/** How long a received payment holds up the page, from the tap on its save button on: the sum of its long tasks. */
export async function benchSaving(context: BrowserContext, address: string, slower: number): Promise<void> {
  const page = await context.newPage();
  page.on("dialog", (dialog) => void dialog.accept());
  await page.addInitScript(() => {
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
      await page.evaluate(() =>
        (window as unknown as { longTasks: number[] }).longTasks.reduce((sum, task) => sum + task, 0),
      ),
    );
  }
  const median = taken.sort((a, b) => a - b)[RUNS >> 1]!;
  console.log(`\nsaving a payment holds up the page for ${Math.round(median)} ms`);
  await page.close();
}
