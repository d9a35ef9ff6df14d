/** Pins and favourites, which the account's other devices take over. */
import { requireCurrentUser } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { chatChannel, EListners } from "@/core/channels";
import { getAccurateTime } from "@/core/clock";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { emitFavoriteChatSync, emitSyncUserSettings } from "@/messaging/control/ownDevices/emit";
import { partnerInChat } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

const MOST_PINS = 4;

export async function loadPinnedChats(): Promise<{ chatId: string }[]> {
  const pinned = (await dbService.getPinnedChats()) ?? [];
  globalState.pinnedChatIDs = pinned;
  return pinned;
}

export async function togglePin(chatId: string): Promise<void> {
  const account = requireCurrentUser();
  const pinned = await loadPinnedChats();
  const isPinning = !pinned.some((chat) => chat.chatId === chatId);
  if (isPinning && pinned.length >= MOST_PINS) {
    return showMessage(translateText("YOU_CAN_PIN_ONLY_4_CHATS_AT_A_TIME"), "neutral");
  }

  const chatPinTime = isPinning ? String(getAccurateTime()) : "";
  await dbService.updateConversationsbyId(chatId, { chatPinTime }, account);
  await loadPinnedChats();
  emitLocalEvent(EListners.updateChatsSorting);
  const isPinned = String(isPinning);
  await emitSyncUserSettings({ type: "pinConversation", chatId, isPinned, chatPinTime });
}

export async function toggleFavorite(chatId: string): Promise<void> {
  const account = requireCurrentUser();
  const partner = partnerInChat(chatId, account);
  if (partner === OFFICIAL_NUMBERS.marketing) {
    return alertService.show(translateText("CANNOT_FAVORITE_YARVO_TEAMS_CHAT"));
  }
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (!chat) return;

  const isFavorite = !chat.isFavorite;
  const change = { chatId, otherUser: partner ?? chatId, isFavorite };
  await dbService.updateConversationsbyId(chatId, { isFavorite }, account);
  emitLocalEvent(chatChannel(chatId), "UpdateFavoriteFriends_");
  await emitFavoriteChatSync({ ...change, type: "favoriteConversation" });

  if (!partner || !(await dbService.getFriendByNumber(partner, account))) return;
  await dbService.updateFriend({ userNumber: partner, isFavorite }, null, { account });
  await emitFavoriteChatSync({ ...change, type: "favoriteFriend" });
}
