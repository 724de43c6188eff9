let loaded: Promise<typeof import("./more.ts")> | undefined;

/** All but the worked days: a bundle of its own, which arrives once those stand. */
export function loadMore() {
  loaded ??= import("./more.ts");
  return loaded;
}
