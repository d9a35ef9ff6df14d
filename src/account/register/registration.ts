import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { tokenRefreshDate } from "@/api/requests/userToken";
import { currentUserNumber } from "@/core/account";
import { openChats } from "@/core/appLock";
import { watchLeaving } from "@/core/async/lateReplies";
import { socketEmitter } from "@/core/commands";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefService, prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { setUserKeys } from "@/messaging/keys/keyPairs";
import { removeReversePinApplied } from "@/services/security/concealment";
import { initAppMetaData } from "@/services/server/settings";
import { setCurrentAppVersion } from "@/services/server/versions";
import { inSignInTurn, makeCurrent } from "@/services/session/signInTurn";
import { makeWay } from "@/services/session/signOut";
import { cryptoService } from "@/transport";
import { passwordDigest } from "@/wire/digest";
import type { ApiReply } from "@/wire/records/account";
import { refuseDuringCall } from "../dialogs/heldByCall";
import { type Choices, firstUserRecord, type NewAccount, registrationRequest } from "./newAccount";

function granted<Data>(reply: ApiReply<Data>): Data {
  if (reply.status !== "ok") throw new RefusalError(reply.data);
  return reply.data;
}

/** Has the server hold a free number for this device. */
export async function reserveNumber(): Promise<string> {
  return granted(await apiService.allocateNumber()).userNumber;
}

async function prepareAccount(choices: Choices): Promise<NewAccount> {
  const password = await passwordDigest(choices.userNumber, choices.pin);
  return { ...choices, password, keys: await cryptoService.getUserKeys() };
}

/** Whoever has left the app since typing the PIN is asked for it again. */
async function open(account: NewAccount, token: string, hasLeft: () => boolean): Promise<void> {
  const { userNumber } = account;
  refuseDuringCall();
  await setUserKeys({ userNumber, ...account.keys });
  if (currentUserNumber() !== userNumber) await makeWay();
  // The account before this one may have been left under its decoy PIN.
  await removeReversePinApplied();
  prefs.ONBOARDING_V1_NEW_USER.of(userNumber).set(true);
  // A new account has no backup that could bring anything.
  backupPrefs.isLoginSettled.of(userNumber).set(true);
  const refreshDate = tokenRefreshDate();
  const record = {
    ...(await firstUserRecord(account, token)),
    x_access_token: token,
    authTokenRefreshDate: refreshDate,
    x_access_tokenRefreshDate: refreshDate,
  };
  await makeCurrent(userNumber, record, { isPinTyped: true });
  await apiService.setAPIInstance();
  if (!hasLeft()) openChats(userNumber, account.pin);
}

function proceedNext(): void {
  prefs.QUONCAUTION.of(currentUserNumber()).set(false);
  globalState.isFromStart = true;
  // Codes are mailed in it. If that fails, the next start tells it.
  const language = prefService.getDefaultLanguage();
  inBackground("Telling the language", apiService.updateUser({ language }));
  inBackground("Loading the app's settings", initAppMetaData(true));
  socketEmitter({ type: "initSocket", payload: { initSocket: true } });
  navigationEmit({ type: "reset", routeName: Screens.AvatarScreen });
}

interface Attempt {
  choices: Choices;
  account: NewAccount;
  isAccepted?: boolean;
}

/**
 * One person's tries at creating an account. A try that fails may still have reached the server, so
 * the next one repeats it with the same key pair, and skips what is known to be done.
 */
export function createRegistration(): (choices: Choices) => Promise<void> {
  let earlier: Attempt | undefined;

  async function attemptFor(choices: Choices): Promise<Attempt> {
    if (earlier?.choices.userNumber !== choices.userNumber) {
      return { choices, account: await prepareAccount(choices) };
    }
    if (earlier.choices.pin === choices.pin) return earlier;
    // The number may belong to an account with the earlier PIN by now. Nobody has seen it yet.
    const userNumber = await reserveNumber();
    return { choices, account: await prepareAccount({ ...choices, userNumber }) };
  }

  return async (choices) => {
    const hasLeft = watchLeaving();
    globalState.isFromRegistration = true;
    prefs.isFromRegistration.set(true);
    setCurrentAppVersion();

    const attempt = await attemptFor(choices);
    earlier = attempt;
    const { account } = attempt;
    if (!attempt.isAccepted) {
      granted(await apiService.registerUser(await registrationRequest(account)));
      attempt.isAccepted = true;
    }
    // Nothing is stored before the last answer: a kill between the two would leave an account that this
    // phone doesn't remember once another has signed in.
    const token = granted(await apiService.nodeAuth(account));
    await inSignInTurn(async () => {
      await open(account, token, hasLeft);
      proceedNext();
    });
  };
}
