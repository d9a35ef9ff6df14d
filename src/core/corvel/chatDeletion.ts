/*
 * Deletes one chat along with what is kept about it. The three preference entries and the text
 * draft go first, then the voice draft and the stored conversation together, and a shared timer
 * has the missed calls counted afterwards.
 */
import { clearDraftInPreference, clearVoiceDraftInPreference } from "../chats/drafts";
import { countMissedCalls } from "../chats/missedCalls";
import { corePorts } from "../corePorts";
import { inBackground } from "../debugLog";

const RECOUNT_DELAY_MS = 1000;

let recountTimer: ReturnType<typeof setTimeout> | undefined;

/** Chats are often deleted several at a time, and one recount after the last is enough. */
function scheduleRecount(): void {
  clearTimeout(recountTimer);
  recountTimer = setTimeout(
    () => inBackground("Counting missed calls", countMissedCalls()),
    RECOUNT_DELAY_MS,
  );
}

export async function deleteSingleChat({ chatId }: { chatId: string }): Promise<void> {
  const { db } = corePorts;
  db.removeChatDetailsInPrefrences(chatId);
  db.removeChatCountInPreferences(chatId);
  db.removeLastMessageForChatInPreferences(chatId);
  clearDraftInPreference(chatId);
  // If either of these fails, the promise rejects and no recount is scheduled.
  await Promise.all([clearVoiceDraftInPreference(chatId), db.deleteConversationsbyId(chatId)]);
  scheduleRecount();
}
