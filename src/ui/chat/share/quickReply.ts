import { alertService } from "@/core/alerts";
import { watchAccount } from "@/core/async/lateReplies";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { inBackground, logFailure } from "@/core/debugLog";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { BannerRequest } from "@/messaging/control/ports";
import { sendFromOutside, type Written } from "@/messaging/send/text";
import { isOneToOne } from "@/wire/chatId";
import { toChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { messageFrom } from "@/wire/records/message";
import { sendTextToMultipleUsers } from "./forward/texts";
import { refusalOfGroup } from "./targets/refusal";
import { personTarget } from "./targets/target";

type Answer = Pick<Written, "text" | "onStoring">;

/** Says why it can't go. The group may have ended, or gone on without the person, meanwhile. */
async function answerGroup(groupId: string, answer: Answer): Promise<string | undefined> {
  const group = toChatDetails((await dbService.getConversationsbyId(groupId)) ?? {});
  const refusal = refusalOfGroup(group);
  if (refusal) return refusal;
  const disappearsAfter = checkFeatureAccess("groupTimer") ? group.bubbleMessageTimer : 0;
  try {
    const { message, sent } = await sendFromOutside({ groupId, ...answer, disappearsAfter });
    inBackground("Following a sent message", sent);
    const { created, type, user } = message;
    await dbService.setMyLastMessageLocal({ created, type, user }, groupId);
  } catch (error) {
    logFailure("Answering a group", error);
    return translateText("MESSAGE_NOT_STORED");
  }
}

/** Resolves with why the person can't be answered, if that is so. */
async function answerPerson(
  sender: FriendProfile,
  { text, onStoring }: Answer,
): Promise<string | undefined> {
  const [refusal] = await sendTextToMultipleUsers([personTarget(sender)], [text], onStoring);
  return refusal;
}

/**
 * Answers a message from its banner, under the rules and the timer of its chat, without opening it. False if the words
 * are still to be sent from there.
 */
export async function sendQuickReply(
  { message, sender }: Pick<BannerRequest, "message" | "sender">,
  written: string,
  onStoring: Answer["onStoring"],
): Promise<boolean> {
  const { conversationId } = messageFrom(message);
  const isSameAccount = watchAccount();
  const answer = { text: trim(written), onStoring };
  const refusal = isOneToOne(conversationId)
    ? await answerPerson(sender, answer)
    : await answerGroup(conversationId, answer);
  // What is kept of the answer knows whether there is a message, and waits for its account.
  if (!isSameAccount()) return false;
  if (refusal) alertService.show(refusal);
  return !refusal || (await dbService.getConversationsbyId(conversationId)) === null;
}
