/*
 * Sets or clears the favourite mark on a chat and on the person in it. The two records are handled
 * apart: each is looked up first and written only where it exists, so a call may change both, one
 * or neither. Each write goes to `commitAndSync` with its own message for the account's other
 * devices. The chat comes first, and an error there ends the call before the friend is touched.
 */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { commitAndSync, favoriteSync } from "@/messaging/telling/ownDevices";
import { partnerInChat } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

/** A chat and the person in it are favourites together, on all of the account's devices. */
export async function setFavorite(chatId: string, isFavorite: boolean): Promise<void> {
  const account = requireCurrentUser();
  const partner = partnerInChat(chatId, account);
  // Turned away before anything is written, whether the mark is being set or lifted.
  if (partner === OFFICIAL_NUMBERS.marketing) {
    return alertService.show(translateText("CANNOT_FAVORITE_YARVO_TEAMS_CHAT"));
  }

  // Where the chat id yields no partner, the id itself fills `otherUser`, and the friend step
  // below is skipped.
  const change = { chatId, otherUser: partner ?? chatId, isFavorite };
  if (await dbService.getConversationsbyId(chatId, account)) {
    await commitAndSync(
      () => dbService.updateConversationsbyId(chatId, { isFavorite }, account),
      favoriteSync({ ...change, type: "favoriteConversation" }),
    );
  }
  if (partner && (await dbService.getFriendByNumber(partner, account))) {
    await commitAndSync(
      () => dbService.updateFriend({ userNumber: partner, isFavorite }, null, { account }),
      favoriteSync({ ...change, type: "favoriteFriend" }),
    );
  }
}
