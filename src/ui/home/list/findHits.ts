import { isConcealing } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import type { TextMatches } from "@/db/messages/search";
import { isChatClosed } from "@/services/chat/closedChat";
import { mentionNames } from "@/services/texts/mentions";
import { NO_HITS, personMatches, type SearchHits } from "./entries";

/** Letter by letter, a search would tell what stands in a chat that can't be opened now. */
async function isOpen({ conversationId: chatId }: TextMatches): Promise<boolean> {
  const cached = dbService.getCachedConversationById(chatId);
  const chat = cached ?? (await dbService.getConversationsbyId(chatId));
  return !chat || !isChatClosed(chat);
}

async function findTexts(text: string): Promise<TextMatches[]> {
  const found = await dbService.countTextMatches(text, await mentionNames());
  const areOpen = await Promise.all(found.map(isOpen));
  return found.filter((_, index) => areOpen[index]);
}

/** The contacts and messages that hold `text`. Never rejects. */
export async function findHits(text: string): Promise<SearchHits> {
  if (isConcealing()) return NO_HITS;
  try {
    const [contacts, messages] = await Promise.all([dbService.getMyFriends(), findTexts(text)]);
    return { contacts: contacts.filter((contact) => personMatches(contact, text)), messages };
  } catch (error) {
    logFailure("Searching the chats", error);
    return NO_HITS;
  }
}
