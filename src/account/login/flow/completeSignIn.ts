import { inBackground, tolerate } from "@/core/debugLog";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { syncLoadingState } from "@/core/store";
import { dbService } from "@/db";
import { connectLoginSocket } from "@/services/session/connect";
import { addPrimaryDeviceIfNotExist, removeDeviceUserKeys } from "@/services/session/devices";
import { finishLogin, isSecondStepDue, resolveSyncRoute, stopsForRestore } from "./finishLogin";
import { type Admission, openSession } from "./openSession";

/** From a PIN or password that the server has accepted to the first screen of the account. */
export async function completeSignIn(admission: Admission & { pin: string }): Promise<void> {
  const { userNumber } = admission.record;
  await openSession(admission);
  await tolerate("Lifting the lockout", dbService.deleteLockedAccount(userNumber));
  prefs.isShowBottomGuideShowed.of(userNumber).set(true);
  inBackground(
    "Registering this device anew",
    removeDeviceUserKeys({ userNumber }).then(addPrimaryDeviceIfNotExist),
  );

  syncLoadingState.reset();
  if (isSecondStepDue()) {
    // The server holds the chats back until the mailed code is given.
    inBackground("Connecting", connectLoginSocket({ userNumber }));
    return finishLogin(Screens.twoFactorVerification);
  }
  if (await stopsForRestore("login")) return;
  const { hasConversations } = await connectLoginSocket({ userNumber });
  return finishLogin(resolveSyncRoute(hasConversations));
}
