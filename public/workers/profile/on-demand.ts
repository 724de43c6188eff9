import { onDemand } from "../../common/on-demand.ts";

/** All but the worked days: a bundle of their own, which arrives once those stand. */
export const loadMore = onDemand(() => import("./more.ts"));
