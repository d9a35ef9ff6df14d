/** How much somebody takes before he answers. The server counts, and the phones go by that. */
import { dbService } from "@/db";

/** `undefined` where nothing limits it. Like other changes it may join a commit: it writes before it waits. */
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
