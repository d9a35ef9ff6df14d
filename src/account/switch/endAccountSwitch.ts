import { globalState } from "@/core/globalState";

/** Once the other account is there, or the switch has come to nothing. */
export function endAccountSwitch(): void {
  globalState.isSwitchingAccount = false;
  globalState.isSwitchingFrom = "";
}
