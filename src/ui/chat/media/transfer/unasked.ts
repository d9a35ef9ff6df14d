import { isSpecialNumber } from "@/core/helpers/people";
import { mediaStateOf } from "@/messaging/media";
import { EMsgTypes } from "@/wire/enums";
import type { FriendRecord } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing } from "../../bubbles/disappearing/expiry";

/**
 * Whether the file is of a kind that comes without a tap. The files of official accounts have their
 * own way.
 */
export function mayComeUnasked(message: MessageRecord): boolean {
  const state = mediaStateOf(message);
  if (message.isDecryptionFailed || (state !== "remote" && state !== "fetched")) return false;
  if (isDisappearing(message) || message.type === EMsgTypes.vemmoMediaFile) return false;
  return !isSpecialNumber(message.user);
}

/** A stranger's file waits for a tap. */
export function isTrusted(sender: FriendRecord | null): boolean {
  return Boolean(sender?.isInMyContacts && !sender.isBlockedByMe);
}
