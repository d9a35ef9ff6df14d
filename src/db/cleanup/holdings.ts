import { normaliseNumber } from "@/wire/numbers";
import { getAllChatIdsForUser } from "../conversations/lists";
import { getContactNumbersInConversations } from "./keptFriends";
import type { Holdings } from "./keyPlan";

/** Rejects when either can't be read: with an empty list everything would count as left over. */
export async function holdingsOf(account: string): Promise<Holdings> {
  const [friends, chats] = await Promise.all([
    getContactNumbersInConversations(account),
    getAllChatIdsForUser(account),
  ]);
  return {
    account,
    keptFriends: new Set(friends.map(normaliseNumber)),
    chatIds: new Set(chats.map(({ chatId }) => chatId)),
  };
}
