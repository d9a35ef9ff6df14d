import * as z from "zod/mini";
import { apiService } from "@/api";
import { deviceFields } from "@/api/deviceFields";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { type Asked, askForNewest } from "@/core/async/newestWord";
import { type Corvel, corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { prefs, secrets } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { assertSignedIn } from "@/messaging/friends/store";
import type { StoredKeyPair } from "@/messaging/keys/keyPairs";
import { cryptoService, InitSocket, socketService } from "@/transport";
import { checked, textShape } from "@/wire/socket/shapes";

const DEVICE_NAME_LENGTH = 50;
const LINKED_LOGOUT_WAIT_MS = 5000;

/** The empty text when the entry is missing or unreadable. */
function storedKey(entry: StoredKeyPair, half: "publicKey" | "privateKey"): string {
  const key = entry.get()?.[half];
  return typeof key === "string" ? key : "";
}

/** The secret shared with a device being linked: null without both keys, "" if they don't agree. */
export async function generateSharedSecretKey(otherUserPublicKey: string): Promise<string | null> {
  const myPrivateKey = storedKey(secrets.devicePrivateKey.of(currentUserNumber()), "privateKey");
  if (!myPrivateKey || !otherUserPublicKey) return null;
  return cryptoService.getSharedSecretKey({ myPrivateKey, otherUserPublicKey });
}

async function makeDevicePair(account: string): Promise<string> {
  const { privateKey, publicKey } = await cryptoService.getUserKeys();
  // The account may have been erased here meanwhile, and the entry would name it.
  assertSignedIn(account);
  await secrets.deviceKeypair.of(account).save({ privateKey, publicKey });
  return publicKey;
}

async function registerThisDevice(): Promise<void> {
  const account = requireCurrentUser();
  const knownKey = storedKey(secrets.deviceKeypair.of(account), "publicKey");
  const publicKey = knownKey || (await makeDevicePair(account));
  if (currentUserNumber() !== account) return;

  const { udid, ...description } = deviceFields();
  const request = {
    ...description,
    deviceUdid: udid,
    deviceName: device.info.deviceName.slice(0, DEVICE_NAME_LENGTH),
    deviceToken: corvelService.get().deviceToken ?? "",
    devicePublicKey: publicKey,
    PublicKey: publicKey,
  };
  await (knownKey ? apiService.updateUserDevicesInfo : apiService.addPrimaryDevice)(request);
  if (currentUserNumber() !== account) return;

  const now = String(getAccurateTime());
  await dbService.addOrUpdateUserDevice({
    ...request,
    deviceModal: request.deviceModel,
    publicKey,
    isPrimary: true,
    loginTime: now,
    dateAdded: now,
    dateUpdated: now,
  });
}

/** Gives this device a key pair if it has none, and tells the server of it. Never rejects. */
export function addPrimaryDeviceIfNotExist(): Promise<void> {
  return tolerate("Registering this device", registerThisDevice());
}

/** The next `addPrimaryDeviceIfNotExist` registers the device anew. */
export function removeDeviceUserKeys({ userNumber }: Corvel): Promise<void> {
  return secrets.deviceKeypair.of(userNumber ?? "").remove();
}

const listedDevice = z.object({
  deviceUdid: z.string(),
  deviceName: textShape,
  deviceModel: textShape,
  isPrimary: z.boolean(),
  lastSeen: textShape,
});

/** Takes over the server's list of the account's devices. */
export function noteOtherDevices(account: string): Promise<void> {
  return askForNewest((asked) => noteListed(account, asked));
}

async function noteListed(account: string, asked: Asked): Promise<void> {
  const before = await dbService.getUserDeviceInfo(account);
  const given = await socketService.getUserDevice(account);
  const listed = given.flatMap((one) => checked(listedDevice, one) ?? []);
  const isThis = ({ deviceUdid }: { deviceUdid: string }) => deviceUdid === device.info.uniqueId;
  const others = listed.filter((one) => !isThis(one));
  // If the phone is signed out, somebody who signs in on the linked laptop has the account there
  // alone. If the laptop still counted as linked, it would lose all chats as it signs out.
  if (listed.find(isThis)?.isPrimary) prefs.IS_LINKED_DEVICE.of(account).remove();
  for (const { deviceUdid, isPrimary, lastSeen, ...names } of others) {
    const { deviceName, deviceModel: deviceModal } = names;
    const dateUpdated = String(Date.parse(lastSeen) || getAccurateTime());
    const record = {
      ...before.find((known) => known.deviceUdid === deviceUdid),
      deviceUdid,
      isPrimary,
      dateUpdated,
      ...(deviceName && { deviceName, deviceModal }),
    };
    await dbService.addOrUpdateUserDevice(record, account, asked);
  }
  const known = new Set([device.info.uniqueId, ...others.map(({ deviceUdid }) => deviceUdid)]);
  for (const { deviceUdid } of before) {
    if (deviceUdid && !known.has(deviceUdid)) {
      await dbService.deleteDeviceByUDID(deviceUdid, account, asked);
    }
  }
  prefs.DEVICES_UNKNOWN.of(account).remove();
}

/** At each connection: the one that followed the sign-in may have ended before the answer. */
export async function settleOtherDevices(account = currentUserNumber()): Promise<void> {
  if (prefs.DEVICES_UNKNOWN.of(account).get()) await noteOtherDevices(account);
}

export function removeSpecificDevice(deviceUdid: string): Promise<void> {
  return dbService.deleteDeviceByUDID(deviceUdid);
}

/**
 * Whether a phone that is signed out now takes its linked devices along, which keep nothing. Whoever has found it
 * locked can't destroy what its owner still has on them, and a decoy knows of none.
 */
export function takesLinkedAlong(): boolean {
  return mayShowChats() && !prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get();
}

async function askLinkedDevicesToLeave(account: string): Promise<void> {
  if (await dbService.isOnlyDevice(account)) return;
  // The connection may be just coming back, as it is on the lock screen after a return.
  await withDeadline(InitSocket({ isFarewell: true }), LINKED_LOGOUT_WAIT_MS, "The connection");
  // Never queued: if the event were sent at a later sign-in, it would sign out the devices linked by then.
  await socketService.askServer(
    "logoutUser",
    { isPrimary: true, deviceUdid: device.info.uniqueId, from: account },
    { deadlineMs: LINKED_LOGOUT_WAIT_MS },
  );
}

/** Signs the account out on its linked devices, if it has any. False where the server hasn't confirmed it. Never rejects. */
export function fetchAndEmitUDIDs(account = currentUserNumber()): Promise<boolean> {
  const asked = askLinkedDevicesToLeave(account).then(() => true);
  return tolerate("Signing out the linked devices", asked, false);
}
