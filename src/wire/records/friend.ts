import { isMemberOf } from "../enumeration";
import { ECALLSTATES } from "../enums/accounts";
import { textFrom } from "../fields";
import { isOn, recordFrom } from "../json";
import { padNumber } from "../numbers";
import type { Settled } from "./answer";

export interface FriendColor {
  dark: string;
  light: string;
}

/** Somebody an account knows, in the one form that every reader hands out. Missing text is "". */
export interface FriendRecord {
  /** Nine digits. */
  userNumber: string;
  /** The account that knows this friend. */
  friendOf: string;
  /** The name under which the user saved the friend. */
  userName: string;
  /** The friend's own display name. */
  userAlias: string;
  /** Empty: under which name the friend has saved the user is for him alone. Earlier releases kept it. */
  whatsMyName: string;
  imageUrl: string;
  /** Left out of the records that are held in memory. */
  thumbBase64?: string;
  color: FriendColor | null;

  publicKey: string;
  /** The secret agreed with the friend for end-to-end encryption. */
  secretKey: string;
  curve: string;

  allowCalls: ECALLSTATES | "";
  allowVideoCalls: ECALLSTATES | "";
  allowMessages: ECALLSTATES | "";
  allowVoiceNotes: ECALLSTATES | "";
  allowGroupsInvitation: ECALLSTATES | "";

  isInMyContacts: boolean;
  /** The friend has the user in their contacts. */
  imHisFriend: boolean;
  isBlockedByMe: boolean;
  isBlockedByFriend: boolean;
  isFavorite: boolean;
  isConnected: boolean;
  isReversePinEnabled: boolean;
  hideDS: boolean;
  hideQuon: boolean;
  hideLastSeen: boolean;
  ssBlockEnabled: boolean;
  blockUponSsEnabled: boolean;

  deviceToken: string;
  appVersion: string;
  callingMedium: string;
  /** When the server last changed the record, in milliseconds. */
  dateModified: string;
}

/** What screens need of a friend: everything but the agreed secret. */
export type FriendProfile = Omit<FriendRecord, "secretKey">;

type Blocks = Pick<FriendProfile, "isBlockedByMe" | "isBlockedByFriend">;

/** Whichever of the two has blocked the other. */
export const isBlocked = (friend: Blocks) => friend.isBlockedByMe || friend.isBlockedByFriend;

/** Any of a friend's fields in any encoding: a row, a server's record or a change. */
export type FriendFields = { readonly [Field in keyof FriendRecord]?: unknown };

/** The same without the server's answers, which may be outdated: `storeFriendAnswer` takes those. */
export type FriendInput = { readonly userNumber: string | number } & {
  readonly [Field in keyof FriendRecord]?: Settled<string | number | boolean | object> | null;
};

function permissionFrom(value: unknown): ECALLSTATES | "" {
  return isMemberOf(ECALLSTATES, value) ? value : "";
}

function colorFrom(value: unknown): FriendColor | null {
  const { dark, light } = recordFrom(value);
  return typeof dark === "string" && typeof light === "string" ? { dark, light } : null;
}

export function friendProfileFrom(fields: FriendFields): FriendProfile {
  const { thumbBase64 } = fields;
  return {
    userNumber: padNumber(textFrom(fields.userNumber)),
    friendOf: textFrom(fields.friendOf),
    userName: textFrom(fields.userName),
    userAlias: textFrom(fields.userAlias),
    whatsMyName: textFrom(fields.whatsMyName),
    imageUrl: textFrom(fields.imageUrl),
    ...(typeof thumbBase64 === "string" && { thumbBase64 }),
    color: colorFrom(fields.color),
    publicKey: textFrom(fields.publicKey),
    curve: textFrom(fields.curve),
    allowCalls: permissionFrom(fields.allowCalls),
    allowVideoCalls: permissionFrom(fields.allowVideoCalls),
    allowMessages: permissionFrom(fields.allowMessages),
    allowVoiceNotes: permissionFrom(fields.allowVoiceNotes),
    allowGroupsInvitation: permissionFrom(fields.allowGroupsInvitation),
    isInMyContacts: isOn(fields.isInMyContacts),
    imHisFriend: isOn(fields.imHisFriend),
    isBlockedByMe: isOn(fields.isBlockedByMe),
    isBlockedByFriend: isOn(fields.isBlockedByFriend),
    isFavorite: isOn(fields.isFavorite),
    isConnected: isOn(fields.isConnected),
    isReversePinEnabled: isOn(fields.isReversePinEnabled),
    hideDS: isOn(fields.hideDS),
    hideQuon: isOn(fields.hideQuon),
    hideLastSeen: isOn(fields.hideLastSeen),
    ssBlockEnabled: isOn(fields.ssBlockEnabled),
    blockUponSsEnabled: isOn(fields.blockUponSsEnabled),
    deviceToken: textFrom(fields.deviceToken),
    appVersion: textFrom(fields.appVersion),
    callingMedium: textFrom(fields.callingMedium),
    dateModified: textFrom(fields.dateModified),
  };
}

export function friendFrom(fields: FriendFields): FriendRecord {
  return { ...friendProfileFrom(fields), secretKey: textFrom(fields.secretKey) };
}

/** The partner takes messages from contacts only, and I am none. */
export function refusesFirstMessage({ allowMessages, imHisFriend }: FriendProfile): boolean {
  return allowMessages === ECALLSTATES.FRIENDS && !imHisFriend;
}
