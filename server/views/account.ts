import type { AccountRecord, SignedInRecord } from "@/wire/records/account";
import type { NewPinWord } from "@/wire/records/newPin";
import type { Context } from "../context";
import type { Store } from "../store";
import type { Account } from "../store/accounts";
import { type DeviceRef, mayUseAccount } from "../store/devices";
import { type Profile, profileSchema } from "../store/profile";
import { pictureUrlOf } from "./files";

export function recoveryMeans(store: Store, { number, profile }: Account) {
  return {
    isRecoveryEmail: profile.recoveryEmail !== "",
    isRecoveryPhrase: store.secrets.hashOf(number, "phrase") !== null,
    isRecoveryQuestion: profile.questionIds.length > 0,
  };
}

/** The length of the PIN that this device takes. */
export const pinLengthFor = (store: Store, device: DeviceRef) =>
  (store.devices.find(device)?.deferred.newPin ?? store.accounts.get(device.account)).profile
    .pinStatus;

/** For a device that has yet to show the account's new PIN, unless one of its own waits there for the mailed code. */
export function newPinFor(store: Store, device: DeviceRef): NewPinWord | undefined {
  const own = store.devices.find(device);
  if (!own?.owesNewPin || own.deferred.newPin) return undefined;
  const { changedPinDT, changedPinBy, pinStatus } = store.accounts.get(device.account).profile;
  return { changedPinDT, changedPinBy, pinStatus };
}

function settingsOf(profile: Profile) {
  const { twoStepEmail, phraseHint, questionIds, ...rest } = profile;
  const { missedCalls, isDecoyMode, isReversePinApplied, wipedUpTo, ...settings } = rest;
  return {
    ...settings,
    isTwoFactor: twoStepEmail !== "",
    isTwoFactorSource: twoStepEmail ? "email" : "",
    // Where the app says that the codes go. The address for a recovery is never handed out.
    recoveryEmail: twoStepEmail,
    isScreenSecurityEnabled: profile.ssPolicy !== 0,
    phoneNumber: "",
    country: "",
    countryCode: "",
  };
}

/** Enough for its owner to know which mailbox to open. */
const maskEmail = (email: string) => email.replace(/^(.)[^@]*/, "$1•••");

/** Whoever owes the mailed code may have no more than the PIN, and tries it on what he can learn. */
function untilCodeIsGiven(settings: ReturnType<typeof settingsOf>) {
  return { ...settings, enticeKey: "", recoveryEmail: maskEmail(settings.recoveryEmail) };
}

/** Always whole: the app takes a missing field for a setting that is off. */
export function accountRecord(context: Context, device: DeviceRef) {
  const { store } = context;
  const { account: number } = device;
  const account = store.accounts.get(number);
  const own = store.devices.find(device);
  const settings = settingsOf({ ...account.profile, ...own?.deferred.newPin?.profile });
  return {
    ...(mayUseAccount(own) ? settings : untilCodeIsGiven(settings)),
    ...recoveryMeans(store, account),
    userNumber: number,
    userloginId: account.loginId ?? "",
    // The app takes any other key than the one it has announced for a reason to make a new one.
    publicKey: own?.deferred.publicKey || account.publicKey,
    imageUrl: pictureUrlOf(context, number),
    isConnected: store.devices.isConnected(number),
    hasPassedSecondStep: !own?.secondStepPending,
    isPinUnconfirmed: Boolean(own?.deferred.newPin),
    newPin: newPinFor(store, device),
    serverTime: Date.now(),
  } satisfies AccountRecord;
}

export function signedInRecord(
  context: Context,
  device: DeviceRef,
  authToken: string,
): SignedInRecord {
  const record = accountRecord(context, device);
  return {
    ...record,
    authToken,
    isRecoverySQAdded: record.isRecoveryQuestion,
    messageCount: context.store.inbox.countFor(device),
  };
}

/** For one who knows the PIN and still owes the password: the usual form, with nothing in it. */
export function passwordOwedRecord(store: Store, device: DeviceRef): SignedInRecord {
  const account = store.accounts.get(device.account);
  const means = recoveryMeans(store, account);
  return {
    ...settingsOf(
      profileSchema.parse({ isPsdChange: true, pinStatus: pinLengthFor(store, device) }),
    ),
    ...means,
    isRecoverySQAdded: means.isRecoveryQuestion,
    userNumber: account.number,
    userloginId: "",
    publicKey: account.publicKey,
    imageUrl: "",
    isConnected: false,
    hasPassedSecondStep: false,
    isPinUnconfirmed: false,
    authToken: "",
    messageCount: 0,
  };
}
