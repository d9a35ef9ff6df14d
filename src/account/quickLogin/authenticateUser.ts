/*
 * Takes a remembered account from its stored password to the PIN prompt, or else to the login
 * number page or back where the person came from. signIn looks at the lock first, then asks the
 * server and sorts the reply: an error goes to handleRefusal, a device change or a session that
 * doesn't open leads to the login number page with the user's details, and success asks for the
 * PIN. What is thrown on the way ends in giveUp, through the catch in authenticateUser.
 */
import { apiService } from "@/api";
import { signInDeviceFields } from "@/api/deviceFields";
import { isLimited, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, type ParamsOfRoute, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { GuessedSecret } from "@/db/accounts/lockouts";
import { lockedForGood } from "@/services/security/guesses";
import { noteFormer, reopenFormer } from "@/services/session/formerAccount";
import { onNewestPage } from "@/services/session/freshPage";
import { deleteRememberedAccount } from "@/services/session/rememberedList";
import type { Refusal } from "@/wire/records/account";
import { openSession } from "../login/flow/openSession";
import { serverLockoutText, showIfBlocked, signInFailureText } from "../login/flow/refusals";
import { checkLoginLock } from "../login/flow/SignIn";
import { returnToStartPage } from "../login/startPage";
import { endAccountSwitch } from "../switch/endAccountSwitch";
import type { AccountToOpen } from "../switch/openAccount";
import { askForPinOfQuickLogin, returnToSignedInAccount } from "../switch/switchBack";

function openLoginScreen(params: ParamsOfRoute<"loginNumberScreen">): void {
  navigationEmit({ type: "reset", routeName: Screens.loginNumberScreen, params });
}

/** The waiting view has no controls, so nobody is left on it. */
async function giveUp(why?: string): Promise<void> {
  // An account that is still signed in is returned to. With none, the switch is ended before the
  // start page comes up.
  if (currentUserNumber()) returnToSignedInAccount();
  else {
    endAccountSwitch();
    await returnToStartPage();
  }
  // Shown last, so that the message belongs to the page returned to and not to the waiting view.
  if (why) plainAlerts.show(why);
}

/** Nothing else opens an account that is locked here for good. */
function askToReplace(forgotten: GuessedSecret, message: string): Promise<boolean> {
  const confirmText = translateText(forgotten === "pin" ? "FORGOT_PIN" : "FORGOT_PASSWORD");
  return plainAlerts.ask({ title: "Yarvo", message, confirmText });
}

async function handleRefusal(refusal: Refusal, userNumber: string, askForPin: () => void) {
  switch (refusalCode(refusal)) {
    case "user_not_found":
      await deleteRememberedAccount(userNumber);
      plainAlerts.show(translateText("QUON_NO_LONGER_EXISTS"));
      return openLoginScreen({ userNumber });
    case "invalid-creds":
      // The password was changed elsewhere. Every further try with the stored one would count
      // against the account.
      await dbService.updateRememberedAccountPassword(userNumber);
      return askForPin();
    default:
      // Called without a text, since the fitting one is settled below: a block shows its own, then
      // comes a lockout text, and the general one only if neither applies.
      await giveUp();
      if (showIfBlocked(refusal, userNumber)) return;
      plainAlerts.show(serverLockoutText(refusal) ?? translateText("ERROR_PLEASE_TRY_AGAIN"));
  }
}

async function signIn(user: AccountToOpen, rememberAccount: boolean): Promise<void> {
  const { userNumber = "", userName, password } = user;
  const askForPin = (forgotten?: GuessedSecret) =>
    openLoginScreen({
      deviceChange: true,
      userInfo: { userNumber, userName },
      userDetailsData: user.userInfo,
      rememberAccount,
      forgotten,
    });

  const lockedOut = await checkLoginLock(userNumber);
  if (!currentUserNumber()) {
    // A locked account must not be reopened this way. Where the reopening succeeds, the stored
    // password isn't sent at all.
    if (!lockedOut && (await reopenFormer(userNumber))) return;
    await onNewestPage({ account: userNumber, isPinAsked: !password, rememberAccount });
  }
  if (lockedOut) {
    const forgotten = await lockedForGood(userNumber);
    // A lock for good gives no text here, because askToReplace puts the same text as a question.
    // Otherwise it would appear twice.
    await giveUp(forgotten ? undefined : lockedOut.text);
    if (forgotten && (await askToReplace(forgotten, lockedOut.text))) askForPin(forgotten);
    return;
  }
  inBackground("Marking the account as seen", dbService.updateRememberAccountCount(userNumber));
  // An empty password counts as none: there is nothing to send.
  if (!password) return askForPin();

  globalState.isSwitchingAccount = true;
  const request = { userNumber, password, ...signInDeviceFields(), IsConfirm: false };
  const reply = await apiService.switchLoginUser(request);
  // A limited reply is no refusal of the account. An error for which isLimited is true gives false
  // here, so noteFormer isn't called; "device_change" gives true although the status isn't an
  // error.
  const isRefused =
    reply.status === "error" ? !isLimited(reply.data) : reply.data.loginStatus === "device_change";
  if (isRefused) await noteFormer(userNumber, false);
  if (reply.status === "error") return handleRefusal(reply.data, userNumber, askForPin);
  if (reply.data.loginStatus === "device_change") return askForPin();

  if (!(await openSession({ record: reply.data.data, password }))) return askForPin();
  prefs.isPinVerificationNeeded.set(true);
  askForPinOfQuickLogin();
}

/** Signs a remembered account in with its stored password, as far as the PIN check. Never rejects. */
export function authenticateUser(user: AccountToOpen, rememberAccount = false): Promise<void> {
  // The catch is outside signIn, so a failure at any awaited step, from the lock check to
  // openSession, still leads off the waiting view.
  return signIn(user, rememberAccount).catch((error: unknown) => giveUp(signInFailureText(error)));
}
