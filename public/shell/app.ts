import { startBridgeSync } from "../media/bridge-sync.ts";
import { startScreen } from "./screen.ts";

startScreen(() => {
  startBridgeSync();
});
