/*
 * Moves the phone from the signed-in account to one whose row is already in its database. The old
 * account is signed out silently, the stored row is exchanged for a token, and only then is the
 * new account made current. Failure ends at the account selection, success at the message list
 * with its chats already read. Push registration, the socket and an unsettled PIN or password
 * change go on in the background, so the list doesn't wait for them.
 */
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { followPin, recallChangedPin } from "@/core/changedPin";
import { EListners } from "@/core/channels";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { showMainSpinner } from "../device/spinner";
import { registerForPushes } from "../push/registration";
import { removeReversePinApplied } from "../security/concealment";
import { settleOnceReachable } from "../security/secretChange";
import { connectSwitchSocket } from "./connect";
import { inSignInTurn, makeCurrent } from "./signInTurn";
import { makeWay } from "./signOut";

async function leaveForSwitch(): Promise<void> {
  // Read before `makeWay`, which ends the session this number belongs to. With nobody signed in
  // there is nothing to leave.
  const previous = currentUserNumber();
  if (!previous) return;
  await makeWay();
  globalState.isSwitchingFrom = previous;
}

/** The account becomes the current one only once the server has given it a token. */
async function signInWithStoredRow(userNumber: string): Promise<void> {
  const row = await dbService.getUserByYarvoNumber(userNumber);
  if (!row) throw new Error("The account isn't stored on this device");
  await apiService.setAPIInstance();
  const { answer: reply, change } = await apiService.authByStored(row);
  // Thrown, so that the caller's `catch` can title its alert with the refusal. The previous
  // account has been left by now, hence the way out is the account selection.
  if (reply.status === "error") throw new RefusalError(reply.data);

  prefs.newUpdateFetchDetailsV4.of(userNumber).set(true);
  globalState.userLoggedIn = true;
  corvelService.clear();
  const tokens = { x_access_token: reply.data, authToken: reply.data };
  // Later spreads win: `change` overrides the stored row, and the new token replaces whatever
  // token either of them holds.
  const saved = makeCurrent(userNumber, { ...row, ...change, ...tokens });
  await tolerate("Saving the switched account", saved);
  recallChangedPin();
  followPin(reply.newPin);
  await tolerate("Ending concealing", removeReversePinApplied());
  // The first call came before the account was current and had its token, so the instance is set
  // up again.
  await apiService.setAPIInstance();
}

/** Switches to an account whose row is stored here, keeping its keys. Never rejects. */
export async function switchUserWithoutKeyChange(user: Pick<Corvel, "userNumber">): Promise<void> {
  const text = translateText("INITIALIZING");
  emitLocalEvent(EListners.spinnerListner, { show: true, text, color: "white" });
  try {
    await inSignInTurn(async () => {
      await leaveForSwitch();
      await signInWithStoredRow(user.userNumber ?? "");
    });
  } catch (error) {
    navigationEmit({ type: "reset", routeName: Screens.AccountSelection });
    alertFailure("Switching the account", error, translateText("SWITCH_NOT_AUTHORISED"), {
      title: failureText(error),
    });
    // The `finally` still hides the spinner, but nothing below runs for an account that didn't get
    // in.
    return;
  } finally {
    showMainSpinner(false);
  }

  globalState.isFromLogin = true;
  prefs.isPinVerificationNeeded.set(true);
  inBackground("Sending the push token", registerForPushes());
  inBackground("Connecting after the switch", connectSwitchSocket(user));
  inBackground("Settling a change of PIN or password", settleOnceReachable());
  // Without the pictures, the list would first show initials.
  await tolerate("Reading the friends' pictures", dbService.loadPicturesOfChats());
  // If reading fails, the list opens with no chats rather than not at all.
  const chats = await tolerate("Reading the chats", dbService.getConversations(), []);
  navigationEmit({
    type: "reset",
    routeName: Screens.messages,
    params: { isFromLogin: true, chats },
  });
}
