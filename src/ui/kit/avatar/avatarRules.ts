import { currentUserNumber } from "@/core/account";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { pathFinder } from "@/core/media/mediaPaths";
import { isOn } from "@/wire/json";
import { isRemote } from "./imageCache";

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
  const [first = ""] = name ?? "";
  return first.toUpperCase();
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

/** As our apps make them. In other formats a few kilobytes could hold more than a phone can draw. */
const THUMBNAIL = /^data:image\/jpeg;base64,\/9j\//i;

/** The fields are other people's text: a path among them only ever names a media file. */
function addressOf(field: Text | undefined): string {
  if (!field) return "";
  if (isRemote(field) || THUMBNAIL.test(field)) return field;
  return pathFinder(field, { asDocumentUrl: true });
}

/** The empty text when the record has none. */
export function smallPictureOf(user: AvatarOwner): string {
  const own = isMe(user) ? addressOf(user.thumbLocalUrl) : "";
  return own || addressOf(user.thumbBase64) || addressOf(user.imageUrl);
}

export function fullPictureOf(user: AvatarOwner): string {
  return addressOf(user.imageUrl) || addressOf(user.thumbLocalUrl);
}
