import { isObject } from "../public/common/json.ts";

/**
 * Nothing that people keep is nested so deep. JSON is read at any depth but written only down to where the stack ends,
 * so that one such value would stand in the way of everything written with it.
 */
const DEEPEST = 1000;

export const isTooDeep = (value: unknown, levels = DEEPEST): boolean =>
  isObject(value) && (!levels || Object.values(value).some((one) => isTooDeep(one, levels - 1)));
