import * as z from "zod/mini";
import { prefs } from "@/core/prefs";
import { createAccountQueue } from "../requests/accountQueue";
import { tokenFirstPost } from "../requests/deviceForms";
import { accepted, reply } from "../requests/reply";
import { nodejsAsk, nodejsPost, post, provenPost, withStoredPassword } from "../requests/userForms";

const DEVICE_INFO_PAUSE_MS = 1000;

interface DeviceDescription {
  /** The push token. */
  deviceToken: string;
  deviceChannel: string;
  deviceModel: string;
  osVersion: string;
  appVersion: string;
}

export interface DeviceRegistrationRequest extends DeviceDescription {
  deviceName: string;
  deviceUdid: string;
  /** Of the device's own key pair, not the account's. */
  devicePublicKey: string;
  buildVersion: string;
  /** `devicePublicKey` again, when a device registers itself. */
  PublicKey?: string;
}

export interface PushTokenUpdateRequest extends DeviceDescription {
  altPushToken: string;
  VoipToken: string;
}

export interface DeviceChangeRequest {
  userNumber: string;
  deviceUDID: string;
}

export interface DeviceMoveRequest extends DeviceChangeRequest {
  currentDeviceUDID: string;
  /** The device that the account leaves is to erase its data. */
  clearData?: boolean;
  /** The backup had all that is there. Otherwise its owner has given up the rest. */
  isAllStored?: boolean;
}

const deviceInfoQueue = createAccountQueue({ pauseMs: DEVICE_INFO_PAUSE_MS });

export const addPrimaryDevice = (body: DeviceRegistrationRequest) =>
  accepted(post("users/pmdevice", body));

export const updateUserDevicesInfo = (body: DeviceRegistrationRequest | PushTokenUpdateRequest) =>
  deviceInfoQueue(() => accepted(post("users/updatedevice", withStoredPassword(body))));

/**
 * `data` is "device-limit" when the account has no room for another device, and "linked-before" for one that stays
 * linked if this link breaks off.
 */
export const addNewDevice = (body: DeviceRegistrationRequest) =>
  reply(provenPost("users/device", body));

/** `Key` is the device's unique id. */
export const removeSecondaryDevice = (body: { Key: string }) =>
  accepted(post("users/rmdevice", body));

/** An earlier server says nothing. */
const moveSettled = z.optional(
  z.object({
    /** The device that the account leaves isn't to be erased, at least so far. */
    keepsChats: z.boolean(),
    /** The PIN doesn't open the backup. */
    needsWords: z.boolean(),
  }),
);

/** `deviceUDID` is the device that the account leaves. */
export const nodeChangeDevice = (body: DeviceMoveRequest) =>
  accepted(nodejsPost("device/changedevice", withStoredPassword(body)), moveSettled);

const move = z.object({ clearData: z.boolean() });

/** Whether the account has moved to another device, and its owner has had this one erase it. */
export async function checkNodeDeviceChange(body: DeviceChangeRequest): Promise<boolean> {
  const answer = accepted(
    nodejsAsk("device/checkDeviceChange", body),
    z.union([move, z.literal("")]),
  );
  const { data } = await answer;
  return data !== "" && data.clearData;
}

/**
 * Those of `accounts` whose owner has had this device erase them, though nobody is signed in to them here. Asked again
 * with `isDone`, the server forgets it.
 */
export function orderedErasures(accounts: readonly string[], isDone = false) {
  const servedAt = Object.fromEntries(
    accounts.map((account) => [account, prefs.servedAt.of(account).get()]),
  );
  const body = { accounts, servedAt, isDone };
  return accepted(tokenFirstPost("users/erasures", body), z.array(z.string()));
}

/** Tells that the account's owner uses its chats on this device. */
export const reportUse = () => accepted(post("users/used"));

/** When the account's chats were last in use on this device, also while nobody is signed in to them; 0 for never. */
export const lastUseOf = (userNumber: string) =>
  accepted(tokenFirstPost("users/lastuse", { userNumber }), z.number());

const retentionRules = z.object({
  isPurge: z.boolean(),
  purge: z.string(),
  isSelfDestruct: z.boolean(),
  selfDestruct: z.string(),
});

/** By which rules the account's chats go, also while nobody is signed in to it. Null if it doesn't know this device. */
export const retentionRulesOf = (userNumber: string) =>
  accepted(tokenFirstPost("users/retention", { userNumber }), z.nullable(retentionRules));

/** Says that this device knows of the account's move. The chats may stay on it, and the server then goes on listing it. */
export const deleteNodeDeviceChangeData = (body: DeviceChangeRequest) =>
  accepted(nodejsPost("device/deleteDeviceChange", body));
