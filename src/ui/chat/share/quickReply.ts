import { alertService } from "@/core/alerts";
import { trim } from "@/core/helpers/text";
import { dbService } from "@/db";
import type { BannerRequest } from "@/messaging/control/ports";
import { markRead } from "@/services/chat/reading";
import { toChatDetails } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { sendTextToMultipleUsers } from "./forward/texts";
import { groupTarget, personTarget } from "./targets/target";

/** Answers a message from its banner, under the rules of its chat and without opening it. */
export async function sendQuickReply(
  { message, sender }: Pick<BannerRequest, "message" | "sender">,
  text: string,
): Promise<void> {
  const { conversationId } = messageFrom(message);
  const chat = toChatDetails((await dbService.getConversationsbyId(conversationId)) ?? {});
  const target = chat.isGroup ? groupTarget(chat) : personTarget(sender);
  const [refusal] = await sendTextToMultipleUsers([target], [trim(text)]);
  if (refusal) alertService.show(refusal);
  else markRead(conversationId);
}
