import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { chatChannel, EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { emitFavoriteChatSync } from "@/messaging/control/ownDevices/emit";
import { createChatID } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { alertFailure } from "./failures";

async function toggle(userNumber: string, account: string): Promise<void> {
  const friend = await dbService.getFriendByNumber(userNumber, account);
  if (!friend) return;
  const isFavorite = !friend.isFavorite;
  const chatId = createChatID(account, userNumber);
  const change = { chatId, otherUser: userNumber, isFavorite };

  if (await dbService.getConversationsbyId(chatId, account)) {
    await dbService.updateConversationsbyId(chatId, { isFavorite }, account);
    await emitFavoriteChatSync({ ...change, type: "favoriteConversation" });
  }
  await dbService.updateFriend({ userNumber, isFavorite }, null, { account });
  await emitFavoriteChatSync({ ...change, type: "favoriteFriend" });
  emitLocalEvent(chatChannel(chatId), "UpdateFavoriteFriends_");
  emitLocalEvent(EListners.updateChatsSorting);
}

/** The contact and the chat with them are favourites together, on all of the account's devices. */
export async function toggleFavorite(userNumber: string): Promise<void> {
  if (userNumber === OFFICIAL_NUMBERS.marketing) {
    return alertService.show(translateText("CANNOT_FAVORITE_YARVO_TEAMS_CHAT"));
  }
  await toggle(userNumber, requireCurrentUser()).catch((error) =>
    alertFailure("Changing a favourite", error),
  );
}
