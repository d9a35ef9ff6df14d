/** Free of Node and of the test runner, so that probes in the browser use it too. */
import { type Typed, typed } from "@/core/typed";
import type { Device } from "@/device";
import { createHash, passwordDigest } from "@/wire/digest";
import { ECALLSTATES, PINLENGTH } from "@/wire/enums";
import type { ApiReply } from "@/wire/records/account";

export interface Account {
  userNumber: string;
  userName: string;
  /** The PIN's digits, as its owner enters them. */
  pin: Typed;
  /** The password digest. */
  password: string;
  publicKey: string;
  privateKey: string;
}

export async function loadLowerFloors() {
  const { apiService } = await import("@/api");
  const { deviceFields, signInDeviceFields } = await import("@/api/deviceFields");
  const { createPinPair } = await import("@/api/pinPair");
  const { tokenRefreshDate } = await import("@/api/requests/userToken");
  const { provideCorePorts, provideRecordPorts } = await import("@/core/corePorts");
  const { openChats } = await import("@/core/appLock");
  const { corvelService } = await import("@/core/corvel");
  const { globalState } = await import("@/core/globalState");
  const { admitOwner } = await import("@/core/ownerHere");
  const { prefs, prefService } = await import("@/core/prefs");
  const { addEnglish } = await import("@/core/texts");
  const { dbService } = await import("@/db");

  // As the app's engines do.
  addEnglish((await import("@/assets/locales")).english);
  provideRecordPorts({ records: dbService });
  provideCorePorts({ db: dbService });
  await dbService.initDb();
  await corvelService.init();
  await apiService.setAPIInstance();
  const services = { apiService, corvelService, dbService, globalState, prefs, prefService };
  return {
    ...services,
    admitOwner,
    openChats,
    createPinPair,
    deviceFields,
    signInDeviceFields,
    tokenRefreshDate,
  };
}

export type Client = Awaited<ReturnType<typeof loadLowerFloors>> & { device: Device };

/** The data of a reply that has to be "ok"; a refusal fails the test and says why. */
export async function ok<Data>(answer: Promise<ApiReply<Data>>): Promise<Data> {
  const reply = await answer;
  if (reply.status === "error") throw new Error(`Refused: ${JSON.stringify(reply.data)}`);
  return reply.data;
}

/** Registers an account from `phone` and makes it the current one there. */
export async function register(
  phone: Client,
  { userName = "Ada", pin = "2580" }: { userName?: string; pin?: string } = {},
): Promise<Account> {
  const { userNumber } = await ok(phone.apiService.allocateNumber());
  const { publicKey, privateKey } = await phone.device.ciphers.createKeyPair();
  const password = await passwordDigest(userNumber, pin);
  await ok(
    phone.apiService.registerUser({
      ...phone.deviceFields(),
      userNumber,
      userName,
      publicKey,
      password,
      pin: await phone.createPinPair(pin),
      pinStatus: pin.length === 6 ? PINLENGTH.SIX : PINLENGTH.FOUR,
      pinDisabled: true,
      deviceToken: "",
      allowCalls: ECALLSTATES.FRIENDS,
      allowVideoCalls: ECALLSTATES.FRIENDS,
      allowMessages: ECALLSTATES.ALLOW_EVERYONE,
      allowGroupsInvitation: ECALLSTATES.ALLOW_EVERYONE,
      allowVoiceNotes: ECALLSTATES.ALLOW_EVERYONE,
      callingMedium: "new",
      callNotificationSound: "_BUNDLE_",
      apkUser: false,
      hideNameInPush: true,
    }),
  );
  const account = { userNumber, userName, pin: typed(pin), password, publicKey, privateKey };
  await makeCurrent(phone, account);
  return account;
}

/** What `phone` sends to `loginUser` for these digits. */
export async function signInRequest(
  phone: Client,
  { userNumber, pin }: { userNumber: string; pin: string },
) {
  return {
    ...phone.signInDeviceFields(),
    userNumber,
    password: await passwordDigest(userNumber, pin),
    pin: await createHash(pin),
    IsConfirm: false,
  };
}

/**
 * Stores the account with a new token as the current one, whose owner has entered the PIN. The server must know
 * it on this device.
 */
export async function makeCurrent(phone: Client, account: Account): Promise<void> {
  const { userNumber, userName, password, publicKey, privateKey } = account;
  const token = await ok(phone.apiService.nodeAuth(account));
  await phone.dbService.reopenAccount(userNumber);
  phone.corvelService.clear();
  phone.globalState.currentUser = userNumber;
  phone.prefService.setSetting("currentUser", userNumber);
  await phone.corvelService.set({
    userNumber,
    userName,
    password,
    publicKey,
    privateKey,
    authToken: token,
    x_access_token: token,
    authTokenRefreshDate: phone.tokenRefreshDate(),
  });
  phone.openChats(userNumber, account.pin);
  phone.admitOwner(userNumber, account.pin);
  await phone.apiService.setAPIInstance();
}
