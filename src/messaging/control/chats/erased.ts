/**
 * Applies erasures of chats that are made here or asked for by others. An erasure takes what was
 * written up to its stamp.
 */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { chatDeletedChannel } from "@/core/channels";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { sayNews, takeBackNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { getLastMessageForChatInPreferences } from "@/db/conversations/entries";
import { type Erasure, isErasedBeyond } from "@/db/messages/delete/erasures";
import type { ErasureOutcome } from "@/db/messages/delete/upTo";
import type { Filter } from "@/db/messages/filter";
import { wasErasedUntold } from "@/transport";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { numberFrom } from "@/wire/fields";
import type { FriendProfile } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { writtenAt } from "@/wire/time";
import { inChatOrder } from "../../arrivals/order";
import { refreshCallLogs } from "../../chats/callHistory";
import { deleteChatFromMessage } from "../../chats/housekeeping";
import { ensureLocalConversation } from "../../outbox/establish";

/** An event from before erasures were stamped means all that is here. */
export function stampOf(event: Record<string, unknown>): number {
  return numberFrom(event.upTo) || getAccurateTime();
}

async function listAgain(chatId: string, account: string): Promise<void> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return;
  await ensureLocalConversation(partner, account);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

/** A chat with nothing newer in it goes too, with its drafts. It writes before it waits. */
export async function applyErasure(
  chatId: string,
  erasure: Erasure,
  account: string,
): Promise<void> {
  await followErasure(chatId, await dbService.eraseChatUpTo(chatId, erasure, account), account);
}

async function followErasure(
  chatId: string,
  outcome: ErasureOutcome,
  account: string,
): Promise<void> {
  if (outcome === "unlisted") await listAgain(chatId, account);
  if (outcome === "repeated" || account !== currentUserNumber()) return;
  inBackground("Counting missed calls", refreshCallLogs());
  if (outcome !== "removed") return;
  globalState.deletedChat = chatId;
  globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
  emitLocalEvent(chatDeletedChannel(chatId));
}

/**
 * For an erased chat that is listed here alone: words that were taken back before they left have begun it anew, or a draft
 * that was given up. One that is open may be written in.
 */
export function dropBegunInVain(chatId: string, account: string): Promise<void> {
  return inChatOrder(chatId, async () => {
    // A new chat may still have to be told, and what was chosen in it.
    const hasUntold = await dbService.hasUntoldSettings(chatId, account);
    if (hasUntold || account !== currentUserNumber() || globalState.currentChat === chatId) return;
    await followErasure(chatId, await dbService.unlistEmpty(chatId, account), account);
  });
}

/**
 * For a chat that the server names and that isn't here. Null if that is to be ignored, as it may be older than the chat's
 * erasure: the server announces the chat again if it goes on. Otherwise a condition for storing it, which holds once the
 * chat is erased after all.
 */
export async function unlessGone(
  moment: number,
  chatId: string,
  account: string,
): Promise<Filter | null> {
  const erasures = await dbService.getErasuresOf(chatId, account);
  const isWiping = prefs.REVERSE_PIN_AT.of(account).get() > 0;
  if (isWiping || (await wasErasedUntold(chatId, account, moment))) return null;
  const erasedUpTo = Math.max(0, ...erasures.map(({ upTo }) => upTo));
  return isErasedBeyond(erasedUpTo, chatId, account);
}

/** Deletes a chat, and leaves it if it is on screen. */
export async function deleteChat(chat?: { chatId: string } | null): Promise<void> {
  if (chat) await deleteChatFromMessage(chat.chatId);
}

/** Shown even behind the lock, which covers the chat list: most people hear of an erasure as they come back. */
export function showChatErasedToast(friend: FriendProfile, account: string): void {
  if (account !== currentUserNumber() || isConcealing()) return;
  const isContact = friend.isInMyContacts && !friend.isBlockedByFriend;
  // One word of the sentence is bold: the name, whose blanks mustn't divide it.
  const name = (isContact ? friend.userName : friend.userAlias).replaceAll(" ", "\u00a0");
  const number = friend.userNumber.slice(6);
  const toastMessage = translateText("HAS_DELETED_THEIR_CHATS", number, name);
  const boldIndex = toastMessage.split(" ").findIndex((word) => word.includes(name));
  sayNews(toastMessage, { boldIndex });

  // With new words in the chat, it is no news any more.
  const chatId = createChatID(account, friend.userNumber);
  const lookForWords = () => {
    if (!getLastMessageForChatInPreferences(chatId)) return;
    stop();
    takeBackNews(toastMessage);
  };
  const stop = onChatChange(chatId, lookForWords, { parts: ["messages"] });
}

/** Empties the chat with `friend`, whichever chat the message names, up to the message's own time. */
export async function processConversationDeletedMessage(
  message: Pick<WireMessage, "sender" | "user" | "created" | "time">,
  friend: FriendProfile,
  { account = requireCurrentUser(), keepsChat = true } = {},
): Promise<void> {
  const chatId = createChatID(account, friend.userNumber);
  const isOthers = (message.sender ?? message.user) !== account;
  await applyErasure(chatId, { upTo: writtenAt(message), keepsChat, isOthers }, account);
  if (isOthers) showChatErasedToast(friend, account);
}
