/** Key data that goes onto a group's record alone, in the older form of its last field. */
import { requireCurrentUser } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { dbService } from "@/db";
import type { ConversationRecord } from "@/wire/records/conversation";
import { decryptGroupSharedKey, generateSharedSecret } from "../keys/groupKeys";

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
