import { startBridgeSync } from "../media/bridge-sync.ts";
import { startScreen } from "./screen.ts";
import { startUpdate } from "./update-manager.ts";

startScreen(() => {
  startBridgeSync();
  void startUpdate();
});
