import * as z from "zod/mini";
import { ECALLSTATES, PINLENGTH } from "../enums";
import { FINDINGS, SETTINGS } from "../settings";
import { eachOf } from "../settingViews";
import type { Answered } from "./answer";
import type { FriendRecord } from "./friend";
import { newPinWord } from "./newPin";

export interface OkReply<Data = unknown> {
  status: "ok";
  data: Data;
}

/** Why the server said no: a sentence to show as it stands, or a code to branch on or translate. */
export const refusalSchema = z.union([
  z.string(),
  z.object({
    statusCode: z.optional(z.string()),
    /** The server's own words, in English. */
    message: z.optional(z.string()),
    /** When a locked account opens again. */
    lockdate: z.optional(z.union([z.string(), z.number()])),
    /** The owner of a link that leads to somebody already known. */
    userNumber: z.optional(z.string()),
  }),
]);
export type Refusal = z.infer<typeof refusalSchema>;

export interface RefusedReply {
  status: "error";
  data: Refusal;
}

/** A refusal travels with HTTP 200 like any answer; only `status` tells the two apart. */
export type ApiReply<Data = unknown> = OkReply<Data> | RefusedReply;

/** Text that was never set may travel as null, or not at all. */
export const textOrEmpty = z.pipe(
  z.nullish(z.string()),
  z.transform((text) => text ?? ""),
);

/** Who may reach a person in one way; empty when they never chose. */
const permission = z.union([z.enum(ECALLSTATES), z.literal("")]);
export type Permission = z.infer<typeof permission>;

const [flag, count, pinLength] = [z.boolean(), z.number(), z.enum(PINLENGTH)];

export const accountRecordSchema = z.object({
  ...eachOf(
    { ...SETTINGS, ...FINDINGS },
    {
      flag: () => flag,
      text: () => textOrEmpty,
      count: () => count,
      permission: () => permission,
      pinLength: () => pinLength,
    },
  ),
  userNumber: z.string(),
  publicKey: textOrEmpty,
  /** Where the codes of the second step go. */
  recoveryEmail: textOrEmpty,
  /** When each protection was last set, by its name. */
  protectionsSetAt: z.optional(z.record(z.string(), z.number())),
  newPin: z.optional(newPinWord),
  /** When it answered. Older servers don't say. */
  serverTime: z.optional(z.number()),
});

/** The server's copy of the own account's settings. */
export type AccountRecord = z.infer<typeof accountRecordSchema>;

type AccountAnswer = { readonly [Name in keyof AccountRecord]: Answered<AccountRecord[Name]> };
/** For a phone that asks. The account's own record refuses each of these values. */
export const accountAnswerSchema = accountRecordSchema as unknown as z.ZodMiniType<AccountAnswer>;

export const signedInRecordSchema = z.extend(accountRecordSchema, {
  authToken: textOrEmpty,
  /** Screenshots are blocked for 0 nobody, 1 everyone, 2 all but a list, 3 a list. */
  ssPolicy: z.number(),
  isRecoverySQAdded: z.boolean(),
  messageCount: z.number(),
});

/** What a successful sign-in hands over. */
export type SignedInRecord = z.infer<typeof signedInRecordSchema>;

/** A friend's phone keeps these in its `FriendRecord`, so each has to be a field there. */
const referralShape = z.object({
  allowCalls: permission,
  allowVideoCalls: permission,
  allowMessages: permission,
  allowGroupsInvitation: permission,
  allowVoiceNotes: permission,
  userNumber: z.string(),
  publicKey: textOrEmpty,
  curve: textOrEmpty,
  /** UTC date text; moves whenever the public key does. */
  dateModified: z.string(),
  /** The name the asker keeps them under. */
  userName: textOrEmpty,
  /** The name they gave themselves. */
  userAlias: textOrEmpty,
  /** Empty. Earlier releases expect it. */
  whatsMyName: textOrEmpty,
  imageUrl: textOrEmpty,
  thumbBase64: textOrEmpty,
  deviceToken: textOrEmpty,
  appVersion: textOrEmpty,
  callingMedium: textOrEmpty,
  imHisFriend: z.boolean(),
  isInMyContacts: z.boolean(),
  isBlockedByMe: z.boolean(),
  isBlockedByFriend: z.boolean(),
  isFavorite: z.boolean(),
  isConnected: z.boolean(),
  isReversePinEnabled: z.boolean(),
  hideDS: z.boolean(),
  hideQuon: z.boolean(),
} satisfies { [Field in keyof FriendRecord]?: z.ZodMiniType });

/** Another person's public record, as the one who asks may see it. */
export type ReferralRecord = z.infer<typeof referralShape>;

/** That record as an answer to a phone, which may be outdated. */
export type ReferralAnswer = {
  readonly [Name in keyof ReferralRecord]: Answered<ReferralRecord[Name]>;
};
export const referralRecordSchema = referralShape as unknown as z.ZodMiniType<ReferralAnswer>;
