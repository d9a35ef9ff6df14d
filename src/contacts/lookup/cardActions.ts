/*
 * Decides what happens between a press on a found person's card and the chat or call itself. Both
 * functions first look at what stands in the way, such as privacy settings or a block, and explain
 * it or ask in an alert. Only then do they pass on to the services that open chats and place
 * calls.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { createChatID } from "@/messaging/friends/lookup";
import { openQuickChat } from "@/services/chat/opening";
import { toggleBlock } from "@/services/contacts/blocking";
import type { FriendProfile } from "@/wire/records/friend";
import { callContact } from "../calling";
import { reachOf } from "./reach";

/**
 * Opens the chat, after a word on what the person's settings will make of a first message.
 * `beforeOpening` runs only if it comes to that.
 */
export async function writeTo(user: FriendProfile, beforeOpening?: () => void): Promise<void> {
  const chatId = createChatID(user.userNumber);
  const chat = await dbService.getConversationsbyId(chatId);
  // When the user's own account has a special number, the other person's settings are not
  // consulted.
  const reach = isSpecialNumber(currentUserNumber(), true) ? "direct" : reachOf(user, chat);
  function open(isInPartnersSpam = false): Promise<void> {
    beforeOpening?.();
    return openQuickChat(chatId, user, { isInPartnersSpam });
  }
  if (reach === "direct") return open();

  // The one outcome with no way on to the chat, so `beforeOpening` never runs here.
  if (reach === "refused") {
    const notice = { noTitle: true, buttonText: translateText("CLOSE") };
    return alertService.show(translateText("USER_MESSAGE_PRIVACY_ONLY_FRIENDS"), notice);
  }
  // The promise settles without waiting for the press, so its end doesn't mean that the chat is
  // open. `beforeOpening` is the signal for that.
  alertService.show(translateText("ALERT1"), { noTitle: true, onPress: () => open(true) });
}

/** Offers to lift the account's own block first; `onUnblocked` hears when that has happened. */
export async function callFromCard(
  user: FriendProfile,
  isAudio: boolean,
  onUnblocked: (user: FriendProfile) => void,
): Promise<void> {
  const name = user.isInMyContacts ? user.userName : user.userAlias;
  // The account's own block comes first: if both sides have blocked, the user is asked to unblock
  // before hearing anything about the other side.
  if (!user.isBlockedByMe) {
    if (!user.isBlockedByFriend) return callContact(user, isAudio);
    return alertService.show(translateText("IS_NOT_ACCEPTIN_CALLS_RIGHT_NOW", name));
  }

  const isWanted = await alertService.ask({
    title: "Yarvo",
    message: translateText("UNBLOCK_NOW_FOR_CALL", name),
    confirmText: translateText("UNBLOCK"),
  });
  // Falsy both when the user declines and when the toggle yields no record; either way there is no
  // call.
  const unblocked = isWanted && (await toggleBlock(user));
  if (!unblocked) return;
  // From here on the returned record is used, because `user` still says blocked. The card hears of
  // it before the call starts.
  onUnblocked(unblocked);
  callContact(unblocked, isAudio);
}
