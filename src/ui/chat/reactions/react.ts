import { currentUserNumber } from "@/core/account";
import { showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { setOwnReaction } from "@/messaging/send/reactions";
import { emitRepyingMessageData } from "@/services/menus/messageActions";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import { isVersionAtLeast } from "@/wire/version";
import { reactionOf } from "./reactionRows";

const REACTIONS_SINCE = "4.2.6";

async function change(message: MessageRecord, key?: ReactionKey, friend?: FriendProfile) {
  try {
    await setOwnReaction(message, key, friend);
  } catch (error) {
    logFailure("Reacting to a message", error);
    showMessage(translateText("REACTION_NOT_STORED"));
  }
}

export function removeReaction(message: MessageRecord, friend?: FriendProfile): Promise<void> {
  return change(message, undefined, friend);
}

/** Adds my reaction or moves it; the one that I have already is taken back. Never rejects. */
export function onReaction(
  message: MessageRecord,
  key: ReactionKey,
  friend?: FriendProfile,
): Promise<void> {
  if (reactionOf(message.reactions, currentUserNumber()) === key) {
    return removeReaction(message, friend);
  }
  if (friend?.appVersion && !isVersionAtLeast(friend.appVersion, REACTIONS_SINCE)) {
    emitRepyingMessageData(true, message, { reaction: key });
  }
  return change(message, key, friend);
}
