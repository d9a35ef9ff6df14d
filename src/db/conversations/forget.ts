import { clearVoiceDraftInPreference, getDraftKey } from "@/core/drafts";
import { prefService } from "@/core/prefs";
import { readRows } from "../engine/execute";
import { forgetConversation } from "./cache";
import { removeChatEntries } from "./entries";

/** All that a chat has outside the database: its cached record, preview, count and drafts. */
export async function forgetChat(chatId: string, account: string): Promise<void> {
  forgetConversation(chatId, account);
  removeChatEntries(chatId, account);
  prefService.removeSettings([
    getDraftKey(chatId, account),
    `ALLOW_DOWNLOAD_${chatId}`,
    `VOICE_SPEAKER_PLAYBACK_${chatId}`,
  ]);
  await clearVoiceDraftInPreference(chatId, account);
}

/** Also those of which only messages are left. */
export async function chatIdsOf(account: string): Promise<string[]> {
  const chats = await readRows<{ chatId: string }>(
    `SELECT chatId FROM conversations WHERE isChatFor = ?
     UNION SELECT conversationId FROM messages WHERE isMessageFor = ?`,
    [account, account],
  );
  return chats.map(({ chatId }) => chatId);
}
