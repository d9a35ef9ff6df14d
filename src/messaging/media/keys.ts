/*
 * Collects the keys that may open a message's file: the row's own, then the friend's or, in a
 * group, the current ones followed by earlier ones.
 */
import { secrets } from "@/core/prefs";
import { dbService } from "@/db";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";

async function otherKeys({ conversationId, user }: MessageRecord, account: string) {
  if (isOneToOne(conversationId)) {
    // An own message names no friend to look up, so only `mediaHash` is left to try.
    return user === account ? [] : [(await dbService.getFriendByNumber(user, account))?.secretKey];
  }
  const [group, earlier] = await Promise.all([
    dbService.getConversationsbyId(conversationId, account),
    dbService.getKeysByGroupId(conversationId),
  ]);
  const holders = [group, secrets.groupKeys.of(conversationId, account).get(), ...earlier];
  return holders.map((holder) => holder?.sharedKey);
}

/** In the order to try them: the key that opened the message comes first. */
export async function getCandidateMediaKeys(
  row: MessageRecord,
  account: string,
): Promise<string[]> {
  const keys = [row.mediaHash, ...(await otherKeys(row, account))];
  // Drops missing keys and repeats without changing the order: a, undefined, b, a becomes a, b.
  return [...new Set(keys.flatMap((key) => (key && typeof key === "string" ? [key] : [])))];
}
