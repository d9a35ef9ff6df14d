/**
 * In a public group every message has a key of its own, made of what travels beside it. Such a key
 * hides nothing from a person who holds a copy of the message.
 */
import { createKeyedQueue } from "@/core/async/serial";
import { uuidv4 } from "@/core/helpers/random";
import { dbService } from "@/db";
import type { OutgoingMessage } from "@/messaging/outbox/envelope";
import { cryptoService } from "@/transport";
import { userNumberFrom } from "@/wire/fields";
import { metaDataFrom } from "@/wire/records/message";
import type { GroupMessage } from "@/wire/socket/groups";

interface Ingredients {
  groupId: string;
  created: string;
  sender: string;
  nmk: string;
}

function keyOf({ groupId, created, sender, nmk }: Ingredients): Promise<string> {
  return cryptoService.createHash([groupId, created, sender, nmk].join("_"));
}

export function keyOfReceived(message: GroupMessage): Promise<string> {
  const { groupId, created, nmk, user } = message;
  const sender = userNumberFrom(metaDataFrom(message.metaData).sender) || user;
  return keyOf({ groupId, created, sender, nmk });
}

export interface MessageKeying {
  nmk: string;
  key: string;
}

const inTurn = createKeyedQueue();

/**
 * The key of an own message. It stays the same however often the message is sent: otherwise its
 * files could not be opened.
 */
export async function keyOfOwn(message: OutgoingMessage, account: string): Promise<MessageKeying> {
  const { conversationId: groupId, created } = message;
  const nmk =
    message.nmk ||
    (await inTurn(`${account}:${groupId}:${created}`, async () => {
      const stored = await dbService.getMessagebyCreated({ ...message, user: account }, account);
      if (stored?.nmk) return stored.nmk;
      const made = uuidv4();
      if (stored) await dbService.setMessageNonce(stored, made, account);
      return made;
    }));
  return { nmk, key: await keyOf({ groupId, created, sender: account, nmk }) };
}
