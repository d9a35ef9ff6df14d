import * as z from "zod/mini";
import { stripYarvoBackupFields } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import type { PINLENGTH } from "@/wire/enums";
import { accountAnswerSchema, type Permission } from "@/wire/records/account";
import { SENT, type ValuesOf } from "@/wire/settingViews";
import { createAccountQueue } from "../requests/accountQueue";
import { accepted, reply } from "../requests/reply";
import {
  get,
  ownerPost,
  post,
  provenPost,
  put,
  sendRenewing,
  withProof,
  withStoredPassword,
  withStoredPin,
} from "../requests/userForms";
import { farewellClient } from "../requests/userToken";
import type { PinProof } from "./recovery";

/** What the phone says of itself beside its settings. */
type DeviceField =
  | "userNumber"
  | "imageUrl"
  | "ImageData"
  | "publicKey"
  | "lastUpdate"
  | "buildVersion"
  | "deviceToken"
  | "altPushToken"
  | "deviceChannel"
  | "osVersion";

type SentSettings = ValuesOf<
  typeof SENT,
  { flag: boolean; text: string; count: number; permission: Permission }
>;

/** The server drops whatever isn't listed here, and says "ok". */
export interface AccountUpdate extends Partial<SentSettings & Record<DeviceField, string>> {
  apkUser?: boolean;
}

export interface PinChange {
  /** The PIN pair of the new PIN. */
  pin: string;
  pinStatus: PINLENGTH;
  /** The password digest of the new PIN, for an account without a password of its own. */
  password?: string;
  /** What has shown the account to be one's own, where the PIN was forgotten. */
  proof?: PinProof;
}

const STAY_ON_DEVICE = new Set(["privateKey", "digitPin"]);

const isMarked = (name: string, mark: "needsPassword" | "guardsWayIn" | "protection") =>
  Object.entries(SENT).some(([sent, row]) => sent === name && mark in row);

/** With a new key, as with such a setting, the server wants to know whose phone this is. */
const needsPassword = (name: string) => name === "publicKey" || isMarked(name, "needsPassword");

export async function updateUser(record: AccountUpdate) {
  const fields = Object.entries(stripYarvoBackupFields(record));
  const body = Object.fromEntries(fields.filter(([name]) => !STAY_ON_DEVICE.has(name)));
  const isEnding = (mark: "guardsWayIn" | "protection") =>
    fields.some(([name, value]) => !value && isMarked(name, mark));
  const withPin = isEnding("protection") ? withStoredPin : withStoredPassword;
  const withSecret = isEnding("guardsWayIn") ? withProof : withPin;
  const sent = fields.some(([name]) => needsPassword(name)) ? withSecret(body) : body;
  return accepted(put("users", sent), accountAnswerSchema);
}

export const getUserDetail = () => accepted(get("users"), accountAnswerSchema);

export const onKeyChange = (publicKey: string) =>
  accepted(
    post(
      "settings/keychange",
      withStoredPassword({ Udid: device.info.uniqueId, publicKey, Quon: globalState.currentUser }),
    ),
  );

/**
 * Ends the session whose token the client carries, also when the record has moved on already. With `staysHeld`, the
 * owner is asked on his next phone what becomes of the chats on this one.
 */
export const logoutUser = (body: { staysHeld?: true } = {}) =>
  accepted(sendRenewing(farewellClient, { method: "POST", path: "users/logoutsync", body }));

export const deactivate = () => accepted(ownerPost("users/deactive", withStoredPassword()));

const pinVerdict = z.object({
  rpin: z._default(z.boolean(), false),
  /** When that PIN was chosen. Earlier servers don't say. */
  changedPinDT: z.optional(z.string()),
  /** Whether this device owes no mailed code any more. Earlier servers don't say. */
  hasPassedSecondStep: z._default(z.boolean(), false),
});

/** Refused for a wrong PIN; `rpin` tells that the digits were the PIN reversed. */
export const verifyPin = ({ pin }: { pin: string }) =>
  reply(post("Users/verifypin", { pin }), pinVerdict);

/** The reversed PIN's digest applies the reverse PIN; the PIN's own lifts it again. */
export const reportEnteredPin = ({ usernumber, PIN }: { usernumber: string; PIN: string }) =>
  reply(post("users/verifypin", { usernumber, PIN }), pinVerdict);

export function changepin({ pin, password, pinStatus, proof }: PinChange) {
  const body = { PIN: pin, password, pinStatus };
  const change = proof
    ? ownerPost("users/changepin", { ...body, ...proof })
    : provenPost("users/changepin", body);
  return accepted(change);
}

/**
 * Also sent behind the decoy PIN: the reverse PIN may have been switched on without a connection,
 * and be needed next.
 */
export const reversePinToggle = (body: { Reversepin: boolean }) =>
  accepted(post("users/reversepin", (body.Reversepin ? withStoredPassword : withStoredPin)(body)));

/** Both are digests: of the account's PIN, and of the decoy PIN. */
export const updateDecoyPin = (PIN: string, EnticeKey: string) =>
  reply(ownerPost("users/enticekey", { PIN, EnticeKey }));

export const decoyModeEnabled = (status: boolean) => accepted(post("users/dmenabled", { status }));

/** The switch stays free meanwhile, and the person's last choice must reach the server last. */
const doNotDisturbQueue = createAccountQueue();

/** `IsEnable` is true when message notifications are delivered, so when do-not-disturb is off. */
export const udpateDnd = (IsEnable: boolean) =>
  doNotDisturbQueue(() => accepted(post("users/mutestatus", { IsEnable })));

export const hideNameInNotification = (status: boolean) =>
  accepted(post("users/namestatus", { status }));

export const updateMarketingMode = (IsSubscribe: boolean) =>
  accepted(post("users/mktmode", { IsSubscribe }));

export const clearMissedCount = () => accepted(get("Users/clrmissedcount"));
