import { isCodeOwed, openChats, settlePassword } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { syncLoadingState } from "@/core/store";
import type { Typed } from "@/core/typed";
import { forgiveGuesses } from "@/services/security/guesses";
import { connectLoginSocket } from "@/services/session/connect";
import { addPrimaryDeviceIfNotExist, removeDeviceUserKeys } from "@/services/session/devices";
import { finishLogin, resolveSyncRoute, stopsForRestore } from "./finishLogin";
import { type Admission, openSession } from "./openSession";

interface ProvenAdmission extends Admission {
  pin: Typed;
  /** The account's own password, where it has one. */
  ownPassword?: Typed;
  /** Whether the person who typed them has left the app. Then the lock asks again. */
  hasLeft: () => boolean;
}

/** From a PIN or password that the server has accepted to the first screen of the account. */
export async function completeSignIn(admission: ProvenAdmission): Promise<void> {
  const { record, pin, ownPassword, hasLeft } = admission;
  const { userNumber } = record;
  // Ahead of the rest: a lock that goes up meanwhile would still count them.
  await forgiveGuesses(userNumber, "pin", pin);
  if (ownPassword) await forgiveGuesses(userNumber, "password", ownPassword);
  await openSession(admission);
  settlePassword(userNumber, ownPassword ?? pin);
  if (!hasLeft()) openChats(userNumber, pin);
  prefs.isShowBottomGuideShowed.of(userNumber).set(true);
  inBackground(
    "Registering this device anew",
    removeDeviceUserKeys({ userNumber }).then(addPrimaryDeviceIfNotExist),
  );

  syncLoadingState.reset();
  if (isCodeOwed()) {
    // The server holds the chats back until the mailed code is given.
    inBackground("Connecting", connectLoginSocket({ userNumber }));
    return finishLogin(userNumber, Screens.twoFactorVerification);
  }
  if (await stopsForRestore("login")) return;
  const { hasConversations } = await connectLoginSocket({ userNumber });
  return finishLogin(userNumber, resolveSyncRoute(hasConversations));
}
