import { currentUserNumber } from "@/core/account";
import { countMissedCalls } from "@/core/chats/missedCalls";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";

/** To be called once the other account is there, or the switch has come to nothing. */
export function endAccountSwitch(): void {
  // The switch took the badge away, and whoever is signed in now may have missed calls.
  if (globalState.isSwitchingAccount && currentUserNumber()) {
    inBackground("Counting missed calls", countMissedCalls());
  }
  globalState.isSwitchingAccount = false;
  globalState.isSwitchingFrom = "";
}
