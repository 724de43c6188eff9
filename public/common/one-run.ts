/** One run at a time: who asks meanwhile waits for the run that is under way, and hears its answer. */
export function oneRun<Given extends unknown[], T>(
  run: (...given: Given) => Promise<T>,
): (...given: Given) => Promise<T> {
  let running: Promise<T> | null = null;
  return (...given) => {
    running ??= run(...given).finally(() => {
      running = null;
    });
    return running;
  };
}
