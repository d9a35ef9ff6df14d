/** Key data that goes onto a group's record alone, in the older form of its last field. */
import { requireCurrentUser } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { logFailure, tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { CipherError } from "@/transport";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { ConversationRecord } from "@/wire/records/conversation";
import { decryptGroupSharedKey, generateSharedSecret } from "../keys/groupKeys";
import { addKeyChangeMessage } from "../record/banners";
import { emitRemoveMessage } from "./acknowledge";

export interface OldKeyData {
  key: string;
  publicKey: string;
  spublickey: string;
}

/** Rejects when the data doesn't open, and the group keeps its keys. */
export async function createGroupKeys(
  { key, publicKey, spublickey }: OldKeyData,
  group: Pick<ConversationRecord, "chatId">,
): Promise<void> {
  const account = requireCurrentUser();
  const serverSecret = await generateSharedSecret(corvelService.get().privateKey ?? "", spublickey);
  const opened = await decryptGroupSharedKey({ payload: key, serverSecret, publicKey });
  const keys = { privateKey: opened.privateKey, sharedKey: opened.secret, publicKey };
  await dbService.updateGroupKeys(group.chatId, keys, account);
}

export interface KeyChangeMessage {
  groupId: string;
  user: string;
  created?: string;
  time?: string;
  /** `OldKeyData`, or its JSON text. */
  content: unknown;
}

/**
 * A change for a group that isn't here does nothing. A key that doesn't open still gets its line in
 * the chat.
 */
export async function groupKeyChangeOffline(change: KeyChangeMessage): Promise<void> {
  const group = await dbService.getConversationsbyId(change.groupId);
  const { key, publicKey, spublickey } = recordFrom(change.content);
  if (!group || !key) return;
  const data = {
    key: textFrom(key),
    publicKey: textFrom(publicKey),
    spublickey: textFrom(spublickey),
  };
  try {
    await createGroupKeys(data, group);
  } catch (error) {
    // The chat tells of a key that doesn't open all the same, but not of one that can't be stored.
    if (!(error instanceof CipherError)) return logFailure("Storing a group's key", error);
  }
  const { content, ...banner } = change;
  const isTold = await tolerate("Telling of a group's key", addKeyChangeMessage(banner), false);
  const { created, groupId: conversationId, user } = change;
  if (isTold && created) emitRemoveMessage({ created, conversationId, user });
}
