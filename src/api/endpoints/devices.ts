import { createAccountQueue } from "../requests/accountQueue";
import { accepted, reply } from "../requests/reply";
import { nodejsPost, post, provenPost } from "../requests/userForms";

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
}

const deviceInfoQueue = createAccountQueue({ pauseMs: DEVICE_INFO_PAUSE_MS });

export const addPrimaryDevice = (body: DeviceRegistrationRequest) =>
  accepted(post("users/pmdevice", body));

export const updateUserDevicesInfo = (body: DeviceRegistrationRequest | PushTokenUpdateRequest) =>
  deviceInfoQueue(() => accepted(post("users/updatedevice", body)));

/** `data` is "device-limit" when the account has no room for another device. */
export const addNewDevice = (body: DeviceRegistrationRequest) =>
  reply(provenPost("users/device", body));

/** `Key` is the device's unique id. */
export const removeSecondaryDevice = (body: { Key: string }) =>
  accepted(post("users/rmdevice", body));

/** Sends nothing: linked devices are listed from the local database. */
export function getUserDevice(): void {}

/** `deviceUDID` is the device that the account leaves. */
export const nodeChangeDevice = (body: DeviceMoveRequest) =>
  accepted(nodejsPost("device/changedevice", body));

export const checkNodeDeviceChange = (body: DeviceChangeRequest) =>
  accepted(nodejsPost("device/checkDeviceChange", body));

export const deleteNodeDeviceChangeData = (body: DeviceChangeRequest) =>
  accepted(nodejsPost("device/deleteDeviceChange", body));
