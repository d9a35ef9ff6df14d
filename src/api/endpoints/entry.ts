import * as z from "zod/mini";
import { device } from "@/device";
import type { PINLENGTH } from "@/wire/enums";
import { type Permission, signedInRecordSchema, textOrEmpty } from "@/wire/records/account";
import type { DeviceFields, SignInDeviceFields } from "../deviceFields";
import { strangerGet, tokenFirstPost, unAuthPost } from "../requests/deviceForms";
import { TAKEOVER_DEADLINE_MS } from "../requests/http";
import { path } from "../requests/path";
import { accepted, filledText, reply } from "../requests/reply";

export interface RegistrationRequest extends DeviceFields {
  userNumber: string;
  userName: string;
  publicKey: string;
  /** The password digest of the PIN. */
  password: string;
  /** The PIN pair. */
  pin: string;
  pinStatus: PINLENGTH;
  pinDisabled: boolean;
  deviceToken: string;
  allowCalls: Permission;
  allowVideoCalls: Permission;
  allowMessages: Permission;
  allowGroupsInvitation: Permission;
  allowVoiceNotes: Permission;
  callingMedium: string;
  callNotificationSound: string;
  apkUser: boolean;
  hideNameInPush: boolean;
}

export interface SwitchRequest extends SignInDeviceFields {
  userNumber: string;
  /** The password digest. */
  password: string;
  IsConfirm: boolean;
}

export interface SignInRequest extends SwitchRequest {
  /** The digest of the PIN's digits. */
  pin: string;
  /** The public half of the account's keys, if this device has the private one; empty otherwise. */
  heldKey?: string;
}

export interface PasswordRequest extends SignInDeviceFields {
  UserNumber: string;
  /** The password digest. */
  Password: string;
}

const signInOutcome = z.union([
  z.object({
    loginStatus: z.literal("device_change"),
    /** The name of the device that holds the account, or of a linked one that loses its chats. */
    data: textOrEmpty,
    deviceToken: textOrEmpty,
    deviceID: textOrEmpty,
    /** Older servers name no linked device. */
    isLinked: z.optional(z.boolean()),
    /** Whether the backup opens here only once the new PIN was entered there. No older server says it. */
    needsNewPin: z.optional(z.boolean()),
    /** Whether the backup has all that is on that device. Said only to whoever waits for it, and by no older server. */
    isAllStored: z.optional(z.boolean()),
    /** Said with that: whether only the recovery phrase opens the backup, since the PIN was forgotten. */
    needsWords: z.optional(z.boolean()),
  }),
  z.pipe(
    z.object({ data: signedInRecordSchema }),
    z.transform(({ data }) => ({ loginStatus: "success" as const, data })),
  ),
]);
export type SignInOutcome = z.infer<typeof signInOutcome>;

export const recoveryMeans = z.object({
  isRecoveryEmail: z.boolean(),
  isRecoveryQuestion: z.boolean(),
  isRecoveryPhrase: z.boolean(),
});
const recoveryMeansWithHint = z.extend(recoveryMeans, { phraseHint: textOrEmpty });

export const allocateNumber = (body = { udid: device.info.uniqueId }) =>
  reply(tokenFirstPost("numbers/allocate", body), z.object({ userNumber: filledText }));

export const releaseNumber = (UserNumber: string) =>
  accepted(tokenFirstPost("Users/releasenum", { UserNumber }));

export const registerUser = (body: RegistrationRequest) =>
  reply(tokenFirstPost("users/register", body), z.object({ authToken: filledText }));

export const loginUser = (body: SignInRequest) =>
  reply(tokenFirstPost("users/login", body), signInOutcome);

/** As `loginUser`, for a person who wants the messages on the other device erased: that stores the rest first. */
export const loginUserToErase = (body: SignInRequest) =>
  reply(
    tokenFirstPost("users/login", { ...body, clearData: true }, TAKEOVER_DEADLINE_MS),
    signInOutcome,
  );

/** Takes the account over from the device that `loginUser` named. */
export const confirmLoginUser = (body: SignInRequest) =>
  reply(
    unAuthPost("users/confirmlogin", { ...body, IsConfirm: true }, TAKEOVER_DEADLINE_MS),
    signedInRecordSchema,
  );

export const switchLoginUser = (body: SwitchRequest) =>
  reply(tokenFirstPost("users/switch", body), signInOutcome);

export const passwordConfirmation = (body: PasswordRequest) =>
  reply(tokenFirstPost("users/confirmation", body, TAKEOVER_DEADLINE_MS), signInOutcome);

export const checkNumV2 = ({ userNumber }: { userNumber: string }) =>
  reply(strangerGet(path`Account/validate?userNumber=${userNumber}`), recoveryMeansWithHint);
