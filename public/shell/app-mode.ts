import { newId } from "../common/ids.ts";
import { formatNumber, parseNumber } from "../common/money.ts";
import { publish } from "../common/publish.ts";
import * as role from "../common/role.ts";
import * as feedback from "../core/catalogue/feedback.ts";
import { copyFolderToPersonal, copyItemToPersonal } from "../core/catalogue/personal.ts";
import * as spaces from "../core/catalogue/spaces.ts";
import { bindAllNumberInputs, bindNumberInput } from "../ui/money-input.ts";

/** What many screens ask about this device: its role, its two price catalogues, and what is said of their items. */
export const AppMode = {
  ...role,
  ...spaces,
  copyItemToPersonal,
  copyFolderToPersonal,
  ...feedback,
  formatNumber,
  parseNumber,
  bindNumberInput,
  bindAllNumberInputs,
  uid: () => newId("id", undefined, 10_000),
};

publish("AppMode", AppMode);
