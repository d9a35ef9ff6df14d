import { tolerate } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { sendInOrder } from "@/messaging/outbox/queue";
import { storeEdit } from "@/messaging/send/edit";
import { type StoredText, sendTextToGroup, type Written } from "@/messaging/send/text";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { type MessageMetaData, type MessageRecord, messageFrom } from "@/wire/records/message";
import { groupSealer } from "../send/sealer";
import { requireGroup } from "./telling";

export interface GroupText extends Written {
  groupId: string;
  /** Whose numbers the text holds as "@{number}". */
  mentioned?: readonly string[];
}

function mentionsOf(mentioned: readonly string[]): MessageMetaData {
  if (mentioned.length === 0) return {};
  return { isMentioned: true, mentionedUsers: JSON.stringify([...new Set(mentioned)]) };
}

/** `sendText` in a group. */
export async function write({
  groupId,
  mentioned = [],
  ...written
}: GroupText): Promise<StoredText> {
  await requireGroup(groupId);
  const metaData = { ...written.metaData, ...mentionsOf(mentioned) };
  return sendTextToGroup(groupId, { ...written, metaData });
}

/** Gives an own message new words, here and at every member's. */
export async function edit(
  stored: MessageRecord,
  text: string,
  mentioned: readonly string[] = [],
): Promise<void> {
  const { conversationId: chatId, user: account } = stored;
  const route = { account, chatId };
  const members = await groupSealer.reach(route, EMsgTypes.editMessage);
  const created = String(getUniqueMessageTime());
  const amendment = messageFrom({
    conversationId: chatId,
    created,
    time: created,
    type: EMsgTypes.editMessage,
    content: JSON.stringify({ content: text, created: stored.created }),
    user: account,
    metaData: { sender: account, ...mentionsOf(mentioned) },
  });
  const sealed = await members.seal(amendment, { isSilent: true });
  const mentions = mentioned.length > 0 ? mentionsOf(mentioned) : undefined;
  await storeEdit(stored, text, { sealed, created }, mentions);
}

/** Says in the chat that one has taken a screenshot of it. */
export async function tellOfScreenshot(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  const created = String(getUniqueMessageTime());
  const notice = messageFrom({
    conversationId: groupId,
    created,
    time: created,
    type: EMsgTypes.screenShot,
    messageType: EMsgSendTypes.normal,
    content: created,
    user: account,
    metaData: { sender: account, receiver: account },
    isMine: true,
    renderTime: true,
  });
  await dbService.addMessage(notice, { account });
  // It waits as a row, like whatever else is written here.
  const sent = sendInOrder({ account, chatId: groupId }, notice);
  await tolerate("Telling of a screenshot", sent);
}
