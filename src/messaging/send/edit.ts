import { dbService } from "@/db";
import { cryptoService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { MessageKey, MessageMetaData, MessageRecord } from "@/wire/records/message";
import { editableWordsOf } from "../chats/amendments";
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

/** Edits that were sent anew, each once for a key: a phone that can read none would ask for ever. */
const repeated = new Set<string>();

/**
 * Once the friend's phone has said that it can't read an edit: he has changed his key since that was
 * sealed. It has no row to be sent again from, so the words go anew, once for each key.
 */
export async function repeatEdit(key: MessageKey, account: string): Promise<void> {
  const edit = { ...key, user: account };
  const { conversationId: chatId } = edit;
  const created = await dbService.findEdited(edit, account);
  if (!created) return;
  const row = await dbService.getMessagebyCreated({ ...edit, created }, account);
  if (!row?.content) return;
  const { publicKey } = await requireKeyedFriend(partnerOf({ account, chatId }), account);
  const name = [account, chatId, created, publicKey].join();
  if (repeated.has(name)) return;
  repeated.add(name);
  await addEditMessage(row, editableWordsOf(row));
}

/** Gives an own message of a pair new words, on both phones. */
export async function addEditMessage(stored: MessageRecord, text: string): Promise<void> {
  await storeEdit(stored, text, await sealEdit(stored, text));
}
