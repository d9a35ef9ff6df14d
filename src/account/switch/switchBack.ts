import { currentUserNumber } from "@/core/account";
import { socketEmitter } from "@/core/commands";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";
import { endAccountSwitch } from "./endAccountSwitch";

export function askForPinOfQuickLogin(): void {
  const params = { isFromLogin: true, screenName: "init" as const };
  navigationEmit({ type: "reset", routeName: Screens.verifyPin, params });
}

/**
 * Out of a switch that came to nothing. The account has stayed signed in, so it needs neither a
 * network nor its PIN, and what there is to tell isn't lost under a lock. Only an account that a
 * quick login has just opened is still to be asked for its PIN.
 */
export function returnToSignedInAccount(): void {
  endAccountSwitch();
  const user = corvelService.get();
  if (!user.digitPin?.length) {
    askForPinOfQuickLogin();
    return;
  }
  const isCodeOwed = isSecondStepOwed(user);
  const routeName = isCodeOwed ? Screens.twoFactorVerification : Screens.messages;
  navigationEmit({ type: "reset", routeName });
}

/** Abandons an account switch and leads back to the account that it began from. */
export async function switchBackToPreviousAccount(): Promise<void> {
  const previous = globalState.isSwitchingFrom;
  if (!previous) return;
  if (currentUserNumber() === previous) return returnToSignedInAccount();
  const user = await dbService.getRememberAccount(previous);
  if (!user || globalState.isSwitchingFrom !== previous) return;
  socketEmitter({ type: "disconnectSocket" });
  navigationEmit({
    type: "reset",
    routeName: Screens.initSelectionPage,
    params: { user, isFromSettings: true },
  });
  globalState.isSwitchingFrom = "";
}
