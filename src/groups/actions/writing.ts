/*
 * Sends what the account writes into a group: new texts, new words for a message already stored,
 * and the notice of a screenshot. A new text and a notice look the group up first and reject when
 * it is gone, while an edit takes chat and account from the stored message. An edit is sealed for
 * the members before it is stored, but a notice is stored first and then sent in the chat's order.
 */
import { tolerate } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { sendInOrder } from "@/messaging/outbox/queue";
import { storeEdit } from "@/messaging/send/edit";
import { ownMessage } from "@/messaging/send/ownMessage";
import { type StoredText, sendText, type Written } from "@/messaging/send/text";
import { EMsgTypes } from "@/wire/enums";
import type { MessageMetaData, MessageRecord } from "@/wire/records/message";
import { groupSealer } from "../send/sealer";
import { requireGroup } from "./telling";

export interface GroupText extends Written {
  groupId: string;
  /** Whose numbers the text holds as "@{number}". */
  mentioned?: readonly string[];
}

function mentionsOf(mentioned: readonly string[]): MessageMetaData | undefined {
  // Spreading undefined adds no keys, so a text without mentions leaves the metadata as it was.
  if (mentioned.length === 0) return undefined;
  // A number given twice is kept once: "7", "7", "8" are stored as the string ["7","8"].
  return { isMentioned: true, mentionedUsers: JSON.stringify([...new Set(mentioned)]) };
}

/** `sendText` in a group. */
export async function write({
  groupId,
  mentioned = [],
  ...written
}: GroupText): Promise<StoredText> {
  const { account } = await requireGroup(groupId);
  // Mentions are spread last and so win over the same keys in the caller's metadata.
  const metaData = { ...written.metaData, ...mentionsOf(mentioned) };
  return sendText({ ...written, account, groupId, metaData });
}

/** Gives an own message new words, here and at every member's. */
export async function edit(
  stored: MessageRecord,
  text: string,
  mentioned: readonly string[] = [],
): Promise<void> {
  const { conversationId: chatId, user: account } = stored;
  const route = { account, chatId };
  const mentions = mentionsOf(mentioned);
  const members = await groupSealer.reach(route, EMsgTypes.editMessage);
  const amendment = ownMessage({
    ...route,
    type: EMsgTypes.editMessage,
    content: JSON.stringify({ content: text, created: stored.created }),
    metaData: { sender: account, ...mentions },
  });
  // Sealing comes before storing: if it rejects, `storeEdit` isn't reached.
  const sealed = await members.seal(amendment, {});
  await storeEdit(stored, text, { sealed, created: amendment.created }, mentions);
}

/** Says in the chat that one has taken a screenshot of it. */
export async function tellOfScreenshot(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  const route = { account, chatId: groupId };
  const created = String(getUniqueMessageTime());
  const metaData = { sender: account, receiver: account };
  const notice = ownMessage({
    ...route,
    created,
    type: EMsgTypes.screenShot,
    content: created,
    metaData,
  });
  await dbService.addMessage(notice, { account });
  // The notice waits as a row, like whatever else is written here.
  await tolerate("Telling of a screenshot", sendInOrder(route, notice));
}
