import { dbService } from "@/db";
import { cryptoService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { MessageKey, MessageMetaData, MessageRecord } from "@/wire/records/message";
import { requireKeyedFriend } from "../friends/lookup";
import { controlEnvelope, wireMessageOf } from "../outbox/envelope";
import { partnerOf } from "../outbox/pairSealer";
import { amend, type OutgoingChange } from "./amend";

/** An edit travels as a message of its own, dated now. Null when nobody else has the message. */
async function sealEdit(stored: MessageRecord, text: string): Promise<OutgoingChange | null> {
  const { user: account, conversationId: chatId } = stored;
  const to = partnerOf({ account, chatId });
  if (to === account && (await dbService.isOnlyDevice(account))) return null;
  // Asks nothing first: its author would go on seeing the old words. What can't be read is repeated.
  const { secretKey, publicKey: sealedFor } = await requireKeyedFriend(to, account);
  const content = await cryptoService.encryptMessage({
    message: JSON.stringify({ content: text, created: stored.created }),
    secretKey,
  });
  const edit = { ...stored, content, type: EMsgTypes.editMessage, metaData: {}, imageMetaData: {} };
  const message = wireMessageOf(edit, account);
  const created = message.time;
  const control = controlEnvelope(to, { ...message, created });
  const envelope = { ...control, isNotificationEnabled: true, sealedFor };
  return { created, sealed: { eventName: EScoketEvents.chatConfig, envelope } };
}

/** Stores the new words together with the event that tells of them. A message that is gone stays gone. */
export function storeEdit(
  key: MessageKey & { user: string },
  text: string,
  outgoing: OutgoingChange | null,
  mentions?: MessageMetaData,
): Promise<void> {
  const { user: account } = key;
  return amend(key, account, (row) => {
    // Sealing took a moment, in which the message may have been erased.
    if (!row.content) return null;
    const metaData = mentions && { ...row.metaData, ...mentions };
    const store = () => [
      dbService.storeEditedText(row, text, account, metaData),
      dbService.editRepliedMessagesByCreated(row),
    ];
    // Without another device, an edited note to self isn't told to anybody.
    return { type: EMsgTypes.editMessage, outgoing, store };
  });
}

/** Gives an own message of a pair new words, on both phones. */
export async function addEditMessage(stored: MessageRecord, text: string): Promise<void> {
  await storeEdit(stored, text, await sealEdit(stored, text));
}
