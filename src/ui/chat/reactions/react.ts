/*
 * Changes the user's own reaction to a message through the kind of chat the session has. Adding,
 * moving and taking back all end in change, where a missing key means taking back.
 */
import { toastFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import { reactionOf } from "@/messaging/chats/reactions";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import type { ChatSession } from "../session/types";

async function change(session: ChatSession, message: MessageRecord, key?: ReactionKey) {
  const { kind } = session;
  const state = session.get();
  // Asked again here, since the chat's state may have changed while a menu or list stood open.
  if (!kind.takesChange(state, EMsgTypes.reaction, [message])) return;
  try {
    await kind.react(state, message, key);
  } catch (error) {
    toastFailure("Reacting to a message", error, translateText("REACTION_NOT_STORED"));
  }
}

export function removeReaction(session: ChatSession, message: MessageRecord): Promise<void> {
  return change(session, message);
}

/** Adds my reaction or moves it; the one that I have already is taken back. Never rejects. */
export function onReaction(
  session: ChatSession,
  message: MessageRecord,
  key: ReactionKey,
): Promise<void> {
  // With a like of mine, pressing like gives no key and pressing heart gives heart.
  const isMineAlready = reactionOf(message.reactions, session.get().me) === key;
  return change(session, message, isMineAlready ? undefined : key);
}
