import { requireCurrentUser } from "@/core/account";
import { uuidv4 } from "@/core/helpers/random";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes, EPushSecret } from "@/wire/enums";

/** Plants the chat with the official account, with its one unread welcome. */
export async function addMarketingMessage(team: string, me = requireCurrentUser()): Promise<void> {
  const chatId = createChatID(me, team);
  const begun = String(getAccurateTime());
  const conversation = {
    chatId,
    chatContainIDs: [me, team],
    creator: team,
    created: begun,
    updated: begun,
    isDeleted: { [me]: false, [team]: false },
    isFriends: { [me]: true, [team]: true },
    pushId: `${EPushSecret.CHAT}_${uuidv4()}`,
    users: { [me]: { unread_count: 0 }, [team]: { unread_count: 1 } },
  };
  await dbService.addConversation(conversation, false, me);

  // On a slow line the team's first news may be here already, and stays the last word.
  const news = dbService.getLastMessageForChatInPreferences(chatId, me);
  const created = String(news ? Number(news.time) - 1 : getAccurateTime());
  const welcome = {
    conversationId: chatId,
    created,
    time: created,
    type: EMsgTypes.marketing,
    user: team,
    content: "",
    isMine: false,
    renderTime: false,
    metaData: { isFirstMarketingMessage: true },
  };
  await dbService.addMessage(welcome, { account: me });

  await dbService.getConversationsCountbyId(chatId, me);
}
