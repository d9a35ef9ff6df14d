import { currentUserNumber } from "@/core/account";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { lettersOf } from "@/core/helpers/text";
import { pathFinder } from "@/core/media/mediaPaths";
import { inCapitals } from "@/core/texts";
import { isOn } from "@/wire/json";
import { isRemote } from "./imageCache";
import { isThumbnail } from "./thumbnail";

type Text = string | null;

/** What avatars read of a user, friend or group-member record. */
export interface AvatarOwner {
  userNumber?: Text;
  userName?: Text;
  friendName?: Text;
  userAlias?: Text;
  imageUrl?: Text;
  thumbBase64?: Text;
  thumbLocalUrl?: Text;
  color?: unknown;
  isInMyContacts?: unknown;
  imHisFriend?: unknown;
  isBlockedByFriend?: unknown;
  isBlockedByMe?: unknown;
}

export function initialOf(user: AvatarOwner): string {
  if (ifTechSupport(user.userNumber)) return "Y";
  const name = isOn(user.isInMyContacts) ? user.userName || user.friendName : user.userAlias;
  const [first = ""] = lettersOf(name ?? "");
  return inCapitals(first);
}

export function isOfficial(user: AvatarOwner): boolean {
  return isSpecialNumber(user.userNumber, true);
}

export function isMe(user: AvatarOwner): boolean {
  return Boolean(user.userNumber) && user.userNumber === currentUserNumber();
}

/** People show their picture only to their friends, and not to those they have blocked. */
export function hidesPicture(user: AvatarOwner): boolean {
  if (isOfficial(user) || isMe(user)) return false;
  return isOn(user.isBlockedByFriend) || !isOn(user.imHisFriend);
}

/** The fields are other people's text: a path among them only ever names a media file. */
function addressOf(field: Text | undefined): string {
  if (!field) return "";
  if (field.startsWith("data:")) return isThumbnail(field) ? field : "";
  if (isRemote(field)) return field;
  return pathFinder(field, { asDocumentUrl: true });
}

/** Up to this side, a friend's small picture is all that is seen. */
const SMALL_SIDE = 60;

interface Face {
  /** The empty text when there is none. */
  picture: string;
  /** Shown until that has loaded. */
  meanwhile?: string | undefined;
}

/** `atHand` is the friend's small picture as the phone has stored it, `undefined` until it is read. */
export function faceOf(user: AvatarOwner, atHand: string | undefined, size = 50): Face {
  const own = isMe(user) ? addressOf(user.thumbLocalUrl) : "";
  if (own) return { picture: own };
  const small = addressOf(atHand) || addressOf(user.thumbBase64);
  const whole = addressOf(user.imageUrl);
  if (size > SMALL_SIDE) return { picture: whole || small, meanwhile: small || undefined };
  // The whole picture isn't fetched while the small one may be here in a moment.
  return { picture: small || (atHand === undefined ? "" : whole) };
}

export function fullPictureOf(user: AvatarOwner): string {
  return addressOf(user.imageUrl) || addressOf(user.thumbLocalUrl);
}
