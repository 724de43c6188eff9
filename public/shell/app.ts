import { startNativeIO } from "../media/native-io.ts";
import { startScreen } from "./screen.ts";

startScreen(() => {
  startNativeIO();
});
