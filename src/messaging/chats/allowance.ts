/** How many messages somebody takes before he answers. The server counts, and the phones go by that. */
import { dbService } from "@/db";

/** `undefined` means no limit. Writes before its first wait, so that it can join a commit. */
export async function storeLeft(
  chatId: string,
  left: number | undefined,
  account: string,
): Promise<void> {
  const known = dbService.getCachedConversationById(chatId, account)?.leftUntilAnswer;
  // Most chats never have a limit.
  if (left === undefined && !known) return;
  const leftUntilAnswer = String(left ?? Infinity);
  if (leftUntilAnswer === known) return;
  await dbService.updateConversationsbyId(chatId, { leftUntilAnswer }, account);
}
