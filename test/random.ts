/** Numbers from 0 to 1 that are the same for the same start. */
export function generator(state: number): () => number {
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}

/** Plays a series for each seed, and tells the one that fails. More seeds, or one: `<NAME>_SEEDS=2000`, `<NAME>_SEED=17`. */
export async function playSeeds(
  name: string,
  count: number,
  play: (seed: number, log: string[]) => unknown,
): Promise<void> {
  const only = process.env[`${name}_SEED`];
  const most = Number(process.env[`${name}_SEEDS`] ?? count);
  const seeds = only ? [Number(only)] : Array.from({ length: most }, (_, i) => i + 1);
  for (const number of seeds) {
    const log: string[] = [];
    try {
      await play(number, log);
    } catch (error) {
      console.error(`seed ${number}\n${log.join("\n")}`);
      throw error;
    }
  }
}
