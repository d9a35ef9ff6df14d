/*
 * Turns one new account into its two forms: the request that registers it at the server, and the
 * record that this phone keeps. Both start from the same settings and take number, name, password
 * and keys from the same `NewAccount`, so the two sides agree as long as one object is used for
 * both.
 */
import { deviceFields } from "@/api/deviceFields";
import type { RegistrationRequest } from "@/api/endpoints/entry";
import { createPinPair } from "@/api/pinPair";
import type { Corvel } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { STARTING_SETTINGS } from "@/core/corvel/startingSettings";
import { globalState } from "@/core/globalState";
import type { Typed } from "@/core/typed";
import type { KeyPair } from "@/device";
import { pinFields, pinStatusOf } from "@/services/security/ownPin";

/** What the person chose, and the number that the server holds for them. */
export interface Choices {
  userNumber: string;
  userName: string;
  pin: Typed;
}

export interface NewAccount extends Choices {
  keys: KeyPair;
  /** The password digest of the PIN. */
  password: string;
}

/**
 * Only the public half of the key pair goes into the request.
 */
export async function registrationRequest(account: NewAccount): Promise<RegistrationRequest> {
  // Spread fields come first, so a field named below wins over one of the same name in them.
  return {
    ...deviceFields(),
    ...STARTING_SETTINGS,
    userNumber: account.userNumber,
    userName: account.userName,
    publicKey: account.keys.publicKey,
    password: account.password,
    pin: await createPinPair(account.pin),
    pinStatus: pinStatusOf(account.pin),
    pinDisabled: true,
    deviceToken: "",
    callingMedium: callingMedium(),
    apkUser: globalState.isSideLoadedApk,
  };
}

/**
 * Needs the token that the server gives after registration, so it can't be built before that
 * answer.
 */
export async function firstUserRecord(account: NewAccount, authToken: string): Promise<Corvel> {
  // Unlike the request, this keeps the whole key pair. The PIN is spread into single characters
  // for `pinFields`: "2580" becomes four entries.
  return {
    ...STARTING_SETTINGS,
    ...account.keys,
    ...(await pinFields([...account.pin])),
    userNumber: account.userNumber,
    userName: account.userName,
    password: account.password,
    authToken,
    isBlocked: false,
    isLoggedIn: true,
    isReadReceiptOn: true,
    enableMessageNotification: true,
    enableCallNotifications: true,
    messageNotificationAlertType: "banner",
    hideDS: true,
    hideQuon: true,
    callingMedium: callingMedium(),
    syncFriends: true,
  };
}
