/*
 * Reacts to messages in a pair chat, with a way round for partners on older app versions.
 * reactForPartner sets the reaction in either case and, for an older version, first emits the
 * message with the reaction's key; sendQuickReaction turns a key into an emoji sent as a reply.
 */
import { ownMessage } from "@/messaging/send/ownMessage";
import { setOwnReaction } from "@/messaging/send/reactions";
import { addMessage } from "@/messaging/send/send";
import { emitRepyingMessageData } from "@/services/menus/messageActions";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import { isVersionAtLeast } from "@/wire/version";
import type { PairState } from "./state";

const REACTIONS_SINCE = "4.2.6";

const QUICK_REACTIONS = new Map([
  ["like", "👍"],
  ["dislike", "👎"],
  ["laugh", "😂"],
  ["sad", "😔"],
  ["smile", "🙂"],
  ["heart", "🤎"],
  ["question", "❓"],
]);

/** For a partner whose app knows no reactions: a short reply, of which I keep no row. */
export async function sendQuickReaction(
  { chatId, me, peer, bubbleDuration }: PairState,
  reaction: string,
  replyingTo: string,
): Promise<void> {
  // A key that isn't in the map sends nothing.
  const content = QUICK_REACTIONS.get(reaction);
  if (!content) return;
  const reply = ownMessage({
    account: me,
    chatId,
    type: EMsgTypes.text,
    duration: bubbleDuration,
    content,
    metaData: { replyingTo },
    // Else the reply would be taken for an unsent message.
    isMsgSent: true,
  });
  await addMessage(reply, { to: peer.person.userNumber });
}

export function reactForPartner(
  { peer }: PairState,
  message: MessageRecord,
  key: ReactionKey | undefined,
): Promise<void> {
  const { appVersion } = peer.person;
  // With "4.2.5" the message is emitted, with "4.2.6" it isn't. An unknown version counts as new
  // enough, and taking a reaction back, with key undefined, emits nothing.
  if (key && appVersion && !isVersionAtLeast(appVersion, REACTIONS_SINCE)) {
    emitRepyingMessageData(true, message, { reaction: key });
  }
  return setOwnReaction(message, key, peer.person);
}
